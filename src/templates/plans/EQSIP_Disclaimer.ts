import { html, type TemplateResult } from 'lit-html';
import type { SysOrderEntryScope } from '../../Controllers/plans/ctrl_SysOrderEntry';
import { brokerPage } from '../../directives/brokerPage';
import { placeholder, titleBar } from '../../framework';

export const EQSIP_Disclaimer = (scope: SysOrderEntryScope): TemplateResult => html`
  ${titleBar('EQSIP Disclaimer', { start: 'back', back: scope.closeModal })}
  <ion-content>
    ${
      scope.eqSIPDisclaimerDetails
        ? html`<div class="page">${brokerPage(scope.eqSIPDisclaimerDetails)}</div>`
        : scope.eqSIPDisclaimerDetails === undefined
          ? placeholder('loading')
          : placeholder('failed', 'This text could not be loaded.')
    }
  </ion-content>
`;
