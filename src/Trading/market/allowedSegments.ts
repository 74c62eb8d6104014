import { Global } from '../../Common/Global';
import type { MappedSegmentId } from '../../Common/segments';
import type { Id } from '../scrips/scrip';
import { GetMarketSegmentID, GetSpotFutureSegmentId } from '../scrips/segments';

/** Rights name the derivatives segments of an exchange; its spot segment goes with them. Mapped ids. */
const rightsOf = (mappedSegment: Id<MappedSegmentId>) => GetSpotFutureSegmentId(String(mappedSegment));

/** Whether the client may see a segment on this kind of device; a guest may. */
export const isAllowedHere = (mappedSegment: Id<MappedSegmentId>): boolean =>
  Global.CommonMethods.IsAllowedClientFacility(Global.DeviceType, rightsOf(mappedSegment));

/** The same where the client also needs the segment's prices. */
export const hasPricesHere = (mappedSegment: Id<MappedSegmentId>): boolean =>
  Global.User.QCToken === '' ||
  (isAllowedHere(mappedSegment) &&
    Global.CommonMethods.IsMktDataAllowed(GetMarketSegmentID(Number(rightsOf(mappedSegment)))));
