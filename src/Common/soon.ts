import { Global } from './Global';

const PATIENCE_MS = 2000;

/** Nothing when it takes too long; like a call, it ends for the client who has asked. */
export function soon<Answer>(answer: Promise<Answer>, ms = PATIENCE_MS): Promise<Answer | undefined> {
  const client = Global.User;
  const late = new Promise<undefined>((end) => {
    setTimeout(() => client === Global.User && end(undefined), ms);
  });
  return Promise.race([answer, late]);
}
