import { ScenaGlobal } from '../Common/ScenaGlobal';

/**
 * What the screen was opened with. It is kept for the way back, when others have used the shared slot and the
 * screen may be built again; opening the screen with something else drops it.
 */
export function screenParameter(screen: string): unknown {
  const { LastVisitedMenuData: kept, SharedObject } = ScenaGlobal;
  const parameter = kept.getItem(screen) ?? SharedObject;
  kept.setItem(screen, parameter);
  // The end of an order leads back to the screen that was visited last.
  ScenaGlobal.LastVisitedMenu = [...ScenaGlobal.LastVisitedMenu.filter((name) => name !== screen), screen];
  return parameter;
}
