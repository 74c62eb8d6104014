import { Constants } from '../Common/constants';
import { guardedAsync } from '../Common/failures';
import { leadingInteger, numberOr, readNumber } from '../Common/numbers';
import type { Entered } from '../Trading/order/orderDetails';
import type { HoldingToAuthorise } from './edis';
import {
  approvedIn,
  type DayLimits,
  type DepositoryShares,
  type EDISSummaryReply,
  leftOf,
  sameShare,
} from './shares';

const { C_S_EDIS_ODRREQ_ERRMSG1: NO_MORE_REQUESTS, C_S_EDIS_ODRREQ_ERRMSG2: ABOVE_REQUEST } = Constants;
const { C_S_EDIS_ODRREQ_ERRMSG3: ABOVE_DAY, C_S_EDIS_ODRREQ_ERRMSG4: BELOW_ORDER } = Constants;
const { C_S_EDIS_ODRREQ_ERRMSG5: NO_QUANTITY, C_S_EDIS_ODRREQ_ERRMSG6: ABOVE_ACCOUNT } = Constants;

export const OPEN = 1;
export const ALL = 2;

/** A security that the client may authorise, with the quantity that he enters. */
export interface EDISSummaryRow {
  readonly sISINCode: string;
  readonly sSecurityDesc: string;
  /** Lies at the depository, without what was bought today. */
  readonly TotalFreeQty: number;
  readonly ApprovedQuantity: number;
  readonly ClosePrice: number;
  /** The order cannot do without it. */
  readonly isOrdered: boolean;
  /** The most that is left to authorise. */
  readonly most: number;
  /** The order needs as many. */
  readonly least: number;
  readonly boolIsCBDisabled: boolean;
  boolIsOrderSelected: boolean;
  nEDISQty: Entered;
  wrong?: string | undefined;
}

/** What an order still lacks. */
export interface Ordered {
  ISIN: string;
  quantity: number;
}

export interface SummaryOptions {
  order?: Ordered;
  changed: () => void;
  /** Runs in the tap; another one waits for its end. */
  authorise: (chosen: readonly ChosenRow[]) => Promise<void>;
  /** The client closes the summary. */
  cancelled?: () => void;
}

export type ChosenRow = EDISSummaryRow & HoldingToAuthorise;

/** The client's shares at his depository: he chooses which of them, and how many, may be delivered today. */
export class fn_EDISRequestSummaryViewModel {
  state: 'loading' | 'shown' | 'failed' = 'loading';
  intRadBtnCondition = OPEN;
  arryReqDataToDisplay: EDISSummaryRow[] = [];
  /** What became of the last request. */
  note = '';
  isUnderWay = false;
  /** Where it stands over another screen. */
  close = (): void => {};
  private reply: EDISSummaryReply = {};
  private isTried = false;

  constructor(private readonly options: SummaryOptions) {}

  /** None where nothing can be authorised. */
  get limits(): DayLimits | undefined {
    return this.reply.EDISCDSLValidation?.[0];
  }

  BindRequestSummaryData(reply: EDISSummaryReply): void {
    this.reply = reply;
    this.state = 'shown';
    // the client may have chosen the other view while he waited
    this.ClickedRadioBtn(this.intRadBtnCondition);
  }

  /** Each view starts anew, with all that can be authorised. */
  ClickedRadioBtn(view: number): void {
    this.intRadBtnCondition = view;
    this.isTried = false;
    const named = (this.reply.DPQtyTable ?? []).filter(({ sISINCode }) => sISINCode);
    const rows = named.map((record) => this.rowOf(record));
    const shown = view === OPEN ? rows.filter((row) => row.isOrdered || row.most > 0) : rows;
    this.arryReqDataToDisplay = shown.sort((one, other) => Number(other.isOrdered) - Number(one.isOrdered));
    this.options.changed();
  }

  ResetDisplayedData(): void {
    this.note = '';
    this.ClickedRadioBtn(this.intRadBtnCondition);
  }

