import type { Books } from '../orders/books';
import { DELISTED, type Holding, type Quantity } from '../orders/holdings';
import { isOpen } from '../orders/order';
import { toPaise } from '../orders/settlement';
import { amount, rupees, scripDetails } from '../records';
import { clockTime, dayMonthYear } from '../time';
import { type Call, type Quote, refusal, reply, type ServiceMethods, type World } from '../types';
import { alertCounts } from './alerts';
import { fromBooks, fromBooksOfNamed } from './orders';

const TRADING = 'TradingJSONWCF.svc';
const GATEWAY = 'PGDPJSONWCF.svc';

const NOTHING: Quantity = { total: 0, blocked: 0 };

/** With the depositories, both accounts together. */
function deposited({ places: { CDSL = NOTHING, NSDL = NOTHING } }: Holding): Quantity {
  return { total: CDSL.total + NSDL.total, blocked: CDSL.blocked + NSDL.blocked };
}

/** Three neighbouring tags: what there is, what is blocked of it, and what is free. */
const quantityTags = (first: number, { total, blocked }: Quantity) => ({
  [first]: total,
  [first + 1]: blocked,
  [first + 2]: total - blocked,
});

/** What is no longer traded has no prices. */
export const pricesOf = (world: World, { scrip }: Holding): Pick<Quote, 'last' | 'close'> =>
  scrip === DELISTED ? { last: 0, close: 0 } : world.quote(scrip);

/** A holding in the tags of the stock view. */
function stockView(holding: Holding, world: World): Record<string, string | number> {
  const { scrip, places, today, price } = holding;
  const { last, close } = pricesOf(world, holding);
  return {
    1: scrip.mappedSegment,
    7: scrip.token,
    8: rupees(scrip, last),
    76: rupees(scrip, close),
    5001: scrip.symbol,
    5002: scrip.isin,
    ...quantityTags(5003, deposited(holding)),
    ...quantityTags(5007, places.SAR ?? NOTHING),
    ...quantityTags(5011, { total: today, blocked: 0 }),
    ...quantityTags(5030, places.POOL ?? NOTHING),
    5043: price?.toFixed(2) ?? 'NA',
  };
}

const stockViewRows = ({ holdings }: Books, { world }: Call) =>
  reply(
    holdings
      .map((holding) =>
        Object.entries(stockView(holding, world))
          .map(([tag, value]) => `${tag}=${value}`)
          .join('|'),
      )
      .join('$'),
  );

/** What lies with the depositories, and beside it the stock view of everything. */
function holdingDetails({ holdings }: Books, { world }: Call) {
  const own = holdings.filter((holding) => deposited(holding).total > 0);
  const HoldingData = own.map((holding) => {
    const { scrip, price } = holding;
    const { total, blocked } = deposited(holding);
    const { last, close } = pricesOf(world, holding);
    return {
      sISINNo: scrip.isin,
      sScripName: scrip.symbol,
      // the depository calls free what it holds, and available what is not blocked
      nFreeDPBalanceQty: total,
      nBlockedQty: blocked,
      nAvailDPBalanceQty: total - blocked,
      nLTP: rupees(scrip, last),
      ClosePrice: rupees(scrip, close),
      nHoldPrice: price?.toFixed(2) ?? 'NA',
      MktSegId: String(scrip.mappedSegment),
      Token: scrip.token,
      ScripDetails: '',
      IsMatch: '0',
    };
  });
  const StockViewData = holdings.map((holding) => ({
    ...stockView(holding, world),
    ScripDetails: '',
    IsMatch: '0',
  }));
  return reply(JSON.stringify({ HoldingData, StockViewData, DPBank: [{ DPBank: 'HDFC' }] }));
}

const CASH = [1, 3, 15];

/** The name decides: whoever asks for a bond is told of the share that has its symbol. */
function detailsOfShare({ text, world }: Call) {
  const token = text.split('|').at(-1);
  const named = world.scrips.find((each) => CASH.includes(each.segment) && each.token === token);
  const scrip = world.scrips.find(
    ({ segment, symbol }) => segment === named?.segment && symbol === named.symbol,
  );
  return scrip ? reply(scripDetails(scrip)) : refusal('No such share');
}

