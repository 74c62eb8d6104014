// No screen uses this yet: what moves most, as the vendor of quotes and news lists it.
import { AccordService } from './accord';
import { columnsOf, type Names } from './figures';
import type { MoversVendor } from './movers';

/** What his rows call each figure. The most active shares have names of their own. */
const NAMES: Record<string, Names | undefined> = columnsOf(
  ['EQUITIES', 'FUTSTK', 'FUTCOM', 'active'],
  `
  TradedPrice    CLOSE_PRICE LTP     Close      Price
  PrevClosePrice PREVCLOSE   PrevLtp Prev_Price PrevPrice
  PercentChanged PERCHG      FaOchg  Perchange  PerChange
  NetChangeInRs  NETCHG      FaOdiff Change     Change
  OpenPrice      OPEN_PRICE  -       openprice  -
  HighPrice      HIGH_PRICE  -       high       High
  LowPrice       LOW_PRICE   -       Low        Low
  Value          -           Value   Value      VALUE
`,
);

/** His codes of the leading indices: lists of shares are those of their members. */
const INDICES: Record<string, string | undefined> = { NSE: '123', BSE: '1' };

const lists: MoversVendor['lists'] = {
  EQUITIES: {
    TGLRES: [
      ({ exchange, rows }) =>
        AccordService.getEQTopGainnerLoser({ exchange, type: 'Gain', index: INDICES[exchange], rows }),
      ({ exchange, rows }) =>
        AccordService.getEQTopGainnerLoser({ exchange, type: 'Lose', index: INDICES[exchange], rows }),
    ],
    MASRES: [
      ({ exchange, rows }) =>
        AccordService.getEQMostActiveByVolume({ exchange, index: INDICES[exchange], rows }),
      ({ exchange, rows }) =>
        AccordService.getEQMostActiveByValue({ exchange, index: INDICES[exchange], rows }),
    ],
  },
  FUTSTK: {
    TGLRES: [
      ({ rows }) => AccordService.getFNOTopGainnerLoser({ type: 'G', rows }),
      ({ rows }) => AccordService.getFNOTopGainnerLoser({ type: 'L', rows }),
    ],
    MASRES: [
      ({ rows }) => AccordService.getFNOMostActive({ type: 'vol', rows }),
      ({ rows }) => AccordService.getFNOMostActive({ type: 'val', rows }),
    ],
  },
  FUTCOM: {
    TGLRES: [
      ({ exchange, rows }) => AccordService.getCommodityGainnerLoser({ exchange, type: 'G', rows }),
      ({ exchange, rows }) => AccordService.getCommodityGainnerLoser({ exchange, type: 'L', rows }),
    ],
    MASRES: [
      ({ exchange, rows }) => AccordService.getCommodityMostActive({ exchange, type: 'vol', rows }),
      ({ exchange, rows }) => AccordService.getCommodityMostActive({ exchange, type: 'val', rows }),
    ],
  },
};

/** To be handed to `askForMovers`. */
export const accordMovers: MoversVendor = {
  lists,
  names: (instrument, topic) =>
    NAMES[topic === 'MASRES' && instrument === 'EQUITIES' ? 'active' : instrument],
};
