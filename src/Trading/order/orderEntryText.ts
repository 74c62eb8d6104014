import { Constants } from '../../Common/constants';
import type { Paise } from '../../Common/numbers';
import { tagValue } from '../../Common/text';
import { firstInstrument } from '../exchange/firstInstrument';
import type { fn_Scrip, Id } from '../scrips/scrip';
import { GetMappedMarketSegmentId } from '../scrips/segments';

/**
 * The text by which any screen opens order entry. The names are the positions of
 * `FormOEPopulationString`, in their order; what a caller leaves out reads "undefined", which order entry
 * takes as empty. No value may hold "|" or "=".
 */
export interface OrderEntryValues {
  /** "BUY" or "SELL". */
  BuySell: string;
  ExchName: string;
  InstName: string;
  Symbol: string;
  Series: string;
  ExpDate: string;
  /** In rupees. */
  StrikePrice: Id;
  OptionType: string;
  MarketLot: Id;
  /** Empty lets order entry choose. */
  Qty: Id;
  PriceTick: Paise<Id>;
  /** Where a buy order starts: the best offer, or the price of the order that is modified. */
  SellPrice: Id;
  /** Where a sell order starts. */
  BuyPrice: Id;
  DecimalLocator: Id;
  MktSegID: Id;
  TokenNo: Id;
  SPOSType: string;
  POSType: string;
  Spread: Id;
  FIILimit: Id;
  NRILimit: Id;
  DiscQty: Id;
  TriggerPrice: Id;
  OrderType: string;
  ProductType: string;
  Validity: string;
  GTD: Id;
  /** Page number of the screen that opens order entry, "MANUAL" for a blank order. */
  PageSource: Id;
  GatewayOrderNo: Id;
  ClientOrderNumber: Id;
  ExchangeOrderNo: Id;
  OrderTime: Id;
  BuyQty: Id;
  SellQty: Id;
  LTP: Id;
  ClosePrice: Id;
  COL: Id;
  SLJumpPrice: Id;
  LTPJumpPrice: Id;
  SLOrderPrice: Id;
  SLTriggerPrice: Id;
  ProfitOrderPrice: Id;
  BracketOrderId: Id;
  LegIndicator: Id;
  BracketOrderModifyBit: Id;
  BOGatewayOrderNo: Id;
  SLOrderType: Id;
  ProtPerc: Id;
  OFSMargin: Id;
}

const POSITIONS: readonly (keyof OrderEntryValues)[] = [
  'BuySell',
  'ExchName',
  'InstName',
  'Symbol',
  'Series',
  'ExpDate',
  'StrikePrice',
  'OptionType',
  'MarketLot',
  'Qty',
  'PriceTick',
  'SellPrice',
  'BuyPrice',
  'DecimalLocator',
  'MktSegID',
  'TokenNo',
  'SPOSType',
  'POSType',
  'Spread',
  'FIILimit',
  'NRILimit',
  'DiscQty',
  'TriggerPrice',
  'OrderType',
  'ProductType',
  'Validity',
  'GTD',
  'PageSource',
  'GatewayOrderNo',
  'ClientOrderNumber',
  'ExchangeOrderNo',
  'OrderTime',
  'BuyQty',
  'SellQty',
  'LTP',
  'ClosePrice',
  'COL',
  'SLJumpPrice',
  'LTPJumpPrice',
  'SLOrderPrice',
  'SLTriggerPrice',
  'ProfitOrderPrice',
  'BracketOrderId',
  'LegIndicator',
  'BracketOrderModifyBit',
  'BOGatewayOrderNo',
  'SLOrderType',
  'ProtPerc',
  'OFSMargin',
];

const ORDER_FIELDS: readonly (readonly [tag: number, value: keyof OrderEntryValues | 'MappedMktSegID'])[] = [
  [11, 'BuySell'],
  [200, 'ExchName'],
  [43, 'InstName'],
  [31, 'Symbol'],
  [32, 'Series'],
  [33, 'ExpDate'],
  [34, 'StrikePrice'],
  [35, 'OptionType'],
  [47, 'MarketLot'],
  [12, 'Qty'],
  [48, 'PriceTick'],
  [6, 'SellPrice'],
  [3, 'BuyPrice'],
  [399, 'DecimalLocator'],
  [1, 'MktSegID'],
  [5026, 'MappedMktSegID'],
  [7, 'TokenNo'],
  [462, 'SPOSType'],
  [416, 'POSType'],
  [468, 'Spread'],
  [469, 'FIILimit'],
  [470, 'NRILimit'],
  [13, 'DiscQty'],
  [15, 'TriggerPrice'],
  [72, 'OrderType'],
  [368, 'ProductType'],
  [16, 'Validity'],
  [21, 'GTD'],
  [18, 'ExchangeOrderNo'],
  [10, 'ClientOrderNumber'],
  [28, 'GatewayOrderNo'],
  [254, 'OrderTime'],
];

