import { html } from 'lit-html';
import type { BigSavingScope } from '../../Controllers/shell/savingsPage';
import { awaitedPage } from '../../directives/brokerPage';
import { barButton, titleBar } from '../../framework';

export const BigSaving = (scope: BigSavingScope) => html`
  ${titleBar('Savings', { start: 'none', end: barButton('Close', 'close', scope.closeBigSaving) })}
  <ion-content><div class="page">${awaitedPage(scope.BigSavingData, scope.load)}</div></ion-content>
`;
