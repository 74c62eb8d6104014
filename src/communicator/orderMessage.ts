import { Constants } from '../Common/constants';
import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import { isSendable, tagValue } from '../Common/text';
import { messageWithHeader } from './message';
import type { fn_OrderEntryRequest } from './orderRequest';
import { CalculateFinalPrice, CalculateFinalProtPerc } from './prices';
import type { fn_PosConvRequest } from './requests';
import type { Id } from './scrip';

/**
 * Orders and position conversions as the trading service reads them. The order of the fields is part of the
 * message; each field's tag stands beside the value that it carries.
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
      add(64, 421);
      add(471, order.LegIndicator);
    } else if (isCash && order.IsGTD) {
      add(64, 521);
    } else {
      add(64, 121);
      add(471, 0);
    }
    add(1, order.MarketSegID);
    add(4, Global.User.QCToken);
    add(7, order.TokenNo);
    add(72, order.OrderType);
    add(11, sideCode(order));
    add(12, order.Qty);
    add(13, order.DiscQty);
    add(14, price(order.Price));
    add(15, price(order.TriggerPrice));
    add(16, order.Validity);
    if (validity === 2) add(21, segment === Constants.C_V_BSE_CASH ? 0 : order.Days);
    else if (isCash && validity === GTD_ON_CASH) add(21, order.Days);
    add(59, Global.User.UserId);
    if (changes) add(18, order.ExchangeOrderNo);
    add(368, order.ProductType);
    add(22, order.ModifyFlag ? 2 : order.CancelFlag ? 3 : 1);
    add(43, order.Instrument === 'EQUITIES' ? '' : order.Instrument);
    add(31, order.Symbol.toUpperCase());
    add(32, order.Series.toUpperCase());
    add(33, order.ExpDate.toUpperCase());
    add(34, price(order.StrikePrice));
    add(35, order.OptionType.toUpperCase());
    add(47, order.MarketLot);
    add(48, order.PriceTick);
    add(254, changes ? order.OrderTime : 0);
    if (order.ParticipantIDTag !== '') add(order.ParticipantIDTag, order.ParticipantID);
    if (changes) add(28, order.GatewayOrderNo);
    add(10, order.ClientOrderNumber);
    if (hasMargin) {
      add(458, order.MPExpiryValue);
      add(459, order.MPStrikePriceValue);
      add(460, price(order.MPBasePrice));
      add(461, order.MPMFFlag);
      add(463, price(order.MPFirstLegPrice));
    }
    if (isBracket) {
      const isMainLeg = Number(order.LegIndicator) === 9;
      add(498, order.SLOrderType);
      add(491, price(order.SLOrderPrice));
      add(492, price(order.SLTriggerPrice));
      add(493, price(order.ProfitOrderPrice));
      add(489, price(order.SLJumpPrice));
      add(490, price(order.LTPJumpPrice));
      add(494, order.BracketOrderId);
      add(496, isMainLeg ? order.GatewayOrderNo : order.BOGatewayOrderNo);
      add(497, order.BOModifyTerms);
    }
    add(462, ['2', '12'].includes(String(order.SPOSType)) ? 1 : 0);
    add(486, CalculateFinalProtPerc(order.ProtPerc ?? ''));
    if (validity === 1 && cancelsOnLogout(segment)) add(57, order.COL);
    if (segment === Constants.C_V_OFS_IPO_BONDS) add(503, order.SelMargin);
    if (order.RecoId) add(495, order.RecoId);
    add(9014, order.EDISReqRefNo);
    add(5015, Global.User.SITemplateId);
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

function cancelsOnLogout(segment: number): boolean {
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
      [471, request.LegIndicator],
      [496, request.BOGatewayOrderNo],
    ];
    const fields: [Id, Value][] = [
      [4, Global.User.QCToken],
      [1, request.MktSegID],
      [7, request.Token],
      [31, request.Symbol.trim()],
      [32, request.Series.trim()],
      [10, orderNumber],
      [28, orderNumber],
      [11, request.BuySell],
      [12, request.Quantity],
      [59, Global.User.UserId],
      [55, ''],
      [22, 1],
      [368, request.ProductType],
      [455, request.SourceProductType],
      ...(request.SourceProductType === 'B' ? legs : []),
      [5015, Global.User.SITemplateId],
    ];
    return messageWithHeader(250, fields.map(([tag, value]) => field(tag, value)).join('|'));
  });
}
