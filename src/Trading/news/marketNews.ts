import { PagedList } from '../../Common/pagedList';
import type { ScreenScope } from '../../framework/types';
import { NEWS_KINDS, type NewsItem, type NewsKind, newsVendor } from '../../Services/content/news';
import { hasContent } from '../../Services/content/vendors';

const newsOf = (kind: NewsKind) => ({
  name: `News, ${kind}`,
  load: async (pageNo: number) => (await newsVendor()).ofMarkets(kind, pageNo),
  read: (item: NewsItem) => item,
  // newer items push the others on to the next page
  key: ({ newsid, headline, time }: NewsItem) => newsid || `${time} ${headline}`,
});

/** News of the markets, by category. */
export class fn_NewsModel {
  readonly ArrNewsTypesData = NEWS_KINDS.map((kind) => ({ Name: kind, Value: kind }));
  selectedCategory: NewsKind = NEWS_KINDS[0];
  readonly List: PagedList<NewsItem>;

  constructor(Scope: ScreenScope) {
    this.List = new PagedList(newsOf(this.selectedCategory), () => Scope.refresh());
  }

  /** What has been loaded stays for the next visit. */
  Activate(): void {
    if (hasContent('news') && this.List.rows.length === 0) void this.List.more();
  }

  Deactivate(): void {}

  DestroyView(): void {
    this.List.forget();
  }

  readonly ChangeCategory = (): void => void this.List.ask(newsOf(this.selectedCategory));

  readonly RefreshNews = (): Promise<void> => this.List.renew();
}
