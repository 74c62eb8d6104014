import { fn_MarketStatusResponse } from './records';
import { WorkerHelper } from './workerHelper';

/**
 * Market statuses wait until the session that they belong to has been set up. Each may name only some of the
 * segments, and none may overwrite a newer one: they leave in the order in which they came.
 */
let waiting: fn_MarketStatusResponse[] = [];
let streamedAt = 0;

/** From a socket. */
export function publishMarketStatus(text: string, delayMs = 0): void {
  streamedAt = performance.now();
  publish(text, 2, delayMs);
}

/** Over HTTP. On its way an answer can be overtaken by what has changed since; that holds, and at once. */
export function answerMarketStatus(text: string, askedAt: number): void {
  const newest = waiting.at(-1);
  if (askedAt > streamedAt) publish(text, 1);
  else if (newest) handOnUntil(newest);
}

function publish(text: string, source: 1 | 2, delayMs = 0): void {
  const status = new fn_MarketStatusResponse();
  status.ResponseString = text;
  status.ResponseFlag = source;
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
