import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';

/** The way back from a book never leads to an order that is finished. */
export function finishedOrderLeadsHome(scope: ScreenScope): void {
  const { State, scenaHistory } = ScenaGlobal;
  scope.on('ScreenChangeStart', (move) => {
    if (move.to !== 'Main.OrderResult') return;
    move.cancel();
    scenaHistory.nextViewOptions({ disableBack: true });
    void State.go('Main.MarketMain');
  });
}
