/*
 * Turns the world's quotes into rows under the field names of two vendors, and ranks scrips for
 * the lists of gainers, losers and most active. A question first leads to scrips, by company,
 * contract, exchange or index; figures() then computes their values in a fixed order and rowOf()
 * pairs these with the names in NAMES. priceAnswers takes its arguments by position, quoteAnswers
 * reads them from a query. The ranking, the row builder and the segment table are shared with the
 * movers of the other vendor.
 */
import { tradeValue } from '../orders/order';
import { percentChange } from '../records';
import { isShareOfCompany } from '../scrips';
import type { Index, Quote, Scrip, World } from '../types';
import { type Answers, codeOf, companyOf, list, moment, page, type Row } from './answer';

/**
 * The keys are lower case and the lookup is exact. Where a word is not found, callers either fall
 * back to 0 or compare with undefined, which matches no scrip.
 */
export const SEGMENTS: Record<string, number> = { nse: 1, bse: 3, mcx: 5, ncdex: 7 };

/** By this the vendors know an index: its group of shares, and its own code. */
export const groupOf = (world: World, index: Index): string => String(world.indices.indexOf(index) + 1);

/**
 * Holds a quote read once, so that the values computed from it belong to the same moment.
 */
interface Priced {
  scrip: Scrip;
  quote: Quote;
  /**
   * Four places in segment 13, two elsewhere; it affects prices, not the traded value.
   */
  decimals: number;
}

const priced = (world: World, scrip: Scrip): Priced => ({
  scrip,
  quote: world.quote(scrip),
  decimals: scrip.segment === 13 ? 4 : 2,
});

/**
 * Prices in a quote are whole units of which locator make one rupee: 10050 with a locator of 100
 * gives "100.50". Differences between two prices go through here too, so they must be taken before
 * the division.
 */
const rupees = ({ scrip, decimals }: Priced, price: number) => (price / scrip.locator).toFixed(decimals);
/**
 * A lakh is 100,000, so a trade value of 2,500,000 reads "25.00".
 */
const lakhs = ({ scrip, quote }: Priced) =>
  (tradeValue(scrip, quote.volume, quote.average) / 100_000).toFixed(2);

/** The figures of a row, in the order in which the tables below name them. */
function figures(one: Priced): (string | number)[] {
  const { quote } = one;
  const price = (value: number) => rupees(one, value);
  // The first entry on each side is taken as the best. When a side of the book is empty, its
  // quantity becomes 0 and its price "0.00" instead of failing.
  const [bid, ask] = [quote.bids[0], quote.asks[0]];
  // Seventeen values whose positions are the contract with NAMES. Inserting or moving one here
  // shifts the meaning of all later names, so every line of NAMES must change with it.
  return [
    moment(quote.lastTradeAt),
    ...[quote.open, quote.high, quote.low, quote.close, quote.last, quote.last - quote.close].map(price),
    percentChange(quote),
    quote.volume,
    lakhs(one),
    quote.openInterest,
    bid?.quantity ?? 0,
    price(bid?.price ?? 0),
    ask?.quantity ?? 0,
    price(ask?.price ?? 0),
    price(quote.yearHigh),
    price(quote.yearLow),
  ];
}

