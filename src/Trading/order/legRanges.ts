import { Global } from '../../Common/Global';
import { enteredNumber, fixed, numberOr, priceUnits, sameId } from '../../Common/numbers';
import { MPNotAllowedForLTPMsg } from '../rules/priceMessages';
import { ORDER_ERROR } from '../rules/refusals';
import type { fn_OrderEntryViewModel as Order } from './model';
import type { Entered } from './orderDetails';

/** Between which prices the other legs of a margin-plus or bracket order may lie. */

interface Range {
  low: number;
  high: number;
}

interface LegRanges {
  trigger: Range;
  /** Whatever stands for the stop price. */
  anyTrigger: Range;
  limit: Range;
  profit: Range;
  isPossible: boolean;
}

/** A first leg that buys; one that sells is the same with all prices turned around 0. */
interface FirstLeg {
  price: number;
  band: Range;
  /** What the client entered for the stop loss; 0 where nothing usable stands. */
  stopPrice: number;
  trigger: number;
  /** Where it has traded: the last price, and the stop loss that stands. */
  position?: { last: number; stopPrice: number; trigger: number };
}

interface Terms {
  /** The least distance of the stop price from its trigger, and from the first leg. */
  fromTrigger: number;
  fromFirstLeg: number;
  /** The largest distance of trigger and profit price from the first leg. */
  toTrigger: number;
  toProfit: number;
  isBracket: boolean;
  tick: number;
  up(price: number): number;
  down(price: number): number;
}

const isWithin = (price: number, low: number, high: number) => price !== 0 && price >= low && price <= high;

/**
 * The legs of an open position lie around the market, not around what was paid: a stop loss that was left behind may
 * stay there, and may follow the market as far as the client likes. One that the market has jumped over keeps its
 * trigger, and its limit can still be moved to where it trades.
 */
function rangesOfBuy({ price, band, stopPrice, trigger, position }: FirstLeg, terms: Terms): LegRanges {
  const { fromFirstLeg, toTrigger, toProfit, isBracket, tick, up, down } = terms;
  const last = position?.last || price;
  const market = position?.trigger ? Math.max(last, position.trigger + tick) : last;
  const farthest = Math.min(price - toTrigger, position?.trigger || price);
  const standing = position?.stopPrice ? Math.abs(position.trigger - position.stopPrice) : terms.fromTrigger;
  const fromTrigger = Math.min(terms.fromTrigger, standing);
  // what the market has come near to may stay where it is, too
  const nearest = Math.max(Math.max(market, price) - fromFirstLeg, position?.stopPrice || band.low);
  const highestStop = (under: number) =>
    Math.max(band.low, Math.min(under - fromTrigger, nearest, band.high));

  const limitLow = up(band.low);
  const triggerHigh = down(down(market) - tick);
  // what lies too near the market for any trigger narrows no range
  const stop = isWithin(stopPrice, limitLow, down(highestStop(triggerHigh))) ? stopPrice : limitLow;
  const triggerLow = up(Math.max(stop + fromTrigger, farthest));

  const lowestTrigger = up(Math.max(limitLow + fromTrigger, farthest));
  const proposed = isBracket ? triggerLow : market;
  const limitHigh = down(highestStop(isWithin(trigger, lowestTrigger, market) ? trigger : proposed));

  const profitLow = up(last + tick);
  const profitHigh = down(Math.max(profitLow, Math.min(band.high, price + toProfit)));

  const hasLimit = limitLow <= limitHigh;
  const fitsBand =
    profitLow <= band.high &&
    price <= band.high &&
    band.low <= price - fromFirstLeg &&
    band.low <= price - fromTrigger;
  return {
    trigger: { low: triggerLow, high: triggerHigh },
    anyTrigger: { low: lowestTrigger, high: triggerHigh },
    limit: { low: limitLow, high: limitHigh },
    profit: { low: profitLow, high: profitHigh },
    isPossible: hasLimit && triggerLow <= triggerHigh && (!isBracket || fitsBand),
  };
}

const turned = ({ low, high }: Range): Range => ({ low: -high, high: -low });

