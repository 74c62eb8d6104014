/*
 * Turns the tagged fields of a request into an order, and works out which terms a later change
 * replaces. A new order starts with nothing traded and takes its terms from the same reader that a
 * change uses, so both understand the tags alike. For a change, the bits decide between what was
 * asked and what the order already has.
 */
import { serverSeconds } from '../time';
import type { Account, Fields, Scrip } from '../types';
import { Change } from './covers';
import type { Order, Terms, Treatment } from './order';

export const PLACED_FROM = 'MOBILE';

export interface Asked {
  fields: Fields;
  account: Account;
  sessionToken: string;
  treatment: Treatment;
}

export function readOrder(
  { fields, account, treatment }: Asked,
  scrip: Scrip,
  gatewayNumber: string,
  now: number,
): Order {
  return {
    account,
    scrip,
    side: fields['11'] === '2' ? 'S' : 'B',
    product: fields['368'] ?? '',
    ...readTerms(fields),
    status: 'OMS XMITTED',
    reason: '',
    traded: 0,
    clientNumber: fields['10'] ?? '',
    gatewayNumber,
    exchangeNumber: '',
    orderTime: String(serverSeconds(now)),
    placedAt: now,
    changedAt: now,
    placedFrom: PLACED_FROM,
    changedFrom: '',
    isPreOpen: fields['462'] === '1',
    participant: fields['60'] ?? fields['404'] ?? '',
    offerMargin: fields['503'] ?? '',
    recommendation: fields['495'] ?? '',
    deliveryReference: fields['9014'] ?? '',
    longTermId: '',
    tradedBefore: 0,
    leg: 0,
    hasTriggered: false,
    treatment,
    steps: [],
  };
}

export function readTerms(fields: Fields): Terms {
  // An absent tag would give NaN by itself; this makes it 0, so a request without "12" has
  // quantity 0.
  const number = (tag: string) => Number(fields[tag] || 0);
  return {
    type: number('72'),
    quantity: number('12'),
    disclosed: number('13'),
    price: number('14'),
    trigger: number('15'),
    validity: number('16'),
    days: number('21'),
    protection: number('486'),
    cancelsOnLogout: fields['57'] === '2',
  };
}

/** The bits of a change name what it means. What has none of its own is taken as it comes. */
export function mainLegTerms(
  { price, quantity, type, protection }: Order,
  fields: Fields,
  changes: number,
): Partial<Terms> {
  // Price, type and protection hang on the price bit together, so a change of quantity alone keeps
  // all three from the order. Trigger, validity and the others without a bit come from the
  // request, even as 0 when left out.
  const asked = readTerms(fields);
  return {
    ...asked,
    protection: changes & Change.price ? asked.protection : protection,
    price: changes & Change.price ? asked.price : price,
    type: changes & Change.price ? asked.type : type,
    quantity: changes & Change.quantity ? asked.quantity : quantity,
  };
}
