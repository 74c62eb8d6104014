import type { ReplyHandler } from '../Common/CommonMethods';
import { callService, type ServiceOutcome } from '../Common/service';

/** The name under which the broker's error log knows the trading methods. */
export const SOURCE = 'tr_TradingMethods';

/** Runs in the place of the reply handler: whoever waits with a mark or a loader ends it here. */
export type FailureHandler = (outcome: Exclude<ServiceOutcome['outcome'], 'reply'>) => void;

/** One of the two handlers runs, once. */
export async function ask(
  serviceUrl: string,
  method: string,
  request: string,
  replied: ReplyHandler,
  failed?: FailureHandler,
  call: (
    ...asked: [serviceUrl: string, method: string, request: string]
  ) => Promise<ServiceOutcome> = callService,
): Promise<void> {
  const result = await call(serviceUrl, method, request);
  if (result.outcome === 'reply') replied(result.reply);
  else failed?.(result.outcome);
}
