import { Constants } from '../../Common/constants';

/** What is advised, as far as an order needs it. */
export interface Recommendation {
  side: string;
  /** The market's own number of the segment. */
  segment: string;
  token: string;
  id?: string | undefined;
  /** As it was sent; left out where the client chooses. */
  price?: string | undefined;
  stopLoss?: number;
  target?: number;
}

/** Any of these would add a field to an order text or cut a request. */
const SEPARATORS = /[|=$#/]/;

/** An order must never come from an advice that says something else than it seems to. */
export class UnsafeAdvice extends Error {}

export function checkTerms(advice: Recommendation): Recommendation {
  const { side, segment, token, id = '', price = '' } = advice;
  if (side !== Constants.C_S_ORDER_BUY_TEXT && side !== Constants.C_S_ORDER_SELL_TEXT)
    throw new UnsafeAdvice(`The side of a recommendation is ${side}`);
  const isBroken = [segment, token, id, price].some((value) => SEPARATORS.test(value));
  if (segment === '' || token === '' || isBroken)
    throw new UnsafeAdvice(`A recommendation holds ${JSON.stringify({ segment, token, id, price })}`);
  return advice;
}
