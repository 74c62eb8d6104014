import type { EventScope } from '../../Controllers/events/eventScreen';
import type { ShareIssue } from '../../Services/content/issues';
import { issueWatch } from './issueWatch';

export const CMOTFPOWatch = (scope: EventScope<ShareIssue>) => issueWatch(scope, 'FPO Watch');
