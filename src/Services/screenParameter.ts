import { ScenaGlobal } from '../Common/ScenaGlobal';

/** By visit. The way back leads to the same one, whatever has been opened since. */
const parameters = new WeakMap<object, unknown>();
/** The newest visit of each screen. */
const visits = new Map<string, object>();

/**
 * What the screen was opened with. It is kept for the way back, when others have used the shared slot and the
 * screen may be built again; opening the screen with something else drops it.
 */
export function screenParameter(screen: string): unknown {
  const { LastVisitedMenuData: kept, SharedObject, State } = ScenaGlobal;
  const visit = State.current;
  const parameter = parameters.has(visit) ? parameters.get(visit) : (kept.getItem(screen) ?? SharedObject);
  visits.set(screen, visit);
  keepParameter(screen, parameter);
  noteVisited(screen);
  return parameter;
}

/** The end of an order leads back to the screen that was noted last: the one on which it was started. */
export function noteVisited(screen: string): void {
  ScenaGlobal.LastVisitedMenu = [...ScenaGlobal.LastVisitedMenu.filter((name) => name !== screen), screen];
}

/** The way back leads to what the client has seen last on the screen. */
export function keepParameter(screen: string, parameter: unknown): void {
  ScenaGlobal.LastVisitedMenuData.setItem(screen, parameter);
  const visit = visits.get(screen);
  if (visit) parameters.set(visit, parameter);
}
