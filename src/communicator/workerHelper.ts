import { logFailure } from '../Common/failures';
import { Global } from '../Common/Global';
import type {
  fn_AppInfoResponse,
  fn_BestFiveResponse,
  fn_IndexDetailsResponse,
  fn_IndexInfoResponse,
  fn_MarketStatusResponse,
  fn_MostActiveResponse,
  fn_MultiTouchLineResponse,
  fn_NewsResponse,
  fn_OnlineResponse,
  fn_TERResponse,
  fn_TopGainerResponse,
} from './records';

/** What the channel publishes, by topic. */
export interface Results {
  MTLRES: fn_MultiTouchLineResponse;
  B5RES: fn_BestFiveResponse;
  TERRES: fn_TERResponse;
  INDEXINFORES: fn_IndexInfoResponse;
  INDEXDETAILSRES: fn_IndexDetailsResponse;
  TGLRES: fn_TopGainerResponse;
  MASRES: fn_MostActiveResponse;
  OLRES: fn_OnlineResponse;
  NEWSRES: fn_NewsResponse;
  MKTSTATUSRES: fn_MarketStatusResponse;
  AIRES: fn_AppInfoResponse;
}

type Result = { [T in keyof Results]: { topic: T; record: Results[T] } }[keyof Results];

let waiting: Result[] = [];

function deliver(): void {
  const results = waiting;
  waiting = [];
  for (const { topic, record } of results) {
    try {
      Global.pubsub.deliver(topic, record);
    } catch (error) {
      logFailure(topic, 'WorkerHelper', error);
    }
  }
}

export const WorkerHelper = {
  /** The channel's one exit: results reach the hub shortly after, in the order in which they were sent. */
  SendMessageToUI<T extends keyof Results>(topic: T, record: Results[T]): void {
    if (waiting.length === 0) setTimeout(deliver, 1);
    waiting.push({ topic, record } as Result);
  },
};
