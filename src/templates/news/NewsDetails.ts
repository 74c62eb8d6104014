import { shareSocialOutline } from 'ionicons/icons';
import { html, type TemplateResult } from 'lit-html';
import type { NewsDetailsScope } from '../../Controllers/news/newsDetails';
import { brokerPage } from '../../directives/brokerPage';
import { addIcons, barButton, placeholder, titleBar } from '../../framework';
import './NewsDetails.css';

addIcons({ shareSocialOutline });

export const NewsDetails = (scope: NewsDetailsScope): TemplateResult => html`
  ${titleBar('News', {
    start: 'none',
    end: html`${barButton('Share', 'share-social-outline', scope.share)} ${barButton('Close', 'close', scope.closeModal)}`,
  })}
  <ion-content>
    <div class="page news-text">
      <h2>${scope.item.headline}</h2>
      <small class="muted">${[scope.item.caption, scope.item.time].filter(Boolean).join(' · ')}</small>
      ${text(scope)}
    </div>
  </ion-content>
`;

function text({ state, item, load }: NewsDetailsScope): TemplateResult {
  if (state === 'shown') return brokerPage(item.text);
  if (state === 'failed')
    return placeholder('failed', 'The text could not be loaded', {
      text: 'Try again',
      run: () => void load(),
    });
  return state === 'loading'
    ? placeholder('loading')
    : placeholder('empty', 'There is no more than the headline');
}
