import { Global } from '../Common/Global';
import type { SegmentId } from '../Common/segments';
import type { OrderNumbers } from './orderNumbers';
import type { fn_OrderEntryRequest } from './orderRequest';
import type { fn_MostActiveRequest, fn_TopGainerRequest } from './requests';
import { fn_Scrip, type fn_ScripKey } from './scrip';

/**
 * What the live data channel publishes. Prices are texts with the decimals of their scrip, quantities
 * whole numbers; empty text stands for "none". A quote, depth or range record is changed in place by the
 * scrip's next message: subscribers copy the fields that they keep.
 */
export type Figure = string | number;

/** A quote's key: the content feeds add the names by which they know the scrip. */
export type QuoteKey = Pick<fn_ScripKey, 'MktSegId' | 'Token'> & Partial<fn_ScripKey> & FeedNames;

export interface FeedNames {
  Symbol?: string;
  CMOTCode?: string;
  CMOTGroup?: string;
  CMOTIndexCode?: string;
  FINCode?: string;
  AccordIndexCode?: string;
  AccordIndexName?: string;
  ExpDate?: string;
  InstName?: string;
  MktLot?: string;
  OptType?: string;
  StrikePrice?: string;
}

/** `MTLRES`: the live quote of one scrip. */
export class fn_MultiTouchLineResponse {
  Scrip?: QuoteKey;
  /** It tells `LTP`, `ClosePrice` and `LUT` alone: what else is known of the scrip stays. */
  IsLastPrice?: true;
  /** Date, a blank and HHMMSS. */
  LUT?: string;
  LTP: Figure = 0;
  PercNetChange: Figure = 0;
  LTQ: Figure = 0;
  LTT?: string;
  BuyQty: Figure = 0;
  BuyPrice: Figure = 0;
  SellQty: Figure = 0;
  SellPrice: Figure = 0;
  ClosePrice: Figure = 0;
  OpenPrice: Figure = 0;
  HighPrice: Figure = 0;
  LowPrice: Figure = 0;
  OpenInt?: string;
  Volume: Figure = 0;
  ATP: Figure = 0;
  /** The market capitalisation of an index. */
  TotalBuyQty: Figure = 0;
  TotalSellQty: Figure = 0;
  LifeTimeHigh: Figure = 0;
  LifeTimeLow: Figure = 0;
  /** Lower and upper limit of the day, joined by "-". */
  DPR?: string;
  NetChangeInRs?: string;
  DecimalLocator = 0;
  HighOpenInt?: string;
  LowOpenInt?: string;
  PercOpenInt = '';
  /** Trade execution range: derivatives only. */
  TER?: string;
  PriceFormat = 2;
  /** Open interest and traded value, set by the content feeds. */
  OI?: Figure;
  Value?: Figure;
}

/** One level of the market depth; blank where the message carries none, "-" where the level is empty. */
export class fn_BestFiveRow {
  sBuyers = '';
  sBidQty = '';
  sBid = '';
  sSellers = '';
  sAskQty = '';
  sAsk = '';
  constructor(public RowIndex: number) {}
}

/** `B5RES`: the five-level depth of one scrip. Fields without a value were in no message yet. */
export class fn_BestFiveResponse {
  ScripDesc?: string;
  Scrip?: { ScripDet: QuoteKey };
  LTP?: string;
  PercNetChg?: string;
  ClosePrc?: string;
  OpenPrc?: string;
  LowPrc?: string;
  HighPrc?: string;
  LTQ?: string;
  /** HH:MM:SS, a blank and the date. */
  LUT?: string;
  LTT?: string;
  Volume?: string;
  TotBuyQty?: string;
  TotSellQty?: string;
  ATPPrc?: string;
  YrLowPrc?: string;
  YrHighPrc?: string;
  DPR?: string;
  BestFiveData: fn_BestFiveRow[] = [];
  DecimalLocator?: number;
  IsSpread?: boolean;
  TER?: string;
  OI?: string;
  PercOpenInt?: string;
  HighOpenInt?: string;
  LowOpenInt?: string;
  NetChangeInRs?: string;
  PriceFormat = 2;
}

