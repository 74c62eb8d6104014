import { tellNoAnswer } from '../../Common/alerts';
import { ofClient } from '../../Common/clientFields';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { callService } from '../../Common/service';
import { tagValues } from '../../Common/text';
import { isBuy } from '../known/bookedOrder';
import type { OrderRow } from '../known/orderRecord';

/** One state that an order went through. */
export interface OrderStep {
  Ord_Status: string;
  Ord_Oty: string;
  Ord_Price: string;
}

/** What an order went through on its exchange. Nothing when there is nothing to show: the client knows why. */
export async function GetOrderActivity({
  ScriptData: order,
  ScriptName,
}: OrderRow): Promise<OrderStep[] | undefined> {
  const user = Global.User;
  const rules = Global.ExchManager?.GetCurrentExchange(order.exchange);
  const request = tagValues([
    ...ofClient('userId', 'userCode', 'manager', 'template'),
    // books name shares in more than one way
    ['segment', rules?.dcMarketSegementId.getItem(order.instrument) ?? ScriptName.ScripDet.MktSegId],
    ['exchangeOrder', order.exchangeNumber],
    ['symbol', order.symbol],
    ['side', isBuy(order) ? 1 : 2],
  ]);
  const { name } = ScenaGlobal.State.current;
  ScenaGlobal.Progress.showLoader();
  const result = await callService(
    Global.URL_TRADINGWCF,
    'GetOrderActivityForApps',
    `${request}/${user.QCToken}`,
  );
  ScenaGlobal.Progress.hideLoader();
  // elsewhere "Try again" would be read of what he does there
  if (result.outcome === 'expired' || ScenaGlobal.State.current.name !== name) return undefined;
  if (result.outcome !== 'reply') {
    tellNoAnswer();
    return undefined;
  }
  const { ResponseStatus, ResponseString: text } = result.reply;
  if (!ResponseStatus) return undefined;
  if (text !== '') return text.split('$').map(readStep);
  Global.Popup.showAlert('Order Book', 'Order Activity not found!');
  return undefined;
}

function readStep(step: string): OrderStep {
  const [Ord_Status = '', Ord_Oty = '', Ord_Price = ''] = step.split('|');
  return { Ord_Status, Ord_Oty, Ord_Price };
}
