/** Characters written as references, "&ldquo;": they are read in a document of their own, which shows nothing. */
export function decodeHTMLContent(text: string): string {
  if (!text.includes('&')) return text;
  const written = `<textarea>\n${text.replaceAll('<', '&lt;')}`;
  const field = new DOMParser().parseFromString(written, 'text/html').querySelector('textarea');
  return field?.value ?? '';
}

/** Without its tags, for places that show no markup. */
export const HtmlToPlanText = (text: string | undefined): string => (text ?? '').replace(/<[^>]+>/g, '');

/** What stands in a list, and what is shared of it. Vendors write a headline that is a figure as a number. */
export function headlineOf(vendors: string | number | null | undefined) {
  const written = String(vendors ?? '');
  return { headline: decodeHTMLContent(HtmlToPlanText(written)), written };
}
