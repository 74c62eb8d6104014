import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { device } from '../device';
import type { OpenPopup } from '../framework/types';

declare module '../Common/ScenaGlobal' {
  interface ScenaGlobalState {
    NetWorkCheck: ConnectivityMonitor;
  }
}

/** Tells the application when the phone loses its network and when it is back. */
export class ConnectivityMonitor {
  private notice: OpenPopup | undefined;

  /** `showNotice` opens "Network error!" over whatever is shown. */
  constructor(private readonly showNotice: () => OpenPopup) {}

  isOnline(): boolean {
    return device.network.online ?? true;
  }

  isOffline(): boolean {
    return !this.isOnline();
  }

  /** What a browser says of its network is a guess: the live data are put to the test, and all else goes on. */
  startWatching(): void {
    device.network.watch((online) => {
      if (device.platform !== 'browser') ScenaGlobal.isNetworkAvailable = online;
      Global.pubsub.publish('NW:SWITCH', online);
      if (device.platform === 'browser') return;
      if (online) this.closeNotice();
      else this.openNotice();
    });
  }

  closeNotice(): void {
    this.notice?.close();
  }

  private openNotice(): void {
    if (this.notice) return;
    this.notice = this.showNotice();
    void this.notice.closed.then(() => {
      this.notice = undefined;
    });
  }
}
