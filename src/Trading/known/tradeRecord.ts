import { numberOr, priceUnits, readNumber } from '../../Common/numbers';
import type { fn_Scrip } from '../scrips/scrip';
import { bookScrip } from './bookScrip';
import { bookedProduct } from './productNames';

/** One trade. An empty field is shown as "--". */
export interface TradeRow {
  Buy_Sell: 'BUY' | 'SELL';
  ScriptName: fn_Scrip;
  Qty: string;
  Price: string;
  Time: string;
  Product_Type: string;
  Exc_Ord_No: string;
  Trade_No: string;
  /** What the order still had to trade after it. */
  PendingQty: string;
  Initiated_By: string;
  Modified_By: string;
}

/** The trades of one order; what they have in common is that of the first. */
export interface TradeGroup extends TradeRow {
  SimilarOrder: readonly TradeRow[];
  /** How much of the order has traded, from 0 to 100. */
  PercOfTrade: number;
}

const LEAST_FIELDS = 19;

export function readTrade(record: string): TradeRow {
  const values = record.split('|');
  if (values.length < LEAST_FIELDS) throw new Error(`A trade of ${values.length} fields`);
  const received = (position: number) => values[position] ?? '';
  const shown = (position: number) => received(position) || '--';
  const ScriptName = bookScrip(received(18), {
    instrument: received(8),
    token: received(9),
    exchange: received(10),
    symbol: received(11),
    series: received(12),
    expiry: received(13),
    strikePrice: received(14),
    optionType: received(15),
    decimalLocator: received(16),
  });
  return {
    Buy_Sell: received(0) === 'B' ? 'BUY' : 'SELL',
    ScriptName,
    Qty: shown(2),
    Price: shown(3),
    Time: shown(4),
    Product_Type: bookedProduct(shown(5)),
    Exc_Ord_No: shown(6),
    Trade_No: shown(7),
    PendingQty: received(17),
    Initiated_By: shown(19),
    Modified_By: shown(20),
  };
}

/** One row for each order, in the order of their first trades. */
export function tradesByOrder(trades: readonly TradeRow[]): TradeGroup[] {
  const groups = new Map<string, TradeRow[]>();
  for (const trade of trades) {
    const group = groups.get(trade.Exc_Ord_No);
    if (group) group.push(trade);
    else groups.set(trade.Exc_Ord_No, [trade]);
  }
  return [...groups.values()].map(summedUp);
}

function summedUp(trades: TradeRow[]): TradeGroup {
  const first = trades[0]!;
  const quantities = trades.map(({ Qty }) => readNumber(Qty) ?? Number.NaN);
  const traded = quantities.reduce((sum, quantity) => sum + quantity, 0);
  const value = trades.reduce(
    (sum, { Price }, position) => sum + (readNumber(Price) ?? Number.NaN) * quantities[position]!,
    0,
  );
  const pending = Math.min(...trades.map(({ PendingQty }) => numberOr(PendingQty, 0)));
  const group = { ...first, SimilarOrder: trades, PercOfTrade: 0 };
  // what cannot be summed up is shown as its first trade
  if (!(traded > 0) || Number.isNaN(value)) return group;
  group.Qty = String(traded);
  group.Price = averagePrice(value / traded, first.ScriptName.DecimalLocator);
  // 997 of 1,000 are not all
  group.PercOfTrade = Math.min(pending > 0 ? 99 : 100, Math.round((traded / (traded + pending)) * 100));
  return group;
}

/** Prices with seven decimals are read with four. */
function averagePrice(price: number, locator: string): string {
  const digits = Math.max(0, locator.length - 1);
  const decimals = digits === 7 ? 4 : digits;
  const scale = 10 ** decimals;
  return (priceUnits(price, scale) / scale).toFixed(decimals);
}
