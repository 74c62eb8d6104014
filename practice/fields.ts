import type { Fields } from './types';

/** Reads "tag=value" fields; of a repeated tag the first counts. */
export function readFields(text: string, delimiter = '|'): Fields {
  const fields: Fields = Object.create(null);
  for (const field of text.split(delimiter)) {
    const equals = field.indexOf('=');
    if (equals < 0) continue;
    const tag = field.slice(0, equals).trim();
    if (!(tag in fields)) fields[tag] = field.slice(equals + 1);
  }
  return fields;
}

/** Writes "tag=value" fields, the message code first; what is undefined is left out. */
export function writeFields(fields: Record<string, string | number | undefined>, delimiter = '|'): string {
  // an object keeps number keys in their numbers' order
  const parts = fields['64'] === undefined ? [] : [`64=${fields['64']}`];
  for (const tag in fields)
    if (tag !== '64' && fields[tag] !== undefined) parts.push(`${tag}=${fields[tag]}`);
  return parts.join(delimiter);
}

export interface ScripKey {
  segment: string;
  token: string;
}

/** The scrips of a list request: one field "1=segment$7=token" each. */
export function readScripKeys(text: string): ScripKey[] {
  const keys: ScripKey[] = [];
  for (const field of text.split('|')) {
    if (!field.includes('$')) continue;
    const { 1: segment, 7: token } = readFields(field, '$');
    if (segment !== undefined && token !== undefined) keys.push({ segment, token });
  }
  return keys;
}
