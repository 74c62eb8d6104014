import { fn_MarketStatusResponse } from './records';
import { WorkerHelper } from './workerHelper';

/**
 * Market statuses wait until the session that they belong to has been set up. Each may name only some of the
 * segments, and none may overwrite a newer one: they leave in the order in which they came.
 */
let waiting: fn_MarketStatusResponse[] = [];

export function publishMarketStatus(text: string, source: 'socket' | 'http', delayMs = 0): void {
  const status = new fn_MarketStatusResponse();
  status.ResponseString = text;
  status.ResponseFlag = source === 'socket' ? 2 : 1;
  waiting.push(status);
  if (delayMs > 0) setTimeout(handOnUntil, delayMs, status);
  else handOnUntil(status);
}

function handOnUntil(status: fn_MarketStatusResponse): void {
  const due = waiting.splice(0, waiting.indexOf(status) + 1);
  for (const earlier of due) WorkerHelper.SendMessageToUI('MKTSTATUSRES', earlier);
}

export function forgetMarketStatuses(): void {
  waiting = [];
}
