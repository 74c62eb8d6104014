import type { TemplateResult } from 'lit-html';
import type { MoversScope } from '../../Controllers/market/moversScreen';
import { MOST_ACTIVE, moversList } from './movers';

export const MASPopup = (scope: MoversScope): TemplateResult => moversList(scope, MOST_ACTIVE);
