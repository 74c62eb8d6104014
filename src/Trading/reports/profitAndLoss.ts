import { inIndia } from '../../Common/dates';
import { Global } from '../../Common/Global';
import { settings } from '../../Common/settings';
import type { ScreenScope } from '../../framework/types';
import { askBackOffice, type ReportRow } from '../../Services/backOffice';
import { BackOfficeReport } from './report';
import { asked, dayText, figure, financialYear, readDay, textOf } from './values';

/** One security over the whole period. */
export interface PortfolioRow {
  date: string;
  Security: string;
  AvgCost: number;
  NetQty: number;
  CMP: string;
  ProfitLoss: number;
  PurchaseQty: string;
  PurchaseAvg: number;
  SalesQty: string;
  SalesAvg: number;
  CurrentValue: number;
  InvestedValue: number;
  /** What the position was worth at the last close. */
  PreviousGain: number;
  DaysGain: number;
  DaysGainPercentage: number;
}

export type ReportKind = 'equity' | 'derivatives' | 'commodity';

/** What the report can be narrowed to; without a choice it shows what is open. */
const POSITION_KINDS = {
  Open: ({ NetQty }: PortfolioRow) => NetQty !== 0,
  Closed: ({ NetQty }: PortfolioRow) => NetQty === 0,
  Profit: ({ ProfitLoss }: PortfolioRow) => ProfitLoss > 0,
  Loss: ({ ProfitLoss }: PortfolioRow) => ProfitLoss < 0,
  'All history': () => true,
} as const;
export type PositionKind = keyof typeof POSITION_KINDS;

const FIRST_DAY = '01-04-2013';
const isOpen = POSITION_KINDS.Open;

/** Without the rest that sums of rupees leave behind. */
const rounded = (rupees: number) => Math.round(rupees * 100) / 100;

/** A part of a whole in per cent; of nothing it is nothing. */
const percent = (part: number, whole: number) => (whole === 0 ? 0 : (part / whole) * 100);

/** Some books count contracts in lots and value their units: the value tells how many one lot has. */
function unitsOfLot(value: number, quantity: number, price: number): number {
  const units = Math.round(Math.abs(value / (quantity * price)));
  return Number.isFinite(units) ? Math.max(1, units) : 1;
}

/** What the client has earned with each security, for the tax return. */
export class fn_GlobalReports extends BackOfficeReport<PortfolioRow> {
  SelectedReport: ReportKind = 'equity';
  readonly period = {
    from: readDay(Global.dConfigMaster['MORVANE_LEDGER_FROMDATE'] || FIRST_DAY) ?? new Date(2013, 3, 1),
    to: financialYear().to,
  };
  readonly kinds = new Set<PositionKind>();
  /** What the rows answer; the drawer may hold a choice that was never applied. */
  asked = { ...this.period, kinds: [...this.kinds] };
  /** Of the open positions that are shown. */
  totals = { value: 0, gain: 0, gainPercent: 0, today: 0, todayPercent: 0 };
  /** Of all rows that are shown, closed ones too. */
  earned = 0;
  /** The last day that is in these books: what was traded since is not. */
  settled = '';

  constructor(scope: ScreenScope) {
    super('getGlobalReport', scope);
  }

  protected ask() {
    const { from, to } = this.period;
    this.asked = { from, to, kinds: [...this.kinds] };
    const isCommodity = this.SelectedReport === 'commodity';
    return askBackOffice(
      this.SelectedReport === 'equity' ? 'getCashGlobalreport' : 'getDerivativeGlobalreport',
      {
        tcClientcode: Global.User.UserId,
        tdStartdate: asked(from),
        tdEnddate: asked(to),
        p_FirmNumber: isCommodity ? settings.commodityFirmNumber : settings.firmNumber,
        tcMarketdate: asked(inIndia()),
        tIgnorebroughtforward: '0',
        tnIncludechagres: '1',
      },
    );
  }

  protected read(row: ReportRow): PortfolioRow {
    // books name the same figure in two ways
    const either = (first: string, second: string) => figure(row[first]) || figure(row[second]);
    const NetQty = Math.trunc(figure(row['NNETQTY']));
    const CurrentValue = either('NMARKETVALUE', 'NMARKVALUE');
    const units = unitsOfLot(CurrentValue, NetQty, figure(row['NMARKET']));
    const close = figure(row['NPRVCLOSEPRICE']);
    // what had no price the day before has not gained all that it is worth
    const PreviousGain = close === 0 ? CurrentValue : NetQty * units * close;
    const DaysGain = rounded(CurrentValue - PreviousGain);
    return {
      date: dayText(readDay(row['DLASTUPDATEDATE'])),
      Security: textOf(row['CSCRIPNAME']),
      AvgCost: figure(row['NNETAVERAGE']),
      NetQty,
      CMP: textOf(row['NMARKET']),
      ProfitLoss: figure(row['NPROLOSS']),
      PurchaseQty: textOf(row['NPURCHQTY']),
      PurchaseAvg: either('NPAVERAGE', 'NPURCHAVG'),
      SalesQty: textOf(row['NSALESQTY']),
      SalesAvg: either('NSAVERAGE', 'NSALESAVG'),
      CurrentValue,
      InvestedValue: figure(row['NNETVALUE']),
      PreviousGain,
      DaysGain,
      DaysGainPercentage: CurrentValue > 0 ? percent(DaysGain, CurrentValue) : 0,
    };
  }

  protected override takes(row: PortfolioRow): boolean {
    return this.kinds.size === 0 ? isOpen(row) : [...this.kinds].some((kind) => POSITION_KINDS[kind](row));
  }

  protected override reckon(): void {
    this.settled = this.List.rows[0]?.date ?? '';
    this.earned = rounded(this.shown.reduce((sum, { ProfitLoss }) => sum + ProfitLoss, 0));
    const open = this.shown.filter(isOpen);
    const sum = (value: (row: PortfolioRow) => number) =>
      rounded(open.reduce((all, row) => all + value(row), 0));
    const value = sum(({ CurrentValue }) => CurrentValue);
    const gain = rounded(value - sum(({ InvestedValue }) => InvestedValue));
    const today = sum(({ DaysGain }) => DaysGain);
    this.totals = {
      value,
      gain,
      gainPercent: percent(gain, value),
      today,
      todayPercent: percent(today, value),
    };
  }
}
