import { ScenaGlobal } from '../Common/ScenaGlobal';

const known = new WeakMap<object, object>();

/**
 * What the client chooses on the screen that is being entered: `first`, or what he had chosen there when he comes back
 * to it. The screen writes into it; whoever opens the screen anew begins with `first`.
 */
export function visitChoices<Choices extends object>(first: Choices): Choices {
  const visit = ScenaGlobal.State.current;
  const choices = (known.get(visit) as Choices | undefined) ?? first;
  known.set(visit, choices);
  return choices;
}
