import { tellLasting } from '../../Common/attempt';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { NewsOfSeveral, OrderNews } from '../known/orderNews';

export const RESULT = 'Main.OrderResult';
export const SENT = 'Your order was sent. See the order book before you send another.';
const SEVERAL_SENT = 'Your orders are on their way. See the order book before you send others.';

/** `later`: the note as it is known when the order book has answered. "lost": it cannot be opened, and the client reads that his order has left. Nothing when he has gone on. */
export async function openResult(
  news: OrderNews | NewsOfSeveral,
  answer = '',
  note = '',
  later?: Promise<string>,
): Promise<'shown' | 'lost' | undefined> {
  const { State, scenaHistory } = ScenaGlobal;
  if (State.current.name === RESULT) return undefined;
  let isLost = false;
  const lost = () => {
    isLost = true;
    const text = ['orders' in news && news.orders.length > 1 ? SEVERAL_SENT : SENT, note]
      .filter(Boolean)
      .join(' ');
    tellLasting(text, { text: 'Order book', action: () => void State.go('Main.MOrderBook') });
  };
  scenaHistory.nextViewOptions({ disableBack: true });
  const isShown = await State.go(RESULT, { answer, news, note, later }, { isEnd: true, lost });
  return isShown ? 'shown' : isLost ? 'lost' : undefined;
}

/** A form whose order has left, and that has no result, would send it once more. */
export function leaveSent(): Promise<boolean> {
  ScenaGlobal.scenaHistory.nextViewOptions({ disableBack: true });
  return ScenaGlobal.State.go('Main.MarketMain');
}
