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
  /** So much of each order they had by then, by its number at the gateway. */
  traded: Readonly<Record<string, number>>;
}

const keyOf = () => `${clientId()}_BeforeOrders`;

export const beforeOrders = (): readonly Before[] =>
  ScenaGlobal.SafeStorage.getObject<readonly Before[]>(keyOf(), []).filter(
    ({ at }) => Math.abs(Date.now() - at) < LONGEST_LAG_MS,
  );

export function keepBefore(before: Before): void {
  const others = beforeOrders().filter(({ line }) => line !== before.line);
  ScenaGlobal.SafeStorage.setObject(keyOf(), [...others, before]);
}

export const tradedBefore = (gatewayNumber: string): number | undefined =>
  beforeOrders().find(({ traded }) => gatewayNumber in traded)?.traded[gatewayNumber];