/** Time, open, high, low, close, last, change, per cent, volume, value, interest, bid and offer, year; "-" for none. */
const NAMES = {
  share:
    'UpdateTime OpenPrice HighPrice LowPrice OldPrice Price PriceDifference Change Volume Value - BestBuyQuantity BestBuyPrice BestSellQuantity BestSellPrice FiftyTwoWeekHigh FiftyTwoWeekLow',
  contract:
    'UpdTime OpenPrice HighPrice LowPrice ClosePrice LTP FaOdiff FaOchange TTrdQty - OpenInterest BBuyQty BBuyPrice BSellQty BSellPrice H52WPrice L52WPrice',
  commodity: 'Trd_Date OpenPrice HPrice LPrice PrevClose ClosePrice Diff Change Volume - OI - - - - - -',
  currency:
    'updtime openprice highprice lowprice prevclose lasttrdprice pricediff perchange totaltrdqty - oi bbuyqty bbuyprice bsellqty bsellprice - -',
  index:
    'tradetime dayopen dayhigh daylow prevclose Currentprice pricediff prechange Vol_Today - - - - - - - -',
  otherShare:
    'updtime OPEN High LOW PREV_CLOSE CLOSE CHANGE PER_CHANGE VOLUME VALUE - BuyQty BuyPrice SellQty SellPrice 52WeekHigh 52WeekLow',
  otherContract:
    'UPDTIME OPENPRICE HIGHPRICE LOWPRICE CLOSEPRICE Nseltp FaOdiff FaOchange TTRDQTY - OPENINTEREST BBUYQTY BBUYPRICE BSELLQTY BSELLPRICE - -',
  otherCommodity: 'Traddate open_price high Low Prev_Price ltp Change Per_change volume value OI - - - - - -',
  otherIndex: 'UpdTime OPEN HIGH LOW PREV_CLOSE CLOSE CHANGE PER_CHANGE VOLUME VALUE - - - - - - -',
  otherMoverShare:
    '- OPEN_PRICE HIGH_PRICE LOW_PRICE PREVCLOSE CLOSE_PRICE NETCHG PERCHG VOLUME - - - - - - - -',
  otherActiveShare: '- - High Low PrevPrice Price Change PerChange Volume VALUE - - - - - - -',
  otherMoverCommodity: '- openprice high Low Prev_Price Close Change Perchange volume Value - - - - - - -',
  moverShare:
    '- open_price high_price low_price prevclose close_price netchg perchg vol_traded val_traded - bbuy_qty bbuy_price bsell_qty bsell_price - -',
  moverContract: '- - - - PrevLtp LTP FaOdiff FaOchg Qty Value - - - - - - -',
  moverCommodity: '- openprice hprice lprice prevclose closeprice diff change volume trdval - - - - - - -',
  moverCurrency:
    '- openprice highprice lowprice prevprice lasttrdprice pricediff perchange volume tradedvalue - - - - - - -',
};

/**
 * The kind chooses names, not values. Similar names can mean different things: ClosePrice is the
 * previous close under 'contract' but the last price under 'commodity', so go by position when
 * adding a kind.
 */
export function rowOf(world: World, scrip: Scrip, kind: keyof typeof NAMES): Row {
  const values = figures(priced(world, scrip));
  const names = NAMES[kind].split(' ');
  // A '-' drops its value yet keeps the count. In 'otherMoverShare' the time is skipped and
  // OPEN_PRICE still takes the second value.
  return Object.fromEntries(names.flatMap((name, place) => (name === '-' ? [] : [[name, values[place]!]])));
}

/** "26MAR2026" as "26-Mar-2026". */
const dashed = (expiry: string) =>
  `${expiry.slice(0, 2)}-${expiry[2]}${expiry.slice(3, 5).toLowerCase()}-${expiry.slice(5)}`;
/**
 * Gives the strike in rupees without padding: 2500000 with a locator of 100 becomes "25000". A
 * scrip without a strike gives '0', which contract() relies on to recognise futures.
 */
const strikeOf = ({ strike, locator }: Scrip) => (strike ? String(strike / locator) : '0');

/** A contract as the vendors name it; letters of any case. */
function contract(
  world: World,
  wanted: Record<'symbol' | 'expiry', string> & {
    segment: number;
    /**
     * Left out, it matches any instrument; the commodity questions do so.
     */
    instrument?: string | undefined;
    /**
     * In rupees, as strikeOf() writes it, not in the units of the scrip.
     */
    strike?: string | undefined;
    /**
     * Compared just for contracts with a strike, so futures may come with any type or none.
     */
    type?: string | undefined;
  },
): Scrip | undefined {
  // The default makes an undefined second text equal to the first, which turns a missing condition
  // into one that holds.
  const same = (a: string, b = a) => a.toUpperCase() === b.toUpperCase();
  // A missing strike or one that is no number becomes 0 and so asks for a contract without a
  // strike.
  const strike = Number(wanted.strike) || 0;
  // The first match wins. Case is ignored for symbol, instrument and type, but the expiry must be
  // written exactly as in the scrip, like "26MAR2026". Strikes are compared as numbers, so
  // "25000.00" finds "25000".
  return world.scrips.find(
    (scrip) =>
      scrip.segment === wanted.segment &&
      same(scrip.symbol, wanted.symbol) &&
      scrip.expiry === wanted.expiry &&
      same(scrip.instrument, wanted.instrument) &&
      Number(strikeOf(scrip)) === strike &&
      (strike === 0 || same(scrip.optionType, wanted.type)),
  );
}

