import {
  type IssueKind,
  type IssueStage,
  shareIssues as issuesOf,
  type ShareIssue,
} from '../../Services/content/issues';
import type { EventTable } from './eventList';

const issues = (tab: string, kind: IssueKind, stage: IssueStage): EventTable<ShareIssue> => ({
  tab: `${tab} ${kind}`,
  ask: (_, pageNo) => issuesOf(kind, stage, pageNo),
});

export const shareIssues = (kind: IssueKind): readonly EventTable<ShareIssue>[] => [
  issues('Open', kind, 'Open'),
  issues('Forth Coming', kind, 'ForthComing'),
  issues('Closed', kind, 'Closed'),
];
