import type { SegmentId } from '../../Common/segments';
import { GetContractInfo as describeContract, SHORT_VIEW } from './contractInfo';
import { GetSecurityInfo as describeSecurity } from './securityInfo';
import { type ServerRecord, SHORT_DAY } from './serverRecord';

/** Scrips in their short description. The panels of the quote show the longer one. */

export function securitySummary<T extends ServerRecord>(record: T, segmentId: SegmentId) {
  return describeSecurity(record, segmentId, SHORT_DAY);
}

export function contractSummary<T extends ServerRecord>(record: T, segmentId: SegmentId) {
  return describeContract(record, segmentId, SHORT_VIEW);
}
