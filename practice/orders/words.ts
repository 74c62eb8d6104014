import { rupees } from '../records';
import { type Scrip, type World, worldPart } from '../types';
import type { Order } from './order';
import { delivers } from './settlement';

/** As the books name what messages carry in codes. */

const PRODUCTS: Record<string, string | undefined> = {
  MF: 'MTF',
  MP: 'MARGINPLUS',
  PT: 'PTST',
  B: 'BRACKET ORDER',
};

/** Some brokers name products in their books as the login does: `bookWords(world).areGiven = true`. */
export const bookWords = worldPart(() => ({ areGiven: false }));

/** "DELIVERY:Normal;MARGIN:Intraday" */
export function givenName(product: string, { productNames }: World): string {
  const names = new Map(productNames.split(';').map((pair) => pair.split(':') as [string, string]));
  return names.get(product) ?? product;
}

export function productText(scrip: Scrip, product: string, world: World): string {
  const text = builtInText(scrip, product);
  return bookWords(world).areGiven ? givenName(text, world) : text;
}

function builtInText(scrip: Scrip, product: string): string {
  if (product in PRODUCTS) return PRODUCTS[product]!;
  if (scrip.segment === 33) return 'OFS';
  const isLasting = product.endsWith('D');
  const isShare = delivers({ scrip, product: 'D' });
  const name = isShare ? (isLasting ? 'DELIVERY' : 'MARGIN') : isLasting ? 'CARRYFORWARD' : 'INTRADAY';
  return product.startsWith('A') ? `AMO ${name}` : name;
}

export const orderTypeText = ({ type }: Order): string => ['', 'RL', 'RL MKT', 'SL', 'SL MKT'][type] ?? 'CA';

const VALIDITIES = ['', 'DAY', 'GTD', 'GTC', 'IOC', 'EOS', 'FillOrKill'];
const BSE_VALIDITIES = ['', 'EOSESS', 'EOTODY', 'EOSTLM', 'IOC'];

export function validityText({ scrip, validity }: Order): string {
  if (validity === 11) return 'GTD1';
  return (scrip.segment === 3 ? BSE_VALIDITIES : VALIDITIES)[validity] ?? '';
}

/**
 * Exchange, instrument, symbol, series, expiry, strike price, option type. A sparing broker has "NA" for whatever a
 * contract does not have, and whole strikes.
 */
export function contractTexts(scrip: Scrip, { isSparing }: World): (string | number)[] {
  const none = (usual: string) => (isSparing ? 'NA' : usual);
  const strike = isSparing ? scrip.strike : rupees(scrip, scrip.strike);
  return [
    scrip.exchange,
    scrip.instrument,
    scrip.symbol,
    scrip.series || none('XX'),
    scrip.expiry || none('01Jan1980'),
    scrip.strike ? strike : none('-1'),
    scrip.optionType || none('XX'),
  ];
}

/** A text that breaks no row. */
export const plain = (text: string): string => text.replaceAll(/[|$]/g, ' ');
