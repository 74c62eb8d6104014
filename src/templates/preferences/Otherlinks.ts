import { html, type TemplateResult } from 'lit-html';
import type { OtherlinksScope } from '../../Controllers/preferences/ctrl_Otherlinks';
import { listed } from '../../directives/brokerList';
import { onward } from '../../directives/record';
import { titleBar } from '../../framework';

/** Pages of others, each in a window of its own. */
export const Otherlinks = (scope: OtherlinksScope): TemplateResult => html`
  ${titleBar('Exchange links')}
  <ion-content>
    <div class="page">
      ${listed(
        scope,
        scope.ExchangeLinksDetails,
        'No links yet',
        (links) => html`<section class="card">
        ${links.map((link) => onward({ name: link.LinkTitle, open: () => scope.openLink(link) }))}
      </section>`,
      )}
    </div>
  </ion-content>
`;
