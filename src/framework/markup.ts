import DOMPurify from 'dompurify';
import { type DirectiveResult, directive } from 'lit-html/directive.js';
import { UnsafeHTMLDirective } from 'lit-html/directives/unsafe-html.js';

const PLAIN = {
  ALLOWED_TAGS: ['br', 'b', 'i', 'u', 'strong', 'em', 'p', 'div', 'span', 'ul', 'ol', 'li'],
  ALLOWED_ATTR: [],
  ALLOW_ARIA_ATTR: false,
  ALLOW_DATA_ATTR: false,
};

const WITH_LINKS = {
  ...PLAIN,
  ALLOWED_TAGS: [...PLAIN.ALLOWED_TAGS, 'a'],
  ALLOWED_ATTR: ['href'],
  ALLOWED_URI_REGEXP: /^https?:/i,
};

const WHOLE_PAGE = {
  ...WITH_LINKS,
  ALLOWED_TAGS: [
    ...WITH_LINKS.ALLOWED_TAGS,
    ...['h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'hr', 'blockquote', 'small', 'sub', 'sup', 'dl', 'dt', 'dd'],
    ...['table', 'caption', 'thead', 'tbody', 'tfoot', 'tr', 'th', 'td', 'img', 'figure', 'figcaption'],
  ],
  ALLOWED_ATTR: ['href', 'src', 'alt', 'colspan', 'rowspan'],
  // these are no addresses
  ADD_URI_SAFE_ATTR: ['colspan', 'rowspan'],
};

const LISTS = { text: PLAIN, links: WITH_LINKS, page: WHOLE_PAGE };

/** What a text from outside may hold: plain formatting and lists, links as well, or all that a page is made of. */
export type MarkupKind = keyof typeof LISTS;

/** What is left of a text from outside; nothing that acts. */
export function cleanMarkup(text: unknown, kind: MarkupKind = 'text'): string {
  const source = text === null || text === undefined ? '' : String(text);
  // Most texts hold no markup at all.
  if (!/[<&]/.test(source)) return source;
  return DOMPurify.sanitize(source.replace(/<\/br\s*>/gi, '<br>'), LISTS[kind]);
}

class MarkupDirective extends UnsafeHTMLDirective {
  private source: unknown;
  private clean = '';

  override render(text: unknown, kind?: unknown) {
    if (text !== this.source) {
      this.source = text;
      this.clean = cleanMarkup(text, kind as MarkupKind);
    }
    return super.render(this.clean);
  }
}

const show = directive(MarkupDirective);

/**
 * Shows a text from outside as markup: `<p>${markup(item.body)}</p>`. Whoever wants its links opens them
 * himself: `<div @click=${followLink}>${markup(item.body, 'links')}</div>`. Whole pages: `brokerPage()`.
 */
export const markup = (text: unknown, kind: MarkupKind = 'text'): DirectiveResult =>
  (show as (text: unknown, kind: MarkupKind) => DirectiveResult)(text, kind);