const TOUCHLINE_AND_LEG_FIELDS: typeof ORDER_FIELDS = [
  [2, 'BuyQty'],
  [5, 'SellQty'],
  [8, 'LTP'],
  [76, 'ClosePrice'],
  [57, 'COL'],
  [489, 'SLJumpPrice'],
  [490, 'LTPJumpPrice'],
  [491, 'SLOrderPrice'],
  [492, 'SLTriggerPrice'],
  [493, 'ProfitOrderPrice'],
  [494, 'BracketOrderId'],
  [513, 'LegIndicator'],
  [110018, 'BracketOrderModifyBit'],
  [496, 'BOGatewayOrderNo'],
  [498, 'SLOrderType'],
  [486, 'ProtPerc'],
  [503, 'OFSMargin'],
];

const PAGE_SOURCE = [9999, 'PageSource'] as const;

/** All fields of the text, for its writer and for its reader. */
export const ORDER_TEXT_FIELDS = [...ORDER_FIELDS, PAGE_SOURCE, ...TOUCHLINE_AND_LEG_FIELDS];

/** Stands for a value that the book which has it did not tell yet. */
export const AWAITED = 'awaited';

/** The text stays in the application: times may hold "/". An order with a broken value is never sent. */
const ENDS = /[|=]/g;

function written(values: Partial<OrderEntryValues>, fields: typeof ORDER_FIELDS): string {
  return fields
    .map(([tag, name]) => {
      const isMapped = name === 'MappedMktSegID';
      const value = isMapped ? GetMappedMarketSegmentId(Number(values.MktSegID)) : values[name];
      return tagValue(tag, value ?? 'undefined', ENDS);
    })
    .join('|');
}

/** The same text from named values: what new code calls. */
export function orderEntryText(values: Partial<OrderEntryValues>): string {
  return written(values, ORDER_TEXT_FIELDS);
}

/** What every caller hands over; the fields behind them only some. */
const ORDER_VALUES = 32;
const LEFT_OPEN: Partial<OrderEntryValues> = Object.fromEntries(
  POSITIONS.slice(0, ORDER_VALUES).map((name) => [name, '']),
);

/** A new order in a scrip. What `order` does not say is left to order entry. */
export function scripOrderText(scrip: fn_Scrip, order: Partial<OrderEntryValues>): string {
  return orderEntryText({
    ...LEFT_OPEN,
    ExchName: scrip.ExchangeName,
    InstName: scrip.InstrumentName,
    Symbol: scrip.Symbol,
    Series: scrip.Series,
    ExpDate: scrip.ExpiryDate,
    StrikePrice: scrip.StrikePrice,
    OptionType: scrip.OptionType,
    MarketLot: scrip.MarketLot,
    PriceTick: scrip.PriceTick,
    DecimalLocator: scrip.DecimalLocator,
    MktSegID: scrip.ScripDet.MktSegId,
    TokenNo: scrip.ScripDet.Token,
    SPOSType: scrip.SPOS,
    POSType: scrip.POS,
    Spread: scrip.Spread,
    FIILimit: scrip.FIILimit,
    NRILimit: scrip.NRILimit,
    BuyQty: 1,
    SellQty: 1,
    ...order,
  });
}

function named(values: readonly (Id | undefined)[]): Partial<OrderEntryValues> {
  return Object.fromEntries(POSITIONS.map((name, position) => [name, values[position]]));
}

/** Positions after the 49th (traded quantity, private order and others) are taken and not written. */
export function FormOEPopulationString(...values: (Id | undefined)[]): string {
  return orderEntryText(named(values));
}

/** The earlier form: 32 positions, then the OFS margin. Its two last values never had a tag. */
export function FormOEPopulationStringBLK(...values: (Id | undefined)[]): string {
  const order = named(values.slice(0, ORDER_VALUES));
  Object.assign(order, { OFSMargin: values[ORDER_VALUES] });
  return written(order, [...ORDER_FIELDS, [503, 'OFSMargin'], PAGE_SOURCE]);
}

function blankOrder(side: string): string {
  const { exchange, instrument, segmentId } = firstInstrument();
  return orderEntryText({
    ...LEFT_OPEN,
    BuySell: side,
    ExchName: exchange,
    InstName: instrument,
    MktSegID: segmentId,
    PageSource: 'MANUAL',
  });
}

export function CreateBuyOrderString(): string {
  return blankOrder(Constants.C_S_ORDER_BUY_TEXT);
}

export function CreateSellOrderString(): string {
  return blankOrder(Constants.C_S_ORDER_SELL_TEXT);
}

/** The watch list of this application keeps no selected row. */
export function GetSelMWData(): undefined {
  return undefined;
}