function rangesOfSell({ price, band, stopPrice, trigger, position }: FirstLeg, terms: Terms): LegRanges {
  const buy = {
    price: -price,
    band: turned(band),
    stopPrice: -stopPrice,
    trigger: -trigger,
    position: position && {
      last: -position.last,
      stopPrice: -position.stopPrice,
      trigger: -position.trigger,
    },
  };
  const ranges = rangesOfBuy(buy, terms);
  return {
    trigger: turned(ranges.trigger),
    anyTrigger: turned(ranges.anyTrigger),
    limit: turned(ranges.limit),
    profit: turned(ranges.profit),
    isPossible: ranges.isPossible,
  };
}

function termsOf(order: Order, price: number): Terms {
  const { MPDecLoc: locator, MPDecPrecision: decimals } = order;
  const scripTick = numberOr(order.SelPriceTick, 0) / order.SelDecimalloc;
  const tick = [order.MPPriceTick, scripTick].find((value) => priceUnits(value, locator) > 0) ?? 1 / locator;
  // A value between two ticks must not pass for the nearer one: the ends of the ranges would exclude each other.
  const onTick = (round: (ticks: number) => number) => (value: number) =>
    Number((round(Number((value / tick).toPrecision(12))) * tick).toFixed(decimals));
  return {
    fromTrigger: price * order.MPTrigLimitPerc,
    fromFirstLeg: price * order.MPLimitTrigPercMin,
    toTrigger: price * order.MPLimitTrigPerc,
    toProfit: price * order.ProfitPricePerc,
    isBracket: order.isBracket,
    tick,
    up: onTick(Math.ceil),
    down: onTick(Math.floor),
  };
}

function bandOf(order: Order): Range {
  const references = [order.MPClosePrice, order.MPLTP, order.MPBasePrice];
  const reference = references.find((_price, flag) => sameId(flag, order.MPDPRFlag)) ?? 0;
  const width = reference * order.MPDPRRangePerc;
  const { MPLowPr: low, MPHighPr: high } = order;
  return {
    low: low === 0 ? reference - width : Math.max(low, reference - width),
    high: high === 0 ? reference + width : Math.min(high, reference + width),
  };
}

/** Whether there is room for a stop loss between the last price and the end of the band. */
function hasRoom(order: Order, { low, high }: Range): boolean {
  const { MPLTP: last } = order;
  const distance = last * order.MPTrigLimitPerc;
  return order.SelBuySell === 'BUY'
    ? last <= high && low <= last - distance
    : last >= low && high >= last + distance;
}

/**
 * Runs on the first quote after the broker has given its terms. What stands in the way of a new order locks none that
 * stands: the market has gone on since.
 */
export function fn_ComputeMPRange(this: Order): void {
  Global.Validations.RemoveAllErrors();
  if (this.awaitsPaid) {
    this.IsComputeMPRange = true;
    return;
  }
  const band = bandOf(this);
  this.MPActualLowPr = band.low;
  this.MPActualHighPr = band.high;
  this.isLegOffered = hasRoom(this, band);
  this.MPSuccessFailure = this.isLegOffered;
  if (this.isLegOffered) {
    this.fn_ComputeMPPriceRange();
  } else if (!this.ModifyFlag) {
    refuse(this);
  }
  this.fn_ShowMPError();
}

function refuse(order: Order): void {
  const message = MPNotAllowedForLTPMsg(order.SelProduct, order.SelPrice ?? 0);
  Global.Validations.AddError('OrderEntry', message);
}

const isOpen = (price: Entered, proposed: Entered) => price === proposed || enteredNumber(price) === 0;

function proposePrices(order: Order): void {
  const isBuy = order.SelBuySell === 'BUY';
  const trigger = isBuy ? order.MPTriggerPriceLowRange : order.MPTriggerPriceHighRange;
  const profit = isBuy ? order.ProfitPriceHighRange : order.ProfitPriceLowRange;
  if (isOpen(order.SelMPTriggerPrice, order.proposed.trigger)) order.SelMPTriggerPrice = trigger;
  if (isOpen(order.SelProfitOrderPrice, order.proposed.profit)) order.SelProfitOrderPrice = profit;
  order.proposed = { trigger, profit };
}

