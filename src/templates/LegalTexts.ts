import { html } from 'lit-html';
import type { GuestScope } from '../Controllers/ctrl_GuestLogin';
import { barButton, markup, placeholder } from '../framework';
import { followLink } from './followLink';

export const ClientPolicy = (scope: GuestScope) => {
  if (scope.legalText === undefined) return placeholder('loading');
  if (scope.legalText === '') return placeholder('failed', 'This text could not be loaded.');
  return html`<div @click=${followLink}>${markup(scope.legalText, { links: true })}</div>`;
};

export const TermsAndConditions = (scope: GuestScope) => html`
  <ion-header>
    <ion-toolbar>
      <ion-title>Terms and conditions</ion-title>
      <ion-buttons slot="end">${barButton('Close', 'close', scope.closeModal)}</ion-buttons>
    </ion-toolbar>
  </ion-header>
  <ion-content><div class="page">${ClientPolicy(scope)}</div></ion-content>
`;
