import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import { numberOr } from '../Common/numbers';
import type { ServiceResponse } from '../Common/service';
import { type DepositoryAccount, FetchEDISDetails, UpdateEDISDPHolding } from '../Trading/helpers/edis';
import type { Id } from '../Trading/helpers/scrip';

/** Shares that an order or a conversion takes out of the client's depository account. */
export interface Delivery {
  /** As many as have to be authorised: of a larger order only what is added. */
  quantity: number;
  token: Id;
  /** Mapped id, or that of all cash segments where they clear together. */
  segment: Id;
  /** What the depository's page is told. */
  exchange: string;
  instrument: string;
  pageSegment: Id;
  /** Stands in what the broker says. */
  shownExchange: string;
  /** Of the order itself, for the record that is kept with it. */
  orderSegment: Id;
  /** By ISIN, what orders take that leave together with this one. */
  together?: Map<string, number>;
}

/** One security as the broker has it at the depository. */
export interface DepositoryShares {
  ApprovedQuantity?: Id;
  ClosePrice?: Id;
  TotalFreeQty?: Id;
  TodayFreeQty?: Id;
  sDealerCode?: string;
  sISINCode: string;
  sSecurityDesc: string;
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
  DPDetails?: { ISIN: string; QuantityToHold: Id; SecurityDescription: string }[];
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

/** Either what has to be authorised, or why it cannot be; neither when this delivery needs no authorisation. */
export interface Asked {
  summary?: EDISSummaryReply;
  refusal?: string;
}

export function askShares(delivery: Delivery, { Depository }: DepositoryAccount): Promise<Asked> {
  const { quantity, segment, token, shownExchange } = delivery;
  return new Promise((settle) => {
    const replied = (reply: ServiceResponse) => {
      const summary = summaryIn(reply);
      const text = reply.Messages?.[0];
      if (summary) settle({ summary });
      else if (reply.ResponseStatus && reply.ResponseString) settle({ refusal: UNREADABLE });
      else settle(text ? { refusal: text.replace('{1}', shownExchange) } : {});
    };
    const failed = () => settle({ refusal: UNANSWERED });
    FetchEDISDetails(quantity, segment, token, Depository, segment, replied, failed);
  });
}

const UNREADABLE = 'The broker did not say what your depository has to authorise.';
const UNANSWERED = 'No answer about your depository account.';

export const sameShare = (one: string, other: string): boolean => one.trim() === other.trim();

/** What the client has authorised today or bought today goes out without another yes. */
export function isCovered({ DPQtyTable = [] }: EDISSummaryReply, isin: string, quantity: number): boolean {
  const own = DPQtyTable.find(({ sISINCode }) => sameShare(sISINCode, isin));
  return own !== undefined && numberOr(own.ApprovedQuantity, 0) + numberOr(own.TodayFreeQty, 0) >= quantity;
}

/** The broker lets no more shares go than he knows to be authorised. False when he may not have heard of it. */
export function noteShares(shares: readonly { sISINCode: string; Quantity: number }[]): Promise<boolean> {
  const { QCToken } = Global.User;
  if (!QCToken) return Promise.resolve(false);
  return new Promise((settle) => {
    UpdateEDISDPHolding(
      shares,
      ({ ResponseStatus }) => settle(ResponseStatus),
      () => settle(false),
    );
  });
}
