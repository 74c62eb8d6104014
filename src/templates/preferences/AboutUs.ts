import { html, type TemplateResult } from 'lit-html';
import type { AboutScope } from '../../Controllers/preferences/ctrl_About';
import { awaitedPage } from '../../directives/brokerPage';
import { titleBar } from '../../framework';

export const AboutUs = (scope: AboutScope): TemplateResult => html`
  ${titleBar('About Us')}
  <ion-content><div class="page">${awaitedPage(scope.AboutDetails, scope.load)}</div></ion-content>
`;
