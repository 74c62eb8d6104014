import { html } from 'lit-html';
import type { GuestScope } from '../../Controllers/login/ctrl_GuestLogin';
import { followLink } from '../../directives/followLink';
import { barButton, markup, placeholder, titleBar } from '../../framework';
import './signIn.css';

export const ClientPolicy = (scope: GuestScope) => {
  if (scope.legalText === undefined) return placeholder('loading');
  if (scope.legalText === '') return placeholder('failed', 'This text could not be loaded.');
  return html`<div class="legal" @click=${followLink}>${markup(scope.legalText, { links: true })}</div>`;
};

export const TermsAndConditions = (scope: GuestScope) => html`
  ${titleBar('Terms and conditions', { start: 'none', end: barButton('Close', 'close', scope.closeModal) })}
  <ion-content><div class="page">${ClientPolicy(scope)}</div></ion-content>
`;
