import { PagedList } from '../../Common/pagedList';
import type { ScreenScope } from '../../framework/types';
import { NEWS_KINDS, type NewsItem, type NewsKind, newsVendor } from '../../Services/content/news';
import { hasContent } from '../../Services/content/vendors';

/** Whoever comes back later than that wants to know what has happened since. */
const RECENT_MS = 10 * 60 * 1000;

/** News of the markets, by category. */
export class fn_NewsModel {
  readonly ArrNewsTypesData = NEWS_KINDS.map((kind) => ({ Name: kind, Value: kind }));
  selectedCategory: NewsKind = NEWS_KINDS[0];
  readonly List: PagedList<NewsItem>;
  private askedAt = 0;

  constructor(Scope: ScreenScope) {
    this.List = new PagedList(this.source(), () => Scope.refresh());
  }

  private source() {
    const kind = this.selectedCategory;
    return {
      name: `News, ${kind}`,
      load: async (pageNo: number) => {
        if (pageNo === 1) this.askedAt = Date.now();
        return (await newsVendor()).ofMarkets(kind, pageNo);
      },
      read: (item: NewsItem) => item,
      // newer items push the others on to the next page
      key: ({ newsid, headline, time }: NewsItem) => newsid || `${time} ${headline}`,
    };
  }

  /** What has been loaded stays for the next visit, until newer ones are there. */
  Activate(): void {
    if (!hasContent('news')) return;
    if (this.List.rows.length === 0) void this.List.more();
    else if (Date.now() - this.askedAt > RECENT_MS) void this.List.renew();
  }

  Deactivate(): void {}

  DestroyView(): void {
    this.List.forget();
  }

  readonly ChangeCategory = (): void => void this.List.ask(this.source());

  readonly RefreshNews = (): Promise<void> => this.List.renew();
}
