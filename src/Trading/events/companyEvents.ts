import type { Entry } from '../../framework/dropdown';
import { CMOTSService, type RowOf } from '../../Services/content/cmots';
import { dayText, readMoment } from '../../Services/content/figures';
import { type ContentRecord, contentPageSize } from '../../Services/content/reader';
import { corporateActions } from './corporateActions';
import type { EventTable } from './eventList';

/** What a company, or a sector of them, has told or will do. */
export interface EventRow {
  name: string;
  about?: string;
  day?: string;
  note?: string;
  /** What an open row tells. */
  facts?: readonly (readonly [label: string, value: string])[];
  /** Markup from outside. */
  text?: string;
  /** By which the text is asked for. */
  newsId?: string;
}

const table = <Record>(events: EventTable<EventRow, Record>) => events as EventTable<EventRow>;

const announced = (day?: string) => (day ? `Announced ${dayText(day)}` : '');

export const EXCHANGES: readonly Entry<string>[] = [
  { Name: 'NSE', Value: 'nse' },
  { Name: 'BSE', Value: 'bse' },
];

/** The vendor writes many names in one word: "bcloserstartdate". */
const WORDS =
  'announcement|bcloser|bc|company|date|demerger|end|ex|from|into|merged|merger|name|purpose|ratio|record|start|to';
const IN_ONE = new RegExp(`^(${WORDS})+$`);

/** "Book closure start date", "Swap ratio" */
function labelOf(name: string): string {
  const parted = IN_ONE.test(name) ? name.match(new RegExp(WORDS, 'g'))!.join(' ') : name;
  const words = parted
    .replace(/_/g, ' ')
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .replace(/^bc(loser)?\b/, 'book closure')
    .trim()
    .toLowerCase();
  return words.charAt(0).toUpperCase() + words.slice(1);
}

const CODES = /code$|^sno$|^isin$|^symbol$/i;

/** Whatever else the vendor tells of a company; its codes mean nothing to a client. */
function readOthers({ co_name, ...others }: ContentRecord): EventRow {
  const facts = Object.entries(others)
    .filter(([name, value]) => !CODES.test(name) && value !== null && String(value).trim() !== '')
    .map(([name, value]) => [labelOf(name), dayText(String(value))] as const);
  const first = Object.values(others).find((value) => readMoment(String(value)));
  return { name: String(co_name ?? ''), day: first ? dayText(String(first)) : '', facts };
}

const meeting = (row: RowOf<'getAGM'>): EventRow => ({
  name: row.co_name ?? '',
  about: announced(row.announcementdate),
  day: dayText(row.gmdate),
  facts: [
    ['Books close', dayText(row.bcloserstartdate) || '–'],
    ['Books closed until', dayText(row.bcloserenddate) || '–'],
  ],
});

export const COMPANY_EVENTS: readonly EventTable<EventRow>[] = [
  table<RowOf<'getAnnouncements'>>({
    tab: 'Announcements',
    choices: EXCHANGES,
    choiceLabel: 'Exchange',
    ask: ({ choice: exchange }, pageNo) => CMOTSService.getAnnouncements({ exchange, pageNo }),
    read: (row) => ({
      name: row.CompanyLongName ?? '',
      about: row.Caption ?? '',
      day: dayText(row.Date),
      text: row.Memo ?? '',
    }),
  }),
  table<RowOf<'getSectorWiseNews'>>({
    tab: 'Sector News',
    choices: async () =>
      (await CMOTSService.getSectorList()).map((sector) => ({
        Name: sector.sect_name ?? '',
        Value: String(sector.sect_code),
      })),
    choiceLabel: 'Sector',
    ask: ({ choice: sectorCode }, pageNo) => CMOTSService.getSectorWiseNews({ sectorCode, pageNo }),
    read: (row) => ({
      name: row.heading ?? '',
      about: row.caption ?? '',
      day: dayText(row.date),
      note: row.time ?? '',
      newsId: String(row.sno),
    }),
    text: async ({ newsId }) =>
      (await CMOTSService.getSectorWiseNewsDetails({ newsID: newsId }))[0]?.arttext ?? '',
  }),
  table<RowOf<'getForthComingResults'>>({
    tab: 'Forthcoming Results',
    paging: 'uneven',
    ask: (_, pageNo) => CMOTSService.getForthComingResults({ pageNo }),
    read: (row) => ({
      name: row.co_name ?? '',
      about: announced(row.announcementdate),
      day: dayText(row.resultdate),
    }),
  }),
  corporateActions,
  table<RowOf<'getBoardMeeting'>>({
    tab: 'Board Meetings',
    dates: 'past',
    paging: 'uneven',
    ask: ({ fromDate, toDate }, pageNo) => CMOTSService.getBoardMeeting({ fromDate, toDate, pageNo }),
    read: (row) => ({
      name: row.co_name ?? '',
      about: announced(row.announcementdate),
      day: dayText(row.bmdate),
      text: row.description ?? '',
    }),
  }),
  table<RowOf<'getAGM'>>({
    tab: 'AGM/EGM',
    choices: [
      { Name: 'AGM', Value: 'getAGM' },
      { Name: 'EGM', Value: 'getEGM' },
    ],
    choiceLabel: 'Meetings',
    keepsChoice: true,
    dates: 'past',
    ask: ({ choice, fromDate, toDate }, pageNo) =>
      CMOTSService[choice as 'getAGM' | 'getEGM']({ fromDate, toDate, pageNo }),
    read: meeting,
  }),
  table<ContentRecord>({
    tab: 'M & A',
    dates: 'past',
    paging: 'whole',
    ask: ({ fromDate, toDate }) => CMOTSService.getMergerDemergers({ fromDate, toDate }),
    read: readOthers,
  }),
  table<ContentRecord>({
    tab: 'Book Closure',
    dates: 'all',
    ask: ({ fromDate, toDate }, pageNo) =>
      CMOTSService.getBookCloser({ fromDate, toDate, pageNo, noOfRecs: contentPageSize() }),
    read: readOthers,
  }),
  table<RowOf<'getDelistedShares'>>({
    tab: 'Delisted Shares',
    ask: (_, pageNo) => CMOTSService.getDelistedShares({ pageNo }),
    read: (row) => ({
      name: row.CompanyName ?? '',
      about: row.EffectDate ? `From ${dayText(row.EffectDate)}` : '',
      day: dayText(row.DelistedDate),
      text: row.Reason || 'No Details Found',
    }),
  }),
  table<RowOf<'getChangeOfName'>>({
    tab: 'Change in Company Name',
    paging: 'whole',
    ask: () => CMOTSService.getChangeOfName(),
    read: (row) => ({
      name: row.NewName ?? '',
      about: `Was ${row.OldName ?? ''}`,
      day: dayText(row.SourceDate),
    }),
  }),
];
