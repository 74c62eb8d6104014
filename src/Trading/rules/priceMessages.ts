import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { messageText } from '../../Common/text';
import type { Id } from '../scrips/scrip';

const text = (code: string) => messageText(Global.dMsgMaster, code);

/** Each value takes the place of the first "{0}", "{1}" only. */
function filled(code: string, ...values: string[]): string {
  return values.reduce((message, value, index) => message.replace(`{${index}}`, () => value), text(code));
}

export function PriceCanNotBeZeroMsg(caption: string): string {
  return filled('TSVK357', caption);
}

export function PriceCanNotBeNegativeMsg(caption: string): string {
  return filled('TSVK362', caption);
}

export function PriceNotInDecDigitsMsg(caption: string, decimals: number): string {
  return filled('TSVK358', caption, String(decimals));
}

export function PriceNotInPriceTickMsg(caption: string, tick: Id, inPaise = false): string {
  return filled('TSVK359', caption) + tick + (inPaise ? text('TSVK63') : '');
}

export function PriceOutOfRangeMsg(caption: string): string {
  return filled('TSVK360', caption);
}

/** Bracket orders have texts of their own, which name the product as the login calls it. */
function byProduct(product: string, bracketOrderCode: string, otherCode: string): string {
  const bracketOrder = Constants.C_S_PRODUCTTYPE_BRACKET_ORDER_TXT;
  return product === bracketOrder ? filled(bracketOrderCode, bracketOrder) : text(otherCode);
}

export function MPNotAllowedMsg(product: string): string {
  return byProduct(product, 'TSVK372', 'TSVK220');
}

export function MPNotAllowedForLTPMsg(product: string, price: Id): string {
  return byProduct(product, Number(price) === 0 ? 'TSVK370' : 'TSVK374', 'TSVK215');
}

export function MPNotAllowedForValidityMsg(product: string): string {
  return byProduct(product, 'TSVK371', 'TSVK218');
}

export function MPNotAllowedForUnderlyingLTPMsg(product: string): string {
  return byProduct(product, 'TSVK373', 'TSVK219');
}

/** Prices are sent as whole numbers of 32 bits. */
export function PriceGreaterInt32MaxMsg(caption: string, locator: number, decimals: number): string {
  return `${caption} should be less than ${(2147483647 / locator).toFixed(decimals)}`;
}