/**
 * A scrip that was not found leads to a list without rows, so callers can pass on the result of a
 * search unchecked. The fields in more come last and win over those of the row.
 */
const found = (
  world: World,
  place: string,
  scrip: Scrip | undefined,
  kind: keyof typeof NAMES,
  more: Row = {},
) => list(place, scrip ? [{ ...rowOf(world, scrip, kind), ...more }] : []);

/**
 * A ratio, not a percentage: 102 against a close of 100 gives 1.02. It sorts like the per cent
 * change, and 1 is the line between risen and fallen.
 */
export const change = (world: World) => (scrip: Scrip) => world.quote(scrip).last / world.quote(scrip).close;
export const volume = (world: World) => (scrip: Scrip) => world.quote(scrip).volume;
/**
 * The same amount as in lakhs() before the division, so the ranking is finer than the two decimals
 * shown.
 */
export const value = (world: World) => (scrip: Scrip) =>
  tradeValue(scrip, world.quote(scrip).volume, world.quote(scrip).average);

/**
 * Taking the world first lets a ranking be named in a table before any world exists; ranked() then
 * binds it once.
 */
export type By = (world: World) => (scrip: Scrip) => number;
const TEN = 10;

/**
 * The default for most applies when the argument is absent. An explicit 0 gives an empty list.
 */
export function ranked(
  world: World,
  scrips: readonly Scrip[],
  by: By,
  lowestFirst = false,
  most = TEN,
): Scrip[] {
  const rank = by(world);
  // toSorted() works on a copy, which matters because index members and other lists of the world
  // are passed in directly. The highest comes first, and the factor -1 reverses that: 1.02, 1.00,
  // 0.97 becomes 0.97, 1.00, 1.02. The cut must follow the sorting.
  return scrips.toSorted((a, b) => (rank(b) - rank(a)) * (lowestFirst ? -1 : 1)).slice(0, most);
}

const nameOf = (world: World, { symbol, company }: Scrip): Row => ({
  symbol,
  co_name: company,
  co_code: codeOf(world, symbol),
});

/**
 * An exchange that SEGMENTS does not know finds no shares; a missing one means 'nse'.
 */
const sharesOf = (world: World, exchange = 'nse') =>
  world.scrips.filter(
    (scrip) => scrip.segment === SEGMENTS[exchange.toLowerCase()] && isShareOfCompany(scrip),
  );
export const futuresOf = (world: World, segment: number, instrument: string) =>
  world.scrips.filter((scrip) => scrip.segment === segment && scrip.instrument === instrument);

/**
 * Called once for each key while the table of answers is built. The function it returns does the
 * ranking anew at each question.
 */
const shares = (place: string, by: By, lowestFirst?: boolean) => (world: World, exchange?: string) =>
  list(
    place,
    ranked(world, sharesOf(world, exchange), by, lowestFirst).map((scrip) => ({
      ...nameOf(world, scrip),
      ...rowOf(world, scrip, 'moverShare'),
    })),
  );

/**
 * Covers futures on shares alone, since the instrument is fixed to FUTSTK. StrikePrice and OptType
 * are constants because a future has neither.
 */
const contracts = (place: string, by: By, lowestFirst?: boolean) => (world: World) =>
  list(
    place,
    ranked(world, futuresOf(world, 2, 'FUTSTK'), by, lowestFirst).map((scrip) => ({
      Symbol: scrip.symbol,
      InstName: scrip.instrument,
      ExpDate: dashed(scrip.expiry),
      StrikePrice: '0',
      OptType: 'XX',
      MktLot: scrip.lot,
      ...rowOf(world, scrip, 'moverContract'),
    })),
  );

const commodities =
  (place: string, by: By, lowestFirst?: boolean) =>
  (world: World, exchange = '') =>
    list(
      place,
      ranked(world, futuresOf(world, SEGMENTS[exchange.toLowerCase()] ?? 0, 'FUTCOM'), by, lowestFirst).map(
        (scrip) => ({
          symbol: scrip.symbol,
          exp_date: dashed(scrip.expiry),
          ...rowOf(world, scrip, 'moverCommodity'),
        }),
      ),
    );

/**
 * Returns bare rows, unlike its neighbours, because its two callers choose the ranking from the
 * question and put the rows under different paths.
 */
