import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import type { SegmentId } from '../../Common/segments';
import { AUCTION_INSTRUMENTS, isAuction } from '../scrips/auctions';
import { EQUITY_CONTRACTS, MCX_SCRIPS, NSE_CONTRACTS, SHARES } from './contracts';
import type { Auctions, Disclosing, ExchangeTable, Switches } from './exchangeTable';
import { orderProfiles } from './orderProfiles';
import {
  anyBracketLegAtMarket,
  anyLegAtMarket,
  bracketStopAtMarket,
  zeroPriceOrBracketStop,
} from './protection';

const {
  C_V_BFX_DERIVATIVES: BFX_DERIVATIVES,
  C_V_BFX_SPOT: BFX_SPOT,
  C_V_BSECDX_DERIVATIVES: BSECDX_DERIVATIVES,
  C_V_BSECDX_SPOT: BSECDX_SPOT,
  C_V_BSE_CASH: BSE_CASH,
  C_V_BSE_DERIVATIVES: BSE_DERIVATIVES,
  C_V_DSE_CASH: DSE_CASH,
  C_V_MAPPED_MCX_DERIVATIVES: MAPPED_MCX_DERIVATIVES,
  C_V_MAPPED_MSX_CASH: MAPPED_MSX_CASH,
  C_V_MAPPED_MSX_DERIVATIVES: MAPPED_MSX_DERIVATIVES,
  C_V_MAPPED_MSX_FAO: MAPPED_MSX_FAO,
  C_V_MCX_DERIVATIVES: MCX_DERIVATIVES,
  C_V_MCX_SPOT: MCX_SPOT,
  C_V_MSX_CASH: MSX_CASH,
  C_V_MSX_DERIVATIVES: MSX_DERIVATIVES,
  C_V_MSX_FAO: MSX_FAO,
  C_V_MSX_SPOT: MSX_SPOT,
  C_V_NCDEX_DERIVATIVES: NCDEX_DERIVATIVES,
  C_V_NCDEX_SPOT: NCDEX_SPOT,
  C_V_NMCE_DERIVATIVES: NMCE_DERIVATIVES,
  C_V_NSEL_DERIVATIVES: NSEL_DERIVATIVES,
  C_V_NSEL_SPOT: NSEL_SPOT,
  C_V_NSE_CASH: NSE_CASH,
  C_V_NSE_DERIVATIVES: NSE_DERIVATIVES,
  C_V_NSX_DERIVATIVES: NSX_DERIVATIVES,
  C_V_NSX_SPOT: NSX_SPOT,
  C_V_OFS_IPO_BONDS: OFS_IPO_BONDS,
  C_V_UCX_DERIVATIVES: UCX_DERIVATIVES,
  C_V_UCX_SPOT: UCX_SPOT,
} = Constants;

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
  get segments(): Record<string, SegmentId> {
    const others = {
      EQUITIES: NSE_CASH,
      FUTIDX: NSE_DERIVATIVES,
      FUTSTK: NSE_DERIVATIVES,
      OPTIDX: NSE_DERIVATIVES,
      OPTSTK: NSE_DERIVATIVES,
    };
    return Global.dConfigMaster['VERSION_IS_SP16B_DECODED'] === 'OFF'
      ? { ...others, FUTIVX: NSE_DERIVATIVES }
      : others;
  },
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
  statusOf: [NSE_CASH, NSE_DERIVATIVES],
  extended: NSE_DERIVATIVES,
  auctions: {
    segment: NSE_CASH,
    sessions: [
      { name: 'Call Auction', marketType: '12' },
      { name: 'Call Auction 2', marketType: '6', fixedNumber: '6', isSpecialPreOpen: true },
    ],
  },
};

const bseDerivative: Switches = { hasProdPer: true, hasDiscQty: false, hasDay: false };

