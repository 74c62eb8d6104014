import { readNumber } from '../../Common/numbers';
import { CMOTSService, type RowOf } from '../../Services/content/cmots';
import { dayText } from '../../Services/content/figures';
import type { EventTable } from './eventList';

/** A line of a day: one amount for each column. */
export type AmountLine = readonly [label: string, ...amounts: (number | undefined)[]];

/** What a group of investors bought and sold in a day, in crores. */
export interface Investment {
  day: string;
  lines: readonly AmountLine[];
}

const amounts = (label: string, ...values: (string | undefined)[]): AmountLine => [
  label,
  ...values.map(readNumber),
];

/** The figures of a day come once a day: they are asked for once. */
const kept = new Map<string, readonly unknown[]>();

async function askOnce<Record>(name: string, ask: () => Promise<readonly Record[]>) {
  const known = kept.get(name);
  if (known) return known as readonly Record[];
  const rows = await ask();
  if (rows.length > 0) kept.set(name, rows);
  return rows;
}

const table = <Record>(
  tab: string,
  ask: () => Promise<readonly Record[]>,
  read: (row: Record) => Investment,
) => ({ tab, paging: 'whole', ask: () => askOnce(tab, ask), read }) as EventTable<Investment>;

export const INVESTMENTS: readonly EventTable<Investment>[] = [
  table<RowOf<'getFIIInvestment'>>(
    'FII',
    () => CMOTSService.getFIIInvestment(),
    (row) => ({
      day: dayText(row.FIIDate),
      lines: [
        amounts('Gross Purchase', row.EquityGrossPurchase, row.DebtGrossPurchase),
        amounts('Gross Sales', row.EquityGrossSales, row.DebtGrossSales),
        amounts('Net Investment', row.EquityNetInvestment, row.DebtNetInvestment),
        amounts(
          'Cumulative Net Investment',
          row.EquityCumulativeNetInvestment,
          row.DebtCumulativeNetInvestment,
        ),
      ],
    }),
  ),
  table<RowOf<'getDIIInvestment'>>(
    'DII',
    () => CMOTSService.getDIIInvestment(),
    (row) => ({
      day: dayText(row.tr_date),
      lines: [amounts('', row.buy_value, row.sell_value, row.net_value)],
    }),
  ),
  table<RowOf<'getMFInvestment'>>(
    'Mutual Fund',
    () => CMOTSService.getMFInvestment(),
    (row) => ({
      day: dayText(row.TransactionDate),
      lines: [
        amounts('Gross Purchase', row.EquityGrossPurchase, row.DebtGrossPurchase),
        amounts('Gross Sales', row.EquityGrossSale, row.DebtGrossSale ?? row.DebtGrossSales),
        amounts('Net Purchase', row.EquityNetPurchaseSales, row.DebtNetPurchaseSales),
      ],
    }),
  ),
];
