import { html } from 'lit-html';
import type { GuestScope } from '../Controllers/ctrl_GuestLogin';
import { barButton, markup, placeholder, titleBar } from '../framework';
import { followLink } from './followLink';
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
