import { html, type TemplateResult } from 'lit-html';
import type { NetPositionsScope } from '../../Controllers/positions/netPositions';
import { titleBar } from '../../framework';
import { netPositions } from './positionRows';

export const NetPosition = (scope: NetPositionsScope): TemplateResult =>
  html`${titleBar('Net position')}<ion-content>${netPositions(scope)}</ion-content>`;
