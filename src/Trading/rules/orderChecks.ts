import { Constants } from '../../Common/constants';
import { daysBetween, inIndia, readExpiry } from '../../Common/dates';
import { enteredNumber, leadingInteger, sameId } from '../../Common/numbers';
import type { OrderDetails } from '../order/orderDetails';
import { isAuction } from '../scrips/auctions';
import { checkBid, checkBidSide } from './bidChecks';
import { checkContractFields, checkSymbolEnd, checkSymbolIsGiven, type Report, told } from './contracts';
import {
  checkBracketLegs,
  checkLegPrice,
  checkLegTerms,
  checkLegTrigger,
  checkLegValidity,
  toldOfMarginPlus,
} from './legChecks';
import { type CheckedOrder, hasTooManyDecimals, isOffLot, isOffTick, readOrder, type Setting } from './order';
import { NO_PRICE } from './refusals';
import { checkProtectionLimit, checkSessionProducts, checkSpecialSession } from './sessionChecks';

type OrderCheck = (order: CheckedOrder, report: Report, setting: Setting) => void;

export function checkOrder(details: OrderDetails, setting: Setting, report: Report): void {
  const order = readOrder(details, setting.profile);
  for (const check of ORDER_CHECKS) check(order, report, setting);
}

/** Every check runs whatever the earlier ones found; clients read the messages in this order. */
const ORDER_CHECKS: readonly OrderCheck[] = [
  checkSymbolIsGiven,
  checkBidSide,
  checkContract,
  checkTextEnds,
  checkEquityGtd,
  checkDaysText,
  checkProduct,
  checkMarketLot,
  checkQuantity,
  checkDisclosedQuantity,
  checkPrice,
  checkLegPrice,
  checkTrigger,
  checkCallAuction,
  checkLegValidity,
  checkDays,
  checkSpot,
  checkStopLossValidity,
  checkSmeSeries,
  checkAuction,
  checkSessionProducts,
  checkLegTerms,
  checkSpecialSession,
  checkProtectionLimit,
  checkBracketLegs,
  checkBid,
];

function checkContract(order: CheckedOrder, report: Report, { profile }: Setting): void {
  checkContractFields(order, profile.contracts, report);
  if (profile.contracts[order.instrument] && Number.isNaN(order.protection))
    report('ProtPerc', told('TSVK31'));
}

function checkTextEnds(order: CheckedOrder, report: Report): void {
  checkSymbolEnd(order, report);
  if (order.series !== '' && !/[A-Za-z0-9]$/.test(order.series)) report('Series1', told('TSVK40'));
  if (order.optionType !== '' && !/[A-Za-z]$/.test(order.optionType)) report('OptionType1', told('TSVK42'));
}

function checkEquityGtd(order: CheckedOrder, report: Report, { profile }: Setting): void {
  if (!profile.equityGtd) return;
  const { isEquityGtd, isModification, validity } = order;
  if (isEquityGtd && isModification && validity === 'IOC') report('GTD', 'Validity cannot be IOC');
  if (validity !== Constants.C_S_VALUE_EQUITY_GTD) return;
  if (enteredNumber(order.days) === 0 && !order.keepsLastDay)
    report('GTD', 'GTD Order with Today’s Date is not Allowed');
  if (!isEquityGtd && isModification) report('GTD', 'Normal Order to GTD Modification is not Allowed');
}

/** Days that order entry counted itself come as a number and need no test. */
function checkDaysText({ days }: CheckedOrder, report: Report, { profile }: Setting): void {
  if (profile.days !== 'one to seven' || typeof days !== 'string' || days === '') return;
  if (!/[1-7]$/.test(days)) report('Days1', told('TSVK43'));
}

function checkProduct(order: CheckedOrder, report: Report): void {
  if (order.product === '') report('ProductType1', 'Product not allowed.');
}

function checkMarketLot(order: CheckedOrder, report: Report, { profile }: Setting): void {
  if (profile.lotMultiples && order.marketLot === '') report('MarketLot', 'Market Lot cannot be empty');
}

function checkQuantity(order: CheckedOrder, report: Report, { profile }: Setting): void {
  const { quantity, quantityCaption: caption } = order;
  if (Number.isNaN(quantity.value)) {
    report('Quantity', told('TSVK44') + caption);
    return;
  }
  if (quantity.value === 0) {
    if (!(profile.modifiedBracketMayBeZero && order.isModification && order.isBracket))
      report('Quantity', told('TSVK44') + caption + told('TSVK45'));
    if (profile.lotMultiples) return;
  }
  if (profile.lotMultiples && isOffLot(order, quantity))
    report('Quantity1', told('TSVK46') + order.marketLot);
  if (quantity.holdsPoint) report('Quantity2', caption + told('TSVK47'));
}

function checkDisclosedQuantity(order: CheckedOrder, report: Report, { profile }: Setting): void {
  const { quantity, quantityCaption, disclosed, disclosedCaption: caption } = order;
  if (!disclosed.value) return;
  if (!Number.isNaN(quantity.value)) {
    if (disclosed.whole > quantity.whole)
      report('DiscQty', told('TSVK44') + caption + told('TSVK48') + quantityCaption);
    profile.disclosedShare?.(order, report);
  }
  if (order.validity === 'IOC') report('DiscQty2', caption + told('TSVK55'));
  if (disclosed.holdsPoint) report('DiscQty3', caption + told('TSVK47'));
  if (profile.lotMultiples && isOffLot(order, disclosed))
    report('DiscQty4', told('TSVK57') + caption + told('TSVK58') + order.marketLot);
}