const BSE: ExchangeTable = {
  source: 'BSE',
  segments: {
    EQUITIES: BSE_CASH,
    FUTIDX: BSE_DERIVATIVES,
    FUTSTK: BSE_DERIVATIVES,
    OPTIDX: BSE_DERIVATIVES,
    OPTSTK: BSE_DERIVATIVES,
  },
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
  statusOf: [BSE_CASH, BSE_DERIVATIVES],
  preOpen: {
    segment: BSE_CASH,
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
    FUTCUR: MSX_DERIVATIVES,
    FUTINT: MSX_DERIVATIVES,
    FUTIRF: MSX_DERIVATIVES,
    OPTCUR: MSX_DERIVATIVES,
    EQUITIES: MSX_CASH,
    FUTIDX: MSX_FAO,
    FUTSTK: MSX_FAO,
    OPTIDX: MSX_FAO,
    OPTSTK: MSX_FAO,
    CUR: MSX_SPOT,
  },
  firstSwitches: { hasCOL: false },
  fields: {
    EQUITIES: SHARE,
    ...each(['FUTIDX', 'FUTSTK', 'FUTCUR', 'FUTIRF', 'FUTINT'], FUTURE),
    CUR: NO_CONTRACT,
  },
  otherFields: OPTION,
  disclosing: UNLESS_IOC,
  protection: {
    limited: [MAPPED_MSX_CASH, MAPPED_MSX_FAO, MAPPED_MSX_DERIVATIVES],
    takes: bracketStopAtMarket,
    proposesPreference: true,
  },
  scrips: EQUITY_CONTRACTS,
  orders: orderProfiles.MCXSX,
  statusOf: [MSX_DERIVATIVES, MSX_CASH, MSX_FAO],
  preOpen: {
    segment: MSX_CASH,
    texts: { 10: ['SPOS Open', 'SPOS Open'], 13: ['SPOS Close', 'SPOS Close'] },
  },
};

const DSE: ExchangeTable = {
  source: 'DSE',
  segments: { EQUITIES: DSE_CASH },
  firstSwitches: { hasCOL: false },
  fields: { EQUITIES: SHARE },
  disclosing: UNLESS_IOC,
  protection: { takes: bracketStopAtMarket, proposesPreference: true },
  scrips: EQUITY_CONTRACTS,
  orders: orderProfiles.DSE,
  statusOf: [DSE_CASH],
};

const BSECDS: ExchangeTable = {
  source: 'BSECDX',
  segments: {
    FUTCUR: BSECDX_DERIVATIVES,
    FUTIRD: BSECDX_DERIVATIVES,
    FUTIRT: BSECDX_DERIVATIVES,
    OPTCUR: BSECDX_DERIVATIVES,
    CUR: BSECDX_SPOT,
  },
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
  statusOf: [BSECDX_DERIVATIVES],
};

const NSECDS: ExchangeTable = {
  source: 'NSX',
  segments: {
    FUTCUR: NSX_DERIVATIVES,
    FUTIRD: NSX_DERIVATIVES,
    FUTIRT: NSX_DERIVATIVES,
    FUTIRC: NSX_DERIVATIVES,
    OPTCUR: NSX_DERIVATIVES,
    INDEX: NSX_SPOT,
    UNDCUR: NSX_SPOT,
    UNDIRD: NSX_SPOT,
    UNDIRT: NSX_SPOT,
  },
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
  statusOf: [NSX_DERIVATIVES],
};

/** Offers for sale, IPOs and bonds: the form holds little more than quantity and price. */
const NSEOTS: ExchangeTable = {
  source: 'NSEOTS',
  segments: { EQUITIES: OFS_IPO_BONDS },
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
  statusOf: [OFS_IPO_BONDS],
};

const commodityStart: Switches = { ...NO_CONTRACT, hasCOL: false };

const commodityAuctions = (segment: SegmentId): Auctions => ({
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
    FUTCOM: MCX_DERIVATIVES,
    AUCTSO: MCX_DERIVATIVES,
    AUCBI: MCX_DERIVATIVES,
    AUCSO: MCX_DERIVATIVES,
    AUCTBI: MCX_DERIVATIVES,
    SPOT: MCX_SPOT,
    COM: MCX_SPOT,
    OPTFUT: MCX_DERIVATIVES,
    FUTIDX: MCX_DERIVATIVES,
    OPTCOM: MCX_DERIVATIVES,
  },
  firstSwitches: commodityStart,
  fields: {
    FUTCOM: FUTURE,
    ...each(AUCTION_INSTRUMENTS, { ...NO_CONTRACT, hasDiscQty: false }),
    FUTIDX: FUTURE,
    ...each(['OPTFUT', 'OPTCOM'], { ...OPTION, hasDiscQty: false }),
  },
  otherFields: NO_CONTRACT,
  ignoresOrderType: (_orderType, instrument) => isAuction(instrument),
  disclosing: {
    withOrderType: () => true,
    withValidity: (validity, instrument) => (isAuction(instrument) ? undefined : validity !== 'IOC'),
  },
  protection: { limited: [MAPPED_MCX_DERIVATIVES] },
  scrips: MCX_SCRIPS,
  orders: orderProfiles.MCX,
  statusOf: [MCX_DERIVATIVES],
  auctions: commodityAuctions(MCX_DERIVATIVES),
};

