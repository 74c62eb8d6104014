import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { enteredNumber } from '../../Common/numbers';
import {
  MPNotAllowedForLTPMsg,
  MPNotAllowedForUnderlyingLTPMsg,
  MPNotAllowedForValidityMsg,
  PriceCanNotBeNegativeMsg,
  PriceCanNotBeZeroMsg,
  PriceNotInDecDigitsMsg,
  PriceNotInPriceTickMsg,
  PriceOutOfRangeMsg,
} from '../helpers/priceMessages';
import { type Report, told } from './contracts';
import { type CheckedOrder, hasTooManyDecimals, isOffTick, type Setting } from './order';

export const NO_PRICE = 'Please enter Limit Price.';

/** The master's texts name the margin-plus product by its first name; clients know the current one. */
export const toldOfMarginPlus = (code: string): string =>
  told(code).replace('Margin Plus', () => Constants.C_S_PRODUCTTYPE_MP_TEXT);

export function checkLegPrice(order: CheckedOrder, report: Report, { profile }: Setting): void {
  if (!order.hasSecondLeg) return;
  const { price, caption, tradingMode, priceRange } = order.leg;
  if (Number.isNaN(price)) {
    report('Price', NO_PRICE);
    return;
  }
  if (price < 0) report('Price', PriceCanNotBeNegativeMsg(caption));
  if (price !== 0) checkWriting('Price', caption, price, order, report);
  if (tradingMode === 1 && price === 0) report('Price', told('TSVK347'));
  else if (tradingMode === 3 && price !== 0) report('Price', told('TSVK348'));
  if (price !== 0 && isOutside(price, priceRange, profile.needsLegRange ? 0 : Number.NaN))
    report('Price', PriceOutOfRangeMsg(caption));
}

function checkWriting(
  field: string,
  caption: string,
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
  const { leg } = order;
  const trigger = leg.triggerPrice;
  if (isOutside(trigger, leg.triggerRange, 0)) report('TriggerPrice', told('TSVK217'));
  if (Number.isNaN(leg.price)) return;
  const isBuy = order.side === 'BUY';
  if (leg.price !== 0 && isBuy && trigger < leg.price) report('TriggerPrice', told('TSVK70'));
  if (leg.price !== 0 && !isBuy && trigger > leg.price) report('TriggerPrice', told('TSVK72'));
  if (order.isBracket) checkAgainstFirstLeg('TriggerPrice', 'Trigger Price', trigger, isBuy, order, report);
}

/** A bracket closes around its first leg: a buy has its stop loss below and its profit above, a sell the reverse. */
function checkAgainstFirstLeg(
  field: string,
  caption: string,
  price: number,
  mustBeBelow: boolean,
  order: CheckedOrder,
  report: Report,
): void {
  const atMarket = order.limitPrice === 0;
  const firstLeg = atMarket ? order.leg.lastPrice : order.limitPrice;
  const tell = (code: string): void =>
    report(
      field,
      told(code).replace('{0}', () => caption),
    );
  if (mustBeBelow && price >= firstLeg) tell(atMarket ? 'TSVK364' : 'TSVK363');
  if (!mustBeBelow && price <= firstLeg) tell(atMarket ? 'TSVK366' : 'TSVK365');
}

export function checkLegValidity(order: CheckedOrder, report: Report, { profile }: Setting): void {
  const { hasSecondLeg, leg, validity } = order;
  if (hasSecondLeg && leg.orderType === 'RL' && !profile.legValidities.regular.includes(validity))
    report('Validity2', toldOfMarginPlus('TSVK76'));
}

export function checkLegTerms(order: CheckedOrder, report: Report, { profile }: Setting): void {
  if (!order.hasSecondLeg) return;
  const { leg, product } = order;
  if (!leg.isAllowed) {
    const lacksUnderlying =
      !profile.plainLegs && order.instrument.startsWith('OPT') && leg.underlyingPrice <= 0;
    report(
      'OrderEntry',
      lacksUnderlying
        ? MPNotAllowedForUnderlyingLTPMsg(product)
        : MPNotAllowedForLTPMsg(product, order.limitPrice),
    );
  }
  if (!profile.legValidities.any.includes(order.validity))
    report('Validity', MPNotAllowedForValidityMsg(product));
  if (profile.sessionProducts && order.instrument === 'EQUITIES' && order.marketStatus === 'Pre Open')
    report('ProductType', 'Order not allowed in this session');
  if (leg.orderType === 'RL' && leg.price !== 0)
    report('Price', 'RL Limit order not allowed for Margin Plus');
}

export function checkBracketLegs(order: CheckedOrder, report: Report, { profile }: Setting): void {
  if (!order.isBracket) return;
  const { bracket } = order;
  if (order.isModification && bracket.modifiedTerms === 0 && !profile.plainLegs)
    report('Price', told('TSVK375'));
  if (bracket.isTrailing) checkJumps(order, report);
  if (!checkLegAmount('ProfitOrderPrice', 'Profit Order Price', bracket.profitPrice, order, report)) return;
  if (isOutside(bracket.profitPrice, bracket.profitRange, 0))
    report('ProfitOrderPrice', PriceOutOfRangeMsg('Profit Order Price'));
  const mustBeBelow = order.side !== 'BUY';
  checkAgainstFirstLeg(
    'ProfitOrderPrice',
    'Profit Order Price',
    bracket.profitPrice,
    mustBeBelow,
    order,
    report,
  );
}

function checkJumps(order: CheckedOrder, report: Report): void {
  const { slJump, ltpJump } = order.bracket;
  checkLegAmount('SLJumpPrice', 'SL Jump Price', slJump, order, report);
  if (!Global.User.IsJumpBothLTPAndTrigPrice) return;
  if (checkLegAmount('LTPJumpPrice', 'LTP Jump Price', ltpJump, order, report) && slJump > ltpJump)
    report('SLJumpPrice', told('TSVK361'));
}

/** Whether there is an amount at all, so that further checks make sense. */
function checkLegAmount(
  field: string,
  caption: string,
  price: number,
  order: CheckedOrder,
  report: Report,
): boolean {
  if (Number.isNaN(price)) report(field, NO_PRICE);
  else if (price === 0) report(field, PriceCanNotBeZeroMsg(caption));
  else checkWriting(field, caption, price, order, report);
  return Boolean(price);
}
