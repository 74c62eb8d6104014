import { type MappedSegmentId, type SegmentId, segmentOf } from '../Common/segments';

/** Fields of messages are texts. */
export function GetExchangeName(segmentId: SegmentId | string): string {
  return segmentOf(Number(segmentId))?.exchange ?? '';
}

/** The single bit that stands for a market segment; -1 for what is none, segments taken together included. */
export function mappedSegmentOf(segmentId: SegmentId | string): MappedSegmentId {
  const id = typeof segmentId === 'number' ? segmentId : Number.parseInt(segmentId, 10);
  return segmentOf(id)?.mapped ?? -1;
}
