import { html, nothing, type TemplateResult } from 'lit-html';
import type { EventScope } from '../../Controllers/events/eventScreen';
import { brokerPage } from '../../directives/brokerPage';
import { record, records, titled } from '../../directives/record';
import { facts, placeholder } from '../../framework';
import type { CompanyEvent } from '../../Services/content/events';
import type { EventList } from '../../Trading/events/eventList';
import { eventPages } from './eventPages';

export const NewsEvents = (scope: EventScope<CompanyEvent>): TemplateResult =>
  eventPages(scope, {
    title: 'News & Events Band',
    handle: 'events',
    rows: (rows, list) => records(rows, (row) => event(row, list)),
  });

const event = (row: CompanyEvent, list: EventList<CompanyEvent>) => {
  const opens = Boolean(row.text || row.newsId || row.facts?.length);
  return record({
    name: titled(row.name, row.about),
    figure: row.day,
    note: row.note,
    ...(opens && { isOpen: list.openRow === row, tap: () => list.toggle(row) }),
    opened: () => html`${row.facts?.length ? facts(...row.facts) : nothing} ${text(row, list)}`,
  });
};

function text(row: CompanyEvent, list: EventList<CompanyEvent>): unknown {
  if (!row.newsId) return row.text ? html`<div class="told">${brokerPage(row.text)}</div>` : nothing;
  if (list.text === undefined) return placeholder('loading');
  if (list.text === false)
    return placeholder('failed', 'The text could not be loaded', {
      text: 'Try again',
      run: () => void list.loadText(row),
    });
  return html`<div class="told">${list.text ? brokerPage(list.text) : 'There is no more than the headline'}</div>`;
}
