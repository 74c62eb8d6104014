import { html, nothing, type TemplateResult } from 'lit-html';
import type { EventScope } from '../../Controllers/events/eventScreen';
import { brokerPage } from '../../directives/brokerPage';
import { record, titled } from '../../directives/record';
import { facts, sentenceCase } from '../../framework';
import type { ShareIssue } from '../../Services/content/issues';
import type { EventList } from '../../Trading/events/eventList';
import { eventPages } from './eventPages';
import './issueWatch.css';

export const issueWatch = (scope: EventScope<ShareIssue>, title: string): TemplateResult =>
  eventPages(scope, {
    title,
    handle: 'issues',
    rows: (rows, list) =>
      html`<div role="list" class="issues">${rows.map((row) => html`<div class="card">${issue(row, list)}</div>`)}</div>`,
  });

const issue = (row: ShareIssue, list: EventList<ShareIssue>) => {
  const isOpen = list.openRow === row;
  return record({
    name: titled(row.issuer, row.days && `${sentenceCase('Issue Date')}: ${row.days}`),
    figure: row.price || '–',
    note: sentenceCase('Offer Price'),
    below: html`${facts(...row.facts.map(([label, value]) => [sentenceCase(label), value] as const))}
      ${
        row.objective === undefined
          ? nothing
          : html`<button
                type="button"
                class="plain onward"
                aria-expanded=${isOpen}
                @click=${() => list.toggle(row)}
              >
                ${sentenceCase('Objective Details')}<ion-icon name=${isOpen ? 'chevron-up' : 'chevron-down'} aria-hidden="true"></ion-icon>
              </button>
              ${isOpen ? html`<div class="told">${brokerPage(row.objective || 'No Details Found')}</div>` : nothing}`
      }`,
  });
};
