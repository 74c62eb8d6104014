import { fn_TGLModel } from '../../Trading/market/topGainers';
import { type MoversScope, showMovers } from './moversScreen';

export function TopGLCtrl(scope: MoversScope): void {
  showMovers(scope, 'Main.TopGL', (selection) => new fn_TGLModel(scope, selection));
}
