import type { Investment } from '../../Services/content/dealings';
import { INVESTMENTS } from '../../Trading/events/investments';
import { type EventScope, eventScreen } from './eventScreen';

export const FIIActivityCtrl = (scope: EventScope<Investment>): void => eventScreen(scope, INVESTMENTS);
