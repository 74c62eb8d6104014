// No screen uses this yet: shares at each bank, to be held for a sale or released.
import { alert } from '../Common/alerts';
import { Attempt, type Ending, endingOf, tellLasting } from '../Common/attempt';
import { Constants } from '../Common/constants';
import { Global } from '../Common/Global';
import { numberOr } from '../Common/numbers';
import { type ListPage, PagedList } from '../Common/pagedList';
import { callApart, callService, replyOf, type ServiceResponse } from '../Common/service';
import { plainField, recordOf } from '../Common/text';
import { openOutsidePage } from '../Services/outsidePage';
import { type Beneficiary, escapedRequest, holderOf, sharesField } from './holdRequest';

export interface DPBank {
  sDPBankId: string;
  sDPBankName: string;
}

/** A security in the client's account at a bank. The figures are the server's texts. */
export interface BankShares {
  ScripName: string;
  ISIN: string;
  nFreeDPBalanceQty: string;
  nBlockQty: string;
  nAvailDPBalanceQty: string;
  DateTime: string;
  /** As the client types it. */
  Quantity: string;
  ErrorMessage: string;
}

const CHANGES = {
  hold: {
    method: 'ProcessDPHoldRequest',
    limit: 'nAvailDPBalanceQty',
    tooMany: 'Quantity to Hold should not be greater than Available DP Balance Quantity',
    words: {
      refused: 'Your shares were not held.',
      unknown: 'No answer came: it is not known whether your shares are held.',
    },
  },
  release: {
    method: 'ProcessDPReleaseRequest',
    limit: 'nBlockQty',
    tooMany: 'Quantity to Release should not be greater than Blocked Quantity',
    words: {
      refused: 'Your shares were not released.',
      unknown: 'No answer came: it is not known whether your shares are released.',
    },
  },
} as const;
type Change = keyof typeof CHANGES;

const c = Constants;
/** Their balances come through a page of the broker, from which the server then has them. */
const BY_PAGE: readonly string[] = [c.C_S_PNB_BANKID, c.C_S_BANK_ID_UCOHOLDSYNC];
const DIRECT: readonly string[] = [
  c.C_S_BOM_BANKID,
  c.C_S_SIB_BANKID,
  c.C_S_CBI_BANKID,
  c.C_S_OBC_BANKID,
  c.C_S_HDFC_BANKID,
  c.C_S_ANDHRA_BANKID,
  c.C_S_UBI_BANKID,
  c.C_S_BOBHOLD_BANKID,
];

const PRODUCT = 'CALYRA';
const LOADED = 'CALYRA_LOADING_COMPLETED';
const NONE: ListPage<string> = { records: [], isLast: true };

interface Lists {
  Table?: DPBank[];
  Table1?: Beneficiary[];
  Table2?: { NewTessvalLink?: string }[];
}

/** `HoldingViewList.more()` loads all that a screen needs. */
export class DepositoryBanks {
  DPBankList: readonly DPBank[] = [];
  ClientBenifList: readonly Beneficiary[] = [];
  DPBankSel: DPBank | undefined;
  ClientBenifSel: Beneficiary | undefined;
  /** Why there are none, in the server's words. */
  refusal = '';
  readonly HoldingViewList: PagedList<BankShares>;

  private pages = '';
  /** Of a hold or a release: it brings the new balances. */
  private news: ServiceResponse | undefined;

  constructor(private readonly changed: () => void) {
    const source = { name: 'GetDPDetails', load: () => this.load(), read: readShares };
    this.HoldingViewList = new PagedList<BankShares>(source, changed);
  }

  /** That bank lets nobody hold from here. */
  get canChange(): boolean {
    return this.DPBankSel?.sDPBankId !== c.C_S_BANK_ID_UCOHOLDSYNC;
  }

  DPBankSelectionChanged(bank: DPBank): Promise<void> {
    this.DPBankSel = bank;
    return this.loadAnew();
  }

