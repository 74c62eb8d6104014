import { enteredNumber, numberOr, type Paise } from '../../Common/numbers';
import { RoundNearestPriceTick } from '../scrips/prices';
import type { Id } from '../scrips/scrip';
import type { Entered } from './orderDetails';

/**
 * Exchanges take no order without a price. One at market goes out at a price that is worse than the market by
 * the protection percentage, so that it trades at once but never at any price. Some exchanges go by the type of the
 * order alone, others hold it to this price: it has to be that of the moment in which the order leaves. Ticks count
 * in units of 1 / locator. Where quotes are missing there is nothing to derive from: the price is then 0.
 */
export interface PriceGrid {
  priceTick: Paise<Id> | undefined;
  decimalLocator: number;
}

export interface DayRange {
  low: Entered;
  high: Entered;
}

export interface MarketPrices extends DayRange {
  bestBid: Entered;
  bestOffer: Entered;
  last: Entered;
  close: Entered;
}

const MARKET = 2;
const STOP_LOSS_MARKET = 4;

export function DerivePriceforMarketOrder(
  side: string,
  orderType: number,
  triggerPrice: Entered,
  protection: Entered,
  grid: PriceGrid,
  market: MarketPrices,
): Entered {
  if (orderType === STOP_LOSS_MARKET) return triggerPrice;
  if (orderType !== MARKET) return 0;
  const traded = Math.max(
    ...[market.bestOffer, market.last, market.bestBid].map((price) => numberOr(price, 0)),
  );
  const reference = traded > 0 ? traded : enteredNumber(market.close);
  return withinDay(onTick(protectedPrice(side, reference, protection), grid), market);
}

/** The main leg of a bracket stays at least one tick away from the leg that takes its profit. */
export function DerivePriceforBracketMarketOrder(
  side: string,
  offered: Entered,
  profitPrice: Entered,
  protection: Entered,
  grid: PriceGrid,
  day: DayRange,
): number {
  const price = protectedPrice(side, enteredNumber(offered), protection);
  const profit = enteredNumber(profitPrice);
  const tick = tickOf(grid);
  const held = side === 'BUY' ? Math.min(price, profit - tick) : Math.max(price, profit + tick);
  // an exit from the order book knows no profit price
  return withinDay(onTick(profit === 0 ? price : held, grid), day);
}

/** The stop-loss leg trades against the main leg, and always within the range that the broker allows. */
export function DeriveSLOrdPriceforBracketMarketOrder(
  mainSide: string,
  triggerPrice: Entered,
  protection: Entered,
  grid: PriceGrid,
  range: DayRange,
): number {
  const side = mainSide === 'BUY' ? 'SELL' : 'BUY';
  const low = enteredNumber(range.low);
  const high = enteredNumber(range.high);
  if (!(enteredNumber(protection) > 0)) return finite(side === 'BUY' ? high : low);
  const price = onTick(protectedPrice(side, enteredNumber(triggerPrice), protection), grid);
  const isOutside = price < low || price > high;
  const nearest = Math.abs(price - high) < Math.abs(price - low) ? high : low;
  return finite(isOutside ? nearest : price);
}

function protectedPrice(side: string, reference: number, protection: Entered): number {
  const share = enteredNumber(protection) / 100;
  return reference * (side === 'BUY' ? 1 + share : 1 - share);
}

function tickOf({ priceTick, decimalLocator }: PriceGrid): number {
  return enteredNumber(priceTick) / decimalLocator;
}

function onTick(price: number, grid: PriceGrid): number {
  const tick = tickOf(grid);
  return tick > 0 ? RoundNearestPriceTick(price, tick) : Number.NaN;
}

/** A bound of 0 is none. */
function withinDay(price: number, day: DayRange): number {
  const low = numberOr(day.low, 0);
  const high = numberOr(day.high, 0);
  if (high > 0 && price > high) return high;
  if (low > 0 && price < low) return low;
  return finite(price);
}

function finite(price: number): number {
  return Number.isFinite(price) ? price : 0;
}
