import { CMOTSService, type RowOf } from '../../Services/content/cmots';
import { dayText } from '../../Services/content/figures';
import { EXCHANGES } from './companyEvents';
import { amount, type EventTable } from './eventList';

/** A large purchase or sale that the exchange has made known. */
export interface Deal {
  scrip: string;
  client: string;
  day: string;
  side: 'Buy' | 'Sell';
  quantity: string;
  price: string;
}

const MOST = 10;

const readDeal = (row: RowOf<'getBulkDeals'>): Deal => ({
  scrip: row.ScripName ?? '',
  client: row.ClientName ?? '',
  day: dayText(row.Date),
  side: row.BuySell === 'B' ? 'Buy' : 'Sell',
  quantity: amount(row.QuantityShares, 0),
  price: amount(row.AveragePrice, 2),
});

const deals = (tab: string, query: 'getBulkDeals' | 'getBlockDeals') =>
  ({
    tab,
    choices: EXCHANGES,
    choiceLabel: 'Exchange',
    keepsChoice: true,
    dates: 'past',
    paging: 'whole',
    ask: ({ choice: exchange, fromDate, toDate }) =>
      CMOTSService[query]({ exchange, fromDate, toDate, noOfRecs: MOST }),
    read: readDeal,
  }) satisfies EventTable<Deal, RowOf<'getBulkDeals'>> as EventTable<Deal>;

export const DEALS: readonly EventTable<Deal>[] = [
  deals('Bulk Deals', 'getBulkDeals'),
  deals('Block Deals', 'getBlockDeals'),
];
