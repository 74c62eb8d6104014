import { fn_MarketStatusResponse } from './records';
import { WorkerHelper } from './workerHelper';

/** What is known was so at least then. */
let knownAt = 0;

/** From a socket: orders of the next moment leave by it. */
export function publishMarketStatus(text: string): void {
  knownAt = performance.now();
  publish(text, 2);
}

/** Over HTTP. On its way an answer can be overtaken by what has changed since, or by a later one; that holds. */
export function answerMarketStatus(text: string, askedAt: number): void {
  if (askedAt <= knownAt) return;
  knownAt = askedAt;
  publish(text, 1);
}

function publish(text: string, source: 1 | 2): void {
  const status = new fn_MarketStatusResponse();
  status.ResponseString = text;
  status.ResponseFlag = source;
  WorkerHelper.SendMessageToUI('MKTSTATUSRES', status);
}
