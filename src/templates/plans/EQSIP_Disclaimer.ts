import { html, type TemplateResult } from 'lit-html';
import type { SysOrderEntryScope } from '../../Controllers/plans/ctrl_SysOrderEntry';
import { awaitedPage } from '../../directives/brokerPage';
import { titleBar } from '../../framework';

export const EQSIP_Disclaimer = (scope: SysOrderEntryScope): TemplateResult => html`
  ${titleBar('EQSIP Disclaimer', { start: 'back', back: scope.closeModal })}
  <ion-content>
    <div class="page">${awaitedPage(scope.eqSIPDisclaimerDetails, scope.loadDisclaimer)}</div>
  </ion-content>
`;
