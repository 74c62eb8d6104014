import { logFailure } from '../Common/failures';
import { Global } from '../Common/Global';
import type { Results } from './records';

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
