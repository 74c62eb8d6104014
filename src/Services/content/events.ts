import { readMoment } from '../../Common/dates';
import { CMOTSService, type RowOf } from './cmots';
import { dayText } from './figures';
import { type ContentRecord, contentPageSize } from './reader';

/** What a company, or a sector of them, has told or will do. */
export interface CompanyEvent {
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

export type Exchange = 'nse' | 'bse';

/** Written "07-Nov-2018". */
export interface Days {
  readonly fromDate: string;
  readonly toDate: string;
}

/** The vendor gives some lists in pages of this size, whatever the configuration says. */
const FIXED_PAGE_SIZE = 10;

/** A page with fewer events is the last one. */
export const fullPage = (): number => Math.min(FIXED_PAGE_SIZE, contentPageSize());

const announced = (day?: string) => (day ? `Announced ${dayText(day)}` : '');

export const announcements = async (exchange: Exchange, pageNo: number): Promise<CompanyEvent[]> =>
  (await CMOTSService.getAnnouncements({ exchange, pageNo })).map((row) => ({
    name: row.CompanyLongName ?? '',
    about: row.Caption ?? '',
    day: dayText(row.Date),
    text: row.Memo ?? '',
  }));

export const sectors = async (): Promise<{ name: string; code: string }[]> =>
  (await CMOTSService.getSectorList()).map((row) => ({
    name: row.sect_name ?? '',
    code: String(row.sect_code),
  }));

export const sectorNews = async (sectorCode: string, pageNo: number): Promise<CompanyEvent[]> =>
  (await CMOTSService.getSectorWiseNews({ sectorCode, pageNo })).map((row) => ({
    name: row.heading ?? '',
    about: row.caption ?? '',
    day: dayText(row.date),
    note: row.time ?? '',
    newsId: String(row.sno),
  }));

export const sectorNewsText = async ({ newsId }: CompanyEvent): Promise<string> =>
  (await CMOTSService.getSectorWiseNewsDetails({ newsID: newsId }))[0]?.arttext ?? '';

export const forthcomingResults = async (pageNo: number): Promise<CompanyEvent[]> =>
  (await CMOTSService.getForthComingResults({ pageNo })).map((row) => ({
    name: row.co_name ?? '',
    about: announced(row.announcementdate),
    day: dayText(row.resultdate),
  }));

export const boardMeetings = async (days: Days, pageNo: number): Promise<CompanyEvent[]> =>
  (await CMOTSService.getBoardMeeting({ ...days, pageNo })).map((row) => ({
    name: row.co_name ?? '',
    about: announced(row.announcementdate),
    day: dayText(row.bmdate),
    text: row.description ?? '',
  }));

/** Annual and extraordinary general meetings. */
export const generalMeetings = async (
  kind: 'AGM' | 'EGM',
  days: Days,
  pageNo: number,
): Promise<CompanyEvent[]> =>
  (await CMOTSService[`get${kind}`]({ ...days, pageNo })).map((row) => ({
    name: row.co_name ?? '',
    about: announced(row.announcementdate),
    day: dayText(row.gmdate),
    facts: [
      ['Books close', dayText(row.bcloserstartdate) || '–'],
      ['Books closed until', dayText(row.bcloserenddate) || '–'],
    ],
  }));

export const delistedShares = async (pageNo: number): Promise<CompanyEvent[]> =>
  (await CMOTSService.getDelistedShares({ pageNo })).map((row) => ({
    name: row.CompanyName ?? '',
    about: row.EffectDate ? `From ${dayText(row.EffectDate)}` : '',
    day: dayText(row.DelistedDate),
    text: row.Reason || 'No Details Found',
  }));

export const renamedCompanies = async (): Promise<CompanyEvent[]> =>
  (await CMOTSService.getChangeOfName()).map((row) => ({
    name: row.NewName ?? '',
    about: `Was ${row.OldName ?? ''}`,
    day: dayText(row.SourceDate),
  }));

export const mergers = async (days: Days): Promise<CompanyEvent[]> =>
  (await CMOTSService.getMergerDemergers({ ...days })).map(readOthers);

export const bookClosures = async (days: Days, pageNo: number): Promise<CompanyEvent[]> =>
  (await CMOTSService.getBookCloser({ ...days, pageNo, noOfRecs: contentPageSize() })).map(readOthers);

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
function readOthers({ co_name, ...others }: ContentRecord): CompanyEvent {
  const facts = Object.entries(others)
    .filter(([name, value]) => !CODES.test(name) && value !== null && String(value).trim() !== '')
    .map(([name, value]) => [labelOf(name), dayText(String(value))] as const);
  const first = Object.values(others).find((value) => readMoment(String(value)));
  return { name: String(co_name ?? ''), day: first ? dayText(String(first)) : '', facts };
}

type Action = RowOf<'getCACalendar'>;

/** What tells of an action, by its kind. */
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

export type ActionKind = keyof typeof FACTS;
export const ACTION_KINDS = Object.keys(FACTS) as ActionKind[];

export const corporateActions = async (
  kind: ActionKind,
  period: string,
  pageNo: number,
): Promise<CompanyEvent[]> =>
  (await CMOTSService.getCACalendar({ period, type: kind, pageNo })).map((row) => {
    const { remark = '', DivAmount } = row;
    return {
      name: row.co_name ?? '',
      about: [remark, kind === 'Dividend' && DivAmount && `Dividend Amount: ${DivAmount}`]
        .filter(Boolean)
        .join(', '),
      day: dayText(row.RecordDate ?? row.recorddate),
      note: kind,
      facts: [
        ...FACTS[kind](row),
        ['Announced', dayText(row.AnnouncementDate)],
        ['Sector', row.Sector],
        ['Face value', row.fv],
      ]
        .filter(([, value]) => value)
        .map(([label, value]) => [label!, String(value)] as const),
    };
  });
