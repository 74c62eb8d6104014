import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { enteredNumber, readNumber } from '../../Common/numbers';
import { type Report, told } from './contracts';
import { type CheckedOrder, hasTooManyDecimals, isOffTick, type Setting } from './order';
import {
  MPNotAllowedForLTPMsg,
  MPNotAllowedForUnderlyingLTPMsg,
  MPNotAllowedForValidityMsg,
  PriceCanNotBeNegativeMsg,
  PriceCanNotBeZeroMsg,
  PriceNotInDecDigitsMsg,
  PriceNotInPriceTickMsg,
  PriceOutOfRangeMsg,
} from './priceMessages';
import { NO_PRICE } from './refusals';

/** The master's texts name the margin-plus product by its first name; clients know the current one. */
export const toldOfMarginPlus = (code: string): string =>
  told(code).replace('Margin Plus', () => Constants.C_S_PRODUCTTYPE_MP_TEXT);

/** Where a price of a leg stands on the form, and how messages call it. */
type PriceField = readonly [field: string, caption: string];

const TRIGGER: PriceField = ['TriggerPrice', 'Trigger Price'];
const SL_JUMP: PriceField = ['SLJumpPrice', 'SL Jump Price'];
const LTP_JUMP: PriceField = ['LTPJumpPrice', 'LTP Jump Price'];
const PROFIT: PriceField = ['ProfitOrderPrice', 'Profit Order Price'];

/** Bits for what a change of a bracket order means. */
const FIRST_LEG = 1;
const STOP_LOSS = 4;
const TARGET = 16;

/** A leg that stands was in its range when it was placed. The market goes on, and must not lock the other legs. */
const stands = ({ isModification, isBracket, bracket }: CheckedOrder, leg: number): boolean => {
  const changes = readNumber(bracket.modifiedTerms);
  return isModification && isBracket && changes !== undefined && (changes & (FIRST_LEG | leg)) === 0;
};

export function checkLegPrice(order: CheckedOrder, report: Report, { profile }: Setting): void {
  if (!order.hasSecondLeg || stands(order, STOP_LOSS)) return;
  const { price, caption, tradingMode, priceRange } = order.leg;
  if (Number.isNaN(price)) {
    report('Price', NO_PRICE);
    return;
  }
  if (price < 0) report('Price', PriceCanNotBeNegativeMsg(caption));
  if (price !== 0) checkDecimalsAndTick(['Price', caption], price, order, report);
  if (tradingMode === 1 && price === 0) report('Price', told('TSVK347'));
  else if (tradingMode === 3 && price !== 0) report('Price', told('TSVK348'));
  else if (order.leg.firesAt !== undefined && price === 0 && !order.leg.limitAtMarket)
    report('Price', PriceCanNotBeZeroMsg(caption));
  if (price === 0) return;
  const isUnfit =
    order.leg.firesAt === undefined
      ? isOutside(price, priceRange, profile.needsLegRange ? 0 : Number.NaN)
      : isBeyondTrigger(order);
  if (isUnfit) report('Price', PriceOutOfRangeMsg(caption));
}

/** The stop loss would stand still: its limit lies before the price that sets it off. */
const isBeyondTrigger = ({ side, leg: { price, triggerPrice } }: CheckedOrder): boolean =>
  price !== 0 && (side === 'BUY' ? triggerPrice < price : triggerPrice > price);

function checkDecimalsAndTick(
  [field, caption]: PriceField,
  price: number,
  order: CheckedOrder,
  report: Report,
): void {
  if (hasTooManyDecimals(order, price)) report(field, PriceNotInDecDigitsMsg(caption, order.decimals));
  if (isOffTick(order, price))
    report(field, PriceNotInPriceTickMsg(caption, order.tickText, order.tickInPaise));
}

function isOutside(price: number, range: readonly [unknown, unknown], emptyBound: number): boolean {
  const [low, high] = range.map((bound) => ((bound ?? '') === '' ? emptyBound : enteredNumber(bound)));
  return price < low! || price > high!;
}

