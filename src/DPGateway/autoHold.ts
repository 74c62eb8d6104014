import { Constants } from '../Common/constants';
import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import { leadingInteger, sameId } from '../Common/numbers';
import type { MappedSegmentId } from '../Common/segments';
import { callApart, callService } from '../Common/service';
import { messageText } from '../Common/text';
import { LAG_MS } from '../Trading/known/tradeNews';
import type { Id } from '../Trading/scrips/scrip';
import { GetMappedMarketSegmentId } from '../Trading/scrips/segments';
import { CreateReqDPBankClntBenefList } from './edis';
import { type Beneficiary, escapedRequest, holderOf, sharesField } from './holdRequest';

/** The broker blocks the shares of a sell order in the client's account. */
export function holdsDeliveries(): boolean {
  return Global.User.DPAutoHold === 'ON' && Global.User.isDPMapped === true;
}

export interface HeldOrder {
  segment: Id<MappedSegmentId>;
  token: Id;
  quantity: Id;
  /** Of a changed order: it has its shares already. */
  before: number;
}

/**
 * "held" also when the broker refused it, with his reason: the order may go out all the same. "none": nothing
 * is missing. Without an answer nobody knows how many shares are short.
 */
export type HoldEnding = { end: 'held'; refusal?: string } | { end: 'none' | 'unanswered' };

interface HoldTables {
  Table?: { sDPBankId: string }[];
  Table1?: (Beneficiary & { sDPBankId?: string })[];
  DPQtyTable?: { PG_QuantityToHold?: Id; sSecurityDesc?: string; ISIN?: string }[];
}

export async function holdShares(order: HeldOrder): Promise<HoldEnding> {
  const client = Global.User;
  const tables = await askTables(order);
  if (!tables) return { end: 'unanswered' };
  const short = shortIn(tables, order);
  if (short <= 0) return { end: 'none' };

  const held = await callApart(Global.URL_PGDPWCF, 'ProcessDPHoldRequest', holdRequest(tables, short));
  // nobody sells any more
  if (client !== Global.User) return { end: 'unanswered' };
  if (held.outcome === 'reply')
    return held.reply.ResponseStatus ? { end: 'held' } : { end: 'held', refusal: held.reply.ResponseString };
  if (held.outcome === 'failed') return lookAfter(order);
  return { end: 'held', refusal: messageText(Global.dMsgMaster, 'PG34') };
}

/** The request may have arrived all the same, and a moment ago the books may not have shown it yet. */
async function lookAfter(order: HeldOrder): Promise<HoldEnding> {
  const client = Global.User;
  for (const wait of [0, LAG_MS]) {
    await new Promise((look) => setTimeout(look, wait));
    if (client !== Global.User) return { end: 'unanswered' };
    const now = await askTables(order);
    if (!now?.DPQtyTable)
      return { end: 'held', refusal: 'No answer came: it is not known whether your shares are reserved.' };
    if (shortIn(now, order) <= 0) return { end: 'held' };
  }
  return { end: 'held', refusal: 'No answer came: the broker has not reserved your shares so far.' };
}

/** Nothing without an answer that can be read. */
async function askTables({ segment, token, quantity }: HeldOrder): Promise<HoldTables | undefined> {
  const request = CreateReqDPBankClntBenefList(quantity, segment, token, '', '');
  const address = `${request}/${Global.User.QCToken}`;
  const answer = await callService(Global.URL_PGDPWCF, 'GetDPAutoHoldStockDetails', address);
  if (answer.outcome !== 'reply') return undefined;
  const { ResponseStatus, ResponseString } = answer.reply;
  return guarded('GetDPBankClientBeneficiaryListSuccess', 'DPGateway', undefined, () =>
    ResponseStatus ? (JSON.parse(ResponseString) as HoldTables) : {},
  );
}

const shortIn = ({ DPQtyTable }: HoldTables, { before }: HeldOrder): number =>
  (leadingInteger(DPQtyTable?.[0]?.PG_QuantityToHold) ?? 0) - before;

const CASH = [Constants.C_V_NSE_CASH, Constants.C_V_BSE_CASH, Constants.C_V_MSX_CASH];

function holdRequest({ Table, Table1 = [], DPQtyTable }: HoldTables, quantity: number): string {
  const { CommonMethods, dConfigMaster } = Global;
  const bank = Table?.[0]?.sDPBankId ?? '';
  const isMapped = dConfigMaster['DISPLAY_MAPPED_DP_BANK'] === 'ON';
  const account = Table1.find(({ sDPBankId }) => !isMapped || sameId(sDPBankId, bank));
  const shares = DPQtyTable?.[0];
  return escapedRequest([
    ...holderOf(bank, account),
    CASH.filter((id) => CommonMethods.IsLoginAllowed(id)).map((id) => GetMappedMarketSegmentId(id)),
    sharesField(shares?.sSecurityDesc, shares?.ISIN, quantity),
    'ZORVA',
  ]);
}
