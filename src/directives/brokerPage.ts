import { html, type TemplateResult } from 'lit-html';
import { markup, placeholder } from '../framework';
import './brokerPage.css';
import { followLink } from './followLink';

/** A page that the broker has written, with its headings, tables, pictures and links. */
export const brokerPage = (page: unknown): TemplateResult =>
  html`<article class="broker-page" @click=${followLink}>${markup(page, 'page')}</article>`;

/** A page that is nothing until it has come, and empty when it could not be had. */
export function awaitedPage(page: string | undefined, again: () => void): TemplateResult {
  if (page) return brokerPage(page);
  if (page === undefined) return placeholder('loading');
  return placeholder('failed', 'This page could not be loaded', { text: 'Try again', run: again });
}
