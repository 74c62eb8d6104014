import type { ShareIssue } from '../../Services/content/issues';
import { shareIssues } from '../../Trading/events/issues';
import { type EventScope, eventScreen } from './eventScreen';

export const CMOTFPOWatchCtrl = (scope: EventScope<ShareIssue>): void =>
  eventScreen(scope, shareIssues('FPO'));
