import { ScenaGlobal } from '../../Common/ScenaGlobal';

let waiting = 0;

/** The loader stands while anything of the watch lists waits for the server. */
export async function whileBusy<T>(work: Promise<T>): Promise<T> {
  if (waiting++ === 0) ScenaGlobal.Progress.showLoader();
  try {
    return await work;
  } finally {
    if (--waiting === 0) ScenaGlobal.Progress.hideLoader();
  }
}

/** The client has left for another screen: what comes now is for later. */
export function hideBusy(): void {
  if (waiting > 0) ScenaGlobal.Progress.hideLoader();
}
