import { GetMappedMarketSegmentId } from './segments';

/** Ids of a new record are empty until somebody fills them; stored lists keep them so. */
const UNFILLED = '' as unknown as number;

/** What identifies a scrip on the wire and in every list, cache and subscription. */
export class fn_ScripKey {
  /** "0" normal, "1" global. */
  IsGlobal = '0';
  MktSegId = UNFILLED;
  Token = '';
  /** Always the mapped form of `MktSegId`. */
  MapMktSegId = UNFILLED;
}

/** A contract as screens show it and order entry needs it. The field names are part of the stored last-visited list. */
export class fn_Scrip {
  ScripDet = new fn_ScripKey();
  Symbol = '';
  Series = '';
  InstrumentName = '';
  ExchangeName = '';
  /** "26SEP2019", "NA" where there is none. */
  ExpiryDate = '';
  OptionType = '';
  MarketLot = '';
  /** In the scaled unit of the prices. */
  PriceTick = '';
  SecurityDesc = '';
  MWSecurityDesc = '';
  MWSecurityDescShort = '';
  /** In rupees, with the decimals of the scrip. */
  StrikePrice = '';
  /** Prices travel as whole numbers, multiplied by this. */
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
  Spread = '';
  FIILimit = '';
  NRILimit = '';
  Token: number | string = 0;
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
}

/** Asks the live data channel for the five best prices of a scrip. */
export class fn_BestFiveRequest {
  Scrip = new fn_Scrip();
  /** 1 subscribe, 2 unsubscribe. */
  OperationType: 1 | 2 = 1;
  /** False leaves it to the subscription store whether the request must go out. */
  ByPassRequestStore = true;
}

/** A filled key; segment ids and tokens may come as the texts of a reply. */
export function scripKey(MktSegId: number | string, Token: number | string): fn_ScripKey {
  const key = new fn_ScripKey();
  key.MktSegId = Number(MktSegId);
  key.Token = String(Token);
  key.MapMktSegId = GetMappedMarketSegmentId(key.MktSegId);
  return key;
}

type ScripIdentity = { MktSegId: number | string; Token: number | string };

/** Two records are the same scrip when segment and token agree, whether they came as number or text. */
export function sameScrip(a: ScripIdentity, b: ScripIdentity): boolean {
  return String(a.Token) === String(b.Token) && Number(a.MktSegId) === Number(b.MktSegId);
}
