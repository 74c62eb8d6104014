import { readMoment } from '../../Common/dates';
import { logFailure } from '../../Common/failures';
import {
  ACTION_KINDS,
  corporateActions as actionsOf,
  type CompanyEvent,
} from '../../Services/content/events';
import type { Asked, EventTable } from './eventList';

/** The next page of each kind that has not ended. One that fails is asked for the same page in the next step. */
async function nextActions({ choice: period, next }: Asked): Promise<CompanyEvent[]> {
  let reason: unknown;
  const pages = await Promise.all(
    ACTION_KINDS.map(async (kind) => {
      const pageNo = next.has(kind) ? next.get(kind) : 1;
      if (pageNo === undefined) return [];
      try {
        const actions = await actionsOf(kind, period, pageNo);
        next.set(kind, actions.length > 0 ? pageNo + 1 : undefined);
        return actions;
      } catch (error) {
        reason = error;
        logFailure(`Corporate actions: ${kind}`, 'EventList', error);
        return [];
      }
    }),
  );
  const found = pages.flat();
  if (found.length === 0 && reason) throw reason;
  return found;
}

export const corporateActions: EventTable<CompanyEvent> = {
  tab: 'Corporate Actions',
  choices: [
    { Name: 'Today', Value: 'today' },
    { Name: 'Week', Value: 'week' },
    { Name: 'Month', Value: 'month' },
  ],
  choiceLabel: 'Period',
  paging: 'uneven',
  ask: nextActions,
  dayOf: ({ day }) => readMoment(day),
};
