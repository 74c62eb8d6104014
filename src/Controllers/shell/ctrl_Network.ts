import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';

export interface NetworkScope extends ScreenScope {
  NetworkCheck(): void;
}

/** "Network error!": the client may look again before the device tells that the network is back. */
export function Networkctrl(scope: NetworkScope): void {
  scope.NetworkCheck = () => {
    if (ScenaGlobal.NetWorkCheck.isOnline()) ScenaGlobal.NetWorkCheck.closeNotice();
  };
}
