import { atSessionEnd } from '../../Common/atSessionEnd';
import { Global } from '../../Common/Global';
import { ORDER_ANSWERED } from '../../communicator/messageCodes';
import { clientId } from '../../communicator/orderNumbers';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { fn_OnlineResponse } from '../../communicator/records';
import { type Awaited, isUsual, noteUsual } from '../../communicator/requestEndings';
import type { fn_PosConvRequest } from '../../communicator/requests';
import { WorkerHelper } from '../../communicator/workerHelper';
import { bookOfClient, type KnownOrder } from './knownOrders';
import { isConverted } from './missedConversion';
import { answerOf, lookForRefusal } from './missedNews';
import { isOnItsWay } from './orderStatus';
import { sentInWords } from './orderWords';
import { LAG_MS } from './tradeNews';

export type SentRequest = Readonly<(fn_OrderEntryRequest | fn_PosConvRequest) & Awaited>;

/**
 * What the trading service has answered, where nothing else shows that it has taken the request; else an empty text.
 * Each service has words of its own for yes and no: the gateway decides, and `LAG_MS` later the books.
 */
export function wordsUnlessTaken(request: SentRequest, answer = ''): Promise<string> {
  const key = 'Key' in request ? request.Key : request;
  const known = asked.get(key) ?? lookFor(request, answer.trim());
  asked.set(key, known);
  return known;
}

/** By request, whatever copy of it has left: whoever shows them reads them at the same time. */
const asked = new Map<unknown, Promise<string>>();
atSessionEnd((isRenewed) => isRenewed || asked.clear());

async function lookFor(request: SentRequest, words: string): Promise<string> {
  const client = clientId();
  if (words === '') return '';
  const signs = 'SourceProductType' in request ? ofConversion(request) : ofOrder(request);
  const isTold = () => signs.isPassedOn() || signs.isOver();
  await soonerThan(LAG_MS, isTold);
  if (signs.isPassedOn() && !signs.isRefused()) noteUsual(words);
  // of another client's request his books say nothing
  if (isTold() || client !== clientId() || (await signs.isBooked()) || isTold()) return '';
  return words;
}

interface Signs {
  /** The gateway or the exchange has said a word about it, and the client reads what becomes of it. */
  isPassedOn(): boolean;
  isRefused(): boolean;
  /** Nobody waits for it any more. */
  isOver(): boolean;
  /** Without an answer nothing shows it. */
  isBooked(): Promise<boolean | undefined>;
}

const ofConversion = (request: Readonly<fn_PosConvRequest & Awaited>): Signs => ({
  isPassedOn: () => request.isPassedOn === true,
  isRefused: () => false,
  isOver: () => request.isHeard === true,
  isBooked: () => isConverted(request),
});

function ofOrder(request: Readonly<fn_OrderEntryRequest>): Signs {
  const book = bookOfClient();
  const known = (): KnownOrder | undefined => book.orders.find(({ sent }) => sent?.Key === request.Key);
  return {
    isPassedOn: () => known()?.sent?.isPassedOn === true,
    isRefused: () => known()?.sent?.isRefused === true,
    // of two requests for one order the first was answered before the second could leave
    isOver: () => !known()?.sent,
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
    if (MsgCode !== ORDER_ANSWERED || !Request || isUnexpected) return;
    const words = await wordsUnlessTaken(Request, MsgData);
    if (!words || isUsual(words)) return;
    // the book says it with its order
    if (Request.GatewayOrderNo !== '') return lookForRefusal();
    Object.assign(record, { isUnexpected: true, Notice: `${sentInWords(Request)}: ${words}` });
    WorkerHelper.SendMessageToUI('OLRES', record);
  });
}
