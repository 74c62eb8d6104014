import { html } from 'lit-html';
import type { GuestScope } from '../../Controllers/login/ctrl_GuestLogin';
import { awaitedPage } from '../../directives/brokerPage';
import { barButton, titleBar } from '../../framework';

export const ClientPolicy = (scope: GuestScope) => awaitedPage(scope.legalText, scope.loadLegalText);

export const TermsAndConditions = (scope: GuestScope) => html`
  ${titleBar('Terms and conditions', { start: 'none', end: barButton('Close', 'close', scope.closeModal) })}
  <ion-content><div class="page">${ClientPolicy(scope)}</div></ion-content>
`;
