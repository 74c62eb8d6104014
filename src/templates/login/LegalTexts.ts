import { html } from 'lit-html';
import type { GuestScope } from '../../Controllers/login/ctrl_GuestLogin';
import { brokerPage } from '../../directives/brokerPage';
import { barButton, placeholder, titleBar } from '../../framework';
import './signIn.css';

export const ClientPolicy = (scope: GuestScope) => {
  if (scope.legalText === undefined) return placeholder('loading');
  if (scope.legalText === '')
    return placeholder('failed', 'This text could not be loaded.', {
      text: 'Try again',
      run: scope.loadLegalText,
    });
  return brokerPage(scope.legalText);
};

export const TermsAndConditions = (scope: GuestScope) => html`
  ${titleBar('Terms and conditions', { start: 'none', end: barButton('Close', 'close', scope.closeModal) })}
  <ion-content><div class="page">${ClientPolicy(scope)}</div></ion-content>
`;
