import { html } from 'lit-html';
import { field } from '../../framework';
import type { ScreenScope } from '../../framework/types';

export interface AddressScope extends ScreenScope {
  address: string;
  save(): void;
  close(): void;
}

/** A test build asks where its server stands. */
export const UAT = (scope: AddressScope) => html`
  <ion-header><ion-toolbar><ion-title>Test server</ion-title></ion-toolbar></ion-header>
  <ion-content>
    <div class="page">
      <label for="uat-address">URL</label>
      <input
        class="input"
        id="uat-address"
        type="url"
        placeholder="https://"
        autocapitalize="none"
        ${field(scope, 'address')}
      />
      <button class="main" @click=${scope.save}>Save</button>
      <button class="quiet" @click=${scope.close}>Close</button>
    </div>
  </ion-content>
`;
