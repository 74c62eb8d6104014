import type { EventScope } from '../../Controllers/events/eventScreen';
import type { ShareIssue } from '../../Services/content/issues';
import { issueWatch } from './issueWatch';

export const CMOTIPOWatch = (scope: EventScope<ShareIssue>) => issueWatch(scope, 'IPO Watch');
