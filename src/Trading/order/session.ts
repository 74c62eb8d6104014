import { Global } from '../../Common/Global';
import type { fn_ExchManager } from '../exchange/manager';

/** The name under which the broker's error log knows order entry. */
export const SOURCE = 'tr_OrderEntry';

/** Orders are placed in a session: without one there is nobody to ask. */
export function exchanges(): fn_ExchManager {
  if (!Global.ExchManager) throw new Error('No session');
  return Global.ExchManager;
}
