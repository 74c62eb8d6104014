import { html } from 'lit-html';
import type { BigSavingScope } from '../../Controllers/shell/savingsPage';
import { barButton, markup, placeholder, titleBar } from '../../framework';

export const BigSaving = (scope: BigSavingScope) => html`
  ${titleBar('Savings', { start: 'none', end: barButton('Close', 'close', scope.closeBigSaving) })}
  <ion-content>
    ${
      scope.BigSavingData === undefined
        ? placeholder('loading')
        : scope.BigSavingData === ''
          ? placeholder('failed', 'This page could not be loaded.')
          : html`<div class="page"><div>${markup(scope.BigSavingData)}</div></div>`
    }
  </ion-content>
`;
