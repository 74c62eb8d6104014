import { formatDate, readMoment } from '../../Common/dates';
import { fixed, readNumber } from '../../Common/numbers';
import { FormatNumber } from '../../Trading/scrips/prices';

/** The number that a vendor's text begins with; a comma only separates thousands. */
function leadingNumber(text: string): number {
  const digits = text.replace(/(\d),(?=\d)/g, '$1');
  return Number(/^\s*[+-]?(?:\d+\.?\d*|\.\d+)/.exec(digits)?.[0] ?? Number.NaN);
}

/** A vendor's price with fixed decimals. None at all is 0; what is no number is empty. */
export function priceText(value: unknown, decimals = 2): string {
  const text = String(value ?? '');
  return fixed(text.trim() === '' ? 0 : leadingNumber(text), decimals);
}

/** What the rows of one kind call each figure. */
export type Names = readonly (readonly [figure: string, name: string])[];

/** A table of such names: a figure on each line, a kind of row in each column, "-" where it has none. */
export function columnsOf<Kind extends string>(kinds: readonly Kind[], table: string) {
  const lines = table
    .trim()
    .split('\n')
    .map((line) => line.trim().split(/ +/));
  const column = (place: number): Names =>
    lines.flatMap((line) => (line[place] === '-' ? [] : [[line[0]!, line[place]!] as const]));
  return Object.fromEntries(kinds.map((kind, at) => [kind, column(at + 1)])) as Readonly<Record<Kind, Names>>;
}

/** A vendor's day as the application shows days; a text that is none stays as it came. */
export function dayText(text = ''): string {
  const day = readMoment(text);
  return day ? formatDate(day, 'dd mmm yyyy') : text;
}

/** A vendor's amount as clients read it; what is no figure is empty. */
export function amountText(figure: unknown, decimals: number): string {
  const value = readNumber(figure);
  return value === undefined ? '' : FormatNumber(value, decimals);
}
