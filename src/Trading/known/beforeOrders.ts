import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { clientId } from '../../communicator/orderNumbers';
import { productMeant } from './orderCodes';
import type { OrderRow } from './orderRecord';
import type { PositionType } from './readPositions';
import { lineOf } from './shownLine';
import { LONGEST_LAG_MS } from './tradeNews';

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

/** So much of an order its position had as the last one for it left. */
export function tradedBefore(row: OrderRow, known: readonly Before[]): number {
  const { MktSegId, Token } = row.ScriptName.ScripDet;
  const line = lineOf(MktSegId, Token, productMeant(row.Product_Type, MktSegId));
  const before = known.find((each) => each.line === line);
  const { orderGatewayID, ScriptData } = row;
  return before?.traded[orderGatewayID.trim()] ?? before?.traded[ScriptData.exchangeNumber.trim()] ?? 0;
}
