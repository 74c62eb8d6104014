import type { Paise, Rupees } from '../Common/numbers';
import type { MappedSegmentId, SegmentId } from '../Common/segments';
import type { Figure } from './records';
import type { Awaited } from './requestEndings';
import type { Id } from './scrip';

let requests = 0;

/**
 * `OEREQ`: a new order, a modification or a cancellation on its way to the trading service.
 * The exchange manager fills it; prices are in rupees, and the channel scales them by `DecimalLocator`.
 */
export class fn_OrderEntryRequest implements Awaited {
  /** Every copy keeps it: what is heard of its order finds the request by it, see `orderNumbers.ts`. */
  Key = ++requests;
  OrderSide = '';
  Exchange = '';
  Instrument = '';
  Symbol = '';
  Series = '';
  ExpDate = '';
  StrikePrice: Rupees<Figure> = '';
  OptionType = '';
  /** 1 limit, 2 market, 3 stop-loss, 4 stop-loss market, 11 call auction. */
  OrderType: Figure = '';
  Qty: Figure = '';
  Price: Rupees<Figure> = '';
  DiscQty: Figure = '';
  TriggerPrice: Rupees<Figure> = '';
  /** "M", "D", "MF", "PT", "AM", "AD", "MP" or "B". */
  ProductType = '';
  Validity: Figure = '';
  Days: Figure = '';
  ProtPerc: Figure = '';
  DecimalLocator: Figure = 100;
  InstrumentID = '';
  MapMktSegID: Id<MappedSegmentId> = '';
  MarketSegID: Id<SegmentId> = '';
  ClientOrderNumber: Figure = '';
  MarketLot: Figure = '';
  PriceTick: Paise<Figure> = '';
  TokenNo: Figure = '';
  AMOID = '';
  ExchangeOrderNo: Figure = '';
  /** Empty for a new order. */
  GatewayOrderNo: Figure = '';
  OrderTime: Figure = '';
  ParticipantID = '';
  /** The tag under which the participant is sent; empty sends none. */
  ParticipantIDTag: Figure = '';
  MarketStatus = '';
  PageSource = '';
  ModifyFlag: boolean | '' = '';
  CancelFlag: boolean | '' = '';
  /** Travels as the cancellation of a bracket order, and leaves its position. */
  IsExit = false;
  OrderStatus = '';
  OrigQty: Figure = '';
  MPBasePrice: Figure = '';
  MPExpiryValue: Figure = '';
  MPStrikePriceValue: Figure = '';
  MPMFFlag: Figure = '';
  SPOSType: Figure = '';
  POSType = '';
  MPFirstLegPrice: Rupees<Figure> = '';
  TimeField = '';
  IsSpread = false;
  FIILimit: Figure = '';
  NRILimit: Figure = '';
  isSOR = false;
  /** Cancel on logout: 2 on, 1 off. */
  COL = 1;
  ProfitOrderPrice: Rupees<Figure> = '';
  TrailingSL = false;
  SLJumpPrice: Rupees<Figure> = '';
  LTPJumpPrice: Rupees<Figure> = '';
  SLOrderPrice: Rupees<Figure> = '';
  SLTriggerPrice: Rupees<Figure> = '';
  BracketOrderId: Figure = '';
  LegIndicator: Figure = '';
  BOGatewayOrderNo: Figure = '';
  BOModifyTerms: Figure = '';
  SLOrderType: Figure = '';
  SelMargin = '';
  RecoId: Figure = '';
  IsGTD = false;
  EDISReqRefNo = '';
  ScripName?: string;
  ended?: Awaited['ended'];
}
