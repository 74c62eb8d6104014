import { fn_BestFiveRequest, fn_MultiTouchLineRequest, SUBSCRIBE, UNSUBSCRIBE } from './requests';
import { ResponseStore } from './responseStore';
import type { fn_Scrip, Id, ScripId } from './scrip';
import {
  Best5ScripList,
  LTPTouchLineScripList,
  MoreIndicesScripList,
  TouchLineScripList,
} from './subscriptions';
import { WorkerHelper } from './workerHelper';

/**
 * Counts the subscribers of each scrip, so that only the first subscription and the last withdrawal reach
 * the server. Later subscribers get the latest quote at once.
 */
export const RequestStore = {
  /** The scrips whose subscription must go to the server. */
  GetTouchLineScripList(operation: Id, scrips: readonly ScripId[]): ScripId[] {
    return changed(TouchLineScripList, operation, scrips, broadcastOldTouchLine, (scrip) =>
      ResponseStore.RemoveTouchLineResponseObject(scrip),
    );
  },

  GetLTPTouchLineScripList(operation: Id, scrips: readonly ScripId[]): ScripId[] {
    return changed(LTPTouchLineScripList, operation, scrips, broadcastOldLastPrice, (scrip) =>
      ResponseStore.RemoveLTPTouchLineResponseObject(scrip),
    );
  },

  GetMoreIndicesScripList(operation: Id, scrips: readonly ScripId[]): ScripId[] {
    return changed(
      MoreIndicesScripList,
      operation,
      scrips,
      () => {},
      (scrip) => ResponseStore.RemoveTouchLineResponseObject(scrip),
    );
  },

  /** Whether the depth request must go to the server. */
  GetBest5ScripList(operation: Id, scrip: fn_Scrip): boolean {
    const key = scrip.ScripDet;
    if (Number(operation) === SUBSCRIBE) return Best5ScripList.join(key, scrip.Spread);
    if (Number(operation) !== UNSUBSCRIBE || !Best5ScripList.leave(key)) return false;
    ResponseStore.RemoveBest5ResponseObject(key);
    return true;
  },

  SendTouchLineRequest: (operation: number) => renewal(operation, TouchLineScripList.all()),
  SendLTPTouchLineRequest: (operation: number) => renewal(operation, LTPTouchLineScripList.all()),
  SendIndexInfoRequest: (operation: number) => renewal(operation, MoreIndicesScripList.all()),

  /** One for each scrip whose depth somebody watches. */
  SendBest5Requests(operation: number): fn_BestFiveRequest[] {
    return Best5ScripList.all().map((scrip) => {
      const request = new fn_BestFiveRequest();
      request.Scrip.ScripDet.MktSegId = Number(scrip.MktSegId);
      request.Scrip.ScripDet.Token = String(scrip.Token);
      request.OperationType = operation;
      return request;
    });
  },

  /** Whether the screens follow anything: a server answers a renewal of that at once. */
  get isUsed(): boolean {
    const lists = [TouchLineScripList, LTPTouchLineScripList, MoreIndicesScripList, Best5ScripList];
    return lists.some((list) => list.all().length > 0);
  },

  ClearStore(): void {
    TouchLineScripList.clear();
    LTPTouchLineScripList.clear();
    MoreIndicesScripList.clear();
    Best5ScripList.clear();
  },
};

function changed(
  list: typeof TouchLineScripList,
  operation: Id,
  scrips: readonly ScripId[],
  republish: (scrip: ScripId) => void,
  forget: (scrip: ScripId) => void,
): ScripId[] {
  const forServer: ScripId[] = [];
  if (Number(operation) === SUBSCRIBE) {
    const repeated: ScripId[] = [];
    for (const scrip of scrips) (list.join(scrip) ? forServer : repeated).push(scrip);
    repeated.forEach(republish);
  } else if (Number(operation) === UNSUBSCRIBE) {
    for (const scrip of scrips) {
      const ended = list.leave(scrip);
      if (!ended) continue;
      forget(ended);
      forServer.push(ended);
    }
  }
  return forServer;
}

function broadcastOldTouchLine(scrip: ScripId): void {
  const quote = ResponseStore.GetTouchLineResponseObject(scrip, false);
  if (quote) WorkerHelper.SendMessageToUI('MTLRES', quote);
  WorkerHelper.SendMessageToUI('TERRES', ResponseStore.GetTERResponseObject(scrip));
}

function broadcastOldLastPrice(scrip: ScripId): void {
  const quote = ResponseStore.GetLTPTouchLineResponseObject(scrip, false);
  if (quote) WorkerHelper.SendMessageToUI('MTLRES', quote);
}

/** Renewals go out uncounted: their scrips are counted already. */
function renewal(operation: number, scrips: ScripId[]): fn_MultiTouchLineRequest {
  const request = new fn_MultiTouchLineRequest();
  request.OperationType = operation;
  request.ScripList = scrips;
  request.BypassRequestStore = true;
  return request;
}
