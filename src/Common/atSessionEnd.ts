import { guarded } from './failures';
import { Global } from './Global';

type Forget = (isRenewed: boolean) => void;

const forgetters = new Set<Forget>();

/**
 * Whoever keeps something of a client says here, beside his cache, what forgets it: the next client must not see
 * it. Code that was never loaded has nothing to forget. A renewed session is the same client's: what he has under way
 * in it, or has not read yet, stays.
 */
export function atSessionEnd(forget: Forget): void {
  forgetters.add(forget);
}

/** Also at a login: what a guest was shown is no client's. One part that breaks keeps none of the others. */
export function forgetSession(isRenewed = false): void {
  for (const forget of forgetters)
    guarded('forgetSession', 'com_ResetSession', undefined, () => forget(isRenewed));
}

/** Nothing when the client goes before it has come: a call for him then stays open. A renewed session is the same. */
export async function duringSession<T>(asked: Promise<T>): Promise<T | undefined> {
  const client = Global.User;
  let look = () => {};
  const gone = new Promise<undefined>((end) => {
    look = () => client === Global.User || end(undefined);
  });
  forgetters.add(look);
  try {
    return await Promise.race([asked, gone]);
  } finally {
    forgetters.delete(look);
  }
}

/** Settles at the login of a client who `isHere` then. */
export const atReturn = (isHere: () => boolean): Promise<void> =>
  new Promise((settle) => {
    const look = () => {
      if (!isHere()) return;
      forgetters.delete(look);
      settle();
    };
    forgetters.add(look);
  });
