import type { SegmentId } from '../../Common/segments';
import { type fn_Scrip, scripKey } from './scrip';
import { readScrip } from './scripText';

/** Where the fields that every scrip record is read from stand in a record of the server's scrip store, by tag. */
const PLACES = Object.entries({
  7: 0,
  31: 1,
  35: 2,
  34: 3,
  33: 4,
  32: 5,
  43: 6,
  47: 8,
  48: 9,
  399: 10,
  426: 11,
  5049: 12,
  462: 13,
  469: 16,
  470: 17,
  477: 18,
});

const VENDOR_CODE = 26;

/** What the content vendor calls the company; many records end before it. */
export const vendorCodeOf = (fields: readonly string[]): string => fields[VENDOR_CODE]?.trim() ?? '';

/** What searches and quotes read alike; each adds what its own answers tell besides, and the descriptions. */
export function scripOfStore(fields: readonly string[], segment: SegmentId): fn_Scrip {
  const tags = new Map(PLACES.map(([tag, place]) => [tag, fields[place] ?? '']));
  return readScrip(tags, scripKey(segment, fields[0] ?? ''));
}
