import type { Id } from './scrip';

/** Margins and dates of contract replies: "" and "0" stand for none, -1 for a margin that is not given. */
export function CheckNonBlankNonZero(text: string | undefined): boolean {
  return text !== undefined && text !== '' && text !== '0';
}

export function FormatToPercentage(value: Id | undefined): string {
  const number = Number.parseFloat(String(value));
  return Number.isFinite(number) ? `${number.toFixed(2)} %` : '';
}

export function fn_CheckForNonMinusOne(value: Id | undefined): boolean {
  return Number.parseFloat(String(value)).toFixed(2) !== '-1.00';
}
