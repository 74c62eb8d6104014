import { Global } from '../../Common/Global';
import { AUCTION_INSTRUMENTS, isAuction } from '../helpers/auctions';
import { EQUITY_CONTRACTS, MCX_SCRIPS, NSE_CONTRACTS, SHARES } from './contracts';
import type { Auctions, Disclosing, ExchangeTable, Switches } from './exchangeTable';
import { orderProfiles } from './orderProfiles';
import {
  anyBracketLegAtMarket,
  anyLegAtMarket,
  bracketStopAtMarket,
  zeroPriceOrBracketStop,
} from './protection';

const NO_CONTRACT: Switches = {
  hasSeries: false,
  hasOptionType: false,
  hasExpire: false,
  hasStrikePrice: false,
  hasProdPer: false,
};
const SHARE: Switches = { ...NO_CONTRACT, hasSeries: true };
const FUTURE: Switches = { ...NO_CONTRACT, hasExpire: true };
const OPTION: Switches = { ...FUTURE, hasOptionType: true, hasStrikePrice: true };

function each(instruments: Iterable<string>, fields: Switches): Record<string, Switches> {
  return Object.fromEntries([...instruments].map((instrument) => [instrument, fields]));
}

const UNLESS_IOC: Disclosing = {
  withOrderType: () => true,
  withValidity: (validity) => validity !== 'IOC',
};
const AS_IT_IS: Disclosing = { withOrderType: () => undefined, withValidity: () => undefined };

const EQUITY_DERIVATIVES = new Set(['FUTIDX', 'FUTIVX', 'FUTSTK', 'OPTIDX', 'OPTSTK']);

const nseDerivative: Switches = { hasDiscQty: false, hasDay: false, hasCOL: true };

const NSE: ExchangeTable = {
  source: 'NSE',
  get segments(): Record<string, number> {
    const others = { EQUITIES: 1, FUTIDX: 2, FUTSTK: 2, OPTIDX: 2, OPTSTK: 2 };
    return Global.dConfigMaster['VERSION_IS_SP16B_DECODED'] === 'OFF' ? { ...others, FUTIVX: 2 } : others;
  },
  locators: { 1: 100, 2: 100 },
  get firstSwitches() {
    return { hasCOL: true, hasCOLEnabled: Global.User.IsNSEFAOCOLAllowed };
  },
  fields: {
    EQUITIES: { ...SHARE, hasCOL: false },
    ...each(['FUTIDX', 'FUTIVX', 'FUTSTK', 'FUTCUR', 'FUTINT'], { ...FUTURE, ...nseDerivative }),
  },
  otherFields: { ...OPTION, ...nseDerivative },
  disclosing: {
    withOrderType: (orderType, instrument) => orderType !== 'SL' && !EQUITY_DERIVATIVES.has(instrument),
    withValidity: (validity, instrument, orderType) =>
      validity !== 'IOC' &&
      !EQUITY_DERIVATIVES.has(instrument) &&
      !(instrument === 'EQUITIES' && orderType === 'SL'),
  },
  cancelsOnLogout: (instrument) => EQUITY_DERIVATIVES.has(instrument),
  protection: { takes: bracketStopAtMarket },
  scrips: NSE_CONTRACTS,
  orders: orderProfiles.NSE,
  statusOf: [1, 2],
  extended: 2,
  auctions: {
    segment: 1,
    sessions: [
      { name: 'Call Auction', marketType: '12' },
      { name: 'Call Auction 2', marketType: '6', fixedNumber: '6', isSpecialPreOpen: true },
    ],
  },
};

const bseDerivative: Switches = { hasProdPer: true, hasDiscQty: false, hasDay: false };

const BSE: ExchangeTable = {
  source: 'BSE',
  segments: { EQUITIES: 3, FUTIDX: 4, FUTSTK: 4, OPTIDX: 4, OPTSTK: 4 },
  locators: { 3: 100, 4: 100 },
  firstSwitches: { hasCOL: false },
  fields: {
    EQUITIES: SHARE,
    ...each(['FUTIDX', 'FUTSTK', 'FUTCUR', 'FUTINT'], { ...FUTURE, ...bseDerivative }),
  },
  otherFields: { ...OPTION, ...bseDerivative },
  disclosing: {
    withOrderType: (orderType, instrument) => orderType === 'SL' || !EQUITY_DERIVATIVES.has(instrument),
    withValidity: (validity, instrument) => validity !== 'IOC' && !EQUITY_DERIVATIVES.has(instrument),
  },
  protection: { takes: anyLegAtMarket },
  scrips: EQUITY_CONTRACTS,
  orders: orderProfiles.BSE,
  statusOf: [3, 4],
  preOpen: {
    segment: 3,
    texts: {
      10: ['SPOS Open', 'SPOS Close'],
      12: ['Matching Open', 'Matching Close'],
      13: ['SPOS Close', 'SPOS Close'],
    },
  },
};

