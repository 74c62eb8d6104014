import { callForDevice, callService, type ServiceOutcome } from './service';

type Call = readonly [serviceUrl: string, method: string, requestText: string];

const asked = new Map<string, Promise<ServiceOutcome>>();

/** Asks now what somebody who is still on his way will ask in the same words: a client's calls name his session. */
export function askEarly(...call: Call): void {
  asked.set(call.join(), callForDevice(...call));
}

/** A call that may have been asked early. Such an answer counts once. */
export function callOnce(...call: Call): Promise<ServiceOutcome> {
  const key = call.join();
  const answer = asked.get(key);
  asked.delete(key);
  return answer ?? callService(...call);
}
