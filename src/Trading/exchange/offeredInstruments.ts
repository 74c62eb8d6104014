import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { fn_HashTable } from '../../Common/HashTable';
import { leadingInteger } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import { AUCTION_INSTRUMENTS } from '../scrips/auctions';
import { isSwitchedOn } from './tradedSegments';

const CASH = '1';
const FUTURES = '2';
const OPTIONS = '3';

const EQUITY_MARKET_TYPES = {
  EQUITIES: CASH,
  FUTURES,
  FUTIDX: FUTURES,
  FUTSTK: FUTURES,
  OPTIONS,
  OPTIDX: OPTIONS,
  OPTSTK: OPTIONS,
};

const MARKET_TYPES = new Map<string, Readonly<Record<string, string>>>([
  ['NSE', { ...EQUITY_MARKET_TYPES, FUTIVX: FUTURES }],
  ['BSE', EQUITY_MARKET_TYPES],
  ['MCX', { FUTCOM: FUTURES, SPOT: CASH }],
  ['NCDEX', { FUTCOM: FUTURES, SPOT: FUTURES }],
  ['NSEL', { SPTCOM: FUTURES, COM: CASH }],
  [
    'MSE',
    { FUTCUR: FUTURES, CURRENCY: FUTURES, FUTURES, OPTCUR: OPTIONS, OPTIONS, EQUITIES: CASH, CUR: CASH },
  ],
  ['NSECDS', { FUTCUR: FUTURES, OPTCUR: OPTIONS }],
  ['BSECDS', { FUTCUR: FUTURES, OPTCUR: OPTIONS }],
  ['NMCE', { FUTCOM: FUTURES }],
  ['DSE', { EQUITIES: CASH }],
]);

/** Market type by which the server's lists tell cash, futures and options apart. */
export function GetMktType(exchange: string, instrument: string): string {
  switch (exchange) {
    case 'DGCX':
    case 'BFX':
      return instrument.startsWith('FUT') ? FUTURES : instrument.startsWith('OPT') ? OPTIONS : '';
    case 'DFM':
      return String(Constants.C_V_DFM_CASH);
    case 'ADX':
      return String(Constants.C_V_ADX_CASH);
    default: {
      const types = MARKET_TYPES.get(exchange);
      return types && Object.hasOwn(types, instrument) ? (types[instrument] ?? '') : '';
    }
  }
}

const INSTRUMENTS = {
  EQUITIES: [0, 'EQUITIES'],
  FUTURES: [1, 'FUTURES'],
  OPTIONS: [3, 'OPTIONS'],
  FUTCOM: [5, 'FUTCOM'],
  SPTCOM: [8, 'SPTCOM'],
  FUTCUR: [9, 'FUTCUR'],
  CURRENCY_FUTURES: [9, 'FUTURES'],
  FUTINT: [11, 'FUTINT'],
  OPTCUR: [12, 'OPTCUR'],
  CURRENCY_OPTIONS: [12, 'OPTIONS'],
  AUCBI: [13, 'AUCBI'],
  AUCSO: [14, 'AUCSO'],
  AUCTBI: [15, 'AUCTBI'],
  AUCTSO: [16, 'AUCTSO'],
  OPTCOM: [23, 'OPTCOM'],
} as const;
type Instrument = keyof typeof INSTRUMENTS;

/** What an exchange offers for trading: instrument id to name. */
export function GetExchangeInstruments(
  segmentId: SegmentId,
  allowed: fn_HashTable<string>,
): fn_HashTable<string> {
  const offered = new fn_HashTable<string>();
  for (const instrument of instrumentsOf(segmentId, (id) => allowed.getItem(id) === 'ON')) {
    const [id, name] = INSTRUMENTS[instrument];
    offered.Add(id, name);
  }
  return offered;
}

function instrumentsOf(segmentId: SegmentId, isOn: (segmentId: SegmentId) => boolean): Instrument[] {
  const cashAndDerivatives = (cash: number, derivatives: number): Instrument[] => [
    ...(isOn(cash) ? (['EQUITIES'] as const) : []),
    ...(isOn(derivatives) ? (['FUTURES', 'OPTIONS'] as const) : []),
  ];
  switch (segmentId) {
    case Constants.C_V_NSE_CASH:
      return cashAndDerivatives(Constants.C_V_NSE_CASH, Constants.C_V_NSE_DERIVATIVES);
    case Constants.C_V_BSE_CASH:
      return cashAndDerivatives(Constants.C_V_BSE_CASH, Constants.C_V_BSE_DERIVATIVES);
    case Constants.C_V_MSX_CASH:
      return cashAndDerivatives(Constants.C_V_MSX_CASH, Constants.C_V_MSX_FAO);
    case Constants.C_V_MCX_DERIVATIVES:
      return ['FUTCOM', ...(isSwitchedOn('INTEGRATED_MANAGER_B2') ? AUCTION_INSTRUMENTS : [])];
    case Constants.C_V_NSEL_DERIVATIVES:
      return ['SPTCOM', ...(isSwitchedOn('INTEGRATED_MANAGER_B2') ? AUCTION_INSTRUMENTS : [])];
    case Constants.C_V_NCDEX_DERIVATIVES:
    case Constants.C_V_NMCE_DERIVATIVES:
      return ['FUTCOM'];
    case Constants.C_V_MSX_DERIVATIVES:
      if (!isOn(Constants.C_V_MSX_DERIVATIVES)) return [];
      return [
        'FUTCUR',
        ...(isSwitchedOn('MCXSX_FUTINT_ACTIVE') ? (['FUTINT'] as const) : []),
        ...(isSwitchedOn('MCXSX_OPTCUR_ACTIVE') ? (['OPTCUR'] as const) : []),
      ];
    case Constants.C_V_NSX_DERIVATIVES:
    case Constants.C_V_BSECDX_DERIVATIVES:
      return isOn(segmentId) ? ['CURRENCY_FUTURES', 'CURRENCY_OPTIONS'] : [];
    case Constants.C_V_DSE_CASH:
      return ['EQUITIES'];
    case Constants.C_V_UCX_DERIVATIVES:
      return ['FUTCOM', 'OPTCOM'];
    case Constants.C_V_DGCX_DERIVATIVES:
      return isSwitchedOn('DGCX_CINNOBAR') ? ['FUTURES', 'OPTIONS'] : ['FUTCOM', 'OPTCOM'];
    case Constants.C_V_BFX_DERIVATIVES:
      return ['FUTURES', 'OPTIONS'];
    case Constants.C_V_DFM_CASH:
    case Constants.C_V_ADX_CASH:
    case Constants.C_V_OFS_IPO_BONDS:
      return isOn(segmentId) ? ['EQUITIES'] : [];
    case Constants.C_V_GBOT_DERIVATIVES:
      return isOn(Constants.C_V_GBOT_DERIVATIVES) ? ['FUTURES'] : [];
    default:
      return [];
  }
}

/** The forms of the watch list that the configuration allows. */
export function GetMKTWatchViews(): string[] {
  const views = leadingInteger(Global.dConfigMaster['MARKETWATCH_MULTIVIEW']) ?? 0;
  const allowed: string[] = [];
  if (views & 1) allowed.push('Grid');
  if (views & 2) allowed.push('Block');
  if (views & 4 && Global.CommonMethods.IsAllowedClientFacility('HEATMAP')) allowed.push('Heat Map');
  if (views & 8 && (Global.applicationType as string) === Global.DESKTOP) allowed.push('Pivot Point');
  return allowed;
}

export function GetColProfIdMktWatch(view: string): number {
  return view === 'Pivot Point' ? 7 : 3;
}
