import { Global } from '../../Common/Global';
import type { ScreenScope } from '../../framework/types';

const NO_WAY_FOR_CLIENTS = ['Main.Login', 'Main.OrderResult'];

/** What the end of an order or a session elsewhere would open does not take a client off his prices. */
export function keepClient(scope: ScreenScope): void {
  scope.on('ScreenChangeStart', (move) => {
    if (Global.User.QCToken !== '' && NO_WAY_FOR_CLIENTS.includes(move.to)) move.cancel();
  });
}
