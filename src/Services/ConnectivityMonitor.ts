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

  startWatching(): void {
    if (device.platform === 'browser') return;
    device.network.watch((online) => {
      ScenaGlobal.isNetworkAvailable = online;
      Global.pubsub.publish('NW:SWITCH', online);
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
