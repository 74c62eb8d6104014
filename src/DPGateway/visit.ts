import { confirm } from '../Common/alerts';
import { Constants } from '../Common/constants';
import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import { readNumber } from '../Common/numbers';
import type { MappedSegmentId, SegmentId } from '../Common/segments';
import { originOf } from '../device/addresses';
import { type OutsidePage, openOutsidePage } from '../Services/outsidePage';
import type { Id } from '../Trading/scrips/scrip';
import { type DepositoryAccount, GenerateEDISUrl, type HoldingToAuthorise } from './edis';
import { sameShare } from './shares';

/** What the depository's page leaves when the client has finished there. */
export interface EDISAuthResult {
  Status: string;
  /** CDSL: JSON text of one record for each security. */
  ScripDetails?: string;
  /** NSDL. */
  RefNum?: Id;
  BlkQty?: Id;
}

export interface PageTerms {
  exchange: string;
  instrument: string;
  segment: Id<SegmentId | MappedSegmentId>;
  /** Without them the shares of the account's own record are asked for. */
  shares?: readonly HoldingToAuthorise[];
}

/** How much of a security the depository lets go, and under which reference. */
export interface AuthorisedShares {
  sISINCode: string;
  Quantity: number;
  reference: Id;
}

/** Closed before it had an answer, a page says nothing: neither yes nor no. */
export type Answer =
  | { said: 'yes'; authorised: readonly AuthorisedShares[] }
  | { said: 'no' | 'nothing' | 'unread' | 'unopened' };

const STAYS_MS = 1500;

let answeredAt = 0;
/** Who stands there has not forgotten what he has confirmed. */
export const lastAnswerAt = (): number => answeredAt;

/** One visit of the depository's page, with its own window. The first answer counts. */
export class DepositoryVisit {
  private readonly client = Global.User;
  private page: OutsidePage<EDISAuthResult> | undefined;
  private isOver = false;

  constructor(
    private readonly account: DepositoryAccount,
    private readonly terms: PageTerms,
  ) {}

  /** Call it in a tap: browsers open no window later on. */
  async answer(): Promise<Answer> {
    const { exchange, instrument, segment, shares } = this.terms;
    const address = GenerateEDISUrl({ DPDetails: [this.account] }, exchange, instrument, segment, shares);
    if (!originOf(address)) return { said: 'unopened' };
    this.page = open(address) ?? (await this.openInTap(address));
    if (!this.page) return { said: this.isOver ? 'nothing' : 'unopened' };
    const result = await this.page.result;
    answeredAt = Date.now();
    this.isOver = true;
    // what one client has authorised is nothing to the next
    if (!result || this.client !== Global.User) return { said: 'nothing' };
    if (result.Status !== SUCCESS) return { said: 'no' };
    return guarded<Answer>('EDISAuthResult', 'DPGateway', { said: 'unread' }, () => ({
      said: 'yes',
      authorised: this.read(result),
    }));
  }

  /** An answer that has come before stays one. */
  close(): void {
    if (this.isOver) return;
    this.isOver = true;
    this.page?.close();
  }

  private openInTap(address: string): Promise<OutsidePage<EDISAuthResult> | undefined> {
    return new Promise((settle) => {
      const question = confirm(
        'Your depository has to authorise this delivery. Open its page?',
        () => settle(open(address)),
        () => this.close(),
      );
      void question.closed.then(() => settle(undefined));
    });
  }

  private read({ ScripDetails, RefNum, BlkQty }: EDISAuthResult): AuthorisedShares[] {
    const { Depository, ISIN, QuantityToHold } = this.account;
    if (Depository !== Constants.C_S_EDIS_ODRREQ_DEPOSITORY_CDSL) {
      const Quantity = readNumber(BlkQty) ?? readNumber(QuantityToHold) ?? 0;
      return [{ sISINCode: ISIN, Quantity, reference: RefNum ?? '' }];
    }
    const records: SharesRecord[] = JSON.parse(ScripDetails ?? '');
    return (this.terms.shares ?? []).flatMap(({ sISINCode }) => {
      const own = records.find((record) => sameShare(record.ISIN, sISINCode));
      const Quantity = readNumber(own?.Qty) ?? 0;
      return own?.Status === SUCCESS && Quantity > 0 ? [{ sISINCode, Quantity, reference: own.RefNo }] : [];
    });
  }
}

const SUCCESS = 'Success';

const open = (address: string) =>
  openOutsidePage(address, {
    element: Constants.C_S_EDIS_THIRD_PARTY_RESPONSE_KEY,
    read: resultOf,
    staysMs: STAYS_MS,
  });

interface SharesRecord {
  ISIN: string | null;
  Status: string;
  Qty: Id;
  RefNo: Id;
}

/** The page's own element, or the message that it sends. */
function resultOf(told: unknown): EDISAuthResult | undefined {
  const message = told as { messageCode?: unknown; respdata?: unknown };
  const text = typeof told === 'string' ? told : message.messageCode === 'EDISResp' && message.respdata;
  const result = typeof text === 'string' && text ? JSON.parse(text) : undefined;
  return typeof result?.Status === 'string' ? result : undefined;
}
