import { inIndia } from '../Common/dates';
import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import {
  fn_BestFiveResponse,
  fn_BestFiveRow,
  fn_MultiTouchLineResponse,
  type fn_OnlineResponse,
  fn_TERResponse,
} from './records';
import type { ScripId } from './scrip';
import { ScripMap } from './scripMap';
import {
  Best5ScripList,
  IsScripExistinLTPTouchLineReqList,
  IsScripExistinTouchLineReqList,
} from './subscriptions';
import { WorkerHelper } from './workerHelper';

/**
 * The latest market data of each scrip. A message changes its scrip's record in place; a record is made only
 * for a scrip that somebody subscribes, so that late answers are dropped. Guests' requests are not counted.
 */
class ResponseRecords {
  private readonly touchLines = new ScripMap<fn_MultiTouchLineResponse>();
  private readonly lastPrices = new ScripMap<fn_MultiTouchLineResponse>();
  private readonly depths = new ScripMap<fn_BestFiveResponse>();
  private readonly ranges = new ScripMap<fn_TERResponse>();
  private readonly notifications = new Set<string>();
  private notifiedOn = 0;
  private readonly readers = new Set<(record: fn_OnlineResponse) => void>();

  GetTouchLineResponseObject(scrip: ScripId, create: boolean): fn_MultiTouchLineResponse | undefined {
    const known = this.touchLines.get(scrip);
    if (known || !create) return known;
    const isWanted =
      IsScripExistinTouchLineReqList(scrip) || IsScripExistinLTPTouchLineReqList(scrip) || Global.IsGuestUser;
    return isWanted ? this.touchLines.add(scrip, new fn_MultiTouchLineResponse()) : undefined;
  }

  RemoveTouchLineResponseObject(scrip: ScripId): void {
    this.touchLines.delete(scrip);
  }

  /** Without a last price of its own, a client's scrip gives its full quote. */
  GetLTPTouchLineResponseObject(scrip: ScripId, create: boolean): fn_MultiTouchLineResponse | undefined {
    const known = this.lastPrices.get(scrip);
    if (known) return known;
    if (!create) return Global.User.QCToken === '' ? undefined : this.touchLines.get(scrip);
    const isWanted = IsScripExistinLTPTouchLineReqList(scrip) || Global.IsGuestUser;
    if (!isWanted) return undefined;
    const record = new fn_MultiTouchLineResponse();
    record.IsLastPrice = true;
    return this.lastPrices.add(scrip, record);
  }

  RemoveLTPTouchLineResponseObject(scrip: ScripId): void {
    this.lastPrices.delete(scrip);
  }

  /** `reset` blanks the five rows for the message that is about to fill them. */
  GetBest5ResponseObject(scrip: ScripId, reset: boolean): fn_BestFiveResponse | undefined {
    const known = this.depths.get(scrip);
    if (known) {
      if (reset) known.BestFiveData = blankRows();
      return known;
    }
    const subscribed = Best5ScripList.get(scrip);
    if (!subscribed && !Global.IsGuestUser) return undefined;
    const record = new fn_BestFiveResponse();
    record.BestFiveData = blankRows();
    record.IsSpread = subscribed?.Spread === '1' || subscribed?.Spread === '2';
    return this.depths.add(scrip, record);
  }

  RemoveBest5ResponseObject(scrip: ScripId): void {
    this.depths.delete(scrip);
  }

  GetTERResponseObject(scrip: ScripId): fn_TERResponse {
    return this.ranges.get(scrip) ?? this.ranges.add(scrip, new fn_TERResponse());
  }

  /** Passes a notification on unless one of the same text, time and numbers has passed before on the same day. */
  SendOnlineResponse(record: fn_OnlineResponse | undefined): void {
    if (!record) return;
    const today = inIndia().getDate();
    if (today !== this.notifiedOn) this.notifications.clear();
    this.notifiedOn = today;
    const identity = `${record.MsgData}\n${record.MsgTime}\n${record.SaidNumbers}`.replaceAll(' ', '');
    if (this.notifications.has(identity)) return;
    this.notifications.add(identity);
    this.pass(record);
  }

  pass(record: fn_OnlineResponse): void {
    this.readAgain(record);
    WorkerHelper.SendMessageToUI('OLRES', record);
  }

  /** It tells of another order than was thought, which nobody has to be shown. */
  readAgain(record: fn_OnlineResponse): void {
    for (const read of this.readers) guarded('readFirst', 'ResponseStore', undefined, () => read(record));
  }

  /** Whoever knows what was told before marks a notification that tells it again, ahead of all who show it. */
  readFirst(read: (record: fn_OnlineResponse) => void): void {
    this.readers.add(read);
  }

  /** Prices of an ended session must not pass for live ones; what was notified stays known. */
  clearPrices(): void {
    this.touchLines.clear();
    this.lastPrices.clear();
    this.depths.clear();
  }
}

function blankRows(): fn_BestFiveRow[] {
  return [0, 1, 2, 3, 4].map((level) => new fn_BestFiveRow(level));
}

export const ResponseStore = new ResponseRecords();
