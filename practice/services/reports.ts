/*
 * Builds the reports of the back office from the books of one account: a ledger, profit and loss,
 * and the deliveries of a financial year. The report wrapper reads the request, finds the account,
 * passes its books to one of the row builders and packs the rows. The ledger walks the entries
 * themselves, while the other reports first merge settled deals through turnovers. Periods are
 * compared as texts of year, month and day. Nothing is kept between requests.
 */
import type { Books, Entry } from '../orders/books';
import { averageOf } from '../orders/holdings';
import { tradeValue } from '../orders/order';
import { Turnover } from '../orders/positions';
import { bookOf, delivers } from '../orders/settlement';
import { amount, rupees } from '../records';
import { DAY_MS, dayMonthYear } from '../time';
import { json, type PageReply, type PageRequest, type Pages, type Scrip, type World } from '../types';
import { orders } from './orders';

/** The reports of the back office. Its commodity firms have numbers that begin with "CO". */

type Asked = Record<string, string | undefined>;
type Row = Record<string, string | number>;

/**
 * A missing firm number counts as equity.
 */
const bookAsked = ({ p_FirmNumber: firm }: Asked): Entry['book'] =>
  firm?.startsWith('CO') ? 'commodity' : 'equity';

/** "31/03/2026" and a moment as 20260331. */
const dayOf = (text = '') => text.split(/[-/]/).reverse().join('');
/**
 * Texts sort like dates only while day and month have two digits. "01/04/2026" becomes 20260401,
 * but "1/4/2026" would become 202641 and sort after every day of that year.
 */
const dayAt = (at: number) => dayOf(dayMonthYear(at));

const isoDate = (at: number) => `${dayMonthYear(at).split('-').reverse().join('-')}T00:00:00`;

/**
 * Both the first and the last day belong to the period.
 */
const isWithin = (at: number, { tdStartdate, tdEnddate }: Asked) =>
  dayAt(at) >= dayOf(tdStartdate) && dayAt(at) <= dayOf(tdEnddate);

/** What came before the period is its first row. */
function ledger({ ledger: entries }: Books, asked: Asked): Row[] {
  // The row function reads this variable when it is called, so the balance must be brought up to
  // date before each row is made. After an opening balance of 100000 paise, an entry of -150000 is
  // shown as a debit of 150000 and leaves -50000. The amount loses its sign, the balance keeps it.
  let balance = 0;
  const rows: Row[] = [];
  const row = (at: number, side: string, paise: number): Row => ({
    CDRCR: side,
    DDTOFTRAN: isoDate(at),
    NDAMOUNT: paise < 0 ? amount(-paise) : '0',
    NCAMOUNT: paise < 0 ? '0' : amount(paise),
    NDRRUNNING: balance < 0 ? amount(balance) : '0',
    NCRRUNNING: balance < 0 ? '0' : amount(balance),
    NRUNNINGBALANCE: amount(balance),
  });
  const own = entries.filter(({ book }) => book === bookAsked(asked));
  const before = own.filter(({ at }) => dayAt(at) < dayOf(asked['tdStartdate']));
  balance = before.reduce((sum, { paise }) => sum + paise, 0);
  // The opening row bears the date of the last entry before the period, or of the very first entry
  // if there is none before. It relies on the entries being in order of time. A book without
  // entries gives no rows at all.
  if (own.length > 0) rows.push(row((before.at(-1) ?? own[0]!).at, 'AO', balance));
  // Counts through all entries of the book and skips those outside the period only afterwards. The
  // sixth entry thus has voucher number 000006 whatever period is asked for.
  for (const [place, { at, paise, kind, text, exchange }] of own.entries()) {
    if (!isWithin(at, asked)) continue;
    balance += paise;
    rows.push({
      ...row(at, paise < 0 ? 'D' : 'C', paise),
      CVOUCHER: `${kind}${String(place + 1).padStart(6, '0')}`,
      CDESCRIPT: text,
      CEXCHANGE: exchange,
      CCHEQUE: '',
    });
  }
  return rows;
}

/** All settled trades of a period in one turnover for each contract, and for each share wherever it was traded. */
function turnovers({ deals, stock }: Books, isAsked: (scrip: Scrip, at: number) => boolean): Turnover[] {
  const all = new Map<Scrip | string, Turnover>();
  for (const { at, turnover } of deals) {
    const { scrip } = turnover;
    if (!isAsked(scrip, at)) continue;
    // If the share is in stock, the turnover takes the scrip under which it is held, so that name
    // and quote come from there and not from the first deal.
    const held = stock.find((each) => scrip.isin && each.scrip.isin === scrip.isin);
    // The ISIN brings together one share traded in several places. Contracts without an ISIN are
    // told apart by the scrip object itself.
    const key = scrip.isin || scrip;
    // Starts from a new turnover and adds the deals to it, so that the first deal does not become
    // the running total.
    all.set(key, (all.get(key) ?? new Turnover(held?.scrip ?? scrip)).include(turnover));
  }
  return [...all.values()];
}

/**
 * Asks the settlement rule as if the product were "D", so the product a trade was really made in
 * plays no part.
 */
const isShare = (scrip: Scrip) => delivers({ scrip, product: 'D' });

/**
 * Parts that are blank are left out, so a future has no strike in its name. A strike of 250000
 * with a locator of 100 is written as 2500.
 */
