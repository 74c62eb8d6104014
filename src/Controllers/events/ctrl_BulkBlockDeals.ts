import type { Deal } from '../../Services/content/dealings';
import { DEALS } from '../../Trading/events/deals';
import { eventFilter } from '../../Trading/events/eventList';
import { type EventScope, eventScreen } from './eventScreen';

export const BulkBlockDealsCtrl = (scope: EventScope<Deal>): void =>
  eventScreen(scope, DEALS, { filter: eventFilter });
