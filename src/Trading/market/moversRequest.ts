import type { MappedSegmentId, SegmentId } from '../../Common/segments';
import type { MoversRequest } from '../../communicator/requests';
import { GetExchangeName } from '../scrips/segments';

/** A segment and a kind of contract of which there are lists of movers. */
export interface MarketChoice {
  ExchangeDesc: string;
  InstrName: string;
  MarketSegmentId: SegmentId;
  MappedMarketSegmentId: MappedSegmentId;
}

/** The market types under which an exchange lists its instruments; of options each kind of list says its own. */
const MARKET_TYPES: Record<string, { 1?: string; 2?: string; F?: string; options?: string } | undefined> = {
  NSE: { 1: 'EQUITIES', F: 'FUTURES FUTIDX FUTIVX FUTSTK', options: 'OPTIONS OPTIDX OPTSTK' },
  BSE: { 1: 'EQUITIES', F: 'FUTURES FUTIDX FUTSTK', options: 'OPTIONS OPTIDX OPTSTK' },
  MCX: { 1: 'SPOT', F: 'FUTCOM' },
  NCDEX: { 2: 'SPOT', F: 'FUTCOM' },
  NSEL: { 1: 'COM', 2: 'SPTCOM' },
  MSE: {
    1: 'EQUITIES CUR',
    F: 'FUTURES FUTIDX FUTSTK FUTCUR CURRENCY',
    options: 'OPTIONS OPTIDX OPTSTK OPTCUR',
  },
  NSECDS: { F: 'FUTCUR', options: 'OPTCUR' },
  BSECDS: { F: 'FUTCUR OPTCUR' },
  NMCE: { F: 'FUTCOM' },
  DSE: { 1: 'EQUITIES' },
  DGCX: { F: 'FUTCOM', options: 'OPTCOM' },
  UCX: { F: 'FUTCOM', options: 'OPTCOM' },
  BFX: { F: 'FUTURES FUTCOM FUTCUR FUTIDX', options: 'OPTIONS OPTCOM OPTCUR OPTIDX' },
};

/** Lists of shares are those of the exchange's leading index. */
const LEADING_INDEX: Record<string, string | undefined> = { NSE: 'Nifty 50', BSE: 'SENSEX' };

const CURRENCY_EXCHANGES = ['NSECDS', 'BSECDS'];

const isOption = (instrument: string): boolean => instrument.startsWith('OPT');
const OF_ONE_UNDERLYING = /^(FUT|OPT)(IDX|STK|IVX)$/i;

/** Contracts of several kinds come in one list: whoever wants one kind has to ask for more and to choose. */
export const isMixed = ({ MarketType }: MoversRequest, instrument: string): boolean =>
  (MarketType === 'F' && /^(FUT|OPT)/.test(instrument)) || OF_ONE_UNDERLYING.test(instrument);

/** "FUTSTK" are the futures of shares alone, "FUTURES" all of them. */
export const isOfKind = (contract: string, wanted: string): boolean =>
  OF_ONE_UNDERLYING.test(wanted)
    ? contract.toUpperCase() === wanted
    : isOption(contract) === isOption(wanted);

/** Fills in what a list is of. An instrument without lists names no segment, and nothing comes for it. */
export function aimRequest(
  request: MoversRequest,
  { MarketSegmentId }: MarketChoice,
  instrument: string,
  optionsType: '3' | 'F',
): void {
  const exchange = GetExchangeName(MarketSegmentId);
  const types = Object.entries(MARKET_TYPES[exchange] ?? {});
  const type = types.find(([, instruments]) => instruments.split(' ').includes(instrument))?.[0];
  if (type) {
    request.SegmentId = MarketSegmentId;
    request.MarketType = type === 'options' ? optionsType : type;
  }
  request.Series = LEADING_INDEX[exchange] ?? '';
  if (CURRENCY_EXCHANGES.includes(exchange)) request.MaxValue = '0';
}
