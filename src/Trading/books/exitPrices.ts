import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import type { fn_MultiTouchLineResponse } from '../../communicator/records';
import type { OrderDetailValues } from '../exchange/orderDetails';
import { type fn_ScripKey, sameScrip } from '../helpers/scrip';
import { FollowedScrips, onChannel } from '../watchlist/priceRows';

/** What the price is made of at which a position is left. */
export type ExitPrices = Record<
  keyof Pick<OrderDetailValues, 'MPLTP' | 'MPClosePrice' | 'BuyPrice' | 'SellPrice' | 'MPLowPr' | 'MPHighPr'>,
  number
>;

const WAIT_MS = 300;

/** The next quote of a scrip; nothing when it doesn't come at once. */
export function exitPricesOf(scrip: fn_ScripKey): Promise<ExitPrices | undefined> {
  const quotes = new FollowedScrips(onChannel('MTLREQ'));
  return new Promise((resolve) => {
    const end = (prices?: ExitPrices) => {
      clearTimeout(timer);
      Global.pubsub.unsubscribe(token);
      quotes.follow([]);
      resolve(prices);
    };
    const timer = setTimeout(end, WAIT_MS);
    const token = Global.pubsub.subscribe('MTLRES', (_topic, quote: fn_MultiTouchLineResponse) => {
      if (quote.Scrip && !quote.IsLastPrice && sameScrip(quote.Scrip, scrip)) end(pricesOf(quote));
    });
    quotes.follow([scrip]);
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
