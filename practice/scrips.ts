import { expiryText, fromWallClock, wallClock } from './time';
import type { Index, Scrip } from './types';

/** Market segments: id, mapped id, exchange, decimal locator. */
const SEGMENTS = {
  nseCash: [1, 1, 'NSE', 100],
  nseDerivatives: [2, 2, 'NSE', 100],
  bseCash: [3, 8, 'BSE', 100],
  bseDerivatives: [4, 4, 'BSE', 100],
  mcx: [5, 16, 'MCX', 100],
  mcxSpot: [6, 32, 'MCX', 100],
  ncdex: [7, 64, 'NCDEX', 100],
  ncdexSpot: [8, 128, 'NCDEX', 100],
  nsel: [9, 256, 'NSEL', 100],
  nselSpot: [10, 257, 'NSEL', 100],
  mseCurrency: [11, 1024, 'MSE', 10_000],
  nseCurrency: [13, 2048, 'NSECDS', 10_000_000],
  mseCash: [15, 512, 'MSE', 100],
  mseDerivatives: [16, 4096, 'MSE', 100],
  dseCash: [17, 8192, 'DSE', 100],
  nmce: [18, 16_384, 'NMCE', 100],
  ucx: [19, 32_768, 'UCX', 100],
  bfx: [25, 262_144, 'BFX', 10_000],
  offers: [33, 536_870_912, 'NSE-OTS', 100],
  bseCurrency: [38, 268_435_456, 'BSECDS', 10_000],
} as const;

type SegmentName = keyof typeof SEGMENTS;

export const segmentIds: readonly number[] = Object.values(SEGMENTS).map(([id]) => id);
export const segmentList = Object.values(SEGMENTS).map(([segment, mapped, exchange, locator]) => ({
  segment,
  mapped,
  exchange,
  locator,
}));

export function segmentOfMapped(mapped: number): number | undefined {
  return segmentList.find((entry) => entry.mapped === mapped)?.segment;
}

/** A scrip with the price, in rupees, that it starts from. */
export interface Listing {
  scrip: Scrip;
  price: number;
}

type Company = [symbol: string, name: string, price: number, lot: number];

