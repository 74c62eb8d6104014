import { segmentOf } from '../Common/segments';
import type { Id } from './scrip';

export { GetExchangeName } from '../Common/segments';

/** The single bit that stands for a market segment; -1 for what is none, segments taken together included. */
export function mappedSegmentOf(segmentId: Id): number {
  const id = typeof segmentId === 'number' ? segmentId : Number.parseInt(segmentId, 10);
  return segmentOf(id)?.mapped ?? -1;
}
