import { Attempt, type Ending, type EndingWords } from '../Common/attempt';
import type { fn_OrderEntryRequest } from './orderRequest';

/** A request that moves money or shares. */
export interface Awaited {
  /** Whoever waits for the ending tells the client of it. "Done" means that the trading service has the request. */
  ended?: (ending: Ending) => void;
  /** Once its own answer has come, or the time for it is over. */
  ending?: Ending;
  endedAt?: number;
}

/** What the client reads where nobody waits for the ending. Neither is ever sent again by the program. */
export const CONVERSION_WORDS: EndingWords = {
  refused: 'Your position conversion was not sent.',
  unknown: 'No answer. Check your positions before you send it again.',
};

export function orderWords({ ModifyFlag, CancelFlag }: Readonly<fn_OrderEntryRequest>): EndingWords {
  if (ModifyFlag)
    return {
      refused: 'Your change was not sent. The order stands as it was.',
      unknown: 'It is not known whether the order was changed. Check the order book.',
    };
  if (CancelFlag)
    return {
      refused: 'Your order was not cancelled.',
      unknown: 'It is not known whether the order was cancelled. Check the order book.',
    };
  return {
    refused: 'Your order was not sent.',
    unknown: 'No answer. Check the order book before you send it again.',
  };
}

/** Where he reads what became of a request that a server has answered with other words than a yes. */
const LOOK_UP = 'Check the order book before you send it again.';
const CONVERSION_LOOK_UP = 'Your positions show whether it was converted.';

/** Who refuses in words may have taken the request all the same. */
export function doubted(reason: string, order: Readonly<fn_OrderEntryRequest> | undefined): Ending {
  const isNew = order && !order.ModifyFlag && !order.CancelFlag;
  const advice = isNew ? LOOK_UP : order ? orderWords(order).unknown : CONVERSION_LOOK_UP;
  const words = reason.trim().replace(/\.?$/, '.');
  return { end: 'unknown', text: `${words} ${advice}` };
}

export async function deliver(
  request: Awaited,
  words: EndingWords,
  send: () => Promise<Ending>,
): Promise<Ending | undefined> {
  const attempt = new Attempt(request, {}, request.ended ? undefined : words);
  const ending = await attempt.send(send);
  Object.assign(request, { ending, endedAt: performance.now() });
  if (ending) request.ended?.(ending);
  return ending;
}

/** While no session is open. */
export const notSent = async (): Promise<Ending> => ({ end: 'refused' });
