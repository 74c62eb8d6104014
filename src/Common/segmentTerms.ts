import { Constants } from './constants';
import { leadingInteger } from './numbers';
import type { MappedSegmentId, SegmentId, SegmentName } from './segments';

/** Decimals for a scrip's locator, or for none; `usual` is the locator that "0" stands for. */
type Decimals = (locator: string | undefined, usual: number) => number;

const two: Decimals = () => 2;
const four: Decimals = () => 4;
const twoByHundred: Decimals = (locator) => (locator === '100' ? 2 : 4);
const fourByTenThousand: Decimals = (locator) => (locator === '10000' ? 4 : 2);
const ofCurrency: Decimals = (locator = '0', usual) => {
  const given = locator === '0' ? String(usual) : locator;
  return given === '10000' || given === '10000000' ? 4 : 2;
};
const ofDinars: Decimals = (locator) => (locator === '1000' ? 3 : locator === '10000' ? 4 : 2);
const ofLocator: Decimals = (locator) => String(leadingInteger(locator) ?? 100).length - 1;

/**
 * Prices travel as whole numbers, multiplied by the decimal locator of their scrip. The depth is written by rules of
 * its own.
 */
interface Prices {
  /** Of a scrip that names none. */
  locator: number;
  /** Of a new order, until its scrip is known. */
  inOrders: number;
  /** Without them screens show two decimals, and live prices as many as the locator has zeros. */
  decimals?: Decimals;
  depth: Decimals;
}

const PAISE: Prices = { locator: 100, inOrders: 100, depth: two };
const COMMODITY: Prices = { ...PAISE, depth: fourByTenThousand };
const GULF: Prices = { ...PAISE, depth: ofLocator };
const MSE_CASH: Prices = { ...GULF, decimals: ofLocator };
const MSE_DERIVATIVES: Prices = { ...MSE_CASH, inOrders: 10_000 };
const DINARS: Prices = { ...PAISE, decimals: ofDinars, depth: ofDinars };
const MSE_CURRENCY: Prices = { locator: 10_000, inOrders: 10_000, decimals: ofCurrency, depth: four };
const CURRENCY: Prices = { ...MSE_CURRENCY, locator: 10_000_000 };
const CURRENCY_SPOT: Prices = { ...CURRENCY, depth: twoByHundred };

/**
 * Who counts lots, not units: order entry and the books, the gain of a position, the turnover of a day or an order,
 * and what the servers tell of orders and of conversions.
 */
type LotUse = 'orders' | 'gains' | 'turnover' | 'notices' | 'conversions';

const ALL_IN_LOTS = 'orders gains turnover notices conversions';

/** `inBooks` and `inNotices` are the last codes of a validity that each of them has a name for. */
type Terms = readonly [prices: Prices, inBooks: number, inNotices: number, lots?: string];

/** What trading on a segment is like. Lists of segments that count lots have this order. */
const TERMS: Readonly<Record<SegmentName, Terms>> = {
  NSE_CASH: [PAISE, 4, 5],
  NSE_DERIVATIVES: [PAISE, 5, 4],
  BSE_CASH: [PAISE, 4, 4],
  BSE_DERIVATIVES: [PAISE, 4, 4],
  MCX_DERIVATIVES: [COMMODITY, 6, 6, ALL_IN_LOTS],
  MCX_SPOT: [COMMODITY, 5, 4, 'conversions'],
  NCDEX_DERIVATIVES: [PAISE, 5, 4, 'notices'],
  NCDEX_SPOT: [PAISE, 5, 4, 'notices'],
  NSEL_DERIVATIVES: [PAISE, 6, 6, 'orders gains turnover'],
  NSEL_SPOT: [COMMODITY, 5, 4],
  MSX_DERIVATIVES: [MSE_CURRENCY, 6, 6, ALL_IN_LOTS],
  MSX_SPOT: [MSE_CURRENCY, 5, 4, 'notices conversions'],
  NSX_DERIVATIVES: [CURRENCY, 6, 6, ALL_IN_LOTS],
  NSX_SPOT: [CURRENCY_SPOT, 5, 4, 'notices conversions'],
  BSECDX_DERIVATIVES: [CURRENCY, 6, 6, ALL_IN_LOTS],
  BSECDX_SPOT: [CURRENCY_SPOT, 5, 4, 'notices conversions'],
  DGCX_DERIVATIVES: [GULF, 6, 4, 'orders gains notices'],
  DGCX_SPOT: [GULF, 5, 4],
  BFX_DERIVATIVES: [DINARS, 6, 4, 'orders gains notices'],
  BFX_SPOT: [DINARS, 5, 4],
  UCX_DERIVATIVES: [PAISE, 6, 4, 'orders gains notices'],
  UCX_SPOT: [PAISE, 5, 4],
  MSX_CASH: [MSE_CASH, 6, 5, 'orders'],
  MSX_FAO: [MSE_DERIVATIVES, 6, 6, 'orders gains notices conversions'],
  DSE_CASH: [PAISE, 6, 6],
  NMCE_DERIVATIVES: [PAISE, 6, 6, 'notices conversions'],
  DFM_CASH: [GULF, 5, 5],
  ADX_CASH: [PAISE, 5, 5],
  OFS_IPO_BONDS: [PAISE, 4, 5],
};

