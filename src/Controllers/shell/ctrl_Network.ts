import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { device } from '../../device';
import type { ScreenScope } from '../../framework/types';

export interface NetworkScope extends ScreenScope {
  isOnline(): boolean;
  NetworkCheck(): void;
}

/** How things are with the network: a screen of the menu, and the notice that opens when it is lost. */
export function Networkctrl(scope: NetworkScope): void {
  const { NetWorkCheck } = ScenaGlobal;
  scope.isOnline = () => NetWorkCheck.isOnline();
  // The client may look again before the device tells that the network is back.
  scope.NetworkCheck = () => {
    if (scope.isOnline()) NetWorkCheck.closeNotice();
    scope.refresh();
  };
  scope.own(device.network.watch(() => scope.refresh()));
}
