import type { Entry } from '../../framework/dropdown';
import {
  announcements,
  boardMeetings,
  bookClosures,
  type CompanyEvent,
  delistedShares,
  type Exchange,
  forthcomingResults,
  generalMeetings,
  mergers,
  renamedCompanies,
  sectorNews,
  sectorNewsText,
  sectors,
} from '../../Services/content/events';
import { corporateActions } from './corporateActions';
import type { EventTable } from './eventList';

export const EXCHANGES: readonly Entry<Exchange>[] = [
  { Name: 'NSE', Value: 'nse' },
  { Name: 'BSE', Value: 'bse' },
];

export const COMPANY_EVENTS: readonly EventTable<CompanyEvent>[] = [
  {
    tab: 'Announcements',
    choices: EXCHANGES,
    choiceLabel: 'Exchange',
    ask: ({ choice }, pageNo) => announcements(choice as Exchange, pageNo),
  },
  {
    tab: 'Sector News',
    choices: async () => (await sectors()).map(({ name, code }) => ({ Name: name, Value: code })),
    choiceLabel: 'Sector',
    ask: ({ choice: sector }, pageNo) => sectorNews(sector, pageNo),
    text: sectorNewsText,
  },
  {
    tab: 'Forthcoming Results',
    paging: 'uneven',
    ask: (_, pageNo) => forthcomingResults(pageNo),
  },
  corporateActions,
  {
    tab: 'Board Meetings',
    dates: 'past',
    paging: 'uneven',
    ask: ({ days }, pageNo) => boardMeetings(days, pageNo),
  },
  {
    tab: 'AGM/EGM',
    choices: [
      { Name: 'AGM', Value: 'AGM' },
      { Name: 'EGM', Value: 'EGM' },
    ],
    choiceLabel: 'Meetings',
    keepsChoice: true,
    dates: 'past',
    ask: ({ choice, days }, pageNo) => generalMeetings(choice as 'AGM' | 'EGM', days, pageNo),
  },
  {
    tab: 'M & A',
    dates: 'past',
    paging: 'whole',
    ask: ({ days }) => mergers(days),
  },
  {
    tab: 'Book Closure',
    dates: 'all',
    ask: ({ days }, pageNo) => bookClosures(days, pageNo),
  },
  {
    tab: 'Delisted Shares',
    ask: (_, pageNo) => delistedShares(pageNo),
  },
  {
    tab: 'Change in Company Name',
    paging: 'whole',
    ask: renamedCompanies,
  },
];
