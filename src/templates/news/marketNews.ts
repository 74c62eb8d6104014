import { html, type TemplateResult } from 'lit-html';
import { newsRows } from '../../directives/newsRows';
import { pagedRows } from '../../directives/pagedRows';
import { dropdown, placeholder, pullToRefresh } from '../../framework';
import type { ScreenScope } from '../../framework/types';
import { hasContent } from '../../Services/content/vendors';
import type { fn_NewsModel } from '../../Trading/news/marketNews';

/** News of the markets, by category: a page of the dashboard. */
export function marketNews(scope: ScreenScope, model: fn_NewsModel): TemplateResult {
  if (!hasContent('news'))
    return html`<div class="page"><div class="card">${placeholder('empty', 'News not available')}</div></div>`;
  return html`${pullToRefresh(scope, model.RefreshNews, 'news')}
    <div class="page">
      ${dropdown(model, 'selectedCategory', { data: model.ArrNewsTypesData, changed: model.ChangeCategory, label: 'News' })}
      ${pagedRows(scope, model.List, {
        rows: newsRows,
        empty: 'No news of this kind',
        failed: 'The news could not be loaded',
      })}
    </div>`;
}
