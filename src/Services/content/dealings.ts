import { readNumber } from '../../Common/numbers';
import { CMOTSService } from './cmots';
import type { Days, Exchange } from './events';
import { amountText, dayText } from './figures';

/** A large purchase or sale that the exchange has made known. */
export interface Deal {
  scrip: string;
  client: string;
  day: string;
  side: 'Buy' | 'Sell';
  quantity: string;
  price: string;
}

const MOST_DEALS = 10;

export const largeDeals = async (kind: 'Bulk' | 'Block', exchange: Exchange, days: Days): Promise<Deal[]> =>
  (await CMOTSService[`get${kind}Deals`]({ exchange, ...days, noOfRecs: MOST_DEALS })).map((row) => ({
    scrip: row.ScripName ?? '',
    client: row.ClientName ?? '',
    day: dayText(row.Date),
    side: row.BuySell === 'B' ? 'Buy' : 'Sell',
    quantity: amountText(row.QuantityShares, 0),
    price: amountText(row.AveragePrice, 2),
  }));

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

/** By group of investors: equity and debt, but of the domestic ones what they bought, sold and kept. */
export const investmentsOf = {
  FII: async (): Promise<Investment[]> =>
    (await CMOTSService.getFIIInvestment()).map((row) => ({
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
    })),
  DII: async (): Promise<Investment[]> =>
    (await CMOTSService.getDIIInvestment()).map((row) => ({
      day: dayText(row.tr_date),
      lines: [amounts('', row.buy_value, row.sell_value, row.net_value)],
    })),
  'Mutual Fund': async (): Promise<Investment[]> =>
    (await CMOTSService.getMFInvestment()).map((row) => ({
      day: dayText(row.TransactionDate),
      lines: [
        amounts('Gross Purchase', row.EquityGrossPurchase, row.DebtGrossPurchase),
        amounts('Gross Sales', row.EquityGrossSale, row.DebtGrossSale ?? row.DebtGrossSales),
        amounts('Net Purchase', row.EquityNetPurchaseSales, row.DebtNetPurchaseSales),
      ],
    })),
};