const proposes = (order: Order) => order.isBracket && !order.ModifyFlag;

function rangesOf(order: Order): LegRanges {
  const entered = (value: Entered) => enteredNumber(value) || 0;
  const price = entered(order.SelPrice) || order.paid || order.MPLTP;
  const compute = order.SelBuySell === 'BUY' ? rangesOfBuy : rangesOfSell;
  const isProposed = proposes(order) && isOpen(order.SelMPTriggerPrice, order.proposed.trigger);
  const leg = {
    price,
    band: { low: order.MPActualLowPr, high: order.MPActualHighPr },
    stopPrice: entered(order.SelMPPrice),
    trigger: isProposed ? 0 : entered(order.SelMPTriggerPrice),
    position: order.isFirstLegDone
      ? {
          last: order.MPLTP,
          stopPrice: entered(order.asItStood?.SelMPPrice),
          trigger: entered(order.asItStood?.SelMPTriggerPrice),
        }
      : undefined,
  };
  return compute(leg, termsOf(order, price));
}

/** The three ranges follow the first leg's price and what was entered for the stop loss. */
export function fn_ComputeMPPriceRange(this: Order): void {
  const ranges = rangesOf(this);
  this.takeRanges(ranges.isPossible ? ranges : undefined);
  if (this.ModifyFlag) this.isLegOffered = ranges.isPossible;
  else if (!ranges.isPossible) refuse(this);
  else if (proposes(this)) proposePrices(this);
}

/** An order that stands where no new one could may come back to where there are ranges. */
const mayHaveRanges = (order: Order): boolean =>
  order.isLegOffered ||
  (order.ModifyFlag &&
    order.MPActualHighPr > 0 &&
    hasRoom(order, { low: order.MPActualLowPr, high: order.MPActualHighPr }));

export function takeRanges(this: Order, ranges: LegRanges | undefined): void {
  const end = (value: number | undefined) => (value === undefined ? 0 : fixed(value, this.MPDecPrecision));
  this.MPTriggerPriceLowRange = end(ranges?.trigger.low);
  this.MPTriggerPriceHighRange = end(ranges?.trigger.high);
  this.anyTrigger = [end(ranges?.anyTrigger.low), end(ranges?.anyTrigger.high)];
  this.MPLimitPriceLowRange = end(ranges?.limit.low);
  this.MPLimitPriceHighRange = end(ranges?.limit.high);
  this.ProfitPriceLowRange = end(ranges?.profit.low);
  this.ProfitPriceHighRange = end(ranges?.profit.high);
  this.MPSuccessFailure = ranges !== undefined;
}

/**
 * A trigger outside its range changes nothing; what it lacks is told when the order is submitted. Its range follows
 * the stop price all the same: otherwise a stop price that is corrected would leave the client with the old refusal.
 */
export function fn_ValidateTrigPrMarginPlus(this: Order): void {
  if (!mayHaveRanges(this)) return;
  Global.Validations.RemoveAllErrors();
  const trigger = enteredNumber(this.SelMPTriggerPrice);
  const low = enteredNumber(this.MPTriggerPriceLowRange);
  const high = enteredNumber(this.MPTriggerPriceHighRange);
  const isOutside = this.SelMPTriggerPrice !== undefined && (trigger < low || trigger > high);
  const range = rangesOf(this).trigger;
  const isSameRange =
    this.MPTriggerPriceLowRange === fixed(range.low, this.MPDecPrecision) &&
    this.MPTriggerPriceHighRange === fixed(range.high, this.MPDecPrecision);
  if (this.MPSuccessFailure && isOutside && isSameRange) return;
  this.fn_ComputeMPPriceRange();
  if (this.MPSuccessFailure) this.EnbDisSubmit = true;
}

export function fn_ValidateProfitOrderPrice(this: Order): void {
  if (!mayHaveRanges(this)) return;
  Global.Validations.RemoveAllErrors();
  this.fn_ComputeMPPriceRange();
  this.EnbDisSubmit = this.MPSuccessFailure || !this.isLegOffered;
  if (!this.EnbDisSubmit) Global.Popup.showAlert(ORDER_ERROR, Global.Validations.GetErrorMessage());
}