/** `TERRES`: the trade execution range of one scrip. */
export class fn_TERResponse {
  Scrip?: QuoteKey;
  TER?: string;
}

/** `INDEXINFORES`: the value of one index. */
export class fn_IndexInfoResponse {
  Scrip: { MktSegId?: SegmentId; Token?: string } = {};
  /** 1 NSE, 21 BSE, 31 MCX, 41 NCDEX, 51 global. */
  IndexType = 0;
  IndexValue: Figure = 0;
  ClosingIndexValue = 0;
  Trend: '+' | '-' | '=' | 0 = 0;
  LUT = '';
  OpenIndex = 0;
  HighIndex = 0;
  LowIndex = 0;
}

/** `INDEXDETAILSRES`: texts as the server sent them. */
export class fn_IndexDetailsResponse {
  SegmentId?: string;
  IndexName?: string;
  IndexValue?: string;
  HighPrice?: string;
  LowPrice?: string;
  OpenPrice?: string;
  ClosePrice?: string;
  LifeTimeHighPrice?: string;
  LifeTimeLowPrice?: string;
  MarketCapitalizationInLacs?: string;
  PercNetChange?: string;
}

export class fn_TopGainerScrip {
  ScripDetail = new fn_Scrip();
  ChangeMarketIndicator?: string;
  PrevClosePrice?: string;
  /** Indicator, a blank and the percentage. */
  PercentChanged?: string;
  TradedPrice?: string;
  /** Signed, in parentheses. */
  NetChangeInRs?: string;
  Volume?: Figure;
  PriceFormat?: number;
  OpenPrice?: Figure;
  HighPrice?: Figure;
  LowPrice?: Figure;
}

/** `TGLRES`: gainers or losers; both stand in `TopGainerData`. */
export class fn_TopGainerResponse {
  /** What it answers; a list that the server sent by itself names none. */
  Request?: fn_TopGainerRequest;
  SegmentId?: string;
  NoOfRecords?: string;
  MarketType?: number;
  TopGainerData: fn_TopGainerScrip[] = [];
  TopLoserData: fn_TopGainerScrip[] = [];
  /** "1" gainers, "2" losers. */
  ResponseType?: '1' | '2';
}

export class fn_MostActiveScrip {
  ScripDetail = new fn_Scrip();
  Volume?: Figure;
  Value?: Figure;
  TradedPrice?: string;
  PrevClosePrice?: string;
  MarketIndicator?: string;
  PriceFormat?: number;
}

/** `MASRES`: the most active scrips. */
export class fn_MostActiveResponse {
  Request?: fn_MostActiveRequest;
  SegmentId?: string;
  NoOfRecords?: string;
  MarketType?: number;
  MostActiveData: fn_MostActiveScrip[] = [];
  MostActiveDataVolume: fn_MostActiveScrip[] = [];
  /** 1 by volume, 2 by value. */
  Mode?: Figure;
}

