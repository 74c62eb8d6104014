import { html } from 'lit-html';
import { brokerPage } from '../../directives/brokerPage';
import { barButton } from '../../framework';
import type { AdvertiseScope } from '../../Services/AdvertiseService';

export const Advertise = (scope: AdvertiseScope) => html`
  <ion-header>
    <ion-toolbar>
      <ion-buttons slot="end">${barButton('Close', 'close', () => scope.modalAdvertise.remove())}</ion-buttons>
    </ion-toolbar>
  </ion-header>
  <ion-content><div class="page">${brokerPage(scope.AdvertiseData)}</div></ion-content>
`;
