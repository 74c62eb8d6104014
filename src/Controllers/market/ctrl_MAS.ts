import { fn_MASModel } from '../../Trading/market/mostActive';
import { type MoversScope, showMovers } from './moversScreen';

export function MASCtrl(scope: MoversScope): void {
  showMovers(scope, 'Main.MAS', (selection) => new fn_MASModel(scope, selection));
}
