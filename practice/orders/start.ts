import { toTick } from '../prices';
import { seededRandom, seedOf } from '../random';
import { DAY_MS, dayMonthYear, wallClock } from '../time';
import type { Scrip, World } from '../types';
import type { Books, Entry, Stock } from './books';
import { DELISTED } from './holdings';
import { type Side, tradeValue } from './order';
import { Turnover } from './positions';
import { bookOf, chargesOf, toPaise } from './settlement';

/** Segment, symbol, with the series of a bond, and quantity; where they lie, and whether they were bought here. */
type Share = [segment: number, symbol: string, quantity: number, more?: Partial<Stock>, isGift?: boolean];

const FIRST_CLIENT: Share[] = [
  [1, 'ABCIND', 40],
  [1, 'OMEGABNK', 65],
  [1, 'LOTUSPHRM', 100, { place: 'NSDL' }, true],
  [1, 'LOTUSPHRM N5', 30],
  [1, 'KAVERISTL', 500, { blocked: 120 }],
  [3, 'DELTACO', 25],
];
const OTHERS: Share[] = [
  [1, 'XYZPOWER', 120],
  [1, 'NOVASOFT', 15, { place: 'NSDL' }],
  [1, 'TULSIAGRO', 80, { blocked: 20 }],
  [1, 'GANGATEX', 1200, { place: 'NSDL' }, true],
  [1, 'LOTUSPHRM', 20],
  [1, 'LOTUSPHRM N5', 10],
];

type Contract = [segment: number, instrument: string, symbol: string, quantity: number];

const CARRIED: Contract[] = [
  [2, 'FUTSTK', 'ABCIND', 250],
  [2, 'OPTIDX', 'NIFTY', -75],
  [5, 'FUTCOM', 'NATURALGAS', 1],
];

/** Bought and sold again, one a month in turn. */
const TRADED: Contract[] = [
  [1, 'EQUITIES', 'BLUETEL', 60],
  [2, 'FUTSTK', 'DELTACO', 700],
  [1, 'EQUITIES', 'ARYAPAINT', 30],
  [5, 'FUTCOM', 'CRUDEOIL', 1],
];

const LEAST_BALANCE = 300_000_00;
const ROUND_SUM = 50_000_00;

/** The past of one client: his shares, positions and ledger are what its trades have left. */
export function fillBooks(books: Books, world: World): void {
  const random = seededRandom(seedOf(books.account.userId, world.seed));
  const now = world.now();
  const isFirst = books.account === world.accounts[0];
  const entries: Entry[] = [];

  const find = (segment: number, instrument: string, symbol: string) =>
    world.scrips.find(
      (scrip) =>
        scrip.segment === segment &&
        scrip.instrument === instrument &&
        [scrip.symbol, `${scrip.symbol} ${scrip.series}`].includes(symbol),
    )!;
  const priceOf = (scrip: Scrip, range: number) =>
    toTick(world.quote(scrip).close * (1 + (random() - 0.6) * range), scrip.tick);

  function trade(
    daysAgo: number,
    scrip: Scrip,
    product: string,
    sides: [Side, quantity: number, price: number][],
  ) {
    const at = workingDay(now - daysAgo * DAY_MS);
    const turnover = new Turnover(scrip);
    for (const [side, quantity, price] of sides)
      turnover.add(side, quantity, tradeValue(scrip, quantity, price));
    const charges = chargesOf(turnover);
    books.deals.push({ at, product, charges, turnover });
    if (scrip.isin && turnover.netQuantity < 0)
      books.releases.push({ at, isin: scrip.isin, quantity: -turnover.netQuantity });
    return { at, turnover, charges };
  }

  function bill({ at, turnover, charges }: ReturnType<typeof trade>, rupees = -turnover.netValue) {
    const { scrip } = turnover;
    entries.push({
      at,
      text: `Bill of ${dayMonthYear(at)}`,
      paise: toPaise(rupees) - charges,
      kind: 'BL',
      book: bookOf(scrip),
      exchange: scrip.exchange,
    });
  }

  for (const [segment, symbol, quantity, more, isGift] of isFirst ? FIRST_CLIENT : OTHERS) {
    const scrip = find(segment, 'EQUITIES', symbol);
    const price = priceOf(scrip, 0.4);
    if (!isGift) bill(trade(20 + Math.floor(random() * 150), scrip, 'D', [['B', quantity, price]]));
    const stock = books.hold(scrip, quantity, { ...more, price: isGift ? undefined : price / scrip.locator });
    stock.blocked = more?.blocked ?? 0;
  }
  if (!isFirst) {
    // a bonus issue costs nothing
    books.hold(find(1, 'EQUITIES', 'XYZPOWER'), 60, { price: 0 });
    books.hold(DELISTED, 200, { price: 45.5 });
  }

  for (const [segment, instrument, symbol, quantity] of isFirst ? CARRIED : CARRIED.slice(0, 1)) {
    const scrip = find(segment, instrument, symbol);
    const { close } = world.quote(scrip);
    const side = quantity < 0 ? 'S' : 'B';
    const opened = trade(2, scrip, 'D', [[side, Math.abs(quantity), priceOf(scrip, 0.03)]]);
    bill(opened, opened.turnover.profitAt(close));
    const position = books.positions.of(scrip, 'D');
    position.today.include(opened.turnover);
    position.carry(close);
  }

  const months = isFirst ? monthsOfThreeYears(now) : 5;
  for (let month = months; month > 0; month--) {
    const [segment, instrument, symbol, quantity] = TRADED[month % TRADED.length]!;
    const scrip = find(segment, instrument, symbol);
    const price = priceOf(scrip, 0.1);
    const later = toTick(price * (0.98 + random() * 0.06), scrip.tick);
    const daysAgo = month * 30 - 10;
    if (segment === 1) {
      bill(trade(daysAgo + 6, scrip, 'D', [['B', quantity, price]]));
      bill(trade(daysAgo, scrip, 'D', [['S', quantity, later]]));
    } else {
      const sides: [Side, number, number][] = [
        ['B', quantity, price],
        ['S', quantity, later],
      ];
      bill(trade(daysAgo, scrip, 'M', sides));
    }
    const at = workingDay(now - (daysAgo - 4) * DAY_MS);
    const text = 'Depository charges';
    entries.push({ at, text, paise: -29_50, kind: 'JV', book: 'equity', exchange: '' });
  }
  for (const list of [books.deals, books.releases]) list.sort((one, other) => one.at - other.at);
  payFor(books, entries);
}

/** He pays in before his balance grows small, and takes out what he doesn't need. */
function payFor(books: Books, entries: readonly Entry[]): void {
  let balance = 0;
  for (const entry of [...entries].sort((one, other) => one.at - other.at)) {
    const { at } = entry;
    const spare = balance + entry.paise - LEAST_BALANCE;
    const paid = spare < 0 ? Math.ceil(-spare / ROUND_SUM) * ROUND_SUM : 0;
    const taken = spare > LEAST_BALANCE ? ROUND_SUM : 0;
    if (paid) books.post('Payment from HDFC Bank', paid, { at });
    if (taken) books.post('Withdrawal to HDFC Bank', -taken, { at });
    books.ledger.push(entry);
    balance += paid - taken + entry.paise;
  }
}

function workingDay(ms: number): number {
  const { weekday } = wallClock(ms);
  return ms - (weekday === 0 ? 2 : weekday === 6 ? 1 : 0) * DAY_MS;
}

/** Since the April with which the year before last began. */
function monthsOfThreeYears(now: number): number {
  return 24 + ((wallClock(now).month + 8) % 12);
}