/** `OLRES`: one order, trade, alert, log-on or log-off notification, or a notice of the channel itself. */
export class fn_OnlineResponse {
  /** The message behind it ("121", "122", "123", "124", "150", "251", "252", "907", "109", "102"); a notice has none. */
  MsgCode = '';
  /** Text for the client; the reason code of a log-off. */
  MsgData = '';
  /** What a client reads over his screen, where the message itself says too little or too much. */
  Notice?: string;
  MsgTime = '';
  MsgCategory = '';
  OrderSide = '';
  BrokerCalls_Caption = Global.dConfigMaster['BROKERCALL_CAPTION'] ?? '';
  SubMsgCategory = '';
  AlertMode = 0;
  AlertSubject = '';
  AlertTriggerCondition = '';
  OrderType = 0;
  /** The order that it tells of, where that can be said: one object stands for it, see `orderNumbers.ts`. */
  order?: OrderNumbers;
  /** Those that the message itself names: what comes twice tells of one order, whoever is found to be meant. */
  SaidNumbers = '';
  /** Its numbers, as far as they are known. */
  ClientOrderNumber = '';
  GatewayOrderNo = '';
  ExchangeOrderNo = '';
  /** Of a trade or a conversion. */
  Quantity = 0;
  /** Of a trade, by the exchange: the same one may be told again later. */
  TradeNumber = '';
  /** Of an order, where the message tells it: all that it is for, whatever has traded. */
  OrderQuantity = 0;
  /** Of its scrip, where the message names one. */
  Token = '';
  /** The position that a trade or a conversion has changed. */
  Position?: { MktSegId: SegmentId; Token: string; Symbol: string; Product: string } | undefined;
  /** What was asked: "1" a new order, "2" a change, "3" a cancellation. */
  RequestType = '';
  /** Of an order, or of its trade: in rupees, with the fields that name its contract. */
  Terms?: { contract: string; price: string; trigger: string; type: string };
  /** A position may stand unprotected without it. */
  isStopLoss?: boolean;
  /** A position stands without it, which no row of an order says. */
  isLoss?: true;
  /** The request was refused. */
  isRefusal = false;
  /** Why, in the words of the exchange or the broker. */
  Reason = '';
  /** The order, change or cancellation that a "121" answers. */
  Request?: fn_OrderEntryRequest;
  /** Its notice waits for what the message leaves out. */
  isComplete?: Promise<void>;
  /** It stands on the screen already, or was told before: no notice has to tell it. */
  isShown?: true;
  /** It refuses what a browser has sent twice, and says nothing of the first. */
  isCopy?: true;
  /** Read in a book, because its message may never come. */
  isBooked?: true;
  /** No book that was read has the order. */
  isAbsent?: true;
  /** Nobody has asked for it, or he has read otherwise: he is told of it on every screen. */
  isUnexpected?: true;
}

/** `NEWSRES`: a news flash of the client's vendors and categories. */
export class fn_NewsResponse {
  VendorCodes: string[] = [];
  NewsId = '';
  OldToken = '';
  Categories: string[] = [];
  ISINs: string[] = [];
  Active = '';
  Headline = '';
  Type = '';
  Mode = '';
  MsgCategory = '';
}

/** `MKTSTATUSRES` */
export class fn_MarketStatusResponse {
  ResponseString = '';
  /** 2 from a socket, 1 over HTTP. */
  ResponseFlag: 1 | 2 | '' = '';
}

/** `AIRES`: 0 polling has taken over from the sockets, 1 nothing has. */
export class fn_AppInfoResponse {
  AppMode: 0 | 1 = 0;
  AppChannelId = '';
  AppChannelStatus = '';
}

/** `ESRES` */
export class fn_ExchangeStaticticsResponse {
  MktSegId = '';
  CompaniesTraded = '';
  TotalTrades = '';
  TradesValue = '';
  TradesVolume = '';
  Unchanged = '';
  Declined = '';
  Advance = '';
}

/** `TRADETICKERRES` */
export class fn_TradeTickerResponse {
  Scrip?: QuoteKey;
  Exchange = '';
  LUT = '';
  Symbol = '';
  LTP: Figure = 0;
  BuyPrice: Figure = 0;
  SellPrice: Figure = 0;
  OrderSide = '';
  LTQ = 0;
  Volume = 0;
  DecimalLocator = 100;
  ATP = 0;
  BuySell = '';
}

/** What the channel publishes, by topic. */
export interface Results {
  MTLRES: fn_MultiTouchLineResponse;
  B5RES: fn_BestFiveResponse;
  TERRES: fn_TERResponse;
  INDEXINFORES: fn_IndexInfoResponse;
  INDEXDETAILSRES: fn_IndexDetailsResponse;
  TGLRES: fn_TopGainerResponse;
  MASRES: fn_MostActiveResponse;
  OLRES: fn_OnlineResponse;
  NEWSRES: fn_NewsResponse;
  MKTSTATUSRES: fn_MarketStatusResponse;
  AIRES: fn_AppInfoResponse;
}

declare module '../Common/pubsub' {
  interface Carried extends Results {}
}
