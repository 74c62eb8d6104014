import { decimalPlaces, type Paise, priceUnits, readNumber } from '../Common/numbers';

/** Of a typed amount or one of the server's, in paise. Nothing for what is no amount. */
export function paiseOf(amount: unknown): Paise | undefined {
  const number = readNumber(amount);
  return number === undefined || decimalPlaces(number) > 2 ? undefined : priceUnits(number, 100);
}

/**
 * The same for what the client does not type: a balance or a charge may have parts of a paisa. `round` says what
 * becomes of them.
 */
export function roundPaise(amount: unknown, round: (paise: number) => number): Paise | undefined {
  const number = readNumber(amount);
  return number === undefined ? undefined : round(Number((number * 100).toPrecision(15)));
}

/** As the servers read it: "100000", "1010.5". */
export const plainAmount = (paise: Paise): string => String(paise / 100);
