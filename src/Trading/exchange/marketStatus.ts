import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { TagTable } from '../../communicator/fields';
import type { fn_MarketStatusResponse } from '../../communicator/records';
import type { ScreenScope } from '../../framework/types';
import type { fn_MktStatus } from './isMarketOpen';

declare module '../../Common/Global' {
  interface GlobalState {
    /** Made by the first login; it lives as long as the application. */
    MarketStatus?: fn_MarketStatusModel;
  }
}

const POLLED = 1;
const MARKET_TYPE = 38;
const FLAG = 85;
const AUCTION_SESSION = 453;

/** Keeps what every market is doing, for the status screen and for the orders that depend on it. */
export class fn_MarketStatusModel {
  /** The screen that shows the list. */
  Scope: ScreenScope | null = null;
  MktStatusList: fn_MktStatus[] = [];
  /** What was asked last. */
  answered: Promise<void> = Promise.resolve();

  constructor() {
    Global.pubsub.subscribe('MKTSTATUSRES', (_topic, response: fn_MarketStatusResponse) =>
      guarded('ProcessMarketStatus', 'tr_MarketStatusModel', undefined, () => this.update(response)),
    );
    // a change may have fallen into the gap
    Global.pubsub.subscribe('AIRES', () => this.ask());
  }

  /**
   * Sockets tell every change by themselves. Whoever lacks one asks, whenever a screen opens that depends on
   * the answer.
   */
  RequestStatus(): void {
    if (!isStreamed()) this.ask();
  }

  private ask(): void {
    this.answered = new Promise((read) => {
      // the answer itself comes in a task of its own
      Global.pubsub.publish('MKTSTATUSREQ', { ended: () => setTimeout(read) });
    });
  }

  private update({ ResponseString: text, ResponseFlag }: fn_MarketStatusResponse): void {
    const manager = Global.ExchManager;
    if (!manager) return;
    const isPolled = Number(ResponseFlag) === POLLED;
    if (!isPolled) this.readRecords(text);
    const rows = manager.PopulateMarketStatusDictionary(isPolled ? new TagTable().read(text) : undefined);
    this.MktStatusList = rows.sort((a, b) => (a.Exchange < b.Exchange ? -1 : 1));
    this.Scope?.refresh();
    if (isPolled) Global.pubsub.publish('GETMKTSTATUS');
  }

  /** "1=segment" stands before the records of that segment, "38=market type$85=flag". */
  private readRecords(text: string): void {
    const items = new TagTable();
    let segment = '';
    for (const field of text.split('|')) {
      if (field.startsWith('1=')) {
        segment = field.slice(2);
      } else if (field.includes('$')) {
        items.read(field, '$');
        const session = items.has(AUCTION_SESSION) ? items.value(AUCTION_SESSION) : undefined;
        Global.ExchManager?.FillMarketStatus(segment, items.value(MARKET_TYPE), items.value(FLAG), session);
      }
    }
  }
}

/** Whether the servers tell by themselves what changes. */
export function isStreamed(): boolean {
  const { User, interactiveSocketConnected, brodcastSocketConnected } = Global;
  if (User.LoginMode === Global.Constants.C_S_REFRESH_MODE || !User.StreamingAllowed) return false;
  return interactiveSocketConnected && (User.MULTIQC !== 'ON' || brodcastSocketConnected);
}
