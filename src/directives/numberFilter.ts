/**
 * What may be typed into a number field, for the `filter` of `field`. A phone's keyboard offers more than
 * digits, and pasted text holds anything: what does not fit leaves the field as it was.
 */
type Filter = (text: string, before: string) => string;

const keeping =
  (pattern: RegExp): Filter =>
  (text, before) =>
    pattern.test(text) ? text : before;

export const wholeNumber = (digits = 8): Filter => keeping(new RegExp(`^\\d{0,${digits}}$`));

export const decimalNumber = (decimals: number): Filter =>
  keeping(new RegExp(`^\\d{0,10}(\\.\\d{0,${decimals}})?$`));
