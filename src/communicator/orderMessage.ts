import { Constants } from '../Common/constants';
import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import { FIELDS, type FieldName } from '../Common/requestFields';
import type { SegmentId } from '../Common/segments';
import { isSendable, tagValue } from '../Common/text';
import { messageWithHeader } from './message';
import type { fn_OrderEntryRequest } from './orderRequest';
import { CalculateFinalPrice, CalculateFinalProtPerc } from './prices';
import type { fn_PosConvRequest } from './requests';
import type { Id } from './scrip';

/**
 * Orders and position conversions as the trading service reads them. The order of the fields is part of the
 * message.
 */
type Value = Id | undefined;

const GTD_ON_CASH = 11;

/** Nothing when the order cannot be written: then none may be sent. */
export function CreateOrderEntryRequest(order: fn_OrderEntryRequest): string | undefined {
  return guarded('HandleOrderEntryRequest', 'WCFParser', undefined, () => {
    const segment = Number(order.MarketSegID);
    const validity = Number(order.Validity);
    const isCash = segment === Constants.C_V_NSE_CASH || segment === Constants.C_V_BSE_CASH;
    const isBracket = order.ProductType === 'B';
    const hasMargin = isBracket || order.ProductType === 'MP';
    const changes = Boolean(order.ModifyFlag || order.CancelFlag);
    const price = (value: Value) => CalculateFinalPrice(value ?? '', order.DecimalLocator);

    const message: string[] = [];
    const add = (name: FieldName, value: Value) => message.push(field(FIELDS[name], value));

    if (isBracket) {
      add('message', 421);
      add('leg', order.LegIndicator);
    } else if (isCash && order.IsGTD) {
      add('message', 521);
    } else {
      add('message', 121);
      add('leg', 0);
    }
    add('segment', order.MarketSegID);
    add('session', Global.User.QCToken);
    add('token', order.TokenNo);
    add('orderType', order.OrderType);
    add('side', sideCode(order));
    add('quantity', order.Qty);
    add('disclosedQuantity', order.DiscQty);
    add('price', price(order.Price));
    add('triggerPrice', price(order.TriggerPrice));
    add('validity', order.Validity);
    if (validity === 2) add('days', segment === Constants.C_V_BSE_CASH ? 0 : order.Days);
    else if (isCash && validity === GTD_ON_CASH) add('days', order.Days);
    add('clientId', Global.User.UserId);
    if (changes) add('exchangeOrder', order.ExchangeOrderNo);
    add('product', order.ProductType);
    add('requestType', order.ModifyFlag ? 2 : order.CancelFlag ? 3 : 1);
    add('instrument', order.Instrument === 'EQUITIES' ? '' : order.Instrument);
    add('symbol', order.Symbol.toUpperCase());
    add('series', order.Series.toUpperCase());
    add('expiry', order.ExpDate.toUpperCase());
    add('strike', price(order.StrikePrice));
    add('optionType', order.OptionType.toUpperCase());
    add('lot', order.MarketLot);
    add('tick', order.PriceTick);
    add('orderTime', changes ? order.OrderTime : 0);
    if (order.ParticipantIDTag !== '') message.push(field(order.ParticipantIDTag, order.ParticipantID));
    if (changes) add('gatewayOrder', order.GatewayOrderNo);
    add('clientOrder', order.ClientOrderNumber);
    if (hasMargin) {
      add('marginExpiry', order.MPExpiryValue);
      add('marginStrike', order.MPStrikePriceValue);
      add('marginBasePrice', price(order.MPBasePrice));
      add('marginFlag', order.MPMFFlag);
      add('firstLegPrice', price(order.MPFirstLegPrice));
    }
    if (isBracket) {
      const isMainLeg = Number(order.LegIndicator) === 9;
      add('stopLossType', order.SLOrderType);
      add('stopLossPrice', price(order.SLOrderPrice));
      add('stopLossTrigger', price(order.SLTriggerPrice));
      add('targetPrice', price(order.ProfitOrderPrice));
      add('stopLossJump', price(order.SLJumpPrice));
      add('lastPriceJump', price(order.LTPJumpPrice));
      add('bracketOrder', order.BracketOrderId);
      add('bracketGatewayOrder', isMainLeg ? order.GatewayOrderNo : order.BOGatewayOrderNo);
      add('changedTerms', order.BOModifyTerms);
    }
    add('isPreOpen', ['2', '12'].includes(String(order.SPOSType)) ? 1 : 0);
    add('protection', CalculateFinalProtPerc(order.ProtPerc ?? ''));
    if (validity === 1 && cancelsOnLogout(segment)) add('cancelsOnLogout', order.COL);
    if (segment === Constants.C_V_OFS_IPO_BONDS) add('saleMargin', order.SelMargin);
    if (order.RecoId) add('recommendedOrder', order.RecoId);
    add('edisReference', order.EDISReqRefNo);
    add('template', Global.User.SITemplateId);
    return message.join('|');
  });
}

/**
 * Some values come from outside: none may end its field or the message, and so change the order. The session
 * token is one of them, and the failure goes to a log.
 */
function field(tag: Id, value: Value = ''): string {
  const text = tagValue(tag, value);
  if (!isSendable(text)) throw new Error(`The value of field ${tag} holds a separator`);
  return text;
}

/** A margin-plus order is modified by its opposite leg. */
function sideCode(order: fn_OrderEntryRequest): 1 | 2 {
  if (order.OrderSide !== 'BUY' && order.OrderSide !== 'SELL') throw new Error('An order without a side');
  const opposite = Boolean(order.ModifyFlag) && order.ProductType === 'MP';
  return (order.OrderSide === 'BUY') !== opposite ? 1 : 2;
}

function cancelsOnLogout(segment: SegmentId): boolean {
  return (
    segment === Constants.C_V_NSE_DERIVATIVES ||
    segment === Constants.C_V_NSX_DERIVATIVES ||
    segment === Constants.C_V_BSECDX_DERIVATIVES
  );
}

/** Takes the session's next client order number, which new orders share. */
export function CreatePositionConvRequest(request: fn_PosConvRequest): string | undefined {
  return guarded('CreatePositionConvRequest', 'WCFParser', undefined, () => {
    const orderNumber = ++Global.User.ClientOrderNumber;
    const legs: [FieldName, Value][] = [
      ['leg', request.LegIndicator],
      ['bracketGatewayOrder', request.BOGatewayOrderNo],
    ];
    const fields: [FieldName, Value][] = [
      ['session', Global.User.QCToken],
      ['segment', request.MktSegID],
      ['token', request.Token],
      ['symbol', request.Symbol.trim()],
      ['series', request.Series.trim()],
      ['clientOrder', orderNumber],
      ['gatewayOrder', orderNumber],
      ['side', request.BuySell],
      ['quantity', request.Quantity],
      ['clientId', Global.User.UserId],
      ['remarks', ''],
      ['requestType', 1],
      ['product', request.ProductType],
      ['sourceProduct', request.SourceProductType],
      ...(request.SourceProductType === 'B' ? legs : []),
      ['template', Global.User.SITemplateId],
    ];
    return messageWithHeader(250, fields.map(([name, value]) => field(FIELDS[name], value)).join('|'));
  });
}