const nameOf = ({ symbol, expiry, strike, optionType, locator }: Scrip) =>
  [symbol, expiry, strike ? strike / locator : '', optionType].filter(Boolean).join(' ');

/**
 * The flag splits the deals into two reports that share no scrip: shares in one, everything else
 * in the other.
 */
function profitAndLoss(ofShares: boolean) {
  return (books: Books, asked: Asked, world: World): Row[] => {
    const isAsked = (scrip: Scrip, at: number) =>
      isShare(scrip) === ofShares && bookOf(scrip) === bookAsked(asked) && isWithin(at, asked);
    return turnovers(books, isAsked).map((turnover) => {
      const { scrip, netQuantity } = turnover;
      const { last, close } = world.quote(scrip);
      const held = ofShares ? books.stock.filter((stock) => stock.scrip.isin === scrip.isin) : [];
      // The average of the stock is used only when the stock is just what the period left over.
      // With 10 held and a net of 10 it applies; with 10 held and a net of 4 the average of the
      // period's own trades is taken.
      const isHeld = held.reduce((sum, stock) => sum + stock.quantity, 0) === netQuantity;
      // A net sale is valued at what was received, hence the average of the sales.
      const traded = netQuantity < 0 ? turnover.averageSell : turnover.averageBuy;
      // what was bought before the period has its part in the price of what is left
      const average = (isHeld ? averageOf(held) : undefined) ?? traded;
      // The average is multiplied by the locator because tradeValue is given prices in the scrip's
      // own units, as the last price is: with a locator of 100, 250.50 becomes 25050. A net
      // quantity of zero shows an average of 0.
      return {
        DLASTUPDATEDATE: isoDate(world.now() - DAY_MS),
        CSCRIPNAME: nameOf(scrip),
        NNETAVERAGE: (netQuantity === 0 ? 0 : average).toFixed(2),
        NNETQTY: netQuantity,
        NMARKET: rupees(scrip, last),
        NPROLOSS: turnover.profitAt(last).toFixed(2),
        NPURCHQTY: turnover.buyQuantity,
        NPAVERAGE: turnover.averageBuy.toFixed(2),
        NSALESQTY: turnover.sellQuantity,
        NSAVERAGE: turnover.averageSell.toFixed(2),
        NMARKETVALUE: tradeValue(scrip, netQuantity, last).toFixed(2),
        NPRVCLOSEPRICE: rupees(scrip, close),
        NNETVALUE: tradeValue(scrip, netQuantity, average * scrip.locator).toFixed(2),
      };
    });
  };
}

/** Of the financial year "2025-2026". Purchases are received on the day after their trade. */
function deliveries(books: Books, { p_FinancialYear: year = '' }: Asked, world: World): Row[] {
  const [first, last] = year.split('-');
  // The year "2025-2026" runs from 01/04/2025 to 31/03/2026. Both years need four digits to
  // compare rightly with the days of the deals.
  const period = { tdStartdate: `01/04/${first}`, tdEnddate: `31/03/${last}` };
  const traded = turnovers(books, (scrip, at) => isShare(scrip) && isWithin(at, period));
  return traded.map(({ scrip, buyQuantity, sellQuantity }) => {
    const holding = books.holdings.find((each) => each.scrip.isin === scrip.isin);
    // What was bought today is not counted yet: a total of 10 with 3 from today gives 7. A share
    // that is no longer held gives 0.
    const stock = (holding?.total ?? 0) - (holding?.today ?? 0);
    // Units still on their way. With 10 bought and 3 expected, 7 are shown as delivered.
    const expected = holding?.places.SAR?.total ?? 0;
    const { last: price } = world.quote(scrip);
    return {
      CSCRIPNAME: scrip.symbol,
      NNETSTOCKS: stock,
      NMARKETRATE: rupees(scrip, price),
      NNETSTOCKBVALUE: tradeValue(scrip, stock, price).toFixed(2),
      NPURCHQTY: buyQuantity,
      NPURCHDELIVERED: buyQuantity - expected,
      NSOLDQTY: sellQuantity,
      NSALESDELIVERED: sellQuantity,
      // what the broker has still to deliver, and to receive
      NOSSETTLEMENT: expected,
      NOSSALES: 0,
    };
  });
}

/** A report travels as a text within a text within a text. */
function report(rows: (books: Books, asked: Asked, world: World) => Row[]) {
  return ({ body, world }: PageRequest): PageReply => {
    const asked = JSON.parse(body) as Asked;
    const account = world.accounts.find(({ userId }) => userId === asked['tcClientcode']);
    // An unknown client is told so in an answer of the same form, but its result is a plain
    // sentence and not a list of rows in JSON.
    const answer = account
      ? { Status: 'true', result: JSON.stringify(rows(orders(world).books(account), asked, world)) }
      : { Status: 'false', result: 'The back office does not know this client.' };
    return json(JSON.stringify(answer));
  };
}

export const pages: Pages = {
  'POST /backoffice/getFinancialstatement': report(ledger),
  'POST /backoffice/getCashGlobalreport': report(profitAndLoss(true)),
  'POST /backoffice/getDerivativeGlobalreport': report(profitAndLoss(false)),
  'POST /backoffice/getUltimateDelivery': report(deliveries),
};
