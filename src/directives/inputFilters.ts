import type { FieldOptions } from '../framework';

/**
 * What may stand in a typed field, for the `filter` of `field`:
 *
 *     <input inputmode="decimal" ${field(order, 'SelPrice', validNumber(2))}>
 *
 * A phone's keyboard offers more than a field can take, and pasted text holds anything. The longest text is
 * the input's own `maxlength`.
 */
type Filter = (text: string, before: string) => string;

/** With two decimals at most 2440,50; a comma before three digits separates thousands. */
const COMMA_FOR_POINT = /^(-?\d+),(\d+)$/;
const GROUPED = /^-?[1-9]\d{0,2}(,\d{2,3})*,\d{3}(\.\d*)?$/;
/** Of "Rs. 500" the point is none of the number: it would say 50 paise. */
const WORD = /\p{L}+\.?/gu;

/** Also the one that a phone writes, or a page that something is copied from. */
const MINUS = /^[^\d.,]*[-−–](?=[\d.,]|$)/;

/**
 * A number, with a minus only where it `isSigned`. Phones have a point, a comma, or both: whichever the client types
 * stays while he is in the field. What it says is decided for the whole text: 2440,50 is 2440.50, and 1,00,000 is 100000.
 * Where nothing is counted in thousands, 86,385 is 86.385.
 */
export const validNumber = (
  decimals = 2,
  isSigned = false,
  hasThousands = true,
): Pick<FieldOptions, 'filter' | 'counts'> => {
  const counts = (typed: string) => {
    const text = decimals === 0 ? typed.replace(/\.0*$/, '') : typed;
    if (!text.includes(',')) return text;
    if (hasThousands && GROUPED.test(text)) return text.replaceAll(',', '');
    const [, whole, rest = ''] = COMMA_FOR_POINT.exec(text) ?? [];
    return rest !== '' && rest.length <= decimals ? `${whole}.${rest}` : undefined;
  };
  return {
    filter(text) {
      const number = text.replace(WORD, '');
      const sign = isSigned && MINUS.test(number) ? '-' : '';
      const typed = number.replace(/[^\d.,]/g, '');
      // what can't be read here must not be a number to whoever gets it
      if (GROUPED.test(typed) && counts(typed) === undefined) return sign + typed.replaceAll(',', ', ');
      const [whole = '', ...rest] = typed.split('.');
      if (rest.length === 0) return sign + whole;
      const parts = rest.join('');
      // 1.500,00 is no 1.50, and 1.5 lots are no 15
      return `${sign}${whole}.${parts.includes(',') || decimals === 0 ? parts : parts.slice(0, decimals)}`;
    },
    counts,
  };
};

/** Digits alone: mobile numbers, codes, counts. */
export const noSpecialChar: Filter = (text) => text.replace(/\D/g, '');

export const uppercased: Filter = (text) => text.toUpperCase();
