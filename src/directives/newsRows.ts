import type { TemplateResult } from 'lit-html';
import { logFailure } from '../Common/failures';
import type { NewsItem } from '../Trading/news/newsItem';
import { record, records, titled } from './record';

/** Headlines, each of which opens its text. */
export const newsRows = (items: readonly NewsItem[]): TemplateResult =>
  records(items, (item) => record({ name: titled(item.headline, item.time), tap: () => void open(item) }));

async function open(item: NewsItem): Promise<void> {
  try {
    const { ShowNews } = await import('../Controllers/news/newsDetails');
    ShowNews(item);
  } catch (error) {
    logFailure('ShowNews', 'NewsRows', error);
  }
}