  DPIDSelectionChanged(account: Beneficiary): Promise<void> {
    this.ClientBenifSel = account;
    return this.loadAnew();
  }

  /** Nothing of another account stays on the screen. */
  private loadAnew(): Promise<void> {
    this.news = undefined;
    this.HoldingViewList.forget();
    return this.HoldingViewList.more();
  }

  /** An answer counts for the account that it was asked about. */
  private whileChosen(): () => boolean {
    const { DPBankSel, ClientBenifSel } = this;
    return () => DPBankSel === this.DPBankSel && ClientBenifSel === this.ClientBenifSel;
  }

  private get place(): string[] {
    return holderOf(this.DPBankSel?.sDPBankId ?? '', this.ClientBenifSel);
  }

  private async load(): Promise<ListPage<string> | undefined> {
    const { news } = this;
    this.news = undefined;
    this.refusal = '';
    if (this.DPBankList.length === 0 && !(await this.GetDPBankClientBeneficiaryList())) return undefined;
    if (!this.DPBankSel) return this.refuse('DP bank id not mapped');
    if (!this.ClientBenifSel) return this.refuse('Client beneficiary id not mapped');
    const { place } = this;
    const bank = this.DPBankSel.sDPBankId;
    const isChosen = this.whileChosen();
    const reply = news ?? (await askAbout('GetDPDetails', place));
    if (!reply || !isChosen()) return undefined;
    if (!BY_PAGE.includes(bank) || !reply.ResponseStatus || !reply.ResponseString)
      return this.balancesIn(reply, DIRECT.includes(bank) || news !== undefined);
    const page = openOutsidePage(this.pageOf(bank, reply.ResponseString), {
      element: 'document.getElementById("calyraSuccessMessage")?.innerHTML',
      everyMs: 5,
      read: (told) => told === LOADED || undefined,
    });
    if (!page) return this.refuse('The page of your bank could not be opened.');
    await page.closed;
    const stored = isChosen() ? await askAbout('GetUsersDPDetailsFromDB', place) : undefined;
    return stored && this.balancesIn(stored, true);
  }

  private refuse(why: string): undefined {
    this.refusal = why;
  }

  private balancesIn(
    { ResponseStatus, ResponseString }: ServiceResponse,
    isReadable: boolean,
  ): ListPage<string> | undefined {
    if (!ResponseStatus) return this.refuse(ResponseString);
    return isReadable && ResponseString ? { records: ResponseString.split('$'), isLast: true } : NONE;
  }

  /** False without an answer. */
  private async GetDPBankClientBeneficiaryList(): Promise<boolean> {
    const { UserId, GroupId, QuarnUser, LoginThruQuarn, SITemplateId, ManagerVersion } = Global.User;
    const client = [UserId, GroupId, QuarnUser, LoginThruQuarn, SITemplateId, ManagerVersion];
    const reply = await ask('getDPBankAndClientBeneficiaryId', recordOf(client, '|'));
    if (!reply) return false;
    const { Table = [], Table1 = [], Table2 = [] } = JSON.parse(reply.ResponseString) as Lists;
    this.DPBankList = Table;
    this.ClientBenifList = Table1;
    [this.DPBankSel] = Table;
    [this.ClientBenifSel] = Table1;
    this.pages = `${Table2[0]?.NewTessvalLink ?? ''}DPGateway/`;
    return true;
  }

  private pageOf(bank: string, told: string): string {
    if (bank !== c.C_S_PNB_BANKID) return this.pages + told;
    const { UserId, GroupId, UserCode, GroupCode, ManagerIP } = Global.User;
    const query = Object.entries({
      dpreq: told,
      UserId,
      GroupId,
      UserCode,
      GroupCode,
      Product: PRODUCT,
      ManagerId: ManagerIP,
      BankId: bank,
    }).map(([name, value]) => `${name}=${encodeURIComponent(value ?? '')}`);
    return `${this.pages}DPHoldingView.aspx?${query.join('&')}`;
  }

