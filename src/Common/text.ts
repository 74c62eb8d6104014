import { FIELDS, type FieldName } from './requestFields';

/**
 * Typed free text on its way into a request. "/" would cut the request, "|" and "=" would end the field,
 * and no server reads an escape there.
 */
export function plainField(text: string): string {
  return text.replace(/[/|=]/g, '-');
}

/** Passwords, codes and PTNs: the server turns these two escapes back. */
export function secretField(text: string): string {
  return text.replaceAll('/', '::').replaceAll('=', '**');
}

const refused = (character: string) => `The character ${character} cannot be used here.`;

/** "|" has no such escape. */
export const BAR_REFUSED = refused('|');

/** What keeps an id from being sent: changed, it would be another one. */
export function faultOfId(...ids: readonly string[]): string | undefined {
  const [character] = /[/|=]/.exec(ids.join('')) ?? [];
  return character && refused(character);
}

/** The message of a code; a missing one shows its code, so that no check ends in silence. */
export function messageText(master: Record<string, string | undefined>, code: string): string {
  return master[code] ?? code;
}

/** Text for a place that is rendered as markup. */
export function escapeMarkup(text: string): string {
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}

/**
 * Stands where a value held what would end its field, its record or the whole request. No escape is read
 * there: `callService` and the sockets send no text with this mark.
 */
const BREACH = '\0';

type Value = string | number | boolean;

const kept = (value: Value, ends: RegExp): string => String(value).replace(ends, BREACH);

export const isSendable = (request: string): boolean => !request.includes(BREACH);

/** One field of a request. Whoever joins values from clients or servers does it with this or the next ones. */
export const tagValue = (tag: string | number, value: Value, ends = /[|/]/g): string =>
  `${tag}=${kept(value, ends)}`;

export type Field = readonly [name: FieldName, value: Value];

/** The fields of a request in their order: `[['userId', 'ASHA01'], ['groupId', 'HO']]` gives "67=ASHA01|396=HO". */
export function tagValues(fields: readonly Field[]): string {
  return fields.map(([name, value]) => tagValue(FIELDS[name], value)).join('|');
}

/** The parts of one record in a list, where "$" separates as well: "INE001A01036|10". */
export function recordOf(parts: readonly Value[], separator: '$' | '|'): string {
  return parts.map((part) => kept(part, /[|/$]/g)).join(separator);
}

/** A scrip as field 1 of a list of them names it: "1=1$7=22". */
export const scripField = (segment: string | number, token: string | number) =>
  ['segment', recordOf([segment, `${FIELDS.token}=${token}`], '$')] as const;
