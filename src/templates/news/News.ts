import { html, type TemplateResult } from 'lit-html';
import type { NewsScope } from '../../Controllers/news/ctrl_News';
import { brokerPage } from '../../directives/brokerPage';
import { pagedRows } from '../../directives/pagedRows';
import { oneOpen, record, records, titled } from '../../directives/record';
import { titleBar } from '../../framework';
import './News.css';

export const News = (scope: NewsScope): TemplateResult => {
  const { HeaderName, List, IsLoadLessEnable, GetMoreNews, GetLessNews } = scope.Commentary;
  return html`${titleBar(HeaderName)}
    <ion-content>
      <div class="page">
        ${pagedRows(scope, List, {
          rows: (rows) =>
            records(rows, (row) =>
              record({
                name: titled(row.NewsHeadline, row.NewsDate),
                ...oneOpen(scope, 'opened', row),
                opened: () => html`<div class="told commentary">${brokerPage(row.Description)}</div>`,
              }),
            ),
          empty: 'News not found!',
          failed: 'The news could not be loaded',
        })}
        <div class="actions bare">
          <button ?disabled=${!IsLoadLessEnable} @click=${GetLessNews}>Previous</button>
          <button @click=${GetMoreNews}>Next</button>
        </div>
      </div>
    </ion-content>`;
};