const MCXSX: ExchangeTable = {
  source: 'MCXSX',
  segments: {
    FUTCUR: 11,
    FUTINT: 11,
    FUTIRF: 11,
    OPTCUR: 11,
    EQUITIES: 15,
    FUTIDX: 16,
    FUTSTK: 16,
    OPTIDX: 16,
    OPTSTK: 16,
    CUR: 12,
  },
  locators: { 11: 10000, 15: 100, 16: 10000 },
  firstSwitches: { hasCOL: false },
  fields: {
    EQUITIES: SHARE,
    ...each(['FUTIDX', 'FUTSTK', 'FUTCUR', 'FUTIRF', 'FUTINT'], FUTURE),
    CUR: NO_CONTRACT,
  },
  otherFields: OPTION,
  disclosing: UNLESS_IOC,
  protection: { limited: [512, 4096, 1024], takes: bracketStopAtMarket, proposesPreference: true },
  scrips: EQUITY_CONTRACTS,
  orders: orderProfiles.MCXSX,
  statusOf: [11, 15, 16],
  preOpen: {
    segment: 15,
    texts: { 10: ['SPOS Open', 'SPOS Open'], 13: ['SPOS Close', 'SPOS Close'] },
  },
};

const DSE: ExchangeTable = {
  source: 'DSE',
  segments: { EQUITIES: 17 },
  locators: { 17: 100 },
  firstSwitches: { hasCOL: false },
  fields: { EQUITIES: SHARE },
  disclosing: UNLESS_IOC,
  protection: { takes: bracketStopAtMarket, proposesPreference: true },
  scrips: EQUITY_CONTRACTS,
  orders: orderProfiles.DSE,
  statusOf: [17],
};

const BSECDS: ExchangeTable = {
  source: 'BSECDX',
  segments: { FUTCUR: 38, FUTIRD: 38, FUTIRT: 38, OPTCUR: 38, CUR: 39 },
  locators: { 38: 10000 },
  firstSwitches: { hasCOL: true, hasCOLEnabled: true },
  fields: {
    ...each(['CUR', 'EQUITIES'], { ...SHARE, hasCOL: false }),
    ...each(['FUTCUR', 'FUTIRD', 'FUTIRT'], { ...FUTURE, hasCOL: true }),
  },
  otherFields: { ...OPTION, hasCOL: true },
  disclosing: UNLESS_IOC,
  cancelsOnLogout: () => true,
  protection: { takes: anyLegAtMarket },
  scrips: EQUITY_CONTRACTS,
  orders: orderProfiles.CURRENCY,
  statusOf: [38],
};

const NSECDS: ExchangeTable = {
  source: 'NSX',
  segments: {
    FUTCUR: 13,
    FUTIRD: 13,
    FUTIRT: 13,
    FUTIRC: 13,
    OPTCUR: 13,
    INDEX: 14,
    UNDCUR: 14,
    UNDIRD: 14,
    UNDIRT: 14,
  },
  locators: { 13: 10000 },
  firstSwitches: { hasCOL: true, hasCOLEnabled: true },
  fields: {
    EQUITIES: { ...SHARE, hasCOL: false },
    ...each(['FUTIDX', 'FUTIRD', 'FUTIRT', 'FUTIRC', 'FUTCUR'], { ...FUTURE, hasCOL: true }),
    ...each(['INDEX', 'UNDCUR', 'UNDIRD', 'UNDIRT'], { ...NO_CONTRACT, hasCOL: true }),
  },
  otherFields: { ...OPTION, hasCOL: false },
  disclosing: UNLESS_IOC,
  cancelsOnLogout: () => true,
  protection: { takes: bracketStopAtMarket, proposesPreference: true },
  scrips: EQUITY_CONTRACTS,
  orders: orderProfiles.CURRENCY,
  statusOf: [13],
};

/** Offers for sale, IPOs and bonds: the form holds little more than quantity and price. */
const NSEOTS: ExchangeTable = {
  source: 'NSEOTS',
  segments: { EQUITIES: 33 },
  locators: { 33: 100 },
  firstSwitches: { hasCOL: false },
  fields: {
    EQUITIES: {
      ...SHARE,
      hasBuySell: false,
      hasOrderType: false,
      hasValidity: false,
      hasDiscQty: false,
      hasCOL: false,
      hasProductType: false,
      hasTriggerPrice: false,
    },
  },
  ignoresOrderType: (orderType) => orderType !== 'RL' && orderType !== 'SL',
  disclosing: { withOrderType: () => false, withValidity: () => undefined },
  protection: {},
  scrips: SHARES,
  orders: orderProfiles.OTS,
  statusOf: [33],
};

const commodityStart: Switches = { ...NO_CONTRACT, hasCOL: false };

const commodityAuctions = (segment: number): Auctions => ({
  segment,
  sessions: [
    { name: 'Auction Buy In', marketType: '8' },
    { name: 'Auction Sell Out', marketType: '9' },
    { name: 'Auction Trading Buy In', marketType: '10' },
    { name: 'Auction Trading Sell out', marketType: '11' },
  ],
});

