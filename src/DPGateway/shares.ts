import { guarded } from '../Common/failures';
import { numberOr } from '../Common/numbers';
import type { MappedSegmentId, SegmentId } from '../Common/segments';
import type { ServiceResponse } from '../Common/service';
import type { Id } from '../Trading/scrips/scrip';
import { type DepositoryAccount, FetchEDISDetails } from './edis';

/** Shares that an order or a conversion takes out of the client's depository account. */
export interface Delivery {
  /** As many as have to be authorised: of a larger order only what is added. */
  quantity: number;
  token: Id;
  /** Mapped id, or that of all cash segments where they clear together. */
  segment: Id<MappedSegmentId>;
  /** What the depository's page is told. */
  exchange: string;
  instrument: string;
  /** An order tells it the mapped id, a conversion the market id. */
  pageSegment: Id<SegmentId | MappedSegmentId>;
  /** Stands in what the broker says. */
  shownExchange: string;
  /** Of the order itself, for the record that is kept with it. */
  orderSegment: Id<SegmentId>;
  /** Shares of the same security that leave together with these, and have been authorised before them. */
  ahead?: number;
}

/** One security as the broker has it at the depository. */
export interface DepositoryShares {
  ApprovedQuantity?: Id;
  ClosePrice?: Id;
  TotalFreeQty?: Id;
  TodayFreeQty?: Id;
  sDealerCode?: string;
  sISINCode: string | null;
  sSecurityDesc: string | null;
}

/** What a client may authorise in a day, and how much of that he has used. */
export interface DayLimits {
  UserTranCount?: Id;
  MaxTranCount?: Id;
  PerDayTransactionvalue?: Id;
  ValueUtilized?: Id;
  Singletrans?: Id;
  /** 1: no more than lies at the depository. */
  DPCheck?: Id;
}

export interface EDISSummaryReply {
  DPDetails?: { ISIN: string | null; QuantityToHold: Id; SecurityDescription: string | null }[];
  DPQtyTable?: DepositoryShares[];
  EDISCDSLValidation?: DayLimits[];
}

/** The summary in a reply; nothing where there is none. */
export const summaryIn = ({
  ResponseStatus,
  ResponseString,
}: ServiceResponse): EDISSummaryReply | undefined =>
  ResponseStatus && ResponseString
    ? guarded('EDISSummaryReply', 'DPGateway', undefined, () => JSON.parse(ResponseString))
    : undefined;

/** Shares that nobody lets go without the depository's yes. */
export interface Wanted {
  ISIN: string;
  SecurityDescription: string;
  QuantityToHold: number;
  summary: EDISSummaryReply;
}

/** Either what has to be authorised, or why nobody knows; nothing at all when the broker wants no authorisation. */
export type Asked = Wanted | { refusal: string } | undefined;

export function askShares(delivery: Delivery, { Depository }: DepositoryAccount): Promise<Asked> {
  const { quantity, ahead = 0, segment, token, shownExchange } = delivery;
  return new Promise((settle) => {
    const replied = (reply: ServiceResponse) => {
      const text = reply.Messages?.find(Boolean);
      if (reply.ResponseStatus && reply.ResponseString)
        settle(wantedIn(reply, quantity) ?? { refusal: UNREADABLE });
      else settle(text ? { refusal: text.replace('{1}', shownExchange) } : undefined);
    };
    const failed = () => settle({ refusal: UNANSWERED });
    FetchEDISDetails(quantity + ahead, segment, token, Depository, segment, replied, failed);
  });
}

function wantedIn(reply: ServiceResponse, quantity: number): Wanted | undefined {
  const summary = summaryIn(reply);
  const named = summary?.DPDetails?.[0];
  if (!summary || !named?.ISIN) return undefined;
  const { ISIN, SecurityDescription } = named;
  const toHold = numberOr(named.QuantityToHold, 0);
  return {
    ISIN,
    SecurityDescription: SecurityDescription || ISIN,
    // -1: as many as this question is about
    QuantityToHold: toHold > 0 ? toHold : quantity,
    summary,
  };
}

export const UNREADABLE = 'The broker did not say what your depository has to authorise.';
const UNANSWERED = 'No answer about your depository account.';

export const sameShare = (one: string | null, other: string): boolean => one?.trim() === other.trim();

export const sharesIn = ({ DPQtyTable }: EDISSummaryReply, isin: string): DepositoryShares | undefined =>
  DPQtyTable?.find(({ sISINCode }) => sameShare(sISINCode, isin));

/** How many the broker knows to be authorised today. Orders may have taken them. */
export const approvedIn = (summary: EDISSummaryReply, isin: string): number =>
  numberOr(sharesIn(summary, isin)?.ApprovedQuantity, 0);

/** How many can still be authorised. */
export function leftIn(summary: EDISSummaryReply, isin: string): number {
  const shares = sharesIn(summary, isin);
  return shares ? leftOf(shares) : 0;
}

export const leftOf = ({ TotalFreeQty, TodayFreeQty, ApprovedQuantity }: DepositoryShares): number =>
  Math.max(0, numberOr(TotalFreeQty, 0) - numberOr(TodayFreeQty, 0) - numberOr(ApprovedQuantity, 0));
