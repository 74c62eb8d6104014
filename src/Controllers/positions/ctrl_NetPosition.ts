import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { type NetPositionsScope, netPositions } from './netPositions';

export function NetPositionCtrl(scope: NetPositionsScope): void {
  let end = () => {};
  scope.on('ScreenBeforeEnter', () => {
    const positions = netPositions(scope);
    end = positions.end;
    positions.show();
  });
  scope.on('ScreenBeforeLeave', () => end());
  // an order that is finished is no way back
  scope.on('ScreenChangeStart', (move) => {
    if (move.to !== 'Main.OrderResult') return;
    move.cancel();
    ScenaGlobal.scenaHistory.nextViewOptions({ disableBack: true });
    void ScenaGlobal.State.go('Main.MarketMain');
  });
}
