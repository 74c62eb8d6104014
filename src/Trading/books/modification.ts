import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { leadingInteger, numberOr } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { tagValues } from '../../Common/text';
import { readSegmentList } from '../exchange/tradedSegments';
import { isBuy } from '../known/bookedOrder';
import type { OrderRow } from '../known/orderRecord';
import { hasTradedAtMarket, isAtMarket } from '../known/orderWords';
import { AWAITED, type OrderEntryValues, orderEntryText } from '../order/orderEntryText';
import { ORDER_ERROR } from '../rules/refusals';

/** Opens order entry with an order as it stands. The legs of one at market are measured by what was `paid`. */
export function PopulateOEFromOB(row: OrderRow, paid?: string): void {
  const { MktSegId } = row.ScriptName.ScripDet;
  if (readSegmentList(Global.User.LoginAllowedVal).has(String(MktSegId)))
    return void ScenaGlobal.State.openWith('Main.OrderEntry', openingText(row, paid));
  Global.Popup.showAlert(ORDER_ERROR, 'You are currently not allowed to modify order in this segment');
}

/** The same as a text, with `changes`. */
export const openingText = (
  row: OrderRow,
  paid = hasTradedAtMarket(row) ? AWAITED : '',
  changes?: Partial<OrderEntryValues>,
): string => `${modificationText(row, changes)}|${tagValues([['paid', paid]])}`;

/** Order entry tells "RL MKT" and "SL MKT" by the price alone. */
const typeOf = (orderType: string): string => orderType.trim().replace(/^(RL|SL) MKT$/, '$1');

/** Otherwise the client would find his order at market changed into one with a limit. */
const priceOf = (row: OrderRow): string => (isAtMarket(row) ? '0' : row.ScriptData.price);

/** What is read of a bracket order covers all its legs. */
function quantityOf({ ScriptData: order, ModifyFlag, Qty, isBracketOrder }: OrderRow): number | string {
  const isBracket = isBracketOrder || order.product === Global.dConfigMaster['BRACKET_ORDER_TEXT'];
  const shown = isBracket && ModifyFlag !== '' ? leadingInteger(Qty) : undefined;
  return shown ?? leadingInteger(order.quantity) ?? order.quantity;
}

function validityOf({ ScriptData: { validity, isTillDate }, ScriptName }: OrderRow): string {
  const { MktSegId } = ScriptName.ScripDet;
  const isShare = MktSegId === Constants.C_V_NSE_CASH || MktSegId === Constants.C_V_BSE_CASH;
  return isShare && isTillDate === '1' ? Constants.C_S_VALUE_EQUITY_GTD : validity;
}

/** An exchange may have such an order for the day alone: its row then says nothing of the days that are left. */
export function daysLeftOf({ ScriptData: { validity, days } }: OrderRow): string {
  const { C_S_VALUE_GTD, C_S_VALUE_EQUITY_GTD } = Constants;
  const isTillDate = [C_S_VALUE_GTD, C_S_VALUE_EQUITY_GTD].includes(validity.trim());
  return isTillDate || numberOr(days, 0) > 0 ? days : '';
}

/** Order entry knows one word for what a contract does not have; books have several. */
const orNone = (written: string, read: string): string => (read === 'NA' ? read : written.trim());

export function modificationText(row: OrderRow, changes?: Partial<OrderEntryValues>): string {
  const order = row.ScriptData;
  const scrip = row.ScriptName;
  return orderEntryText({
    BuySell: isBuy(order) ? 'BUY' : 'SELL',
    ExchName: order.exchange,
    InstName: order.instrument === 'EQUITY' ? 'EQUITIES' : order.instrument,
    Symbol: order.symbol,
    Series: orNone(order.series, scrip.Series),
    ExpDate: orNone(order.expiry, scrip.ExpiryDate),
    StrikePrice: scrip.StrikePrice,
    OptionType: orNone(order.optionType, scrip.OptionType),
    MarketLot: order.marketLot,
    Qty: quantityOf(row),
    PriceTick: order.priceTick,
    SellPrice: priceOf(row),
    BuyPrice: priceOf(row),
    DecimalLocator: order.decimalLocator,
    MktSegID: scrip.ScripDet.MktSegId,
    TokenNo: order.token,
    SPOSType: order.SPOS,
    POSType: order.POS,
    Spread: '',
    FIILimit: '',
    NRILimit: '',
    DiscQty: order.disclosed,
    TriggerPrice: order.trigger,
    OrderType: typeOf(order.orderType),
    ProductType: order.product,
    Validity: validityOf(row),
    GTD: daysLeftOf(row),
    ExchangeOrderNo: order.exchangeNumber,
    ClientOrderNumber: order.clientNumber,
    GatewayOrderNo: order.gatewayNumber,
    OrderTime: order.orderTime,
    PageSource: Constants.C_V_ORDERBOOK_PAGENO,
    BuyQty: '',
    SellQty: '',
    LTP: '',
    ClosePrice: '',
    COL: order.COL,
    SLJumpPrice: order.SLJumpPrice,
    LTPJumpPrice: order.LTPJumpPrice,
    SLOrderPrice: order.SLOrderPrice,
    SLTriggerPrice: order.SLTriggerPrice,
    ProfitOrderPrice: order.ProfitOrderPrice,
    BracketOrderId: order.BracketOrderId,
    LegIndicator: order.LegIndicator,
    BracketOrderModifyBit: order.BracketOrderModifyBit,
    BOGatewayOrderNo: '',
    SLOrderType: order.SLOrderType,
    ProtPerc: order.protection,
    OFSMargin: order.OFSMargin,
    ...changes,
  } satisfies Record<keyof OrderEntryValues, unknown>);
}
