import { alert } from '../../Common/alerts';
import { atSessionEnd } from '../../Common/atSessionEnd';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import { ordersNow } from '../../Trading/books/ordersNow';
import { type Closed, NOTHING_TO_CLOSE, SquareOffAll } from '../../Trading/positions/closeAll';
import type { fn_NetPosModel } from '../../Trading/positions/netPositions';
import { whileBusy } from '../../Trading/watchlist/busy';
import { SquareOffAll as SquareOffAllDialog } from '../../templates/positions/SquareOffAll';
import { showsSummary } from '../order/deliverySummary';

export interface SquareOffAllScope extends ScreenScope {
  closing: SquareOffAll;
  viewSqareoffDetails: boolean;
}

/** Until then most of the orders have traded. */
const TRADED_AFTER_MS = 1000;

let isRunning = false;
atSessionEnd(() => {
  isRunning = false;
});

/**
 * Asks once and closes all positions, or those that gain or lose: `squareOffAll(scope, scope.NetPoss, 'LOSS', reload)`.
 * `sent` runs a second after the orders have left.
 */
export async function squareOffAll(
  screen: ScreenScope,
  model: fn_NetPosModel,
  which: Closed,
  sent?: () => void,
): Promise<void> {
  // a second tap must not close them twice
  if (isRunning) return;
  isRunning = true;
  showsSummary(screen);
  const closing = await whileBusy(prepare(model, which)).finally(() => {
    isRunning = false;
  });
  if (screen.ended) return closing?.drop();
  if (!closing) return alert('Your positions and orders could not be read. Try again.');
  const { length } = closing.closings;
  if (length === 0) return alert([NOTHING_TO_CLOSE[which], notJudged(closing)].filter(Boolean).join('<br>'));

  let isWanted = false;
  const scope = screen.child<SquareOffAllScope>({ closing, viewSqareoffDetails: true });
  const send = async () => {
    const isSent = await whileBusy(closing.send(screen));
    closing.drop();
    ScenaGlobal.Timeout(() => {
      isRunning = false;
      if (!isSent || screen.ended) return;
      void model.ResfreshNetPosition();
      sent?.();
    }, TRADED_AFTER_MS);
  };
  Global.Popup.show({
    title: `Are you sure you want to close all ${length} trades (stop order)?`,
    template: SquareOffAllDialog,
    scope,
    buttons: [
      { text: 'NO' },
      {
        text: 'YES',
        action: () => {
          isWanted = isRunning = true;
          void send();
        },
      },
    ],
    closed: () => {
      scope.end();
      queueMicrotask(() => isWanted || closing.drop());
    },
  });
}

async function prepare(model: fn_NetPosModel, which: Closed): Promise<SquareOffAll | undefined> {
  const [positions, orders] = await Promise.all([model.PositionsNow(), ordersNow()]);
  return positions && orders && SquareOffAll.of(positions, which, model.selectedPostype, orders);
}

/** "All losing" says nothing of those that have no price. */
export function notJudged({ unjudged }: SquareOffAll): string {
  const names = unjudged.map(({ ScripDetail }) => ScripDetail.DisplaySymbol).join(', ');
  return names && `Without a price, and not judged: ${names}`;
}
