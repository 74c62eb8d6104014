import type { ListPage } from '../../Common/pagedList';
import type { fn_Scrip } from '../../Trading/scrips/scrip';
import { partCode } from '../partCode';

export const NEWS_KINDS = [
  'Hotstocks',
  'Opening Bell',
  'Midday Review',
  'Closing Bell',
  'Other Market',
  'Corporate News',
  'Market Pulse',
  'Economy',
  'FII Position',
  'Global Markets',
  'Current Affairs & Politics',
  'Derivatives News',
  'MF News',
  'Commodity News',
  'IPO News',
  'IPO Analysis',
  'Currency News',
] as const;
export type NewsKind = (typeof NEWS_KINDS)[number];

/** A headline, and what it leads to. */
export interface NewsItem {
  /** As it is read. */
  headline: string;
  /** As the vendor wrote it, with markup: this is shared. */
  written: string;
  /** What it is about, where the vendor says so. */
  caption?: string | undefined;
  time: string;
  /** Markup from outside. */
  text: string;
  /** Lists may leave out the text; the vendor tells it by this, among the news of its kind. */
  newsid?: string | undefined;
  kind?: NewsKind;
}

/** What a vendor of news answers. Each question rejects when there is no answer. */
export interface NewsVendor {
  /** One page of the markets' news, the newest first. */
  ofMarkets(kind: NewsKind, pageNo: number): Promise<ListPage<NewsItem>>;
  /** Of the company, commodity or currency behind a scrip, the newest first. */
  ofScrip(scrip: fn_Scrip): Promise<readonly NewsItem[]>;
  /** The text of an item whose list has left it out. */
  textOf(item: NewsItem): Promise<string>;
}

/** Who delivers news: `hasContent('news')` tells whether there is anybody. */
export const newsVendor = async (): Promise<NewsVendor> =>
  (await partCode(() => import('./accordNews'))).accordNews;
