import { ScenaGlobal } from '../Common/ScenaGlobal';

const known = new WeakMap<object, object>();

/**
 * What a client enters and chooses on the screen that he is coming to. It begins as `first`; on the way back, and when
 * the screen is built anew for a renewed session, it is what it was.
 */
export function forThisVisit<Kept extends object>(first: Kept): Kept {
  const visit = ScenaGlobal.State.current;
  const kept = (known.get(visit) as Kept | undefined) ?? first;
  known.set(visit, kept);
  return kept;
}
