import { html, type TemplateResult } from 'lit-html';
import type { TransferFundLinksScope } from '../../Controllers/preferences/ctrl_TransferFundLinks';
import { onward } from '../../directives/record';
import { sentenceCase, titleBar } from '../../framework';

export const TransferFundLinks = (scope: TransferFundLinksScope): TemplateResult => html`
  ${titleBar('Reports')}
  <ion-content>
    <div class="page">
      <section class="card">
        ${onward({ name: sentenceCase('Back Office Reports'), about: 'Opens the pages of the back office', open: scope.TFLink })}
      </section>
    </div>
  </ion-content>
`;
