import type { TemplateResult } from 'lit-html';
import type { MoversScope } from '../../Controllers/market/moversScreen';
import { GAINERS, moversList } from './movers';

export const TopGLPopup = (scope: MoversScope): TemplateResult => moversList(scope, GAINERS);
