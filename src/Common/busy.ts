import { atSessionEnd } from './atSessionEnd';
import { ScenaGlobal } from './ScenaGlobal';

/** What the client waits for at the moment. */
let awaited = new Set<Promise<unknown>>();
atSessionEnd(hideBusy);

/** The loader stands while anything that goes through here waits for the server. */
export async function whileBusy<T>(work: Promise<T>): Promise<T> {
  const together = awaited;
  if (together.size === 0) ScenaGlobal.Progress.showLoader();
  together.add(work);
  try {
    return await work;
  } finally {
    together.delete(work);
    if (together === awaited && together.size === 0) ScenaGlobal.Progress.hideLoader();
  }
}

/** The client has gone on, to another list or screen: what comes now is for later. */
export function hideBusy(): void {
  if (awaited.size === 0) return;
  awaited = new Set();
  ScenaGlobal.Progress.hideLoader();
}
