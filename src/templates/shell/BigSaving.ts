import { html } from 'lit-html';
import type { BigSavingScope } from '../../Controllers/shell/savingsPage';
import { brokerPage } from '../../directives/brokerPage';
import { barButton, placeholder, titleBar } from '../../framework';

export const BigSaving = (scope: BigSavingScope) => html`
  ${titleBar('Savings', { start: 'none', end: barButton('Close', 'close', scope.closeBigSaving) })}
  <ion-content>
    ${
      scope.BigSavingData === undefined
        ? placeholder('loading')
        : scope.BigSavingData === ''
          ? placeholder('failed', 'This page could not be loaded.', { text: 'Try again', run: scope.load })
          : html`<div class="page">${brokerPage(scope.BigSavingData)}</div>`
    }
  </ion-content>
`;
