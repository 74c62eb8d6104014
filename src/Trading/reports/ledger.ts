import { inIndia } from '../../Common/dates';
import { Global } from '../../Common/Global';
import type { ScreenScope } from '../../framework/types';
import { askBackOffice, type ReportRow } from '../../Services/backOffice';
import { BackOfficeReport } from './report';
import { asked, dayText, figure, financialYear, readDay, textOf } from './values';

/** One voucher. */
export interface LedgerRow {
  TransactionDate: number;
  date: string;
  amount: number;
  /** After it, on the side of the books where the entry stands. */
  balance: number;
  RunningBalance: number;
  voucher: string;
  desc: string;
  Exchange: string;
  ChqNo: string;
  AmtCrDr: 'Cr' | 'Dr';
}

export type LedgerBook = 'equity' | 'commodity';
const FIRMS: Record<LedgerBook, string> = {
  equity: 'MORVANE_LEDGER_EQ_FIRMNUMBER',
  commodity: 'MORVANE_LEDGER_COMMODITY_FIRMNUMBER',
};

const kindOf = ({ voucher }: LedgerRow) => voucher.slice(0, 2);
const isTransfer = (row: LedgerRow) => ['PY', 'RE'].includes(kindOf(row));

/** What a ledger can be narrowed to; a row that any of the chosen ones takes is shown. */
const LEDGER_KINDS = {
  Transfers: isTransfer,
  Bills: (row: LedgerRow) => !isTransfer(row) && kindOf(row) !== 'JV',
  JV: (row: LedgerRow) => kindOf(row) === 'JV',
  'All debit entries': ({ AmtCrDr }: LedgerRow) => AmtCrDr === 'Dr',
  'All credit entries': ({ AmtCrDr }: LedgerRow) => AmtCrDr === 'Cr',
} as const;
export type LedgerKind = keyof typeof LEDGER_KINDS;

/** What the back office has written into the client's books in this financial year. */
export class fn_LedgerReport extends BackOfficeReport<LedgerRow> {
  SelectedReport: LedgerBook = 'equity';
  readonly year = financialYear();
  readonly period = { from: this.year.from, to: this.year.to };
  readonly kinds = new Set<LedgerKind>();
  /** What the rows answer; the drawer may hold a choice that was never applied. */
  asked = { ...this.period, kinds: [...this.kinds] };
  /** Debits and credits together, as the back office's own form has it. */
  TotalAmount = 0;
  /** Of the first answer, whatever is shown below: the account as it stood on the last day that was asked for. */
  account: { book: LedgerBook; until: Date; value: number; received: number; paid: number } | undefined;

  constructor(scope: ScreenScope) {
    super('getFinancialstatement', scope);
    Object.assign(this.sorting, { by: 'TransactionDate', rises: false });
  }

  /** Nothing where the first answer was of the other book or of days that are past. */
  get accountNow() {
    const { account } = this;
    const isNow = account && account.until.getTime() >= inIndia().setHours(0, 0, 0, 0);
    return isNow && account.book === this.SelectedReport ? account : undefined;
  }

  protected ask() {
    const { from, to } = this.period;
    this.asked = { from, to, kinds: [...this.kinds] };
    return askBackOffice('getFinancialstatement', {
      tcClientcode: Global.User.UserId,
      tdStartdate: asked(from),
      tdEnddate: asked(to),
      p_FirmNumber: Global.dConfigMaster[FIRMS[this.SelectedReport]] ?? '',
      p_FinancialYear: this.year.name,
    });
  }

  /** The balance brought forward is no entry. */
  protected override counts({ CDRCR }: ReportRow): boolean {
    return CDRCR !== 'AO';
  }

  protected read(row: ReportRow): LedgerRow {
    const day = readDay(row['DDTOFTRAN']);
    return {
      TransactionDate: day?.getTime() ?? Number.NaN,
      date: dayText(day),
      amount: figure(row['NDAMOUNT']) || figure(row['NCAMOUNT']),
      balance: figure(row['NDRRUNNING']) || figure(row['NCRRUNNING']),
      RunningBalance: figure(row['NRUNNINGBALANCE']),
      voucher: textOf(row['CVOUCHER']),
      desc: textOf(row['CDESCRIPT']),
      Exchange: textOf(row['CEXCHANGE']),
      ChqNo: textOf(row['CCHEQUE']),
      AmtCrDr: row['CDRCR'] === 'C' ? 'Cr' : 'Dr',
    };
  }

  protected override takes(row: LedgerRow): boolean {
    return this.kinds.size === 0 || [...this.kinds].some((kind) => LEDGER_KINDS[kind](row));
  }

  /** Each balance follows from the entry before it, also within a day. */
  protected override rank(row: LedgerRow, by: keyof LedgerRow, place: number) {
    return by === 'TransactionDate' ? row.TransactionDate + place : super.rank(row, by, place);
  }

  protected override reckon(): void {
    this.TotalAmount = this.shown.reduce((sum, { amount }) => sum + amount, 0);
    if (this.account) return;
    const lastOf = (kind: string) => this.List.rows.findLast((row) => kindOf(row) === kind)?.amount ?? 0;
    // a new financial year has no entry at first, and the money is there all the same
    const before = figure(this.List.page?.uncounted.at(-1)?.['NRUNNINGBALANCE']);
    this.account = {
      book: this.SelectedReport,
      until: this.asked.to,
      value: this.List.rows.at(-1)?.RunningBalance ?? before,
      received: lastOf('RE'),
      paid: lastOf('PY'),
    };
  }
}
