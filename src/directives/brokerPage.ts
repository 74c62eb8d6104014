import { html, type TemplateResult } from 'lit-html';
import { markup } from '../framework';
import './brokerPage.css';
import { followLink } from './followLink';

/** A page that the broker has written, with its headings, tables, pictures and links. */
export const brokerPage = (page: unknown): TemplateResult =>
  html`<article class="broker-page" @click=${followLink}>${markup(page, 'page')}</article>`;
