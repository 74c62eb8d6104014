import type { Paise, Rupees } from '../Common/numbers';
import type { MappedSegmentId, SegmentId } from '../Common/segments';

/** Ids and tokens arrive as texts or numbers; `sameId` compares them. */
export type Id<Number extends number = number> = string | Number;

/** All that the channel reads of a scrip key. */
export interface ScripId {
  MktSegId: Id<SegmentId>;
  Token: Id;
}

/** Ids of a new record are empty until somebody fills them; stored lists keep them so. */
const UNFILLED = '' as unknown as number;

/** What identifies a scrip on the wire and in every list, cache and subscription: segment id and token. */
export class fn_ScripKey {
  /** "1" for a global scrip. */
  IsGlobal = '0';
  MktSegId: SegmentId = UNFILLED;
  Token = '';
  /** The same segment as a single bit. */
  MapMktSegId: MappedSegmentId = UNFILLED;
  /** The content vendor's code of the company, where it is known. */
  declare CMOTCode?: Id;
}

/**
 * One instrument that the application shows or trades. The last visited scrips are kept on the device
 * under these field names.
 */
export class fn_Scrip {
  ScripDet = new fn_ScripKey();
  Symbol = '';
  Series = '';
  InstrumentName = '';
  ExchangeName = '';
  ExpiryDate = '';
  OptionType = '';
  MarketLot = '';
  /** In the scaled unit of the scrip's prices. */
  PriceTick: Paise<string> = '';
  SecurityDesc = '';
  MWSecurityDesc = '';
  MWSecurityDescShort = '';
  /** In rupees. */
  StrikePrice: Rupees<string> = '';
  DecimalLocator = '';
  PriceFormat = '';
  ISIN = '';
  SPOS = '';
  POS = '';
  IsGlobal = '';
  OrderType = '';
  Quantity = 0;
  Price = 0;
  ProductType = '';
  AssetToken = '';
  /** "1" or "2" for a spread contract, whose prices may be negative. */
  Spread = '';
  FIILimit = '';
  NRILimit = '';
  Token: Id = 0;
  MarginTypeIndicator = '';
  DisplaySymbol = '';
  DisplaySeries = '';
  DisplayExchange = '';
  DisplayInstrument = '';
  DisplayExpiryDate = '';
  DisplayStrikePrice = '';
  DisplayOptionType = '';
  ExchangeColorCss = '';
  isIndex = false;
  ControlType = '';
  declare CMOTCode?: Id;
}