/** Lot 0: it has no derivatives. */
const COMPANIES: [Company, ...Company[]] = [
  ['ABCIND', 'Abc Industries Ltd', 2450.5, 250],
  ['OMEGABNK', 'Omega Bank Ltd', 1584.2, 550],
  ['XYZPOWER', 'Xyz Power Corporation Ltd', 342.75, 1500],
  ['DELTACO', 'Delta Company Ltd', 912.4, 700],
  ['NOVASOFT', 'Nova Software Services Ltd', 3871.15, 175],
  ['ZENMOTORS', 'Zen Motors Ltd', 768.9, 750],
  ['LOTUSPHRM', 'Lotus Pharma Ltd', 1246.35, 400],
  ['KAVERISTL', "Kaveri's Steel Works Ltd", 148.6, 4000],
  ['HILLCEM', 'Hill Cements Ltd', 10240, 50],
  ['BLUETEL', 'Bluetel Communications Ltd', 1302.55, 475],
  ['ORBITFIN', 'Orbit Finance Ltd', 7015.8, 125],
  ['SAGARPORT', 'Sagar Ports Ltd', 1188.25, 800],
  ['MERAFOODS', 'Mera Foods Ltd', 2284.1, 0],
  ['TULSIAGRO', 'Tulsi Agro Products Ltd', 486.05, 0],
  ['ARYAPAINT', 'Arya Paints Ltd', 2941.7, 0],
  ['GANGATEX', 'Ganga Textiles Ltd', 64.35, 0],
  ['VEGAAUTO', 'Vega Auto Components Ltd', 1533.4, 0],
  ['PRISMGLAS', 'Prism Glass Works Ltd', 227.9, 0],
  ['INDUSHTL', 'Indus Hotels Ltd', 418.55, 0],
  ['SURYAENRG', 'Surya Energy Ltd', 55.2, 0],
  ['MALABRSHP', 'Malabar Shipyard Ltd', 1674.95, 0],
  ['KIRANGEMS', 'Kiran Gems Ltd', 92.15, 0],
  ['RAVIRAIL', 'Ravi Rail Systems Ltd', 289.65, 0],
  ['VANYAPPR', 'Vanya Paper Mills Ltd', 371.3, 0],
  ['CHAYAREAL', 'Chaya Realty Ltd', 742.85, 0],
  ['MEGHCLOUD', 'Megh Cloud Computing Ltd', 5120.6, 0],
  ['TARAMEDIA', 'Tara Media Ltd', 23.4, 0],
  ['USHAFANS', 'Usha Appliances Ltd', 1894.25, 0],
  ['NILGTEA', 'Nilgiri Tea Estates Ltd', 138.75, 0],
  ['DHRUVINS', 'Dhruv Insurance Company Ltd', 1455.9, 0],
  ['YAMUNAGAS', 'Yamuna Gas Distribution Ltd', 512.3, 0],
  ['PAVANWIND', 'Pavan Wind Turbines Ltd', 41.85, 0],
  ['SHAKTICHM', 'Shakti Chemicals Ltd', 3320.45, 0],
  ['ANANDMILK', 'Anand Dairy Ltd', 268.1, 0],
  ['VIJAYTYRE', 'Vijay Tyres Ltd', 408.95, 0],
  ['ASHAHOSP', 'Asha Hospitals Ltd', 6188.7, 0],
  ['LEELAJWLS', 'Leela Jewels Ltd', 3412.2, 0],
  ['TRIDENTLG', 'Trident Logistics Ltd', 894.6, 0],
  ['MAYABREW', 'Maya Breweries Ltd', 2077.35, 0],
  ['GOPALFERT', 'Gopal Fertilisers Ltd', 176.45, 0],
  ['NEERWATER', 'Neer Water Technologies Ltd', 634.8, 0],
  ['RATHINFRA', 'Rath Infrastructure Ltd', 83.55, 0],
  ['SETUBRIDG', 'Setu Engineering Ltd', 1269.1, 0],
  ['UDAYSECUR', 'Uday Securities Ltd', 519.75, 0],
  ['VISHWASHP', 'Vishwa Shipping Ltd', 212.25, 0],
  ['AGNISAFE', 'Agni Safety Systems Ltd', 98.4, 0],
  ['CHETAKBIK', 'Chetak Bikes Ltd', 4820.15, 0],
  ['MITRAELEC', 'Mitra Electronics Ltd', 1112.65, 0],
  ['PRITHVIMN', 'Prithvi Minerals Ltd', 445.5, 0],
  ['RANGDYES', 'Rang Dyes Ltd', 757.2, 0],
];

/** Where BSE has another symbol for the same share. */
const ON_BSE: Readonly<Record<string, string | undefined>> = { KAVERISTL: 'KAVERI' };

/** NSE counts the prices of cheap shares by the paisa; BSE does not. */
const FINE_BELOW = 100;

/** Of a company's bond, which trades beside the share under its symbol. */
const BOND = 'N5';

export const isShareOfCompany = ({ instrument, series }: Scrip) =>
  instrument === 'EQUITIES' && series !== BOND;

/** Index, symbol of its derivatives, price, lot, distance of strikes. */
const INDEX_DERIVATIVES: [segment: SegmentName, symbol: string, price: number, lot: number, step: number][] =
  [
    ['nseDerivatives', 'NIFTY', 24_812.35, 75, 50],
    ['nseDerivatives', 'NIFTYBANK', 53_104.6, 35, 100],
    ['bseDerivatives', 'SENSEX', 81_330.45, 20, 100],
    ['mseDerivatives', 'SX40', 28_410.2, 25, 100],
  ];

