import { fn_HashTable } from '../../Common/HashTable';
import type { Paise, Rupees } from '../../Common/numbers';
import type { MappedSegmentId, SegmentId } from '../../Common/segments';
import type { Id } from '../scrips/scrip';

/** A value as a form or a book holds it: "1,500", 1500, or nothing. */
export type Entered<Number extends number = number> = string | Number | undefined;
export type Flag = string | number | boolean | undefined;

/**
 * What order entry, the books and bulk orders know of an order. The rules objects check it, and the exchange
 * manager turns it into the request that leaves the device.
 */
export interface OrderDetailValues {
  SelOperation: string;
  SelExchange: string;
  SelInstrument: string;
  SelSymbol: string;
  SelSeries: string;
  SelExpire: string;
  SelStrikePrice: Entered;
  SelOptionType: string;
  MarketSegmentId: Entered<SegmentId>;
  MapMarketSegmentId: Entered<MappedSegmentId>;
  SelToken: Entered;
  SelMarketLot: Entered;
  SelPriceTick: Paise<Id> | undefined;
  SelDecimalloc: Entered;

  /** "RL", "RL MKT", "SL", "SL MKT" or "CA". */
  SelOrderTypes: string;
  SelValidity: string;
  SelDay: Entered;
  /** What the client confirms. */
  LastDay: Date | undefined;
  /** The order stands, and ends on the day on which it was to end anyway. */
  KeepsLastDay: boolean;
  /** The product as clients read it: the login may have renamed it. */
  SelProduct: string;
  SelQty: Entered;
  SelDiscQty: Entered;
  SelPrice: Rupees<Id> | undefined;
  SelTriggerPrice: Rupees<Id> | undefined;
  SelProdPer: Entered;
  SelCOL: Flag;
  SelMPMFFlag: Entered;
  IsSpread: Flag;

  ModifyFlag: boolean;
  CancelFlag: boolean;
  IsExit: boolean;
  IsGTD: boolean;
  PageSource: Entered;
  /** Empty for a new order. */
  GatewayOrderNo: Entered;
  ClientOrderNumber: Entered;
  ExchangeOrderNo: Entered;
  OrderTime: Entered;
  AMOID: string;
  ParticipantID: string;
  FIILimit: Entered;
  NRILimit: Entered;
  RecoId: Entered;
  SelEDISReqRefNo: string;

  MarketStatus: string;
  /** "1" while the scrip takes part in the special pre-open session. */
  SPOS: Entered;
  POS: Entered;

  MPSuccessFailure: boolean;
  /** 1 asks for a limit price of the second leg, 3 for a market price. */
  MPTradingAllowed: Entered;
  MPDPRFlag: Entered;
  MPBasePrice: Entered;
  MPExpiryValue: Entered;
  MPStrikePriceValue: Entered;
  MPLTP: Entered;
  MPClosePrice: Entered;
  /** The day's price band. */
  MPLowPr: Entered;
  MPHighPr: Entered;
  MPActualLowPr: Entered;
  MPActualHighPr: Entered;
  MPLimitPriceLowRange: Entered;
  MPLimitPriceHighRange: Entered;
  MPTriggerPriceLowRange: Entered;
  MPTriggerPriceHighRange: Entered;
  MPTriggerPriceAnyRange: readonly [low: Entered, high: Entered];
  /** Of an order that stands, while its ranges are not known: where its stop loss would close the position at once. */
  LegFiresAt: number | undefined;
  IsFirstLegDone: boolean;
  KeepsStopTrigger: boolean;
  MPOrderType: string;
  MPPrice: Entered;
  MPTriggerPrice: Entered;
  UnderlyingLTP: Entered;
  /** Best bid and best offer. */
  BuyPrice: Entered;
  SellPrice: Entered;

  SLOrderPrice: Entered;
  SLTriggerPrice: Entered;
  ProfitOrderPrice: Entered;
  ProfitPriceLowRange: Entered;
  ProfitPriceHighRange: Entered;
  TrailingSL: boolean;
  SLJumpPrice: Entered;
  LTPJumpPrice: Entered;
  BracketOrderId: Entered;
  BOGatewayOrderNo: Entered;
  LegIndicator: Entered;
  /** Bits for what a modification changes: price, quantity, stop loss, jumps, profit, trailing. */
  BOModifyTerms: Entered;

  ChkCutOff: boolean;
  hasCutOff: boolean;
  IsCutOffAllowed: Entered;
  CapPrice: Entered;
  FloorPrice: Entered;
  IsSetPrice: Entered;
  SetPrice: Entered;
  /** "FULL", "FIXED" or empty. */
  SelMargin: string;
}

/** The dictionary `dcOrderDetails`. Reading through `items` gives each key its type. */
export type OrderDetails = fn_HashTable<unknown> & { readonly items: Partial<OrderDetailValues> };

/** Fills the dictionary with keys that exist: a misspelt one would go unnoticed all the way to the exchange. */
export function orderDetails(values: Partial<OrderDetailValues> = {}): OrderDetails {
  const details = new fn_HashTable<unknown>();
  for (const [key, value] of Object.entries(values)) details.Add(key, value);
  return details as OrderDetails;
}
