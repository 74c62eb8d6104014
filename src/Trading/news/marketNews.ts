import { Global } from '../../Common/Global';
import { PagedList } from '../../Common/pagedList';
import type { ScreenScope } from '../../framework/types';
import { AccordService, type RowOf } from '../../Services/content/accord';
import { type NewsItem, newsTime } from './newsItem';
import { headlineOf } from './newsText';

interface Category {
  KEY: string;
  section: number;
  part: number;
}

const CATEGORIES: readonly Category[] = (
  [
    ['Hotstocks', 4, 38],
    ['Opening Bell', 4, 40],
    ['Midday Review', 4, 41],
    ['Closing Bell', 4, 42],
    ['Other Market', 6, 12],
    ['Corporate News', 7, 15],
    ['Market Pulse', 5, 56],
    ['Economy', 5, 23],
    ['FII Position', 9, 22],
    ['Global Markets', 4, 27],
    ['Current Affairs & Politics', 5, 11],
    ['Derivatives News', 4, 47],
    ['MF News', 2, 3],
    ['Commodity News', 3, 5],
    ['IPO News', 1, 2],
    ['IPO Analysis', 1, 1],
    ['Currency News', 9, 53],
  ] as const
).map(([KEY, section, part]) => ({ KEY, section, part }));

export const CURRENCY_NEWS = CATEGORIES.at(-1)!;

const PAGE_SIZE = 10;

export const readNews = (row: RowOf<'getNews'>): NewsItem => ({
  ...headlineOf(row.Heading),
  caption: row.Caption,
  time: newsTime(row.Newsdate, row.NewsTime),
  text: row.Details ?? '',
  newsid: row.newsid,
});

const newsOf = ({ KEY, section, part }: Category) => ({
  name: `News, ${KEY}`,
  load: async (pageNo: number) => {
    const records = await AccordService.getNews({ section, part, pageNo, pageSize: PAGE_SIZE });
    return { records, isLast: records.length < PAGE_SIZE };
  },
  read: (row: RowOf<'getNews'>): NewsItem => ({ ...readNews(row), section, part }),
  // newer items push the others on to the next page
  key: ({ newsid, headline, time }: NewsItem) => newsid || `${time} ${headline}`,
});

/** News of the markets, by category. */
export class fn_NewsModel {
  readonly ArrNewsTypesData = CATEGORIES.map((Value) => ({ Name: Value.KEY, Value }));
  selectedCategory = CATEGORIES[0]!;
  readonly List: PagedList<NewsItem>;

  constructor(Scope: ScreenScope) {
    this.List = new PagedList(newsOf(this.selectedCategory), () => Scope.refresh());
  }

  /** What has been loaded stays for the next visit. */
  Activate(): void {
    if (Global.AccordApiNewsBaseURL && this.List.rows.length === 0) void this.List.more();
  }

  Deactivate(): void {}

  DestroyView(): void {
    this.List.forget();
  }

  readonly ChangeCategory = (): void => void this.List.ask(newsOf(this.selectedCategory));

  readonly RefreshNews = (): Promise<void> => this.List.renew();
}
