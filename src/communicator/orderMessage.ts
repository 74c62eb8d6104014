import { Constants } from '../Common/constants';
import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import { FIELDS } from '../Common/requestFields';
import type { SegmentId } from '../Common/segments';
import { isSendable, tagValue } from '../Common/text';
import { messageWithHeader } from './message';
import { BRACKET_ORDER, CONVERSION, ORDER, TILL_DATE_ORDER } from './messageCodes';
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
    const add = (tag: Id, value: Value) => message.push(field(tag, value));

    if (isBracket) {
      add(FIELDS.message, BRACKET_ORDER);
      add(FIELDS.leg, order.LegIndicator);
    } else if (isCash && order.IsGTD) {
      add(FIELDS.message, TILL_DATE_ORDER);
    } else {
      add(FIELDS.message, ORDER);
      add(FIELDS.leg, 0);
    }
    add(FIELDS.segment, order.MarketSegID);
    add(FIELDS.session, Global.User.QCToken);
    add(FIELDS.token, order.TokenNo);
    add(FIELDS.orderType, order.OrderType);
    add(FIELDS.side, sideCode(order));
    add(FIELDS.quantity, order.Qty);
    add(FIELDS.disclosedQuantity, order.DiscQty);
    add(FIELDS.price, price(order.Price));
    add(FIELDS.triggerPrice, price(order.TriggerPrice));
    add(FIELDS.validity, order.Validity);
    if (validity === 2) add(FIELDS.days, segment === Constants.C_V_BSE_CASH ? 0 : order.Days);
    else if (isCash && validity === GTD_ON_CASH) add(FIELDS.days, order.Days);
    add(FIELDS.clientId, Global.User.UserId);
    if (changes) add(FIELDS.exchangeOrder, order.ExchangeOrderNo);
    add(FIELDS.product, order.ProductType);
    add(FIELDS.requestType, order.ModifyFlag ? 2 : order.CancelFlag ? 3 : 1);
    add(FIELDS.instrument, order.Instrument === 'EQUITIES' ? '' : order.Instrument);
    add(FIELDS.symbol, order.Symbol.toUpperCase());
    add(FIELDS.series, order.Series.toUpperCase());
    add(FIELDS.expiry, order.ExpDate.toUpperCase());
    add(FIELDS.strike, price(order.StrikePrice));
    add(FIELDS.optionType, order.OptionType.toUpperCase());
    add(FIELDS.lot, order.MarketLot);
    add(FIELDS.tick, order.PriceTick);
    add(FIELDS.orderTime, changes ? order.OrderTime : 0);
    if (order.ParticipantIDTag !== '') add(order.ParticipantIDTag, order.ParticipantID);
    if (changes) add(FIELDS.gatewayOrder, order.GatewayOrderNo);
    add(FIELDS.clientOrder, order.ClientOrderNumber);
    if (hasMargin) {
      add(FIELDS.marginExpiry, order.MPExpiryValue);
      add(FIELDS.marginStrike, order.MPStrikePriceValue);
      add(FIELDS.marginBasePrice, price(order.MPBasePrice));
      add(FIELDS.marginFlag, order.MPMFFlag);
      add(FIELDS.firstLegPrice, price(order.MPFirstLegPrice));
    }
    if (isBracket) {
      const isMainLeg = Number(order.LegIndicator) === 9;
      add(FIELDS.stopLossType, order.SLOrderType);
      add(FIELDS.stopLossPrice, price(order.SLOrderPrice));
      add(FIELDS.stopLossTrigger, price(order.SLTriggerPrice));
      add(FIELDS.targetPrice, price(order.ProfitOrderPrice));
      add(FIELDS.stopLossJump, price(order.SLJumpPrice));
      add(FIELDS.lastPriceJump, price(order.LTPJumpPrice));
      add(FIELDS.bracketOrder, order.BracketOrderId);
      add(FIELDS.bracketGatewayOrder, isMainLeg ? order.GatewayOrderNo : order.BOGatewayOrderNo);
      add(FIELDS.changedTerms, order.BOModifyTerms);
    }
    add(FIELDS.isPreOpen, ['2', '12'].includes(String(order.SPOSType)) ? 1 : 0);
    add(FIELDS.protection, CalculateFinalProtPerc(order.ProtPerc ?? ''));
    if (validity === 1 && cancelsOnLogout(segment)) add(FIELDS.cancelsOnLogout, order.COL);
    if (segment === Constants.C_V_OFS_IPO_BONDS) add(FIELDS.saleMargin, order.SelMargin);
    if (order.RecoId) add(FIELDS.recommendedOrder, order.RecoId);
    add(FIELDS.edisReference, order.EDISReqRefNo);
    add(FIELDS.template, Global.User.SITemplateId);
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
    const legs: [Id, Value][] = [
      [FIELDS.leg, request.LegIndicator],
      [FIELDS.bracketGatewayOrder, request.BOGatewayOrderNo],
    ];
    const fields: [Id, Value][] = [
      [FIELDS.session, Global.User.QCToken],
      [FIELDS.segment, request.MktSegID],
      [FIELDS.token, request.Token],
      [FIELDS.symbol, request.Symbol.trim()],
      [FIELDS.series, request.Series.trim()],
      [FIELDS.clientOrder, orderNumber],
      [FIELDS.gatewayOrder, orderNumber],
      [FIELDS.side, request.BuySell],
      [FIELDS.quantity, request.Quantity],
      [FIELDS.clientId, Global.User.UserId],
      [FIELDS.remarks, ''],
      [FIELDS.requestType, 1],
      [FIELDS.product, request.ProductType],
      [FIELDS.sourceProduct, request.SourceProductType],
      ...(request.SourceProductType === 'B' ? legs : []),
      [FIELDS.template, Global.User.SITemplateId],
    ];
    return messageWithHeader(CONVERSION, fields.map(([tag, value]) => field(tag, value)).join('|'));
  });
}
