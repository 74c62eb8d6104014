import type { Scrip } from '../types';
import { tradeValue } from './order';
import type { Turnover } from './positions';

/** What becomes of trades when their day ends, and what they cost. */

interface Kind {
  scrip: Scrip;
  product: string;
}

const SHARES = [1, 3, 15, 17];
const OFFERS = 33;
const COMMODITIES = [5, 7, 9, 18, 19];

/** Whether shares change hands. */
export const delivers = ({ scrip, product }: Kind): boolean =>
  scrip.segment === OFFERS || (SHARES.includes(scrip.segment) && ['D', 'AD', 'MF', 'PT'].includes(product));

/** Whether it lives on. What is neither carried nor delivered is closed at the end of the day. */
export const carries = ({ scrip, product }: Kind): boolean =>
  !SHARES.includes(scrip.segment) && product === 'D';

export const bookOf = ({ segment }: Scrip): 'equity' | 'commodity' =>
  COMMODITIES.includes(segment) ? 'commodity' : 'equity';

export const toPaise = (rupees: number): number => Math.round(rupees * 100);

/** Brokerage, taxes and fees in one. */
export const chargesOf = ({ buyValue, sellValue }: Turnover): number =>
  toPaise((buyValue + sellValue) * 0.0005);

/** What an open position keeps back. */
export const marginFor = (scrip: Scrip, quantity: number, price: number): number =>
  toPaise(tradeValue(scrip, quantity, price) * 0.2);
