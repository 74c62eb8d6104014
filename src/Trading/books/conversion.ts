import { Attempt } from '../../Common/attempt';
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { readNumber } from '../../Common/numbers';
import { segmentSet } from '../../Common/segments';
import type { fn_OnlineResponse } from '../../communicator/records';
import { CONVERSION_WORDS } from '../../communicator/requestEndings';
import { fn_PosConvRequest } from '../../communicator/requests';
import type { DeliveryScope } from '../../DPGateway/delivery';
import type { OpenPopup } from '../../framework/types';
import { placedOrder, sendConversion } from '../order/sendOrder';
import { deliverConversion } from '../positions/depositorySteps';
import type { OrderRow } from './orderRecord';

const TITLE = 'Position Conversion';
const CONVERTED = '252';
const SHARES = segmentSet('NSE_CASH', 'BSE_CASH', 'MSX_CASH');

/** Asks, and turns what a bracket order has traded into an ordinary position. */
export function convertPosition(row: OrderRow, scope: DeliveryScope): void {
  const traded = tradedQuantity(row);
  if (traded === undefined) {
    Global.Popup.showAlert(TITLE, 'No position available for conversion');
    return;
  }
  // while its position changes its product, the order is neither changed nor left
  const order = placedOrder(row.orderGatewayID);
  const attempt = new Attempt(order, conversionOf(row, traded), CONVERSION_WORDS);
  const product = SHARES.has(row.ScriptName.ScripDet.MktSegId) ? 'Delivery' : 'CarryForward';
  const delivery = {
    scrip: row.ScriptName,
    product: SHARES.has(row.ScriptName.ScripDet.MktSegId) ? Constants.C_S_PRODUCTTYPE_DELIVERY_TEXT : '',
    quantity: traded,
    side: row.Buy_Sell,
  };
  const question = `Convert Position option shall cancel the pending orders and convert the open position of ${traded} Qty to ${product} , Please confirm to Continue`;
  Global.Popup.showConfirm(TITLE, question, () => {
    void deliverConversion(attempt, delivery, scope, async (request) => {
      const told = tellSent();
      const ending = await sendConversion(request);
      if (ending.end !== 'done') told.close();
      return ending;
    });
  });
}

/** What came of it takes the place of this message. */
function tellSent(): OpenPopup {
  const news = Global.pubsub.subscribe('OLRES', (_topic, { MsgCode }: fn_OnlineResponse) => {
    if (MsgCode === CONVERTED) popup.close();
  });
  const popup = Global.Popup.showAlert(TITLE, 'Position conversion request sent', () =>
    Global.pubsub.unsubscribe(news),
  );
  return popup;
}

function tradedQuantity({ Qty, Pending_Qty }: OrderRow): number | undefined {
  const [all, pending] = [readNumber(Qty), readNumber(Pending_Qty)];
  if (all === undefined || pending === undefined || all <= pending) return undefined;
  return all - pending;
}

function conversionOf(row: OrderRow, quantity: number): fn_PosConvRequest {
  const { ScripDet, Token, Symbol: symbol, Series } = row.ScriptName;
  return Object.assign(new fn_PosConvRequest(), {
    MktSegID: ScripDet.MktSegId,
    Token,
    Symbol: symbol,
    Series,
    Quantity: quantity,
    BuySell: row.Buy_Sell === 'SELL' ? '2' : '1',
    ProductType: Constants.C_S_PRODUCTTYPE_DELIVERY_CARRYFORWARD_VALUE,
    SourceProductType: Constants.C_S_PRODUCTTYPE_BRACKET_VALUE,
    LegIndicator: Constants.C_V_BRACKET_MAIN_LEG_INDICATOR,
    BOGatewayOrderNo: row.orderGatewayID,
  });
}
