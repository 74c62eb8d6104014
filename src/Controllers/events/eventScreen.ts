import type { ScreenScope } from '../../framework/types';
import { type EventFilter, EventList, type EventTable } from '../../Trading/events/eventList';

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
  scope.on('ScreenLoaded', () => {
    const shared = filter?.();
    scope.slideIndex = 0;
    scope.lists = tables.map((table) => new EventList(table, scope, shared));
    if (!isRenewed) void scope.lists[0]?.visit();
  });
  scope.on('ScreenEnter', () => {
    if (isRenewed && scope.slideIndex === 0) void scope.lists[0]?.visit();
  });
  scope.onSlideMove = (index) => {
    const shown = scope.lists[index];
    for (const list of scope.lists) if (list !== shown) list.List.forget();
    scope.slideIndex = index;
    void shown?.visit();
  };
}
