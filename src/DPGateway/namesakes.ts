import type { fn_Holding } from '../Trading/portfolio/holdingValue';
import { learnListings, listingOf } from '../Trading/scrips/security';

/** A share and its bond may have one name: their series tells them apart, and the list does not wait for it. */
export function tellApart(holdings: readonly fn_Holding[], changed: () => void): void {
  const byName = new Map<string, fn_Holding[]>();
  for (const holding of holdings)
    byName.set(holding.ScripName, [...(byName.get(holding.ScripName) ?? []), holding]);
  const alike = [...byName.values()].filter(({ length }) => length > 1).flat();
  if (alike.length === 0) return;
  const name = () => {
    for (const { ScripDetail } of alike) ScripDetail.Series = listingOf(ScripDetail)?.Series ?? '';
  };
  name();
  if (alike.every(({ ScripDetail }) => ScripDetail.Series)) return;
  void learnListings(alike.map(({ ScripDetail }) => ScripDetail)).then(() => {
    name();
    changed();
  });
}
