import { callOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { settings } from '../../Common/settings';
import type { BranchLocScope } from '../../Controllers/preferences/ctrl_BranchLoc';
import { listed } from '../../directives/brokerList';
import { addIcons, dropdown, titleBar } from '../../framework';
import { type BranchRecord, numbersOf } from '../../Trading/preferences/branches';
import './BranchLoc.css';
import { branchMap } from './branchMap';

addIcons({ callOutline });

export const BranchLoc = (scope: BranchLocScope): TemplateResult => html`
  ${titleBar('Branch Locator')}
  <ion-content>
    <div class="page">
      ${listed(
        scope,
        scope.BranchLocatorDetails,
        'No branches yet',
        (all) => html`${dropdown(scope, 'Selected_City', {
          data: scope.BranchCities.map((Value) => ({ Name: Value.City, Value })),
          changed: scope.ShowLocation,
          label: 'City',
        })}
          ${mapOf(scope, all)}
          <div class="card" role="list">
            ${(scope.Selected_City?.items ?? []).map(
              (branch) => html`<div class="branch" role="listitem">${about(branch, scope)}</div>`,
            )}
          </div>`,
      )}
    </div>
  </ion-content>
`;

/** Where the broker has no map, the list says it all. */
function mapOf(scope: BranchLocScope, branches: readonly BranchRecord[]) {
  const { mapTiles } = settings;
  if (!mapTiles) return nothing;
  const options = {
    tiles: mapTiles.replace('{key}', encodeURIComponent(settings.mapKey)),
    branches,
    centre: scope.centre,
    about: (branch: BranchRecord) => about(branch, scope),
  };
  return html`<div class="card branch-map" ${branchMap(options)}></div>`;
}

const line = (name: string, value: string) => (value ? html`<span>${name} ${value}</span>` : nothing);

const about = (branch: BranchRecord, scope: BranchLocScope): TemplateResult => html`
  <strong>${branch.BranchName}</strong>
  ${line('Branch :', branch.BranchRemark)} ${line('Address :', branch.BranchAddress)}
  <span>${branch.City} ${branch.Pincode}</span>
  ${line('Contact Person :', branch.ContactPerson)}
  <span class="calls">
    ${numbersOf(branch).map(
      (
        number,
      ) => html`<button type="button" class="quiet" aria-label="Call ${number}" @click=${() => scope.call(number)}>
        <ion-icon name="call-outline" aria-hidden="true"></ion-icon> ${number}
      </button>`,
    )}
  </span>
`;