const NCDEX: ExchangeTable = {
  source: 'NCDEX',
  segments: {
    FUTCOM: NCDEX_DERIVATIVES,
    SPOT: NCDEX_SPOT,
    COM: NCDEX_SPOT,
    COMDTY: NCDEX_DERIVATIVES,
    OPTFUT: NCDEX_DERIVATIVES,
    FUTIDX: NCDEX_DERIVATIVES,
  },
  firstSwitches: commodityStart,
  fields: {
    ...each(['FUTCOM', 'FUTIDX'], { ...FUTURE, hasOrderType: true, hasValidity: true }),
    OPTFUT: { ...OPTION, hasOrderType: true, hasValidity: true },
  },
  otherFields: { ...NO_CONTRACT, hasDiscQty: false, hasOrderType: false, hasValidity: false },
  disclosing: {
    withOrderType: (orderType, instrument) => instrument !== 'COMDTY' || orderType !== 'RL',
    withValidity: (validity, instrument) => instrument !== 'COMDTY' && validity !== 'IOC',
  },
  protection: { takes: anyBracketLegAtMarket },
  scrips: EQUITY_CONTRACTS,
  orders: orderProfiles.NCDEX,
  statusOf: [NCDEX_DERIVATIVES],
  pricedOf: [NCDEX_DERIVATIVES, NCDEX_SPOT],
};

const NMCE: ExchangeTable = {
  source: 'NMCE',
  segments: { FUTCOM: NMCE_DERIVATIVES },
  firstSwitches: commodityStart,
  fields: { FUTCOM: { ...FUTURE, hasDiscQty: false } },
  disclosing: AS_IT_IS,
  protection: { takes: bracketStopAtMarket },
  scrips: EQUITY_CONTRACTS,
  orders: orderProfiles.NMCE,
  statusOf: [NMCE_DERIVATIVES],
};

const NSEL: ExchangeTable = {
  source: 'NSEL',
  segments: {
    SPTCOM: NSEL_DERIVATIVES,
    AUCBI: NSEL_DERIVATIVES,
    AUCSO: NSEL_DERIVATIVES,
    AUCTBI: NSEL_DERIVATIVES,
    AUCTSO: NSEL_DERIVATIVES,
    COM: NSEL_SPOT,
    FUTCOM: NSEL_DERIVATIVES,
  },
  firstSwitches: commodityStart,
  fields: { FUTCOM: FUTURE },
  otherFields: NO_CONTRACT,
  disclosing: UNLESS_IOC,
  protection: { takes: bracketStopAtMarket, proposesPreference: true },
  scrips: EQUITY_CONTRACTS,
  orders: orderProfiles.NSEL,
  statusOf: [NSEL_DERIVATIVES],
  auctions: commodityAuctions(NSEL_DERIVATIVES),
};

const UCX: ExchangeTable = {
  source: 'UCX',
  segments: { FUTCOM: UCX_DERIVATIVES, OPTCOM: UCX_DERIVATIVES, SPOT: UCX_SPOT },
  firstSwitches: { hasCOL: false },
  fields: { FUTCOM: FUTURE },
  otherFields: OPTION,
  disclosing: UNLESS_IOC,
  protection: { takes: bracketStopAtMarket },
  scrips: EQUITY_CONTRACTS,
  orders: orderProfiles.UCX,
  statusOf: [UCX_DERIVATIVES],
};

const BFX: ExchangeTable = {
  source: 'BFX',
  segments: {
    FUTCOM: BFX_DERIVATIVES,
    OPTCOM: BFX_DERIVATIVES,
    FUTCUR: BFX_DERIVATIVES,
    OPTCUR: BFX_DERIVATIVES,
    FUTIDX: BFX_DERIVATIVES,
    OPTIDX: BFX_DERIVATIVES,
    COM: BFX_SPOT,
    SPOT: BFX_SPOT,
  },
  firstSwitches: { hasCOL: false },
  fields: each(['FUTIDX', 'FUTCOM', 'FUTCUR'], FUTURE),
  otherFields: OPTION,
  disclosing: UNLESS_IOC,
  protection: { takes: zeroPriceOrBracketStop, proposesPreference: true },
  scrips: EQUITY_CONTRACTS,
  orders: orderProfiles.BFX,
  statusOf: [BFX_DERIVATIVES],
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
