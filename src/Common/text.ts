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

/** The message of a code; a missing one shows its code, so that no check ends in silence. */
export function messageText(master: Record<string, string | undefined>, code: string): string {
  return master[code] ?? code;
}

/** Text for a place that is rendered as markup. */
export function escapeMarkup(text: string): string {
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}

/** The fields of a request in their order: "67=ASHA01|396=HO". */
export function tagValues(
  fields: readonly (readonly [tag: string | number, value: string | number | boolean])[],
): string {
  return fields.map(([tag, value]) => `${tag}=${value}`).join('|');
}