  private rowOf(record: DepositoryShares): EDISSummaryRow {
    const { order } = this.options;
    const sISINCode = (record.sISINCode ?? '').trim();
    const most = leftOf(record);
    const isOrdered = order !== undefined && sameShare(sISINCode, order.ISIN);
    return {
      sISINCode,
      sSecurityDesc: record.sSecurityDesc?.trim() || sISINCode,
      TotalFreeQty: numberOr(record.TotalFreeQty, 0) - numberOr(record.TodayFreeQty, 0),
      ApprovedQuantity: numberOr(record.ApprovedQuantity, 0),
      ClosePrice: numberOr(record.ClosePrice, 0),
      isOrdered,
      most,
      least: isOrdered ? Math.min(order.quantity, most) : 0,
      boolIsCBDisabled: isOrdered || (this.isBound && most === 0),
      boolIsOrderSelected: isOrdered || most > 0,
      nEDISQty: most,
    };
  }

  /** Nobody may authorise more than he has. */
  private get isBound(): boolean {
    return readNumber(this.limits?.DPCheck) === 1;
  }

  /** How many the broker knows to be authorised. */
  approved(isin: string): number {
    return approvedIn(this.reply, isin);
  }

  get chosen(): EDISSummaryRow[] {
    return this.arryReqDataToDisplay.filter(({ boolIsOrderSelected }) => boolIsOrderSelected);
  }

  /** Those that the client can tick. */
  get free(): EDISSummaryRow[] {
    return this.arryReqDataToDisplay.filter(({ boolIsCBDisabled }) => !boolIsCBDisabled);
  }

  SelectSingleRecord(row: EDISSummaryRow, isChosen: boolean): void {
    row.boolIsOrderSelected = isChosen;
    row.wrong = undefined;
  }

  SelectAllRecords(isChosen: boolean): void {
    for (const row of this.free) this.SelectSingleRecord(row, isChosen);
  }

  /** The client has left its field. */
  OnEDISQtyChange(row: EDISSummaryRow): void {
    row.wrong = row.boolIsOrderSelected ? this.problemOf(row) : undefined;
  }

  private problemOf(row: EDISSummaryRow): string | undefined {
    const quantity = quantityOf(row);
    if (quantity <= 0) return NO_QUANTITY;
    if (quantity < row.least) return BELOW_ORDER;
    return this.isBound && quantity > row.TotalFreeQty - row.ApprovedQuantity ? ABOVE_ACCOUNT : undefined;
  }

  /** At yesterday's prices. The depository counts each security in whole rupees. */
  get intRequestValue(): number {
    return this.chosen.reduce(
      (sum, row) => sum + Math.trunc(Number((row.ClosePrice * quantityOf(row)).toFixed(2))),
      0,
    );
  }

  /** What is wrong with the request as a whole, once the client has tried. */
  get faults(): Record<'count' | 'request' | 'day', string | undefined> {
    const { limits = {}, intRequestValue: value } = this;
    const most = (limit: unknown) => readNumber(limit) ?? Number.POSITIVE_INFINITY;
    const left = most(limits.PerDayTransactionvalue) - (leadingInteger(limits.ValueUtilized) ?? 0);
    const told = (isWrong: boolean, text: string) => (this.isTried && isWrong ? text : undefined);
    return {
      count: told(most(limits.MaxTranCount) <= numberOr(limits.UserTranCount, 0), NO_MORE_REQUESTS),
      request: told(value > most(limits.Singletrans), ABOVE_REQUEST),
      day: told(value > Math.trunc(left), ABOVE_DAY),
    };
  }

  RequestValidation(): boolean {
    this.isTried = true;
    for (const row of this.arryReqDataToDisplay) this.OnEDISQtyChange(row);
    const { count, request, day } = this.faults;
    return !count && !request && !day && this.chosen.length > 0 && this.chosen.every(({ wrong }) => !wrong);
  }

  CancelRequest(): void {
    this.options.cancelled?.();
    this.close();
  }

  /** What stands there at the tap is what the depository is asked for. */
  async Authenticate(): Promise<void> {
    if (this.isUnderWay || !this.RequestValidation()) return;
    this.isUnderWay = true;
    this.note = '';
    const chosen = this.chosen.map((row) => ({ ...row, nEDISQty: quantityOf(row) }));
    await guardedAsync('SubmitRequest', 'tr_EDISRequestSummary', undefined, () =>
      this.options.authorise(chosen),
    );
    this.isUnderWay = false;
    this.options.changed();
  }
}

const quantityOf = ({ nEDISQty }: EDISSummaryRow): number => {
  const quantity = readNumber(nEDISQty);
  return Number.isInteger(quantity) ? quantity! : 0;
};
