import { Attempt, type Ending, type EndingWords } from '../Common/attempt';
import { formatDate, inIndia } from '../Common/dates';
import { lotSegments } from '../Common/segmentTerms';
import type { fn_OrderEntryRequest } from './orderRequest';
import type { fn_PosConvRequest } from './requests';

/** A request that moves money or shares. */
export interface Awaited {
  /** Whoever waits for the ending tells the client of it. "Done" means that the trading service has the request. */
  ended?: (ending: Ending) => void;
  /** With what its contract has: "NIFTY 31 DEC'26 on NSE". */
  ScripName?: string;
  /** Once its own answer has come, or the time for it is over. */
  ending?: Ending;
  endedAt?: number;
  /** The gateway or the exchange has said a word about it. */
  isPassedOn?: boolean;
  /** In that word. */
  isRefused?: boolean;
  /** Something was heard of its end. */
  isHeard?: boolean;
  /** Takes what is heard later of a request whose answer was lost, or that the gateway has not carried out yet. */
  heardLate?: (text: string) => void;
  /** Called with the quantity whose conversion was refused. */
  refused?: (quantity: number) => void;
}

/** True on any day: by the next morning the order book no longer knows the order. */
const LOOK_UP =
  'Check the order book, the till-date book, your positions and your holdings before you send it again.';

const IN_LOTS = new Set(lotSegments('orders'));

/** "buy 2 lots of GOLD 05 FEB'27 on MCX" */
export function inWords(side: string, quantity: unknown, segment: unknown, scrip: string): string {
  const lots = IN_LOTS.has(Number(segment)) ? ` ${String(quantity) === '1' ? 'lot' : 'lots'} of` : '';
  return `${side} ${quantity}${lots} ${scrip}`;
}

export interface RequestWords extends EndingWords {
  /** What was sent, and where its end stands. */
  about: string;
}

function wordsOf(refused: string, what: string, terms: string): RequestWords {
  const about = `your ${what} of ${formatDate(inIndia(), 'dd mmm yyyy')}: ${terms}. ${LOOK_UP}`;
  return { refused, unknown: `No answer to ${about}`, about };
}

/** What the client reads where nobody waits for the ending. Neither is ever sent again by the program. */
export function conversionWords(...requests: readonly Readonly<fn_PosConvRequest>[]): RequestWords {
  const terms = requests.map(({ BuySell, Quantity, MktSegID, ScripName, Symbol: symbol }) =>
    inWords(BuySell === '2' ? 'sold' : 'bought', Quantity, MktSegID, ScripName || symbol),
  );
  return wordsOf(CONVERSION_NOT_SENT, 'conversion', terms.join(', '));
}

export const CONVERSION_NOT_SENT = 'Your position conversion was not sent.';

/** Where he wanted to leave the position of a bracket order. */
export const NOT_LEFT = 'You have not left the position';

export function orderWords(order: Readonly<fn_OrderEntryRequest>): RequestWords {
  const { ModifyFlag, CancelFlag, IsExit, OrderSide, Qty, MarketSegID, ScripName, Symbol: symbol } = order;
  const terms = inWords(OrderSide === 'SELL' ? 'sell' : 'buy', Qty, MarketSegID, ScripName || symbol);
  if (ModifyFlag) return wordsOf('Your change was not sent. The order stands as it was.', 'change', terms);
  if (IsExit) return wordsOf(`${NOT_LEFT}.`, 'exit', terms);
  if (CancelFlag) return wordsOf('Your order was not cancelled.', 'cancellation', terms);
  return wordsOf('Your order was not sent.', 'order', terms);
}

/** With which the service has answered what was taken: they tell a client nothing. */
const usual = new Set<string>();
export const noteUsual = (answer: string): void => void usual.add(answer);
export const isUsual = (answer: string): boolean => usual.has(answer);

/** "Buy 10 ABCIND" */
export function orderInShort({
  OrderSide,
  Qty,
  MarketSegID,
  ScripName,
  Symbol: symbol,
}: Pick<fn_OrderEntryRequest, 'OrderSide' | 'Qty' | 'MarketSegID' | 'ScripName' | 'Symbol'>): string {
  return inWords(OrderSide === 'SELL' ? 'Sell' : 'Buy', Qty, MarketSegID, ScripName || symbol);
}

/** Who refuses in words may have taken the request all the same. */
export const doubted = (reason: string, { about }: RequestWords): Ending => ({
  end: 'unknown',
  words: reason.trim(),
  text: `"${reason.trim()}" was the answer to ${about}`,
});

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
