/**
 * What may stand in a typed field, for the `filter` of `field`:
 *
 *     <input inputmode="decimal" ${field(order, 'SelPrice', { filter: validNumber(2) })}>
 *
 * A phone's keyboard offers more than a field can take, and pasted text holds anything. The longest text is
 * the input's own `maxlength`.
 */
type Filter = (text: string, before: string) => string;

/**
 * The keyboard of a phone from elsewhere has a comma for the point, and no point: 2450,50 must not become 245050. It is
 * asked only when a comma is typed: the first number that a browser writes in its own language costs a phone 80 ms.
 */
const hasCommaForPoint = () => (1.5).toLocaleString().includes(',');

/** "2450,50", pasted: no thousands have two digits. */
const COMMA_FOR_POINT = /^([^.,]*\d),(\d\d?)$/;

/** A number without a sign. Of a pasted "1,500.255" stays "1500.25"; without decimals, "1500". */
export const validNumber =
  (decimals = 2): Filter =>
  (text, before) => {
    const isComma = text === `${before},` && hasCommaForPoint();
    const typed = isComma ? `${before}.` : text.trim().replace(COMMA_FOR_POINT, '$1.$2');
    const [whole = '', ...rest] = typed.replace(/[^\d.]/g, '').split('.');
    return rest.length > 0 && decimals > 0 ? `${whole}.${rest.join('').slice(0, decimals)}` : whole;
  };

/** Digits alone: mobile numbers, codes, counts. */
export const noSpecialChar: Filter = (text) => text.replace(/\D/g, '');

export const uppercased: Filter = (text) => text.toUpperCase();