export function checkLegTrigger(order: CheckedOrder, report: Report): void {
  if (stands(order, STOP_LOSS)) return;
  const { leg } = order;
  const { triggerPrice: trigger, firesAt, keepsTrigger } = leg;
  const isBuy = order.side === 'BUY';
  if (firesAt !== undefined) {
    const fires = !keepsTrigger && firesAt > 0 && (isBuy ? trigger >= firesAt : trigger <= firesAt);
    if (fires)
      report(
        'TriggerPrice',
        told(isBuy ? 'TSVK364' : 'TSVK366').replace('{0}', () => TRIGGER[1]),
      );
    return;
  }
  // a stop price that does not fit narrows the range of the trigger: it is told at its own field alone
  const isRight =
    isOutside(leg.price, leg.priceRange, Number.NaN) && !isOutside(trigger, leg.anyTriggerRange, 0);
  if (!isRight && !keepsTrigger && isOutside(trigger, leg.triggerRange, 0))
    report('TriggerPrice', told('TSVK217'));
  if (Number.isNaN(leg.price)) return;
  if (!isRight && isBeyondTrigger(order)) report('TriggerPrice', told(isBuy ? 'TSVK70' : 'TSVK72'));
  if (!keepsTrigger && (order.isBracket || leg.closesPosition))
    checkAgainstFirstLeg(TRIGGER, trigger, isBuy, order, report);
}

/** A bracket closes around its first leg: a buy has its stop loss below and its profit above, a sell the reverse. */
function checkAgainstFirstLeg(
  [field, caption]: PriceField,
  price: number,
  mustBeBelow: boolean,
  order: CheckedOrder,
  report: Report,
): void {
  const atMarket = order.limitPrice === 0 || order.leg.closesPosition;
  const firstLeg = atMarket ? order.leg.lastPrice : order.limitPrice;
  const isWrong = mustBeBelow ? price >= firstLeg : price <= firstLeg;
  if (!isWrong) return;
  const [toMarket, toLimit] = mustBeBelow ? ['TSVK364', 'TSVK363'] : ['TSVK366', 'TSVK365'];
  const message = told(atMarket ? toMarket : toLimit).replace('{0}', () => caption);
  report(field, message);
}

export function checkLegValidity(order: CheckedOrder, report: Report, { profile }: Setting): void {
  const { hasSecondLeg, leg, validity } = order;
  if (hasSecondLeg && leg.orderType === 'RL' && !profile.legValidities.regular.includes(validity))
    report('Validity2', toldOfMarginPlus('TSVK76'));
}

export function checkLegTerms(order: CheckedOrder, report: Report, { profile }: Setting): void {
  if (!order.hasSecondLeg) return;
  const { leg, product } = order;
  if (!leg.isAllowed && leg.firesAt === undefined) {
    const lacksUnderlying =
      !profile.plainLegs && order.instrument.startsWith('OPT') && leg.underlyingPrice <= 0;
    report(
      'OrderEntry',
      lacksUnderlying
        ? MPNotAllowedForUnderlyingLTPMsg(product)
        : MPNotAllowedForLTPMsg(product, order.limitPrice),
    );
  }
  if (!order.isModification && !profile.legValidities.any.includes(order.validity))
    report('Validity', MPNotAllowedForValidityMsg(product));
  if (profile.sessionProducts && order.instrument === 'EQUITIES' && order.marketStatus === 'Pre Open')
    report('ProductType', 'Order not allowed in this session');
  if (leg.orderType === 'RL' && leg.price !== 0)
    report('Price', 'RL Limit order not allowed for Margin Plus');
}

export function checkBracketLegs(order: CheckedOrder, report: Report, { profile }: Setting): void {
  if (!order.isBracket) return;
  const { isTrailing, modifiedTerms, profitPrice, profitRange } = order.bracket;
  if (order.isModification && modifiedTerms === 0 && !profile.plainLegs) report('Price', told('TSVK375'));
  if (isTrailing) checkJumps(order, report);
  if (stands(order, TARGET)) return;
  if (!checkLegAmount(PROFIT, profitPrice, order, report)) return;
  if (order.leg.firesAt !== undefined) return;
  if (isOutside(profitPrice, profitRange, 0)) report(PROFIT[0], PriceOutOfRangeMsg(PROFIT[1]));
  checkAgainstFirstLeg(PROFIT, profitPrice, order.side !== 'BUY', order, report);
}

function checkJumps(order: CheckedOrder, report: Report): void {
  const { slJump, ltpJump } = order.bracket;
  checkLegAmount(SL_JUMP, slJump, order, report);
  if (!Global.User.IsJumpBothLTPAndTrigPrice) return;
  if (checkLegAmount(LTP_JUMP, ltpJump, order, report) && slJump > ltpJump)
    report(SL_JUMP[0], told('TSVK361'));
}

/** Whether there is an amount at all, so that further checks make sense. */
function checkLegAmount(field: PriceField, price: number, order: CheckedOrder, report: Report): boolean {
  if (Number.isNaN(price)) report(field[0], NO_PRICE);
  else if (price === 0) report(field[0], PriceCanNotBeZeroMsg(field[1]));
  else checkDecimalsAndTick(field, price, order, report);
  return Boolean(price);
}
