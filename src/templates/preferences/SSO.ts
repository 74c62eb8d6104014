import { html, type TemplateResult } from 'lit-html';
import type { SSOScope } from '../../Controllers/preferences/ctrl_SSO';
import { onward } from '../../directives/record';
import { placeholder, titleBar } from '../../framework';

export const SSO = (scope: SSOScope): TemplateResult => html`
  ${titleBar('Partner sites')}
  <ion-content>
    <div class="page">
      <section class="card">
        ${
          scope.Message
            ? placeholder('denied', scope.Message)
            : scope.links.map((link, place) =>
                onward({
                  name: `Partner site ${place + 1}`,
                  about: 'You arrive there logged in',
                  open: () => scope.openLink(link),
                }),
              )
        }
      </section>
    </div>
  </ion-content>
`;
