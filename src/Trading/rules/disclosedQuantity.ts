import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { enteredNumber, sameId } from '../../Common/numbers';
import { type Report, told } from './contracts';
import type { CheckedOrder } from './order';

/** The part of the quantity that an order must at least show. */
export type DisclosedShare = (order: CheckedOrder, report: Report) => void;

export const aTenth: DisclosedShare = (order, report) => {
  if (order.quantity.value / 10 > order.disclosed.value) report('DiscQty', tooLittle(order, told('TSVK52')));
};

export const aQuarter: DisclosedShare = (order, report) => {
  if (order.quantity.value / 4 > order.disclosed.value) report('DiscQty', tooLittle(order, told('TSVK53')));
};

export const theWholeQuantity: DisclosedShare = (order, report) => {
  if (order.disclosed.value !== order.quantity.value) report('DiscQty', notAll());
};

export const aTenthOfSharesOrAllLots: DisclosedShare = (order, report) => {
  if (order.instrument === 'EQUITIES') {
    if (order.quantity.value / 10 > order.disclosed.value) report('DiscQty1', told('TSVK49'));
  } else if (order.disclosed.value !== order.quantity.value) {
    report('DiscQty1', notAll());
  }
};

const CURRENCY = new Set(['FUTCUR', 'CUR', 'FUTINT', 'FUTIRF', 'OPTCUR']);

/** The broker sets the share for shares and for their derivatives; currency contracts show a quarter. */
export const mcxsxShare: DisclosedShare = (order, report) => {
  if (CURRENCY.has(order.instrument)) return aQuarter(order, report);
  let percentage: unknown;
  if (order.instrument === 'EQUITIES') percentage = Global.User.MCXSXEQDQPerc;
  else if (sameId(order.segment, Constants.C_V_MSX_FAO)) percentage = Global.User.MCXSXFAODQPerc;
  if ((order.quantity.value * enteredNumber(percentage)) / 100 > order.disclosed.value)
    report('DiscQty', tooLittle(order, `${told('TSVK306')}${percentage}% of `));
};

function tooLittle(order: CheckedOrder, share: string): string {
  const { disclosedCaption: disclosed, quantityCaption } = order;
  return `${told('TSVK51')}${disclosed} The ${disclosed}${share}${quantityCaption}`;
}

function notAll(): string {
  const lots = Constants.CONST_LOT_CAPTION;
  return `${told('TSVK51')}Disc${lots}The Disc${lots}${told('TSVK54')}${lots}`;
}
