import { sameId } from '../../Common/numbers';
import { loadContracts } from '../scrips/contracts';
import type { ScripAlert } from './alert';

/**
 * Alerts name their scrip by its key alone. Some servers know its segment by the mapped id here: they are asked again
 * when they have told none of the contracts. True when there was one to ask for.
 */
export async function nameContracts(alerts: readonly ScripAlert[]): Promise<boolean> {
  const open = alerts.filter(({ ScripObj }) => !ScripObj);
  const keys = open.map(({ ScripData }) => ScripData);
  for (const ids of ['market', 'mapped'] as const) {
    const scrips = await loadContracts(keys, ids);
    for (const scrip of scrips ?? [])
      for (const each of open)
        if (
          sameId(each.ScripData.MktSegId, scrip.ScripDet.MktSegId) &&
          sameId(each.ScripData.Token, scrip.ScripDet.Token)
        )
          each.ScripObj = scrip;
    if (!scrips || open.some(({ ScripObj }) => ScripObj)) break;
  }
  return open.length > 0;
}