const MCX: ExchangeTable = {
  source: 'MCX',
  segments: {
    FUTCOM: 5,
    AUCTSO: 5,
    AUCBI: 5,
    AUCSO: 5,
    AUCTBI: 5,
    SPOT: 6,
    COM: 6,
    OPTFUT: 5,
    FUTIDX: 5,
    OPTCOM: 5,
  },
  locators: { 5: 100 },
  firstSwitches: commodityStart,
  fields: {
    FUTCOM: FUTURE,
    ...each(AUCTION_INSTRUMENTS, { ...NO_CONTRACT, hasDiscQty: false }),
    OPTFUT: { ...OPTION, hasDiscQty: false },
  },
  otherFields: NO_CONTRACT,
  ignoresOrderType: (_orderType, instrument) => isAuction(instrument),
  disclosing: {
    withOrderType: () => true,
    withValidity: (validity, instrument) => (isAuction(instrument) ? undefined : validity !== 'IOC'),
  },
  protection: { limited: [16] },
  scrips: MCX_SCRIPS,
  orders: orderProfiles.MCX,
  statusOf: [5],
  auctions: commodityAuctions(5),
};

const NCDEX: ExchangeTable = {
  source: 'NCDEX',
  segments: { FUTCOM: 7, SPOT: 8, COM: 8, COMDTY: 7, OPTFUT: 7, FUTIDX: 7 },
  locators: { 7: 100, 8: 100 },
  firstSwitches: commodityStart,
  fields: { FUTCOM: { ...FUTURE, hasOrderType: true, hasValidity: true } },
  otherFields: { ...NO_CONTRACT, hasDiscQty: false, hasOrderType: false, hasValidity: false },
  disclosing: {
    withOrderType: (orderType, instrument) => instrument !== 'COMDTY' || orderType !== 'RL',
    withValidity: (validity, instrument) => instrument !== 'COMDTY' && validity !== 'IOC',
  },
  protection: { takes: anyBracketLegAtMarket },
  scrips: EQUITY_CONTRACTS,
  orders: orderProfiles.NCDEX,
  statusOf: [7],
};

const NMCE: ExchangeTable = {
  source: 'NMCE',
  segments: { FUTCOM: 18 },
  locators: { 18: 100 },
  firstSwitches: commodityStart,
  fields: { FUTCOM: { ...FUTURE, hasDiscQty: false } },
  disclosing: AS_IT_IS,
  protection: { takes: bracketStopAtMarket },
  scrips: EQUITY_CONTRACTS,
  orders: orderProfiles.NMCE,
  statusOf: [18],
};

const NSEL: ExchangeTable = {
  source: 'NSEL',
  segments: { SPTCOM: 9, AUCBI: 9, AUCSO: 9, AUCTBI: 9, AUCTSO: 9, COM: 10, FUTCOM: 9 },
  locators: { 9: 100 },
  firstSwitches: commodityStart,
  fields: { FUTCOM: FUTURE },
  otherFields: NO_CONTRACT,
  disclosing: UNLESS_IOC,
  protection: { takes: bracketStopAtMarket, proposesPreference: true },
  scrips: EQUITY_CONTRACTS,
  orders: orderProfiles.NSEL,
  statusOf: [9],
  auctions: commodityAuctions(9),
};

const UCX: ExchangeTable = {
  source: 'UCX',
  segments: { FUTCOM: 19, OPTCOM: 19, SPOT: 20 },
  locators: { 19: 100 },
  firstSwitches: { hasCOL: false },
  fields: { FUTCOM: FUTURE },
  otherFields: OPTION,
  disclosing: UNLESS_IOC,
  protection: { takes: bracketStopAtMarket },
  scrips: EQUITY_CONTRACTS,
  orders: orderProfiles.UCX,
  statusOf: [19],
};

const BFX: ExchangeTable = {
  source: 'BFX',
  segments: {
    FUTCOM: 25,
    OPTCOM: 25,
    FUTCUR: 25,
    OPTCUR: 25,
    FUTIDX: 25,
    OPTIDX: 25,
    COM: 26,
    SPOT: 26,
  },
  locators: { 25: 100 },
  firstSwitches: { hasCOL: false },
  fields: each(['FUTIDX', 'FUTCOM', 'FUTCUR'], FUTURE),
  otherFields: OPTION,
  disclosing: UNLESS_IOC,
  protection: { takes: zeroPriceOrBracketStop, proposesPreference: true },
  scrips: EQUITY_CONTRACTS,
  orders: orderProfiles.BFX,
  statusOf: [25],
};

/** By the names that a login lists. */
export const EXCHANGES: Readonly<Record<string, ExchangeTable | undefined>> = {
  NSE,
  BSE,
  MCX,
  NCDEX,
  NSEL,
  MSE: MCXSX,
  NMCE,
  DSE,
  NSECDS,
  BSECDS,
  UCX,
  BFX,
  'NSE-OTS': NSEOTS,
};
