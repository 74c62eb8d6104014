import { html, type TemplateResult } from 'lit-html';
import type { MarketStatusScope } from '../../Controllers/preferences/ctrl_MarketStatus';
import { chip } from '../../directives/orderState';
import { placeholder, titleBar } from '../../framework';

export const MarketStatus = (scope: MarketStatusScope): TemplateResult => html`
  ${titleBar(scope.MSMenuTitle)}
  <ion-content><div class="page">${markets(scope)}</div></ion-content>
`;

const OPEN = /\bOPEN$/;

/** Each segment with what it is doing. */
export function markets({ MarketStatus: model }: MarketStatusScope): TemplateResult {
  const rows = model?.MktStatusList ?? [];
  if (rows.length === 0)
    return html`<div class="card">${placeholder('empty', 'The status of the markets is not known yet')}</div>`;
  return html`<div class="card" role="list">
    ${rows.map(
      ({ Exchange, Status, Color }) => html`<div class="plain" role="listitem">
        <strong>${Exchange}</strong>${Status === '-' ? '–' : chip(Status, OPEN.test(Color) ? 'done' : '')}
      </div>`,
    )}
  </div>`;
}