const currencies = (world: World, by: By, lowestFirst = false) =>
  ranked(world, futuresOf(world, 13, 'FUTCUR'), by, lowestFirst).map((scrip) => ({
    symbol: scrip.symbol,
    instrumentname: scrip.instrument,
    expdate: dashed(scrip.expiry),
    expirydate: dashed(scrip.expiry),
    strikeprice: '',
    optiontype: '',
    ...rowOf(world, scrip, 'moverCurrency'),
  }));

/** Shares near the highest or lowest price of a year. */
const yearly = (isHigh: boolean) => (world: World, exchange?: string) => {
  // Fits the type By, so ranked() can use it. Both ratios approach 1 at the extreme, which lets
  // highest first serve both lists: 95 under a high of 100 gives 0.95, and a low of 80 under a
  // last price of 100 gives 0.80.
  const near = (place: World) => (scrip: Scrip) => {
    const { last, yearHigh, yearLow } = place.quote(scrip);
    return isHigh ? last / yearHigh : yearLow / last;
  };
  const rows = ranked(world, sharesOf(world, exchange), near).map((scrip) => {
    const one = priced(world, scrip);
    const { quote } = one;
    return {
      CompanyName: scrip.company,
      co_code: codeOf(world, scrip.symbol),
      symbol: scrip.symbol,
      Price: rupees(one, quote.last),
      chg: rupees(one, quote.last - quote.close),
      ...(isHigh
        ? { prev_NSE52WHigh: rupees(one, quote.yearHigh) }
        : { prev_NSE52WLow: rupees(one, quote.yearLow) }),
    };
  });
  return list('stocklist.stock', rows);
};

/** Shares that began the day above or below yesterday's close, or have risen or fallen for days. */
const runners =
  (place: string, name: string, last: string, by: By, lowestFirst: boolean) =>
  (world: World, exchange?: string) =>
    list(
      place,
      ranked(world, sharesOf(world, exchange), by, lowestFirst).map((scrip) => {
        const one = priced(world, scrip);
        const { quote } = one;
        // Two field names are computed because the lists differ in them; the first also decides
        // whether the symbol or the company name is shown. An open of 105 after a close of 100
        // gives a gapupperc of "5.00".
        return {
          [name]: name === 'symbol' ? scrip.symbol : scrip.company,
          co_code: codeOf(world, scrip.symbol),
          [last]: rupees(one, quote.last),
          gapupperc: ((quote.open / quote.close - 1) * 100).toFixed(2),
          change: rupees(one, quote.last - quote.close),
          perchg: percentChange(quote),
          open_price: rupees(one, quote.open),
          high_price: rupees(one, quote.high),
          todaylow: rupees(one, quote.low),
          prevclose: rupees(one, quote.close),
        };
      }),
    );
/**
 * Compares the open with the previous close, so the order stays the same however the price moves
 * later in the day.
 */
const gap: By = (world) => (scrip) => world.quote(scrip).open / world.quote(scrip).close;

function breadthOf({ members }: Index, world: World): [up: number, down: number, same: number] {
  // Reduces each member to 1, -1 or 0, so the three counts add up to the number of members.
  const moves = members.map((scrip) => Math.sign(world.quote(scrip).last - world.quote(scrip).close));
  const count = (move: number) => moves.filter((each) => each === move).length;
  return [count(1), count(-1), count(0)];
}

/**
 * Exchange names are upper case in the scrips, so a question may use either case.
 */
const indicesOf = (world: World, exchange = '') =>
  world.indices.filter(({ scrip }) => scrip.exchange === exchange.toUpperCase());

