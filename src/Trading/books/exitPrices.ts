import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import type { fn_MultiTouchLineResponse } from '../../communicator/records';
import type { OrderDetailValues } from '../order/orderDetails';
import { type fn_ScripKey, sameScrip } from '../scrips/scrip';
import { FollowedScrips, onChannel } from '../watchlist/priceRows';

/** What the price is made of at which a position is left. */
export type ExitPrices = Record<
  keyof Pick<OrderDetailValues, 'MPLTP' | 'MPClosePrice' | 'BuyPrice' | 'SellPrice' | 'MPLowPr' | 'MPHighPr'>,
  number
>;

/** On a slow line a price takes a second. Without one he is asked again, and may leave at any price. */
const WAIT_MS = 2000;
const pause = () => new Promise((end) => setTimeout(end, WAIT_MS));

/** The next quote of a scrip; nothing when it hasn't come by then. */
export function exitPricesOf(
  scrip: fn_ScripKey,
  until: Promise<unknown> = pause(),
): Promise<ExitPrices | undefined> {
  const quotes = new FollowedScrips(onChannel('MTLREQ'));
  return new Promise((resolve) => {
    const end = (prices?: ExitPrices) => {
      Global.pubsub.unsubscribe(token);
      quotes.follow([]);
      resolve(prices);
    };
    const token = Global.pubsub.subscribe('MTLRES', (_topic, quote: fn_MultiTouchLineResponse) => {
      if (quote.Scrip && !quote.IsLastPrice && sameScrip(quote.Scrip, scrip)) end(pricesOf(quote));
    });
    quotes.follow([scrip]);
    void until.then(() => end());
  });
}

function pricesOf(quote: fn_MultiTouchLineResponse): ExitPrices {
  const [low, high] = (quote.DPR ?? '').split('-');
  return {
    MPLTP: numberOr(quote.LTP, 0),
    MPClosePrice: numberOr(quote.ClosePrice, 0),
    BuyPrice: numberOr(quote.BuyPrice, 0),
    SellPrice: numberOr(quote.SellPrice, 0),
    MPLowPr: numberOr(low, 0),
    MPHighPr: numberOr(high, 0),
  };
}
