import { html } from 'lit-html';
import type { NetworkScope } from '../../Controllers/shell/ctrl_Network';
import { placeholder, titleBar } from '../../framework';

export const NetworkNotice = (scope: NetworkScope) =>
  placeholder('failed', 'There is no connection to the internet', {
    text: 'Try again',
    run: scope.NetworkCheck,
  });

export const NetworkError = (scope: NetworkScope) => html`
  ${titleBar('Connection')}
  <ion-content>
    ${scope.isOnline() ? placeholder('empty', 'You are connected to the internet') : NetworkNotice(scope)}
  </ion-content>
`;
