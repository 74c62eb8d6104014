import { COMPANY_EVENTS, type EventRow } from '../../Trading/events/companyEvents';
import { type EventScope, eventScreen } from './eventScreen';

export const NewsEventsCtrl = (scope: EventScope<EventRow>): void =>
  eventScreen(scope, COMPANY_EVENTS, { isRenewed: true });
