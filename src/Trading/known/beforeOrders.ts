import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { clientId } from '../../communicator/orderNumbers';
import type { PositionType } from './readPositions';
import { LONGEST_LAG_MS } from './shownLine';

/** What was known of a scrip in one product as an order for it left: else a new page would close it twice. */
export interface Before {
  line: string;
  at: number;
  /** As positions of each kind have shown it. */
  held: readonly (readonly [PositionType, number])[];
  /** So much of each order they had by then, by its numbers at the gateway and the exchange. */
  traded: Readonly<Record<string, number>>;
}

const keyOf = () => `${clientId()}_BeforeOrders`;

/** Another version may have written it: without it positions are read all the same. */
export function beforeOrders(): readonly Before[] {
  const kept = ScenaGlobal.SafeStorage.getObject<unknown>(keyOf(), []);
  return (Array.isArray(kept) ? (kept as (Partial<Before> | null)[]) : []).filter(
    (each): each is Before =>
      Math.abs(Date.now() - (each?.at ?? 0)) < LONGEST_LAG_MS && Array.isArray(each?.held) && !!each.traded,
  );
}

export function keepBefore(before: Before): void {
  const others = beforeOrders().filter(({ line }) => line !== before.line);
  ScenaGlobal.SafeStorage.setObject(keyOf(), [...others, before]);
}

export function tradedBefore(numbers: readonly string[]): number | undefined {
  for (const { traded } of beforeOrders())
    for (const number of numbers) if (number.trim() in traded) return traded[number.trim()];
  return undefined;
}
