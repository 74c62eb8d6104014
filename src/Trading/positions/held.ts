import { guarded, readEach } from '../../Common/failures';
import { enteredNumber, sameId } from '../../Common/numbers';
import type { Entered } from '../exchange/orderDetails';
import { fn_NetPosition, positionKey } from './position';
import { DAILY, EXPIRY, type PositionType, readPositions } from './readPositions';

/** What an order closes. */
export interface ClosedPosition {
  /** Of one position one order is on its way at a time. */
  readonly key: string;
  /** How much of it the order may still close; nothing when nobody can say. */
  left(): Promise<number | undefined>;
}

export function closedPosition(
  type: PositionType,
  side: string,
  segment: Entered,
  token: Entered,
  product: string,
): ClosedPosition {
  return {
    key: positionKey(segment, token, product),
    left: async () => {
      const positions = await readNow[type]!();
      const held = positions?.find(
        (each) =>
          sameId(each.SegmentId, segment) && sameId(each.Token, token) && each.Product_Type === product,
      );
      return positions && closable(held?.Net_Qty ?? 0, side);
    },
  };
}

/** An order to buy closes what was sold. */
export const closable = (held: number, side: string): number => Math.max(0, side === 'SELL' ? held : -held);

/** Orders that leave together share one reading. */
export function together<Result>(read: () => Promise<Result>): () => Promise<Result> {
  let reading: Promise<Result> | undefined;
  return () => {
    if (!reading) {
      reading = read();
      setTimeout(() => {
        reading = undefined;
      });
    }
    return reading;
  };
}

const readNow = ([DAILY, EXPIRY] as const).map((type) =>
  together(async () => {
    const records = await readPositions(type);
    return records && readEach('readPositions', 'Positions', records, (record) => new fn_NetPosition(record));
  }),
);

/** One record that makes no sense hides none of the others. */
export const readable = (record: string): fn_NetPosition[] =>
  guarded('readPositions', 'Positions', [], () => [new fn_NetPosition(record)]);

/** Why an order is not sent that would open the opposite position; nothing when it closes no more than there is. */
export async function closesTooMuch(
  { left }: ClosedPosition,
  quantity: Entered,
): Promise<string | undefined> {
  const now = await left();
  if (now === undefined) return 'Your position could not be read, so the order was not sent.';
  if (enteredNumber(quantity) <= now) return undefined;
  return now === 0
    ? 'This position is closed already. The order was not sent.'
    : `Only ${now} of this position ${now === 1 ? 'is' : 'are'} left. The order to close ${quantity} was not sent.`;
}
