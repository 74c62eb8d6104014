import { formatDate } from '../../Common/dates';
import { readNumber } from '../../Common/numbers';
import type { ChangeableTerms } from './contractTerms';

/** What a change of an order that stands may touch, and how the client reads it. */

export type Term = keyof ChangeableTerms;
type Terms = Partial<ChangeableTerms>;

export const NAMES: readonly (readonly [term: Term, name: string])[] = [
  ['SelQty', 'quantity'],
  ['SelOrderTypeMod', 'order type'],
  ['limitPrice', 'price'],
  ['SelTriggerPrice', 'trigger price'],
  ['enteredProtection', 'protection'],
  ['SelDiscQty', 'disclosed quantity'],
  ['SelValidity', 'validity'],
  ['SelDate', 'last day'],
  ['SelMPTriggerPrice', 'SL trigger price'],
  ['SelMPPrice', 'SL price'],
  ['SelProfitOrderPrice', 'profit order price'],
  ['SelSLJumpPrice', 'SL jump price'],
  ['SelLTPJumpPrice', 'LTP jump price'],
];
const WORDS: readonly Term[] = ['SelOrderTypeMod', 'SelValidity'];

/** "price 2441.55, was 2450.00" */
export function inWords([term, name]: (typeof NAMES)[number], before: Terms, now: Terms): string {
  const shown = (value: unknown) =>
    value instanceof Date ? formatDate(value, 'dd mmm yyyy') : String(value || 'none');
  return WORDS.includes(term) ? name : `${name} ${shown(now[term])}, was ${shown(before[term])}`;
}

/** What the client has entered on the form of an order that stands. */
export const changedTerms = (order: Terms, before: ChangeableTerms | undefined): Term[] =>
  (Object.keys(before ?? {}) as Term[]).filter((term) => !isSame(order[term], before![term]));

export function isSame(a: unknown, b: unknown): boolean {
  const [one, other] = [a, b].map((value) => (value instanceof Date ? value.getTime() : (value ?? '')));
  return one === other || readNumber(String(one)) === (readNumber(String(other)) ?? Number.NaN);
}
