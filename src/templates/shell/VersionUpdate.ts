import { html, nothing } from 'lit-html';
import type { VersionScope } from '../../Controllers/shell/versionCheck';
import './Menu.css';

export const VersionUpdate = (scope: VersionScope) => {
  const isForced = scope.UpdateForceMode === '1';
  return html`<div class="update">
    <p>
      ${
        isForced
          ? 'This version is no longer supported. Update the application to go on trading.'
          : 'A newer version of the application is available.'
      }
    </p>
    <button class="main" @click=${scope.VersionUpdateNow}>Update now</button>
    ${isForced ? nothing : html`<button class="quiet" @click=${scope.VersionUpdateLater}>Later</button>`}
  </div>`;
};