/** Rupees, of what is free. */
export const worthOf = (world: World, holdings: readonly Holding[], name: 'last' | 'close'): number =>
  holdings.reduce(
    (sum, holding) => sum + (holding.free * pricesOf(world, holding)[name]) / holding.scrip.locator,
    0,
  );

/** Figures of the portfolio. What shares of an unknown price have earned is not known either. */
function portfolio(books: Books, { world }: Call) {
  const { holdings, orders, funds } = books;
  const valueAt = (name: 'last' | 'close', of = holdings) => toPaise(worthOf(world, of, name));
  const stocks = valueAt('last');
  const yesterday = valueAt('close');
  const bought = holdings.filter(
    (holding) => holding.cost !== undefined && pricesOf(world, holding).last > 0,
  );
  const cost = bought.reduce((sum, holding) => sum + toPaise(holding.cost!), 0);
  const gain = valueAt('last', bought) - cost;
  const share = (part: number, whole: number) => (whole === 0 ? 0 : (part / whole) * 100).toFixed(2);
  const count = (...statuses: string[]) => orders.filter(({ status }) => statuses.includes(status)).length;
  const [TotalAlerts, ActiveAlerts, CancelledAlerts, TriggeredAlerts] = alertCounts(world, books.account);
  const record = {
    PortfolioValue: amount(stocks + funds.available),
    TotalGainLoss: amount(gain),
    TotatalGainLossPct: share(gain, cost),
    DaysGainLoss: amount(stocks - yesterday),
    DaysGainLossPct: share(stocks - yesterday, yesterday),
    Stocks: amount(stocks),
    FundsAvailable: amount(funds.available),
    Margin: amount(funds.margin),
    TotalOrders: orders.length,
    ExecutedOrders: count('EXECUTED'),
    PendinOrders: orders.filter(isOpen).length,
    CancelledOrders: count('CANCELLED', 'AMO CANCELLED'),
    TotalAlerts,
    ActiveAlerts,
    CancelledAlerts,
    TriggeredAlerts,
  };
  return reply(JSON.stringify({ PortfolioData: [record] }));
}

const FAILED = 'F';
const BY_DATE = '1';
const HOLDS = '1';

/** "03:09:2026" as a day to compare: 20260309. */
const dayOf = (text = '') => text.replace(/(\d+):(\d+):(\d+)/, '$3$1$2');

/** Releases for delivery, the newest first. None is kept that has failed. */
function depositoryTransactions({ releases }: Books, { text, world }: Call) {
  const [, , , , , , status, type, search, from, to] = text.split('|');
  const rows = releases.flatMap(({ at, isin, quantity }, place) => {
    const date = dayMonthYear(at);
    const day = date.split('-').reverse().join('');
    if (status === FAILED || (search === BY_DATE && (day < dayOf(from) || day > dayOf(to)))) return [];
    const name = world.scrips.find((scrip) => scrip.isin === isin)?.company ?? isin;
    const time = `${date} ${clockTime(at)}`;
    const id = `T${String(place + 1).padStart(7, '0')}`;
    const kind = quantity < 0 ? 'Release' : 'Hold';
    if (type === HOLDS && kind !== 'Hold') return [];
    const row = ['CDSL', Math.abs(quantity), name, time, id, '12088700', isin, kind, 'Success', 'CLIENT'];
    return [row.join('|')];
  });
  return reply('', { ResponseObject: rows.reverse().join('$') });
}

export const methods: ServiceMethods = {
  [`${TRADING}/GetStockViewCalyra`]: fromBooks(stockViewRows),
  [`${TRADING}/GetScripDetailsCalyra`]: detailsOfShare,
  [`${TRADING}/GetMyPortfolio`]: fromBooks(portfolio),
  [`${GATEWAY}/FetchMyHoldingDetails`]: fromBooks(holdingDetails),
  [`${GATEWAY}/getDPTransactionReportTable`]: fromBooksOfNamed(depositoryTransactions),
};
