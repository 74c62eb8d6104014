import { html, type TemplateResult } from 'lit-html';
import type { EventScope } from '../../Controllers/events/eventScreen';
import { gain } from '../../directives/gain';
import { record, records, titled } from '../../directives/record';
import type { Deal } from '../../Services/content/dealings';
import { eventPages } from './eventPages';

export const BulkBlockDeals = (scope: EventScope<Deal>): TemplateResult =>
  eventPages(scope, {
    title: 'Bulk/Block Deals',
    handle: 'deals',
    rows: (rows) =>
      records(rows, ({ scrip, client, day, side, quantity, price }) =>
        record({
          name: titled(scrip, client),
          figure: html`${gain(side === 'Buy' ? 1 : -1, side)} ${quantity}`,
          note: [price && `@ ${price}`, day].filter(Boolean).join(' · '),
        }),
      ),
  });