/** Symbol, price in rupees, lot, tick in hundredths. */
const COMMODITIES: [
  segment: SegmentName,
  spot: SegmentName | null,
  symbol: string,
  name: string,
  price: number,
  lot: number,
  tick: number,
][] = [
  ['mcx', 'mcxSpot', 'GOLD', 'Gold 1 kg', 98_450, 100, 100],
  ['mcx', 'mcxSpot', 'SILVER', 'Silver 30 kg', 112_300, 30, 100],
  ['mcx', 'mcxSpot', 'CRUDEOIL', 'Crude oil', 5_720, 100, 100],
  ['mcx', 'mcxSpot', 'NATURALGAS', 'Natural gas', 268.4, 1250, 10],
  ['mcx', 'mcxSpot', 'COPPER', 'Copper', 884.25, 25, 5],
  ['ncdex', 'ncdexSpot', 'GUARSEED', 'Guar seed', 5_284, 5, 100],
  ['ncdex', 'ncdexSpot', 'JEERA', 'Jeera', 19_860, 3, 500],
  ['ncdex', 'ncdexSpot', 'TURMERIC', 'Turmeric', 13_942, 5, 200],
  ['nsel', 'nselSpot', 'GUARGUM', 'Guar gum', 10_420, 1, 100],
  ['nmce', null, 'RUBBER', 'Rubber', 18_640, 1, 100],
  ['ucx', null, 'COTTONCAKE', 'Cotton seed oil cake', 3_015, 10, 100],
];

/** A lot of 25 quintals, priced by the kilogram. */
const FACTORS: Record<string, Scrip['factors'] | undefined> = { COPPER: [10, 1, 100, 10] };

const CURRENCIES: [symbol: string, name: string, price: number][] = [
  ['USDINR', 'US dollar in rupees', 86.415],
  ['EURINR', 'Euro in rupees', 100.2825],
  ['GBPINR', 'Pound sterling in rupees', 116.74],
];

const NEAR_STRIKES = 8;

const OPTION_TYPES = ['CE', 'PE'] as const;

/** A share that nothing more is known of. */
export const PLAIN_SHARE = {
  symbol: '',
  company: '',
  instrument: 'EQUITIES',
  series: '',
  expiry: '',
  strike: 0,
  optionType: '',
  lot: 1,
  factors: [1, 1, 1, 1],
  tick: 5,
  locator: 100,
  isin: '',
  assetToken: '',
} as const satisfies Partial<Scrip>;

