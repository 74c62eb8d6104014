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

/** What is left of a text from outside: line breaks, plain formatting and lists, nothing that acts. */
export function cleanMarkup(text: unknown, links = false): string {
  const source = text === null || text === undefined ? '' : String(text);
  // Most texts hold no markup at all.
  if (!/[<&]/.test(source)) return source;
  return DOMPurify.sanitize(source.replace(/<\/br\s*>/gi, '<br>'), links ? WITH_LINKS : PLAIN);
}

class MarkupDirective extends UnsafeHTMLDirective {
  private source: unknown;
  private clean = '';

  override render(text: unknown, links?: unknown) {
    if (text !== this.source) {
      this.source = text;
      this.clean = cleanMarkup(text, links === true);
    }
    return super.render(this.clean);
  }
}

const show = directive(MarkupDirective);

/**
 * Shows a text from outside as markup: `<p>${markup(item.body)}</p>`. Links are left out, unless whoever
 * shows the text opens them himself: `<div @click=${followLink}>${markup(item.body, { links: true })}</div>`.
 */
export const markup = (text: unknown, { links = false } = {}): DirectiveResult =>
  (show as (text: unknown, links: boolean) => DirectiveResult)(text, links);
