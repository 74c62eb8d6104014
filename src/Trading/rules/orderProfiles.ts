import { Constants } from '../../Common/constants';
import type { SegmentId } from '../../Common/segments';
import {
  type ContractKinds,
  EQUITY_CONTRACTS,
  lotFuture,
  lotOption,
  NSE_CONTRACTS,
  SHARES,
} from './contracts';
import {
  aQuarter,
  aTenth,
  aTenthOfSharesOrAllLots,
  type DisclosedShare,
  mcxsxShare,
  theWholeQuantity,
} from './disclosedQuantity';

/**
 * What an exchange's order check differs in; the checks themselves stand once, in `orderChecks`. Where an
 * exchange's own rules are not known its profile is the lenient one: its server refuses what is wrong.
 */
export interface OrderProfile {
  contracts: ContractKinds;
  caption(instrument: string): string;
  /** Of a scrip that names none. */
  locator: number;
  /** Quantities must be whole multiples of the market lot. */
  lotMultiples?: true;
  disclosedShare?: DisclosedShare;
  /** Segments whose messages show the price tick in rupees. */
  rupeeTicks?: readonly SegmentId[];
  tooManyDecimals: { price: string; trigger: string };
  /** The first leg of a bracket order may be done while its other legs are still open. */
  modifiedBracketMayBeZero?: true;
  /** A range that the order does not carry allows nothing; elsewhere it allows everything. */
  needsLegRange?: true;
  /** A stop loss without a trigger is also measured against its price. */
  comparesZeroTrigger?: true;
  /** An order entry session of its own, whose orders must be IOC. */
  callAuction?: true;
  /** Good-till-date orders of shares. */
  equityGtd?: true;
  days: 'given' | 'one to seven' | 'until expiry';
  stopLossIoc: 'refused' | 'derivatives only' | 'accepted';
  refusesSpot?: true;
  /** Buy-in and sell-out auctions. */
  auctions?: true;
  /** Products that wait for the open market. */
  sessionProducts?: true;
  legValidities: { regular: readonly string[]; any: readonly string[] };
  /** Neither an option's underlying nor what a modification changes is looked at. */
  plainLegs?: true;
  /** Offers for sale: buy only, between floor and cap or at the cut-off price. */
  bids?: true;
}

const pieces = (): string => Constants.CONST_QTY_CAPTION;
const lots = (): string => Constants.CONST_LOT_CAPTION;
const piecesOfShares = (instrument: string): string => (instrument === 'EQUITIES' ? pieces() : lots());

const DAY_ORDERS = { regular: ['DAY'], any: ['DAY', 'EOSESS'] };

const NSE: OrderProfile = {
  contracts: NSE_CONTRACTS,
  caption: piecesOfShares,
  locator: 100,
  lotMultiples: true,
  disclosedShare: aTenthOfSharesOrAllLots,
  tooManyDecimals: { price: 'TSVK61', trigger: 'TSVK68' },
  callAuction: true,
  equityGtd: true,
  days: 'given',
  stopLossIoc: 'derivatives only',
  sessionProducts: true,
  legValidities: DAY_ORDERS,
};

/** Bracket orders of shares carry the validity "EOTODY" here. */
const BSE_DAY_ORDERS = ['DAY', 'EOSESS', 'EOTODY'];

const BSE: OrderProfile = {
  ...NSE,
  contracts: EQUITY_CONTRACTS,
  callAuction: undefined,
  stopLossIoc: 'accepted',
  legValidities: { regular: BSE_DAY_ORDERS, any: BSE_DAY_ORDERS },
};

const DSE: OrderProfile = { ...BSE, equityGtd: undefined };

const OTS: OrderProfile = {
  ...DSE,
  contracts: SHARES,
  caption: pieces,
  sessionProducts: undefined,
  bids: true,
};

const MCXSX: OrderProfile = {
  contracts: { ...SHARES, FUTCUR: lotFuture, FUTINT: lotFuture, FUTIRF: lotFuture, OPTCUR: lotOption },
  caption: lots,
  locator: 10000,
  disclosedShare: mcxsxShare,
  rupeeTicks: [11],
  tooManyDecimals: { price: 'TSVK60', trigger: 'TSVK67' },
  modifiedBracketMayBeZero: true,
  callAuction: true,
  days: 'until expiry',
  stopLossIoc: 'refused',
  legValidities: DAY_ORDERS,
};

const CURRENCY: OrderProfile = {
  ...MCXSX,
  contracts: {
    FUTCUR: lotFuture,
    FUTIRD: lotFuture,
    FUTIRT: lotFuture,
    FUTIRC: lotFuture,
    OPTCUR: lotOption,
  },
  disclosedShare: undefined,
  rupeeTicks: [13, 38],
  stopLossIoc: 'accepted',
};

const UCX: OrderProfile = {
  contracts: { FUTCOM: lotFuture },
  caption: lots,
  locator: 100,
  disclosedShare: aQuarter,
  tooManyDecimals: { price: 'TSVK61', trigger: 'TSVK68' },
  modifiedBracketMayBeZero: true,
  needsLegRange: true,
  comparesZeroTrigger: true,
  days: 'one to seven',
  stopLossIoc: 'refused',
  legValidities: DAY_ORDERS,
};

const NMCE: OrderProfile = {
  ...UCX,
  disclosedShare: theWholeQuantity,
  comparesZeroTrigger: undefined,
  plainLegs: true,
};

const NSEL: OrderProfile = {
  ...UCX,
  disclosedShare: aTenth,
  modifiedBracketMayBeZero: undefined,
  comparesZeroTrigger: undefined,
  refusesSpot: true,
  auctions: true,
};

const NCDEX: OrderProfile = { ...UCX, disclosedShare: undefined, stopLossIoc: 'accepted' };

const MCX: OrderProfile = { ...NCDEX, contracts: { FUTCOM: lotFuture, OPTFUT: lotOption }, auctions: true };

const BFX: OrderProfile = {
  ...NCDEX,
  contracts: {
    FUTCOM: lotFuture,
    FUTCUR: lotFuture,
    FUTIDX: lotFuture,
    OPTCOM: lotOption,
    OPTCUR: lotOption,
    OPTIDX: lotOption,
  },
};

export const orderProfiles = { NSE, BSE, DSE, OTS, MCXSX, CURRENCY, UCX, NMCE, NSEL, NCDEX, MCX, BFX };