export function makeListings(now: number): Listing[] {
  const listings: Listing[] = [];
  const nextToken = new Map<SegmentName, number>();

  function add(name: SegmentName, price: number, details: Partial<Scrip>): Scrip {
    const [segment, mappedSegment, exchange, locator] = SEGMENTS[name];
    const token = nextToken.get(name) ?? (name === 'bseCash' ? 500_001 : segment * 1000 + 1);
    nextToken.set(name, token + 1);
    const listed: Scrip = {
      ...PLAIN_SHARE,
      segment,
      mappedSegment,
      exchange,
      token: String(token),
      locator,
      ...details,
    };
    // many an answer looks through thousands of them, and a copy is read in a tenth of the time
    const scrip = { ...listed };
    listings.push({ scrip, price });
    return scrip;
  }

  const months = monthlyExpiries(now, 3);

  function addFutures(
    name: SegmentName,
    instrument: string,
    price: number,
    base: Partial<Scrip>,
    expiries = months,
  ) {
    expiries.forEach((expiry, month) => {
      add(name, price * (1 + 0.005 * (month + 1)), { ...base, instrument, expiry: expiryText(expiry) });
    });
  }

  function addOptions(
    name: SegmentName,
    instrument: string,
    price: number,
    step: number,
    strikes: number,
    base: Partial<Scrip>,
    expiries: number[],
    /** So many on each side are listed already. */
    listed = -1,
  ) {
    const locator = SEGMENTS[name][3];
    const middle = Math.round(price / step) * step;
    for (const expiry of expiries) {
      const years = (expiry - now) / (365 * 86_400_000);
      for (let n = -strikes; n <= strikes; n++) {
        if (Math.abs(n) <= listed) continue;
        const strike = middle + n * step;
        for (const optionType of OPTION_TYPES) {
          const inner = Math.max(0, optionType === 'CE' ? price - strike : strike - price);
          const outer =
            price * 0.06 * Math.sqrt(years) * Math.exp(-(((strike - price) / (price * 0.05)) ** 2));
          const tick = (base.tick ?? 5) / locator;
          add(name, Math.max(tick, inner + outer), {
            ...base,
            instrument,
            optionType,
            expiry: expiryText(expiry),
            strike: Math.round(strike * locator),
          });
        }
      }
    }
  }

  COMPANIES.forEach(([symbol, company, price, lot], place) => {
    const isin = `INE${String(700 + place)}P0101${place % 10}`;
    const series = place % 17 === 16 ? 'BE' : 'EQ';
    const nse = add('nseCash', price, { symbol, company, isin, series, tick: price < FINE_BELOW ? 1 : 5 });
    const other = { symbol: ON_BSE[symbol] ?? symbol, company, isin, series: place < 30 ? 'A' : 'B' };
    add('bseCash', price * 1.0004, other);
    if (place < 6) add('mseCash', price * 0.9992, { symbol, company, isin, series: 'EQ' });
    if (place < 3) add('dseCash', price, { symbol, company, isin, series: 'EQ' });
    if (lot === 0) return;
    const derivative = { symbol, company, lot, assetToken: nse.token };
    addFutures('nseDerivatives', 'FUTSTK', price, derivative);
    const step = strikeStep(price);
    addOptions('nseDerivatives', 'OPTSTK', price, step, 4, derivative, months.slice(0, 2));
  });

  const weeks = [...new Set([...weeklyExpiries(now, 2), ...months])].sort();
  for (const [name, symbol, price, lot, step] of INDEX_DERIVATIVES) {
    const derivative = { symbol, company: symbol, lot, assetToken: indexTokenOf(symbol) };
    addFutures(name, 'FUTIDX', price, derivative);
    const expiries = name === 'nseDerivatives' ? weeks : months.slice(0, 2);
    addOptions(name, 'OPTIDX', price, step, NEAR_STRIKES, derivative, expiries);
  }

  for (const [name, spotName, symbol, company, price, lot, tick] of COMMODITIES) {
    const factors = FACTORS[symbol] ?? PLAIN_SHARE.factors;
    const spot = spotName && add(spotName, price, { symbol, company, instrument: 'COM', tick, lot, factors });
    const base = { symbol, company, lot, factors, tick, assetToken: spot?.token ?? '' };
    addFutures(name, 'FUTCOM', price, base);
    if (symbol === 'GOLD' || symbol === 'CRUDEOIL') {
      addOptions(name, 'OPTFUT', price, strikeStep(price), 4, base, months.slice(0, 1));
    }
  }

  for (const name of ['nseCurrency', 'bseCurrency', 'mseCurrency', 'bfx'] as const) {
    for (const [symbol, company, price] of CURRENCIES) {
      const tick = SEGMENTS[name][3] / 400;
      const base = { symbol, company, lot: 1000, tick };
      addFutures(name, 'FUTCUR', price, base);
      if (symbol === 'USDINR' && name !== 'bfx')
        addOptions(name, 'OPTCUR', price, 0.25, 4, base, months.slice(0, 2));
    }
  }

  const gold = { symbol: 'GOLD', company: 'Gold 1 kg', lot: 100, tick: 100 };
  addOptions('mcx', 'OPTCOM', 98_450, 1000, 4, gold, months.slice(0, 1));
  addFutures('mcx', 'FUTIDX', 18_240.5, { symbol: 'METALIDX', company: 'Metal index', lot: 50 });
  const guar = { symbol: 'GUARSEED', company: 'Guar seed', lot: 5, tick: 100 };
  addOptions('ncdex', 'OPTFUT', 5_284, 100, 4, guar, months.slice(0, 1));
  addFutures('ncdex', 'FUTIDX', 2_310.45, { symbol: 'AGRIIDX', company: 'Index of crops', lot: 10 });

  // last, so that whoever looks for an option of an index finds one near its price first
  for (const [name, symbol, price, lot, step] of INDEX_DERIVATIVES)
    if (name === 'nseDerivatives') {
      const derivative = { symbol, company: symbol, lot, assetToken: indexTokenOf(symbol) };
      addOptions(name, 'OPTIDX', price, step, 100, derivative, weeks, NEAR_STRIKES);
    }

  const [[symbol, company, price, lot]] = COMPANIES;
  const onBse = {
    symbol,
    company,
    lot,
    assetToken: listings.find(({ scrip }) => scrip.segment === 3)!.scrip.token,
  };
  addFutures('bseDerivatives', 'FUTSTK', price * 1.0004, onBse);
  for (const [name, instrument] of [
    ['nseCurrency', 'FUTIRC'],
    ['mseCurrency', 'FUTIRF'],
  ] as const) {
    const tick = SEGMENTS[name][3] / 400;
    addFutures(name, instrument, 99.42, { symbol: '679GS2034', company: '6.79% GS 2034', lot: 2000, tick });
  }

  const bond = { symbol: 'LOTUSPHRM', company: 'Lotus Pharma Ltd 9.1% 2031', series: BOND };
  add('nseCash', 1012.4, { ...bond, isin: 'INE706P07011' });
  add('offers', 480, { symbol: 'MERAFOODS', company: 'Mera Foods Ltd', series: 'IS', isin: 'INE712P01012' });
  add('offers', 128, { symbol: 'GOPALFERT', company: 'Gopal Fertilisers Ltd', series: 'RS' });
  return listings;
}

