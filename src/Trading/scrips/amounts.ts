import { type Rupees, readNumber } from '../../Common/numbers';
import { FormatNumber } from './prices';

/** A server's figure in another form; what is no number stays as it was written. */
export function ifNumber<Shown>(text: string, show: (number: number) => Shown): Shown | string {
  const number = readNumber(text);
  return number === undefined ? text : show(number);
}

/** "+1,200.50", "-35.45", "0.00": a gain is read without its colour too. */
export const signed = (amount: number, decimals = 2): string => withSign(FormatNumber(amount, decimals));

/** The same for a figure that is text already: "35.45" and "(1.21%)" as "+35.45" and "(+1.21%)", "-0.00" as "0.00". */
export const withSign = (figure: string): string =>
  figure.replace(/^\(?(?=[\d.,]*[1-9])/, '$&+').replace(/^(\(?)-(?=\d)(?![\d.,]*[1-9])/, '$1');

/** "₹1,24,310.50", for sums on top and at the foot. */
export const rupees = (amount: Rupees): string =>
  amount < 0 ? `-₹${FormatNumber(-amount, 2)}` : `₹${FormatNumber(amount, 2)}`;

export const signedRupees = (amount: Rupees): string => `${amount > 0 ? '+' : ''}${rupees(amount)}`;

/** "+1.21%" of the whole; a dash where there is no whole. */
export const percentOf = (part: number, whole: number): string =>
  whole === 0 ? '–' : `${signed((100 * part) / whole)}%`;

/** Lakh and crore, for volume, turnover and values of contracts: "18.40 L". Never for the client's own money. */
export function inLakhs(amount: number): string {
  const size = Math.abs(amount);
  if (size >= 1e7) return `${FormatNumber(amount / 1e7, 2)} Cr`;
  return size >= 1e5
    ? `${FormatNumber(amount / 1e5, 2)} L`
    : FormatNumber(amount, Number.isInteger(amount) ? 0 : 2);
}

/** The class that gives a gain or a loss its colour. */
export const trendOf = (amount: number): string =>
  amount === 0 ? 'mwgridnochg' : amount > 0 ? 'netpricegreen' : 'netpricered';
