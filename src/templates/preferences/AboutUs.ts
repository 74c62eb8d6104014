import { html, type TemplateResult } from 'lit-html';
import type { AboutScope } from '../../Controllers/preferences/ctrl_About';
import { brokerPage } from '../../directives/brokerPage';
import { placeholder, titleBar } from '../../framework';

export const AboutUs = (scope: AboutScope): TemplateResult => html`
  ${titleBar('About Us', { start: 'menu' })}
  <ion-content>
    ${
      scope.AboutDetails
        ? html`<div class="page">${brokerPage(scope.AboutDetails)}</div>`
        : scope.AboutDetails === undefined
          ? placeholder('loading')
          : placeholder('failed', 'This page could not be loaded.', { text: 'Try again', run: scope.load })
    }
  </ion-content>
`;
