import { Global } from '../../Common/Global';
import { fn_HashTable } from '../../Common/HashTable';
import { AUCTION_INSTRUMENTS } from '../scrips/auctions';
import { isSwitchedOn, type SegmentSet } from './tradedSegments';

/** What one exchange lists as soon as one of the segments is allowed. */
type Offer = readonly [exchange: string, segments: readonly number[], instruments: readonly string[]];

/** The instruments of each exchange, joined by "$". */
type InstrumentLists = fn_HashTable<string>;

const EQUITIES = ['EQUITIES'];
const EQUITY_DERIVATIVES = ['FUTIDX', 'FUTSTK', 'OPTIDX', 'OPTSTK'];

function nseDerivatives(): string[] {
  const hasVolatilityFutures = Global.dConfigMaster['VERSION_IS_SP16B_DECODED'] === 'OFF';
  return hasVolatilityFutures ? ['FUTIDX', 'FUTIVX', 'FUTSTK', 'OPTIDX', 'OPTSTK'] : EQUITY_DERIVATIVES;
}

function mseCurrency(): string[] {
  const instruments = ['FUTCUR', 'FUTIRF'];
  if (isSwitchedOn('MCXSX_FUTINT_ACTIVE')) instruments.push('FUTINT');
  if (isSwitchedOn('MCXSX_OPTCUR_ACTIVE')) instruments.push('OPTCUR');
  return [...instruments, 'CUR'];
}

function auctions(): string[] {
  return isSwitchedOn('INTEGRATED_MANAGER_B2') ? [...AUCTION_INSTRUMENTS] : [];
}

function nselAuctions(): string[] {
  return isSwitchedOn('INTEGRATED_MANAGER_B2') ? ['FUTCOM', ...auctions()] : [];
}

/** What a client may look up: spot instruments too, and the shares that lie under allowed derivatives. */
export function lookUpInstruments(allowed: SegmentSet): InstrumentLists {
  return listed(allowed, [
    ['NSE', [1, 2], EQUITIES],
    ['NSE', [2], nseDerivatives()],
    ['BSE', [3, 4], EQUITIES],
    ['BSE', [4], EQUITY_DERIVATIVES],
    ['MCX', [5], ['FUTCOM', 'SPOT', 'OPTFUT', 'FUTIDX', 'OPTCOM', ...auctions()]],
    ['NCDEX', [7], ['FUTCOM', 'COMDTY', 'SPOT', 'OPTFUT', 'FUTIDX']],
    ['NSEL', [9], ['SPTCOM', 'COM', ...nselAuctions()]],
    ['MSE', [15, 16], EQUITIES],
    ['MSE', [11], mseCurrency()],
    ['MSE', [16], EQUITY_DERIVATIVES],
    [
      'NSECDS',
      [13],
      ['FUTCUR', 'FUTIRD', 'FUTIRT', 'FUTIRC', 'OPTCUR', 'INDEX', 'UNDCUR', 'UNDIRD', 'UNDIRT'],
    ],
    ['BSECDS', [38], ['FUTCUR', 'FUTIRD', 'FUTIRT', 'OPTCUR', 'CUR']],
    ['NMCE', [18], ['FUTCOM']],
    ['DSE', [17], EQUITIES],
    ['BFX', [25], ['FUTCOM', 'OPTCOM', 'SPOT', 'FUTCUR', 'OPTCUR', 'FUTIDX', 'OPTIDX']],
    ['DGCX', [21], ['FUTCOM', 'FUTCUR', 'OPTCOM', 'SPOT']],
    ['UCX', [19], ['FUTCOM', 'OPTCOM', 'SPOT']],
    ['NSE-OTS', [33], EQUITIES],
  ]);
}

/** What a client may place orders in. */
export function orderInstruments(allowed: SegmentSet): InstrumentLists {
  return listed(allowed, [
    ['NSE', [1], EQUITIES],
    ['NSE', [2], nseDerivatives()],
    ['BSE', [3], EQUITIES],
    ['BSE', [4], EQUITY_DERIVATIVES],
    ['MCX', [5], ['FUTCOM', 'OPTFUT', 'OPTCOM', 'FUTIDX', ...auctions()]],
    ['NCDEX', [7], ['FUTCOM', 'OPTFUT', 'FUTIDX', 'COMDTY']],
    ['NSEL', [9], ['SPTCOM', ...nselAuctions()]],
    ['MSE', [15], EQUITIES],
    ['MSE', [16], EQUITY_DERIVATIVES],
    ['MSE', [11], mseCurrency()],
    ['NSECDS', [13], ['FUTCUR', 'FUTIRD', 'FUTIRT', 'FUTIRC', 'OPTCUR']],
    ['BSECDS', [38], ['FUTCUR', 'FUTIRD', 'FUTIRT', 'OPTCUR']],
    ['NMCE', [18], ['FUTCOM']],
    ['DSE', [17], EQUITIES],
    ['BFX', [25], ['FUTCOM', 'OPTCOM', 'FUTCUR', 'OPTCUR', 'FUTIDX', 'OPTIDX']],
    ['DGCX', [21], ['FUTCOM', 'OPTCOM', 'FUTCUR', 'OPTCUR', 'SPOT', 'FUTIDX', 'FUTSTK']],
    ['UCX', [19], ['FUTCOM', 'OPTCOM']],
    ['NSE-OTS', [33], EQUITIES],
  ]);
}

function listed(allowed: SegmentSet, offers: readonly Offer[]): InstrumentLists {
  const lists = new fn_HashTable<string>();
  for (const [exchange, segments, instruments] of offers) {
    if (!segments.some((id) => allowed.has(String(id)))) continue;
    const earlier = lists.getItem(exchange);
    lists.Add(exchange, [...(earlier === undefined ? [] : [earlier]), ...instruments].join('$'));
  }
  return lists;
}
