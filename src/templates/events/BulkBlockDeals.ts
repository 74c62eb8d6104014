import { html, type TemplateResult } from 'lit-html';
import type { EventScope } from '../../Controllers/events/eventScreen';
import { record, records, titled } from '../../directives/record';
import type { Deal } from '../../Trading/events/deals';
import { eventPages } from './eventPages';

export const BulkBlockDeals = (scope: EventScope<Deal>): TemplateResult =>
  eventPages(scope, {
    title: 'Bulk/Block Deals',
    handle: 'deals',
    rows: (rows) =>
      records(rows, ({ scrip, client, day, side, quantity, price }) =>
        record({
          name: titled(scrip, client),
          figure: html`<span class=${side === 'Buy' ? 'up' : 'down'}>${side}</span> ${quantity}`,
          note: `@ ${price} · ${day}`,
        }),
      ),
  });
