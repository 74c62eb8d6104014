import type { Scrip, Texts } from '../practice/types';

/** What a device keeps of a share that was looked up; `codes` are those of the content vendors. */
export const lastVisited = (share: Scrip, codes: Texts = {}): string =>
  JSON.stringify([
    {
      ScripDet: {
        IsGlobal: '0',
        MktSegId: share.segment,
        Token: share.token,
        MapMktSegId: share.mappedSegment,
        ...codes,
      },
      Symbol: share.symbol,
      Series: share.series,
      InstrumentName: share.instrument,
      ExchangeName: share.exchange,
      ExpiryDate: 'NA',
      StrikePrice: 'NA',
      OptionType: 'NA',
      MarketLot: '1',
      PriceTick: '5',
      DecimalLocator: '100',
    },
  ]);
