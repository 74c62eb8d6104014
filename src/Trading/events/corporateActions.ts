import { logFailure } from '../../Common/failures';
import { CMOTSService, type RowOf } from '../../Services/content/cmots';
import { dayText, readMoment } from '../../Services/content/figures';
import type { EventRow } from './companyEvents';
import type { Asked, EventTable } from './eventList';

type Action = RowOf<'getCACalendar'>;

/** What tells of an action, by its type. */
const FACTS = {
  Dividend: (row: Action) => [
    ['Dividend date', dayText(row.DivDate)],
    ['A share', row.DivAmount],
    ['Of face value', row.DivPer && `${row.DivPer}%`],
  ],
  Bonus: (row: Action) => [
    ['Bonus date', dayText(row.BonusDate)],
    ['Ratio', row.BonusRatio],
  ],
  Split: (row: Action) => [
    ['Split date', dayText(row.SplitDate)],
    ['Ratio', row.SplitRatio],
    ['Face value', `${row.FVBefore ?? '–'} to ${row.FVAfter ?? '–'}`],
  ],
  Rights: (row: Action) => [
    ['Rights date', dayText(row.RightDate)],
    ['Ratio', row.RightsRatio],
    ['Premium', row.premium],
  ],
} satisfies Record<string, (row: Action) => (string | undefined)[][]>;

type Kind = keyof typeof FACTS;
const KINDS = Object.keys(FACTS) as Kind[];

interface Found {
  kind: Kind;
  action: Action;
}

/** The next page of each kind that has not ended. One that fails is asked for the same page in the next step. */
async function nextActions({ choice: period, next }: Asked): Promise<Found[]> {
  let reason: unknown;
  const pages = await Promise.all(
    KINDS.map(async (kind) => {
      const pageNo = next.has(kind) ? next.get(kind) : 1;
      if (pageNo === undefined) return [];
      try {
        const actions = await CMOTSService.getCACalendar({ period, type: kind, pageNo });
        next.set(kind, actions.length > 0 ? pageNo + 1 : undefined);
        return actions.map((action) => ({ kind, action }));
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

const recordDay = ({ RecordDate, recorddate }: Action) => RecordDate ?? recorddate;

export const corporateActions = {
  tab: 'Corporate Actions',
  choices: [
    { Name: 'Today', Value: 'today' },
    { Name: 'Week', Value: 'week' },
    { Name: 'Month', Value: 'month' },
  ],
  choiceLabel: 'Period',
  paging: 'uneven',
  ask: nextActions,
  read: ({ kind, action }: Found): EventRow => {
    const { remark = '', DivAmount } = action;
    return {
      name: action.co_name ?? '',
      about: kind === 'Dividend' ? `${remark}, Dividend Amount: ${DivAmount ?? ''}` : remark,
      day: dayText(recordDay(action)),
      note: kind,
      facts: [
        ...FACTS[kind](action),
        ['Announced', dayText(action.AnnouncementDate)],
        ['Sector', action.Sector],
        ['Face value', action.fv],
      ]
        .filter(([, value]) => value)
        .map(([label, value]) => [label!, String(value)] as const),
    };
  },
  dayOf: ({ day }: EventRow) => readMoment(day),
} as EventTable<EventRow, Found> as EventTable<EventRow>;
