import { html, nothing, type TemplateResult } from 'lit-html';
import { inIndia } from '../../Common/dates';
import type { EventScope } from '../../Controllers/events/eventScreen';
import { pagedRows } from '../../directives/pagedRows';
import { choice, dropdown, narrowed, sentenceCase, slideBox, titleBar } from '../../framework';
import { type EventList, NO_DATA } from '../../Trading/events/eventList';

/** More than these don't stand side by side. */
const MOST_CHOICES = 4;

export interface EventPagesOptions<Row> {
  title: string;
  handle: string;
  rows: (rows: readonly Row[], list: EventList<Row>) => unknown;
}

/** Tabs with a list each: what narrows it, its rows, and why there are none. */
export const eventPages = <Row>(
  scope: EventScope<Row>,
  { title, handle, rows }: EventPagesOptions<Row>,
): TemplateResult => html`
  ${titleBar(title)}
  ${slideBox({
    handle,
    tabs: scope.lists.map(({ table }) => sentenceCase(table.tab)),
    moved: scope.onSlideMove,
    pages: scope.lists.map(
      (list) => () =>
        html`
        ${dates(list)}
        <div class="page">
          ${choices(list)}
          ${pagedRows(scope, list.List, {
            rows: () => rows(list.shown, list),
            empty: NO_DATA,
            failed: 'The list could not be loaded',
          })}
        </div>
      `,
    ),
  })}
`;

/** Days to come, for what is known long before. */
function farDay(): Date {
  const today = inIndia();
  return new Date(today.getFullYear() + 1, today.getMonth(), today.getDate());
}

const dates = <Row>({ table, filter, load }: EventList<Row>) =>
  table.dates
    ? narrowed(filter.dates, () => void load(), table.dates === 'all' ? { latest: farDay() } : {})
    : nothing;

function choices<Row>(list: EventList<Row>): unknown {
  const { choices: values, filter, table, choose } = list;
  const label = table.choiceLabel ?? '';
  if (values.length === 0) return nothing;
  if (values.length <= MOST_CHOICES) return choice({ label, values, chosen: filter.choice, choose });
  return dropdown(filter, 'choice', { data: values, label, changed: () => void list.load() });
}
