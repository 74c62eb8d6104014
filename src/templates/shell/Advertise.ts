import { html } from 'lit-html';
import { barButton, markup } from '../../framework';
import type { AdvertiseScope } from '../../Services/AdvertiseService';

export const Advertise = (scope: AdvertiseScope) => html`
  <ion-header>
    <ion-toolbar>
      <ion-buttons slot="end">${barButton('Close', 'close', () => scope.modalAdvertise.remove())}</ion-buttons>
    </ion-toolbar>
  </ion-header>
  <ion-content><div class="page">${markup(scope.AdvertiseData)}</div></ion-content>
`;
