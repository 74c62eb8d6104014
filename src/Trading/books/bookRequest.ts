import { Global } from '../../Common/Global';
import { callService } from '../../Common/service';
import { tagValues } from '../../Common/text';

const MOBILE = 6;

export const loadOrders = () => loadBook('GetOrderBookCalyrApp', 0);
export const loadTrades = () => loadBook('GetTradeBookCalyrApp', 1);

/** The client's whole book: of all segments, scrips and orders. */
async function loadBook(method: string, kind: 0 | 1) {
  const user = Global.User;
  const request = tagValues([
    [1, 0],
    [397, user.UserCode],
    [7, 0],
    [28, ''],
    [31, ''],
    ...(kind === 0 ? ([[18, '']] as const) : []),
    [465, MOBILE],
    [5016, user.ManagerVersion],
    [72, kind],
    [5015, user.SITemplateId],
  ]);
  const result = await callService(Global.URL_TRADINGWCF, method, `${request}/${user.QCToken}`);
  // what comes late is none of the next client's
  if (result.outcome !== 'reply' || user !== Global.User) return undefined;
  const text = result.reply.ResponseString;
  return { records: text === '' ? [] : text.split('$'), isLast: true };
}