const tickOf = (order: CheckedOrder): string =>
  order.tickInPaise ? order.tickText + told('TSVK63') : order.tickText;

function checkPrice(order: CheckedOrder, report: Report, { profile }: Setting): void {
  const { price } = order;
  if (Number.isNaN(price)) report('Price', NO_PRICE);
  if (!price) return;
  if (price < 0) report('Price', told('TSVK59'));
  if (hasTooManyDecimals(order, price)) report('Price', told(profile.tooManyDecimals.price));
  if (isOffTick(order, price)) report('Price', told('TSVK62') + tickOf(order));
}

function checkTrigger(order: CheckedOrder, report: Report, { profile }: Setting): void {
  if (order.hasSecondLeg && order.leg.orderType === 'SL') {
    if (checkTriggerAmount(order.leg.triggerPrice, 'TSVK68', order, report)) checkLegTrigger(order, report);
  } else if (order.orderType === 'SL') {
    const trigger = order.triggerPrice;
    const isGiven = checkTriggerAmount(trigger, profile.tooManyDecimals.trigger, order, report);
    if (isGiven || (trigger === 0 && profile.comparesZeroTrigger)) compareTriggerWithPrice(order, report);
  }
}

function checkTriggerAmount(
  trigger: number,
  tooManyDecimals: string,
  order: CheckedOrder,
  report: Report,
): boolean {
  if (Number.isNaN(trigger)) report('TriggerPrice', told('TSVK65'));
  else if (trigger === 0) report('TriggerPrice', told('TSVK66'));
  else {
    if (hasTooManyDecimals(order, trigger)) report('TriggerPrice', told(tooManyDecimals));
    if (isOffTick(order, trigger)) report('TriggerPrice', told('TSVK69') + tickOf(order));
  }
  return Boolean(trigger);
}

/** A stop loss starts before its limit is reached; a new margin-plus order is entered the other way round. */
function compareTriggerWithPrice(order: CheckedOrder, report: Report): void {
  const { triggerPrice: trigger, limitPrice } = order;
  if (Number.isNaN(order.price)) return;
  const isReversed = order.isMarginPlus && !order.isModification;
  if (order.side !== 'BUY') {
    if (isReversed ? trigger > limitPrice : trigger < limitPrice)
      report('TriggerPrice', told(isReversed ? 'TSVK72' : 'TSVK73'));
  } else if (limitPrice !== 0 && (isReversed ? trigger < limitPrice : trigger > limitPrice)) {
    report('TriggerPrice', told(isReversed ? 'TSVK70' : 'TSVK71'));
  }
}

function checkCallAuction(order: CheckedOrder, report: Report, { profile }: Setting): void {
  if (profile.callAuction && order.orderType === 'CA' && order.validity !== 'IOC')
    report('OrderType2', told('TSVK75'));
}

function checkDays(order: CheckedOrder, report: Report, { profile }: Setting): void {
  if (order.validity !== 'GTD' || order.keepsLastDay) return;
  if (order.days === '') report('Days', told('TSVK77'));
  else if (profile.days === 'until expiry') checkDaysUntilExpiry(order, report);
  else if (profile.days === 'one to seven' && typeof order.days === 'string') {
    const days = leadingInteger(order.days);
    if (days !== undefined && (days < 1 || days > 7)) report('Days', told('TSVK78'));
  }
}

function checkDaysUntilExpiry(order: CheckedOrder, report: Report): void {
  const days = enteredNumber(order.days);
  const lastDay = readExpiry(order.expiry);
  if (!lastDay) return;
  const left = daysBetween(inIndia(), lastDay);
  if (left === 0 && days > 0) report('Days', 'Value of Days should be 0');
  else if ((left !== 0 && days === 0) || days > left || days < 0)
    report('Days', told('TSVK43').replace('7', String(left)));
}

function checkSpot(order: CheckedOrder, report: Report, { profile }: Setting): void {
  if (profile.refusesSpot && order.instrument === 'COM') report('Instrument', told('TSVK79'));
}

function checkStopLossValidity(order: CheckedOrder, report: Report, { profile }: Setting): void {
  if (order.orderType !== 'SL') return;
  const acceptsIoc =
    profile.stopLossIoc === 'accepted' ||
    (profile.stopLossIoc === 'derivatives only' && sameId(order.segment, Constants.C_V_NSE_DERIVATIVES));
  if (order.validity === 'IOC' && !acceptsIoc) report('Validity', told('TSVK80'));
  if (order.validity === 'FillOrKill') report('Validity', told('TSVK81'));
}

/** Shares of small companies trade without margin plus. */
function checkSmeSeries(order: CheckedOrder, report: Report): void {
  const isSme = order.series.toUpperCase() === 'SM' && sameId(order.segment, Constants.C_V_NSE_CASH);
  if (isSme && order.isMarginPlus) report('ProductType', toldOfMarginPlus('TSVK88'));
}

function checkAuction(order: CheckedOrder, report: Report, { profile }: Setting): void {
  const { instrument, side } = order;
  if (!profile.auctions || !isAuction(instrument)) return;
  if (order.orderType === 'SL') report('OrderType', told('TSVK82'));
  if (order.validity !== 'EOS') report('Validity', told('TSVK83'));
  if (instrument === 'AUCBI' && side === 'BUY') report('OrderSideList', told('TSVK84'));
  if (instrument === 'AUCSO' && side === 'SELL') report('OrderSideList', told('TSVK85'));
  if (order.price === 0) report('Price', told('TSVK86'));
}
