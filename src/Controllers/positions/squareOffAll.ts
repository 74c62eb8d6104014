import { alert } from '../../Common/alerts';
import { duringSession } from '../../Common/atSessionEnd';
import { alone } from '../../Common/attempt';
import { whileBusy } from '../../Common/busy';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import { NOT_READ } from '../../Trading/known/readPositions';
import {
  type Closed,
  type Closing,
  isDelivery,
  NOTHING_TO_CLOSE,
  SquareOffAll,
} from '../../Trading/positions/closeAll';
import { ordersSoon } from '../../Trading/positions/closing';
import type { fn_NetPosModel } from '../../Trading/positions/netPositions';
import { told } from '../../Trading/positions/severalOrders';
import { contractOnExchange } from '../../Trading/scrips/contractNames';
import { inWords } from '../../Trading/scrips/termWords';
import { SquareOffAll as SquareOffAllDialog, StopsStay } from '../../templates/positions/SquareOffAll';
import { showsSummary } from '../order/deliverySummary';

export interface SquareOffAllScope extends ScreenScope {
  closing: SquareOffAll;
  viewSqareoffDetails: boolean;
}

/** Until then most of the orders have traded. */
const TRADED_AFTER_MS = 1000;

const CLOSE_ALL = 'close all';

/**
 * Asks once and closes all positions, or those that gain or lose: `squareOffAll(scope, scope.NetPoss, 'LOSS', reload)`.
 * `sent` runs a second after the orders have left.
 */
export const squareOffAll = (
  screen: ScreenScope,
  model: fn_NetPosModel,
  which: Closed,
  sent?: () => void,
): Promise<void> =>
  // a second tap must not ask twice
  alone([CLOSE_ALL], async (free) => {
    if (free.size === 0) return;
    showsSummary(screen);
    const closing = await whileBusy(prepare(model, which));
    if (screen.ended) closing?.drop();
    else if (!closing) alert(NOT_READ);
    else if (closing.closings.length === 0)
      alert(told([NOTHING_TO_CLOSE[which], notJudged(closing)].filter(Boolean)));
    else if (closing.sendable.length === 0) alert(told(whatStays(closing)));
    else
      ask(screen, closing, async () => {
        const hasLeft = await whileBusy(closing.send(screen));
        screen.after(TRADED_AFTER_MS, () => {
          void model.ResfreshNetPosition();
          sent?.();
        });
        return hasLeft;
      });
  });

function ask(screen: ScreenScope, closing: SquareOffAll, send: () => Promise<boolean>): void {
  let isWanted = false;
  const scope = screen.child<SquareOffAllScope>({ closing, viewSqareoffDetails: true });
  const run = async () => {
    const hasLeft = await send();
    closing.drop();
    if (hasLeft && closing.stops.length > 0) tellStops(closing);
  };
  Global.Popup.show({
    title: `Are you sure you want to close all ${closing.closings.length} trades (stop order)?`,
    template: SquareOffAllDialog,
    scope,
    buttons: [
      { text: 'NO' },
      {
        text: 'YES',
        action: () => {
          isWanted = true;
          void run();
        },
      },
    ],
    closed: () => {
      scope.end();
      queueMicrotask(() => isWanted || closing.drop());
    },
  });
}

/** They would open the opposite position: he is led to where they can be cancelled. */
function tellStops(closing: SquareOffAll): void {
  const scope = ScenaGlobal.RootScope.child<SquareOffAllScope>({ closing });
  const popup = Global.Popup.show({
    template: StopsStay,
    scope,
    buttons: [
      { text: 'OK' },
      { text: 'Order book', action: () => void ScenaGlobal.State.go('Main.MOrderBook') },
    ],
    closed: () => scope.end(),
  });
  // the next client has other stops
  void duringSession(popup.closed).then(popup.close);
}

async function prepare(model: fn_NetPosModel, which: Closed): Promise<SquareOffAll | undefined> {
  const [orders, positions] = await Promise.all([ordersSoon(), model.PositionsNow()]);
  return positions && SquareOffAll.of(positions, which, model.selectedPostype, orders);
}

/** Which of them lose or gain he has not chosen himself. */
export const whatLeaves = ({ which, sendable }: SquareOffAll): string =>
  which === 'ALL' ? '' : sendable.map(({ name }) => name).join(', ');

/** Who means his trades of the day may want to keep these. */
export function whatIsDelivery({ sendable }: SquareOffAll): string {
  const [first, ...others] = sendable.filter(({ position }) => isDelivery(position));
  if (!first) return '';
  const name = inWords(first.position.Product_Type);
  if (sendable.length === 1) return `It is ${name}`;
  if (others.length === 0) return `One of them is ${name}`;
  return `${others.length + 1} of them are ${name}`;
}

/** "All losing" says nothing of those that have no price. */
export function notJudged({ unjudged }: SquareOffAll): string {
  const names = new Set(unjudged.map(({ ScripDetail }) => contractOnExchange(ScripDetail)));
  return names.size > 0 ? `Without a price, and not judged: ${[...names].join(', ')}` : '';
}

/** What no order closes, each reason once. */
export function whatStays({ closings }: SquareOffAll): string[] {
  const reasons = new Map<string, Closing[]>();
  for (const closing of closings)
    if (closing.refusal !== undefined)
      reasons.set(closing.refusal, [...(reasons.get(closing.refusal) ?? []), closing]);
  return [...reasons].map(([reason, stay]) => {
    const names = stay.map(({ name }) => name).join(', ');
    return reason ? `${reason}: ${names}` : `No order goes out for ${names}`;
  });
}
