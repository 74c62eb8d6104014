import type { Id } from './scrip';

/** Fields of a request or hand-over text: tag=value, joined by "|". */
export function tagValues(fields: readonly (readonly [tag: Id, value: Id | boolean | undefined])[]): string {
  return fields.map(([tag, value]) => `${tag}=${value}`).join('|');
}
