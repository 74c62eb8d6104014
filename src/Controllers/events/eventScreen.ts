import type { ScreenScope } from '../../framework/types';
import { forThisVisit } from '../../Services/thisVisit';
import { type EventFilter, EventList, type EventTable, eventFilter } from '../../Trading/events/eventList';

/** Lists of events side by side, one in each tab. */
export interface EventScope<Row> extends ScreenScope {
  lists: readonly EventList<Row>[];
  slideIndex: number;
  onSlideMove(index: number): void;
}

export interface EventScreenOptions {
  /** What narrows all lists of the screen; without it each has its own. */
  filter?: () => EventFilter;
  /** Each time that the client comes back to the first tab it is loaded anew. */
  isRenewed?: boolean;
}

export function eventScreen<Row>(
  scope: EventScope<Row>,
  tables: readonly EventTable<Row>[],
  { filter, isRenewed = false }: EventScreenOptions = {},
): void {
  let left: { tab: number; filters: readonly EventFilter[] };
  /** The tab that the way back leads to, until it is there. */
  let returning: number | undefined;
  scope.on('ScreenLoaded', () => {
    const shared = filter?.();
    left = forThisVisit({ tab: 0, filters: tables.map(() => shared ?? eventFilter()) });
    returning = left.tab;
    scope.slideIndex = 0;
    scope.lists = tables.map((table, place) => new EventList(table, scope, left.filters[place]));
    if (!isRenewed) void scope.lists[0]?.load();
  });
  // a screen that was kept belongs to this visit as well
  scope.on('ScreenBeforeEnter', () => void forThisVisit(left));
  scope.on('ScreenEnter', () => {
    if (isRenewed && scope.slideIndex === 0) void scope.lists[0]?.load();
  });
  scope.onSlideMove = (index) => {
    const shown = scope.lists[index];
    for (const list of scope.lists) if (list !== shown) list.List.forget();
    scope.slideIndex = left.tab = index;
    void (index === returning ? shown?.load() : shown?.visit());
    returning = undefined;
  };
}