/** Prices, what moves most, and indices, of the vendor of companies and markets. */
export const priceAnswers: Answers = {
  'Get-Quote-Details': (world, exchange, code) => {
    const company = companyOf(world, code!);
    // The link is the isin, which stays the same for a share on both exchanges. Without a company
    // the search is skipped and the answer has no rows.
    const scrip = company && sharesOf(world, exchange).find(({ isin }) => isin === company.isin);
    const name = { Symbol: company?.symbol ?? '' };
    return found(world, 'getquotedetailslist.getquotedetails', scrip, 'share', name);
  },
  'FNO-Get-Quotes': (world, instrument, symbol = '', expiry = '', type, strike) => {
    // The type comes before the strike in this question, but after it in 'Currency-Get-Quotes'.
    // All are plain texts, so the compiler would not notice a swap.
    const scrip = contract(world, { segment: 2, instrument, symbol, expiry, strike, type });
    return found(world, 'getfosummarylist.getfosummary', scrip, 'contract', { MktLot: scrip?.lot ?? 0 });
  },
  'Commodity-GetQuotes': (world, exchange = '', symbol = '', expiry = '') => {
    // No strike is given, which limits the search to contracts without one; symbol and expiry
    // settle the rest.
    const scrip = contract(world, { segment: SEGMENTS[exchange] ?? 0, symbol, expiry });
    return found(world, 'GetQuotesList.GetQuotes', scrip, 'commodity');
  },
  'Currency-Get-Quotes': (world, instrument, symbol = '', expiry = '', strike, type) => {
    const scrip = contract(world, { segment: 13, instrument, symbol, expiry, strike, type });
    // The strike is returned as the question wrote it, and stays blank for a future.
    return found(world, 'GetQuotesList.GetQuotes', scrip, 'currency', {
      strikeprice: scrip?.strike ? strike! : '',
    });
  },
  'Index-Details': (world, exchange, code) => {
    // The code here is the token of the index's scrip, whereas 'Index-Constituents' expects the
    // number from groupOf().
    const index = indicesOf(world, exchange).find(({ scrip }) => scrip.token === code);
    return found(world, 'stocklist.stock', index?.scrip, 'index');
  },

  'Equity-Top-Gainers': shares('TopGainersList.TopGainers', change),
  'Equity-Top-Losers': shares('TopLosersList.TopLosers', change, true),
  'Equity-Most-Active-Volume': shares('MostActiveVolumeList.MostActiveVolume', volume),
  'Equity-Most-Active-Value': shares('MostActiveValueList.MostActiveValue', value),
  'Equity-Volume-Gainers': shares('VolumeGainersList.VolumeGainers', volume),
  'FNO-Top-Gainers': contracts('topgainersList.topgainers', change),
  'FNO-Top-Losers': contracts('toplosersList.toplosers', change, true),
  'Most-Active-Securities-Volume': contracts(
    'MostActiveSecuritiesVolumeList.MostActiveSecuritiesVolume',
    volume,
  ),
  'Most-Active-Securities-Value': contracts('MostActiveSecuritiesValueList.MostActiveSecuritiesValue', value),
  'Commodity-Top-Gainers': commodities('TopGainersList.TopGainers', change),
  'Commodity-Top-Losers': commodities('TopLosersList.TopLosers', change, true),
  'commodity-volume-toppers': commodities('VolumeToppersList.VolumeToppers', volume),
  'commodity-value-toppers': commodities('ValueToppersList.ValueToppers', value),
  'Currency-Future-Option-Gain-Loss': (world, _, kind) =>
    list('FutureOptionGainLossList.FutureOptionGainLoss', currencies(world, change, kind === 'loser')),
  'Currency-Active-Future-Option': (world, _, kind) =>
    list('ActiveFutureOptionList.ActiveFutureOption', currencies(world, kind === 'volume' ? volume : value)),

  'ALL-High': yearly(true),
  'ALL-Low': yearly(false),
  '5-percentage-Open-Gap-Up': runners('OpenGapUpList.OpenGapUp', 'CompanyLongName', 'lastprice', gap, false),
  '5-percentage-Open-Gap-Down': runners(
    'OpenGapDownList.OpenGapDown',
    'CompanyLongName',
    'lastprice',
    gap,
    true,
  ),
  'Positive-Runners-Stocks-3-Days': runners(
    'PositiveRunnersStockList.PositiveRunnersStock',
    'symbol',
    'currprice',
    change,
    false,
  ),
  'Negative-Runners-Stocks-3-Days': runners(
    'NegativeRunnersStockList.NegativeRunnersStock',
    'symbol',
    'currprice',
    change,
    true,
  ),

  'Index-Constituents': (world, exchange, group) => {
    // The group counts through the indices of all exchanges together, so it must come from
    // groupOf() and not from a place in this filtered list.
    const index = indicesOf(world, exchange).find((each) => groupOf(world, each) === group);
    const rows = (index?.members ?? []).map((scrip) => {
      const one = priced(world, scrip);
      return {
        ...nameOf(world, scrip),
        Price: rupees(one, one.quote.last),
        prevclosePrice: rupees(one, one.quote.close),
      };
    });
    // One page of at most 100 members; the question has no page number.
    return list('stocklist.stock', page(rows, '1', '100'));
  },
  AdvancesDeclines: (world, exchange) =>
    list(
      'stocklist.stock',
      indicesOf(world, exchange).map((index) => {
        const [Advances, Declines, UnChanged] = breadthOf(index, world);
        return { Group: groupOf(world, index), Advances, Declines, UnChanged };
      }),
    ),
};

