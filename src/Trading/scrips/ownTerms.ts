import { atSessionEnd } from '../../Common/atSessionEnd';
import { segmentSet } from '../../Common/segments';
import { usualLocator } from '../../Common/segmentTerms';
import { ScripMap } from '../../communicator/scripMap';
import { loadContracts } from './contracts';
import type { fn_Scrip } from './scrip';

/** Where lists of movers scale everything alike, whatever the locator of the contract. */
const SCALED_ALIKE = segmentSet('NSX_DERIVATIVES', 'NSX_SPOT', 'BSECDX_DERIVATIVES', 'BSECDX_SPOT');

const known = new ScripMap<fn_Scrip>();
const asked = new ScripMap<Promise<void>>();
atSessionEnd(() => {
  known.clear();
  asked.clear();
});

/** Takes away what a list of movers cannot tell of a contract: an order would leave a thousand times too dear. */
export function forgetTerms(scrip: fn_Scrip): void {
  if (SCALED_ALIKE.has(scrip.ScripDet.MktSegId))
    Object.assign(scrip, { DecimalLocator: '', StrikePrice: '' });
}

/** No order, quote or alert begins from such a record. */
export const lacksTerms = ({ ScripDet, DecimalLocator }: fn_Scrip): boolean =>
  DecimalLocator === '' && SCALED_ALIKE.has(ScripDet.MktSegId);

/**
 * The contracts' own records, with locator, tick and strike; nothing for those of which no answer came. What is known or
 * on its way is not asked for again, and all the rest in one call.
 */
export async function ownRecords(scrips: readonly fn_Scrip[]): Promise<(fn_Scrip | undefined)[]> {
  const keys = scrips.map(({ ScripDet }) => ScripDet);
  const open = keys.filter((key) => !known.get(key) && !asked.get(key));
  if (open.length > 0) {
    const answered = learn(open);
    for (const key of open) asked.add(key, answered);
  }
  await Promise.all(keys.map((key) => asked.get(key)));
  return keys.map((key) => known.get(key));
}

async function learn(keys: readonly fn_Scrip['ScripDet'][]): Promise<void> {
  const contracts = await loadContracts(keys);
  for (const key of keys) asked.delete(key);
  for (const contract of contracts ?? []) {
    contract.DecimalLocator ||= String(usualLocator(contract.ScripDet.MktSegId));
    known.add(contract.ScripDet, contract);
  }
}
