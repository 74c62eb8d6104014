import { Constants } from '../../Common/constants';
import { guarded } from '../../Common/failures';
import { leadingInteger, numberOr, priceUnits } from '../../Common/numbers';
import { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { SOURCE } from '../asking';
import { GetMarketSegmentId } from '../exchange/firstInstrument';
import {
  GetOrderStatusValue,
  GetOrderTypeValue,
  GetProductTypeValue,
  GetValidityValue,
} from '../known/orderCodes';
import { ConvertToSeconds } from '../scrips/dates';
import type { Id } from '../scrips/scrip';
import { GetMappedMarketSegmentId, GetMarketSegmentID } from '../scrips/segments';

/** A row of a book as the report grid shows it. */
export interface BookRow {
  dtCells: readonly { CellId: Id; CellValue: string }[];
}

const PARTICIPANT_TAG = 60;

/** The order behind a shown row, to be modified or cancelled. Of two cells of one column the last counts. */
export function orderRequestOf(
  row: BookRow,
  isModified: boolean,
  isCancelled: boolean,
  pageSource: Id,
): fn_OrderEntryRequest {
  const order = new fn_OrderEntryRequest();
  const cells = new Map<string, string>();
  for (const { CellId, CellValue } of row.dtCells) {
    cells.set(String(CellId), CellValue);
    Object.assign(order, COLUMNS[String(CellId)]?.(CellValue, order));
  }

  const date = cells.get('901');
  const time = cells.get('254');
  if (date && time) order.OrderTime = ConvertToSeconds(monthFirst(date), time);
  order.Exchange = (cells.get('1') ?? '').trim();
  order.ParticipantID = '';
  order.ParticipantIDTag = PARTICIPANT_TAG;
  const validity = cells.get('16');
  if (validity !== undefined) order.Validity = GetValidityValue(validity);
  order.OrderType = cells.has('72') ? GetOrderTypeValue(cells.get('72') ?? '') : '0';
  order.ProductType = GetProductTypeValue(cells.get('368') ?? '');
  if (isModified && order.ProductType === 'MP')
    order.OrderSide = order.OrderSide === Constants.C_S_ORDER_BUY_TEXT ? 'SELL' : 'BUY';

  const instrument = cells.get('43') ?? '';
  if (instrument !== 'EQUITIES') order.Instrument = instrument;
  const mapped = leadingInteger(cells.get('SegmentId'));
  const segment =
    mapped === undefined ? segmentByName(order.Exchange, instrument) : GetMarketSegmentID(mapped);
  if (segment !== undefined) {
    order.MarketSegID = segment;
    order.MapMktSegID = mapped ?? GetMappedMarketSegmentId(segment);
  }
  const protection = cells.get('486');
  if (protection !== undefined && !Number(order.Price)) order.ProtPerc = protection;
  order.PageSource = String(pageSource);
  order.ModifyFlag = isModified;
  order.CancelFlag = isCancelled;
  return order;
}

/** Nothing, with a line in the log, when nobody is logged in any more. */
function segmentByName(exchange: string, instrument: string): number | undefined {
  return guarded('CreateOrderEntryRequest', SOURCE, undefined, () =>
    GetMarketSegmentId(exchange, instrument),
  );
}

/** "31-12-2019" as month, day and year. */
function monthFirst(date: string): string {
  const [day, month, year] = date.split('-');
  return year === undefined ? date : `${month}/${day}/${year}`;
}

type Column = (text: string, order: fn_OrderEntryRequest) => Partial<fn_OrderEntryRequest>;

const amount = (text: string) => numberOr(text, 0);
const marketLot: Column = (text) => ({ MarketLot: text });
const token: Column = (text) => ({ TokenNo: text });
const priceTick: Column = (text) => ({ PriceTick: text });

/** What each column, by protocol tag or field name, says of the order. */
const COLUMNS: Readonly<Record<string, Column | undefined>> = {
  nDecimalLocator: (text) => ({ DecimalLocator: leadingInteger(text) || 100 }),
  399: (text) => ({ DecimalLocator: leadingInteger(text) ?? 0 }),
  31: (text) => ({ Symbol: text }),
  32: (text) => ({ Series: text }),
  33: (text) => (text === 'NA' ? {} : { ExpDate: text }),
  34: (text, order) => {
    const strike = amount(text);
    return { StrikePrice: strike > 0 ? String(priceUnits(strike, Number(order.DecimalLocator))) : '' };
  },
  35: (text) => ({ OptionType: text === 'NA' ? '' : text }),
  14: (text) => ({ Price: amount(text) }),
  15: (text) => ({ TriggerPrice: amount(text) }),
  12: (text) => ({ Qty: amount(text), OrigQty: amount(text) }),
  13: (text) => ({ DiscQty: amount(text) }),
  20: (text) => ({ OrderStatus: GetOrderStatusValue(text) }),
  11: (text) => ({ OrderSide: text === 'B' ? 'BUY' : 'SELL' }),
  10: (text) => ({ ClientOrderNumber: leadingInteger(text) ?? '' }),
  18: (text) => ({ ExchangeOrderNo: text }),
  28: (text) => ({ GatewayOrderNo: text }),
  383: (text) => ({ AMOID: text }),
  21: (text) => ({ Days: String(leadingInteger(text) ?? '') }),
  57: (text) => ({ COL: leadingInteger(text) ?? 1 }),
  462: (text) => ({ SPOSType: text }),
  513: (text) => ({ IsSpread: text === '3' }),
  RegularLot: marketLot,
  47: marketLot,
  Token: token,
  7: token,
  PriceTick: priceTick,
  48: priceTick,
};
