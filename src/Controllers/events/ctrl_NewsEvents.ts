import type { CompanyEvent } from '../../Services/content/events';
import { COMPANY_EVENTS } from '../../Trading/events/companyEvents';
import { type EventScope, eventScreen } from './eventScreen';

export const NewsEventsCtrl = (scope: EventScope<CompanyEvent>): void =>
  eventScreen(scope, COMPANY_EVENTS, { isRenewed: true });
