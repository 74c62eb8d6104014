import { html, type TemplateResult } from 'lit-html';

/** The day's prices of a row as a small line, in the colour of its change. Empty until they have come. */
export const sparkline = (row: {
  PercChngDataTrend: string;
  /** An SVG path in a box of 560 by 280. */
  Chart?: { readonly path: string };
}): TemplateResult =>
  html`<svg class="sparkline ${row.PercChngDataTrend}" viewBox="0 0 560 280" preserveAspectRatio="none" aria-hidden="true">
    <path d=${row.Chart?.path ?? ''}></path>
  </svg>`;
