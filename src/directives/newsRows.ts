import type { TemplateResult } from 'lit-html';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import type { NewsItem } from '../Services/content/news';
import { record, records, titled } from './record';

/** Headlines, each of which opens its text. */
export const newsRows = (items: readonly NewsItem[]): TemplateResult =>
  records(items, (item) => record({ name: titled(item.headline, item.time), tap: () => void open(item) }));

async function open(item: NewsItem): Promise<void> {
  const details = await ScenaGlobal.State.loadHere(() => import('../Controllers/news/newsDetails'));
  details?.ShowNews(item);
}