/**
 * The price serves as the previous close, and the current one is made to swing around it.
 */
const WORLD_INDICES: [name: string, continent: string, price: number][] = [
  ['FTSE 100', 'Europe', 8120.35],
  ['DAX', 'Europe', 18_440.1],
  ['CAC 40', 'Europe', 7601.55],
  ['Dow Jones', 'American', 39_210.8],
  ['Nasdaq', 'American', 16_874.25],
  ['Nikkei 225', 'Asia Pacific/Australia', 38_640.4],
  ['Hang Seng', 'Asia Pacific/Australia', 17_812.9],
  ['ASX 200', 'Asia Pacific/Australia', 7794.6],
];

/** "2026.03.26" as "26MAR2026". */
function expiryOf(text = ''): string {
  // A year with a month and day in numbers is expected. Text without dots ends as a string that
  // equals no expiry, so contract() then finds nothing.
  const [year = '', month, day] = text.split('.');
  // The date serves just to get the month's name. Leaving out the day means the 1st, which exists
  // in every month, so no date can spill into the next one: "03" gives index 2 and "MAR".
  const name = new Date(2000, Number(month) - 1).toLocaleString('en', { month: 'short' }).toUpperCase();
  return `${day}${name}${year}`;
}

/** Prices and indices of the vendor of quotes and news. */
export const quoteAnswers: Record<string, (world: World, query: URLSearchParams) => { Table: Row[] }> = {
  GetQuoteFinder(world, query) {
    const company = companyOf(world, query.get('FinCode') ?? '');
    // The first test on isin keeps out scrips that have none. With an unknown company the right
    // side is undefined, and such scrips could otherwise match it.
    const listed = world.scrips.filter(
      ({ segment, isin }) => isin && isin === company?.isin && (segment === 1 || segment === 3),
    );
    return {
      Table: listed.map((scrip) => ({
        EXCHANGE: scrip.exchange,
        symbol: scrip.symbol,
        ...rowOf(world, scrip, 'otherShare'),
      })),
    };
  },
  GetQuotes(world, query) {
    const word = (name: string) => query.get(name) ?? '';
    // The strike and type may be missing from the query; they arrive as blanks and then count as a
    // contract without a strike.
    const scrip = contract(world, {
      segment: 2,
      instrument: word('InstName'),
      symbol: word('Symbol'),
      expiry: expiryOf(word('ExpDate')),
      strike: word('StkPrice'),
      type: word('OptType'),
    });
    return { Table: scrip ? [{ MktLot: scrip.lot, ...rowOf(world, scrip, 'otherContract') }] : [] };
  },
  GetQuotes_Live(world, query) {
    const segment = SEGMENTS[(query.get('Exch') ?? '').toLowerCase()] ?? 0;
    const symbol = query.get('Symbol') ?? '';
    // The instrument is left open, so symbol and expiry find the contract, provided it has no
    // strike.
    const scrip = contract(world, { segment, symbol, expiry: expiryOf(query.get('ExpDate') ?? '') });
    return { Table: scrip ? [rowOf(world, scrip, 'otherCommodity')] : [] };
  },
  // The sine divided by 400 keeps each price within a quarter of a per cent of PREVIOUS, about
  // 20.30 for an index at 8120.35. Adding the place shifts the waves so the indices do not move in
  // step, and one swing takes a little over six minutes. INDEX_ID carries a separator, as in
  // "1,012".
  GetWorldIndices_Selected: (world) => ({
    Table: WORLD_INDICES.map(([INDEXNAME, CONTINENT, price], place) => ({
      INDEX_ID: (place + 1012).toLocaleString('en-IN'),
      INDEXNAME,
      CONTINENT,
      PRICE: (price * (1 + Math.sin(world.now() / 60_000 + place) / 400)).toFixed(2),
      PREVIOUS: price.toFixed(2),
    })),
  }),
};