const UNKNOWN: Terms = [PAISE, 5, 4];
const termsById = new Map<SegmentId, Terms>();

/** The depth knows some segments by their mapped ids as well. */
const depthById = new Map<SegmentId | MappedSegmentId, Prices>();

/** Of what is not always in paise, by the ids of both numberings: callers hold either. */
const pricesById = new Map<SegmentId | MappedSegmentId, Prices>();

for (const [name, terms] of Object.entries(TERMS) as [SegmentName, Terms][]) {
  const [prices] = terms;
  const { decimals, ...inPaise } = prices;
  termsById.set(Constants[`C_V_${name}`], terms);
  depthById.set(Constants[`C_V_${name}`], prices);
  if (!decimals) continue;
  pricesById.set(Constants[`C_V_MAPPED_${name}`], prices);
  if (decimals !== ofCurrency) depthById.set(Constants[`C_V_MAPPED_${name}`], prices);
  pricesById.set(Constants[`C_V_${name}`], decimals === ofCurrency ? prices : inPaise);
}
// by the numbering 16 is MSE or MCX derivatives
pricesById.set(Constants.C_V_MSX_FAO, { ...MSE_DERIVATIVES, decimals: ofCurrency });
// strikes that come without a locator are scaled as those of MSE
pricesById.set(Constants.C_V_MAPPED_BSECDX_DERIVATIVES, MSE_CURRENCY);
pricesById.set(Constants.C_V_MAPPED_BSECDX_SPOT, MSE_CURRENCY);

/** How prices are scaled and shown; nothing where they are in paise, whatever a scrip's locator says. */
export function pricesOn(segmentId: SegmentId | MappedSegmentId): Prices | undefined {
  return pricesById.get(segmentId);
}

export function usualLocator(segmentId: SegmentId): number {
  const [{ locator }] = termsById.get(segmentId) ?? UNKNOWN;
  return locator;
}

export function newOrderLocator(segmentId: SegmentId): number {
  const [{ inOrders }] = termsById.get(segmentId) ?? UNKNOWN;
  return inOrders;
}

export function isCurrency(segmentId: SegmentId): boolean {
  const [{ decimals }] = termsById.get(segmentId) ?? UNKNOWN;
  return decimals === ofCurrency;
}

/** Of a price in the depth. */
export function depthDecimals(segmentId: SegmentId | MappedSegmentId, locator: number): number {
  const { depth, locator: usual } = depthById.get(segmentId) ?? PAISE;
  return depth(String(locator), usual);
}

const VALIDITIES = ['', 'DAY', 'GTD', 'GTC', 'IOC', 'EOS', 'FillOrKill'];
const BSE_VALIDITIES = ['', 'EOSESS', 'EOTODY', 'EOSTLM', 'IOC'];

/** The validity of an order by its code, empty for a code that books or notices do not know on that segment. */
export function validityOn(segmentId: SegmentId, code: number, reader: 'books' | 'notices'): string {
  const [, inBooks, inNotices] = termsById.get(segmentId) ?? UNKNOWN;
  if (code > (reader === 'books' ? inBooks : inNotices)) return '';
  return (segmentId === Constants.C_V_BSE_CASH ? BSE_VALIDITIES : VALIDITIES)[code] ?? '';
}

export function lotSegments(use: LotUse): SegmentId[] {
  return [...termsById].filter(([, [, , , lots = '']]) => lots.split(' ').includes(use)).map(([id]) => id);
}
