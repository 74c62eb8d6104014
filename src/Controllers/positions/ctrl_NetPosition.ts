import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { type NetPositionsScope, netPositions } from './netPositions';

export function NetPositionCtrl(scope: NetPositionsScope): void {
  scope.on('ScreenLoaded', () => void netPositions(scope).Load());
  // the result of an order that is over is no place to come back to
  scope.on('ScreenChangeStart', (move) => {
    if (move.to !== 'Main.OrderResult') return;
    move.cancel();
    void ScenaGlobal.State.go('Main.MarketMain');
  });
}