const INDICES: [
  segment: SegmentName,
  token: string,
  name: string,
  price: number,
  first: number,
  last: number,
  /** The segment of its members, where that is another. */
  futures?: SegmentName,
][] = [
  ['nseCash', '26000', 'Nifty 50', 24_812.35, 0, 50],
  ['nseCash', '26009', 'Nifty Bank', 53_104.6, 1, 11],
  ['nseCash', '26008', 'Nifty IT', 38_220.15, 4, 30],
  ['nseCash', '26017', 'India VIX', 13.4075, 0, 0],
  ['bseCash', '19000', 'SENSEX', 81_330.45, 0, 30],
  ['bseCash', '19001', 'BSE 100', 25_702.8, 0, 50],
  ['mcxSpot', '61001', 'MCX METAL', 18_240.5, 0, 6, 'mcx'],
  ['ncdexSpot', '81001', 'NCDEX AGRI', 2_310.45, 0, 6, 'ncdex'],
];

function indexTokenOf(symbol: string): string {
  const names: Record<string, string> = { NIFTY: 'Nifty 50', NIFTYBANK: 'Nifty Bank', SENSEX: 'SENSEX' };
  return INDICES.find(([, , name]) => name === names[symbol])?.[1] ?? '';
}

export function makeIndices(scrips: readonly Scrip[]): { index: Index; price: number }[] {
  return INDICES.map(([segmentName, token, name, price, first, last, futures]) => {
    const [segment, mappedSegment, exchange] = SEGMENTS[segmentName];
    const [home] = SEGMENTS[futures ?? segmentName];
    const members = scrips
      .filter((scrip) => scrip.segment === home && scrip.optionType === '')
      .slice(first, last);
    const scrip: Scrip = {
      segment,
      mappedSegment,
      exchange,
      token,
      symbol: name,
      company: name,
      instrument: 'INDEX',
      series: '',
      expiry: '',
      strike: 0,
      optionType: '',
      lot: 1,
      factors: [1, 1, 1, 1],
      tick: 1,
      locator: name === 'India VIX' ? 10_000 : 100,
      isin: '',
      assetToken: '',
    };
    return { price, index: { name, scrip, members } };
  });
}

function strikeStep(price: number): number {
  const steps = [1, 2.5, 5, 10, 20, 50, 100, 250, 500, 1000, 2500];
  return steps.find((step) => step >= price / 80) ?? 5000;
}

/** The last Thursday of this and the coming months, from today on. */
function monthlyExpiries(now: number, count: number): number[] {
  const expiries: number[] = [];
  const { year, month } = wallClock(now);
  for (let ahead = 0; expiries.length < count; ahead++) {
    const lastDay = new Date(Date.UTC(year, month + ahead, 0));
    const day = lastDay.getUTCDate() - ((lastDay.getUTCDay() + 3) % 7);
    const expiry = fromWallClock(lastDay.getUTCFullYear(), lastDay.getUTCMonth() + 1, day, 15, 30);
    if (expiry >= now) expiries.push(expiry);
  }
  return expiries;
}

function weeklyExpiries(now: number, count: number): number[] {
  const { year, month, day, weekday } = wallClock(now);
  const first = fromWallClock(year, month, day + ((4 - weekday + 7) % 7), 15, 30);
  const start = first >= now ? first : first + 7 * 86_400_000;
  return Array.from({ length: count }, (_, week) => start + week * 7 * 86_400_000);
}
