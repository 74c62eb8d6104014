import { Global } from '../../Common/Global';
import { clientId } from '../../communicator/orderNumbers';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { fn_OnlineResponse } from '../../communicator/records';
import { type Awaited, orderInShort } from '../../communicator/requestEndings';
import type { fn_PosConvRequest } from '../../communicator/requests';
import { WorkerHelper } from '../../communicator/workerHelper';
import { bookOfClient, type KnownOrder } from './knownOrders';
import { isConverted } from './missedConversion';
import { answerOf } from './missedNews';
import { isOnItsWay } from './orderStatus';
import { LAG_MS } from './tradeNews';

const ANSWERED = '121';

export type SentRequest = Readonly<(fn_OrderEntryRequest | fn_PosConvRequest) & Awaited>;

/**
 * What the trading service has answered, where nothing else shows that it has taken the request; else an empty text.
 * Each service has words of its own for yes and no: the gateway decides, and `LAG_MS` later the books.
 */
export async function wordsUnlessTaken(request: SentRequest, answer = ''): Promise<string> {
  const words = answer.trim();
  const client = clientId();
  if (words === '') return '';
  const { isTold, isBooked } = 'SourceProductType' in request ? ofConversion(request) : ofOrder(request);
  await soonerThan(LAG_MS, isTold);
  // of another client's request his books say nothing
  if (isTold() || client !== clientId() || (await isBooked()) || isTold()) return '';
  return words;
}

interface Signs {
  /** The gateway or the exchange has said what becomes of it, and the client reads that. */
  isTold(): boolean;
  /** Without an answer nothing shows it. */
  isBooked(): Promise<boolean | undefined>;
}

const ofConversion = (request: Readonly<fn_PosConvRequest & Awaited>): Signs => ({
  isTold: () => request.isPassedOn === true || request.isHeard === true,
  isBooked: () => isConverted(request),
});

function ofOrder(request: Readonly<fn_OrderEntryRequest>): Signs {
  const book = bookOfClient();
  const known = (): KnownOrder | undefined => book.orders.find(({ sent }) => sent?.Key === request.Key);
  return {
    isTold() {
      const sent = known()?.sent;
      // of two requests for one order the first was answered before the second could leave
      return !sent || sent.isPassedOn === true;
    },
    async isBooked() {
      const { ordersNow } = await import('./ordersNow');
      if (!(await ordersNow())) return undefined;
      const order = known();
      const row = order?.row;
      if (!row) return order === undefined;
      return isOnItsWay(row.Status) || ['done', 'none'].includes(answerOf(row, order));
    },
  };
}

function soonerThan(ms: number, isOver: () => boolean): Promise<void> {
  return new Promise((over) => {
    const end = () => {
      Global.pubsub.unsubscribe(news);
      clearTimeout(timer);
      over();
    };
    const news = Global.pubsub.subscribe('OLRES', () => isOver() && end());
    const timer = setTimeout(end, ms);
    if (isOver()) end();
  });
}

/** Who isn't on the result of his order any more reads them over whatever screen he is on. */
export function tellAnswers(): void {
  Global.pubsub.subscribe('OLRES', async (_topic, record: fn_OnlineResponse) => {
    const { MsgCode, MsgData, Request, isUnexpected } = record;
    if (MsgCode !== ANSWERED || !Request || isUnexpected) return;
    const words = await wordsUnlessTaken(Request, MsgData);
    if (!words) return;
    Object.assign(record, { isUnexpected: true, Notice: `${orderInShort(Request)}: ${words}` });
    WorkerHelper.SendMessageToUI('OLRES', record);
  });
}
