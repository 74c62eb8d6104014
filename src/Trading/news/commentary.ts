import { formatDate, readMoment } from '../../Common/dates';
import { Global } from '../../Common/Global';
import { type ListPage, PagedList } from '../../Common/pagedList';
import { callService } from '../../Common/service';
import { settings } from '../../Common/settings';
import { tagValues } from '../../Common/text';
import type { ScreenScope } from '../../framework/types';
import { decodeHTMLContent } from './newsText';

/** What the broker writes about the markets: a screen for each kind. */
const KINDS: Readonly<Record<string, readonly [NewsType: string, HeaderName: string]>> = {
  'Main.HotStocks': ['HOTNEW', 'Hot Stocks'],
  'Main.OpeningBell': ['OPEBEL', 'Opening Bell'],
  'Main.MiddayReview': ['MIDREV', 'Midday Review'],
  'Main.ClosingBell': ['CLOBEL', 'Closing Bell'],
  'Main.OtherMarket': ['OTHMAR', 'Other Market'],
  'Main.CorporateNews': ['CORNEW', 'Corporate News'],
  'Main.MarketPulse': ['MARPUL', 'Market Pulse'],
  'Main.Economy': ['ECO', 'Economy'],
  'Main.FIIPosition': ['FIIPOS', 'FII Position'],
  'Main.GlobalMarkets': ['GLOMAR', 'Global Markets'],
  'Main.CurrentAffairs': ['CURAFF', 'Current Affairs & Politics'],
};

export interface CommentaryRow {
  NewsDate: string;
  NewsHeadline: string;
  /** Markup from outside. */
  Description: string;
}

type Item = Partial<Record<'Date' | 'Heading' | 'Description', string>>;

/** Characters may stand as references: in the texts, or all over the reply. */
function readItems(reply: string): readonly Item[] {
  if (reply.trim() === '') return [];
  let content: { Value: readonly Item[] };
  try {
    content = JSON.parse(reply);
  } catch {
    content = JSON.parse(decodeHTMLContent(reply));
  }
  return content.Value;
}

/** One page at a time: the service does not tell how many there are. */
export class Commentary {
  HeaderName = '';
  NewsUrlPageCount = 1;
  readonly List: PagedList<CommentaryRow>;
  private NewsType = '';

  constructor(Scope: ScreenScope) {
    this.List = new PagedList(this.page(), () => Scope.refresh());
  }

  get IsLoadLessEnable(): boolean {
    return this.NewsUrlPageCount > 1;
  }

  open(state: string): void {
    [this.NewsType, this.HeaderName] = KINDS[state] ?? [this.NewsType, this.HeaderName];
    void this.GetNews();
  }

  GetNews(): Promise<void> {
    return this.List.ask(this.page());
  }

  readonly GetMoreNews = (): void => {
    this.NewsUrlPageCount++;
    void this.GetNews();
  };

  readonly GetLessNews = (): void => {
    if (!this.IsLoadLessEnable) return;
    this.NewsUrlPageCount--;
    void this.GetNews();
  };

  private page() {
    const request = tagValues([
      ['segment', settings.newsClientCode],
      ['newsType', this.NewsType],
      ['newsPage', this.NewsUrlPageCount],
    ]);
    return {
      name: 'GetNewsDetailsForApps',
      load: async (): Promise<ListPage<Item> | undefined> => {
        const result = await callService(Global.URL_TESSVALWCF, 'GetNewsDetailsForApps', request);
        if (result.outcome !== 'reply') return undefined;
        return { records: readItems(result.reply.ResponseString), isLast: true };
      },
      read: ({ Date: date, Heading = '', Description = '' }: Item): CommentaryRow => {
        const day = readMoment(date);
        return {
          NewsDate: day ? formatDate(day, 'dd mmm') : '',
          NewsHeadline: decodeHTMLContent(Heading),
          Description: decodeHTMLContent(Description),
        };
      },
    };
  }
}