  SubmitHoldRequest(): Promise<void> {
    return this.submit('hold');
  }

  SubmitReleaseRequest(): Promise<void> {
    return this.submit('release');
  }

  /** Whatever became of it, the balances are no longer those that the client has read. */
  private async submit(change: Change): Promise<void> {
    const { rows } = this.HoldingViewList;
    for (const row of rows) row.ErrorMessage = faultOf(row, change);
    this.changed();
    if (!this.canChange || rows.some(({ ErrorMessage }) => ErrorMessage)) return;
    const shares = rows
      .filter(({ Quantity }) => Quantity.trim() !== '')
      .map(({ ScripName, ISIN, Quantity }) => sharesField(ScripName, ISIN, Quantity));
    if (shares.length === 0) return alert(`Please enter atleast one quantity for ${change} request`);
    const bank = this.DPBankSel!.sDPBankId;
    const isChosen = this.whileChosen();
    const request = [...this.place, shares.join('#'), PRODUCT];
    const attempt = new Attempt('shares at a bank', request, CHANGES[change].words);
    const ending = await attempt.send(async (fields) => {
      const [ended, news] = await (change === 'hold' ? hold(fields) : release(fields, bank));
      if (isChosen()) this.news = news;
      return ended;
    });
    // of another account the balances are as they were, and the client may have entered something there
    if (!ending || ending.end === 'refused' || !isChosen()) return;
    await this.HoldingViewList.renew();
  }
}

function faultOf(row: BankShares, change: Change): string {
  const { limit, tooMany } = CHANGES[change];
  const quantity = row.Quantity.trim();
  if (!/^\d*$/.test(quantity)) return 'Please enter valid quantity';
  return Number(quantity) > Math.trunc(numberOr(row[limit], 0)) ? tooMany : '';
}

function readShares(record: unknown): BankShares {
  const text = (at: number) => String(record).split('|')[at] ?? '';
  return {
    ScripName: text(6),
    ISIN: text(7),
    nFreeDPBalanceQty: text(8),
    nBlockQty: text(9),
    nAvailDPBalanceQty: text(10),
    DateTime: text(11),
    Quantity: '',
    ErrorMessage: '',
  };
}

/** Nothing when no answer came, or one for somebody else. */
const ask = (method: string, request: string): Promise<ServiceResponse | undefined> =>
  replyOf(callService(Global.URL_PGDPWCF, method, request));

/** A name may be written in another way; a changed id would be that of another account. */
const askAbout = (method: string, place: readonly string[]) => {
  const { UserName } = Global.User;
  const fields = place.map((field) => (field === UserName ? plainField(field) : field));
  return ask(method, recordOf([...fields, PRODUCT], '|'));
};

type Sent = readonly [ending: Ending, news?: ServiceResponse];

async function send(method: string, request: string): Promise<Sent> {
  const result = await callApart(Global.URL_PGDPWCF, method, request);
  const ending = endingOf(result);
  return result.outcome === 'reply' && ending.end === 'done' ? [ending, result.reply] : [ending];
}

const hold = (fields: readonly string[]) => send(CHANGES.hold.method, escapedRequest(fields));

/** A bank may warn first: the client reads it, and the same request goes out once more, as agreed to. */
async function release(fields: readonly string[], bank: string): Promise<Sent> {
  const { method } = CHANGES.release;
  const first = await send(method, escapedRequest([...fields, false, '']));
  const [, news] = first;
  if (!news?.ResponseObject) return first;
  tellLasting(news.ResponseObject);
  if (bank === c.C_S_PNB_BANKID) return first;
  const second = await send(method, escapedRequest([...fields, true, ''], news.ResponseString));
  const warning = second[1]?.ResponseObject;
  return warning ? [{ end: 'unknown', text: warning }] : second;
}
