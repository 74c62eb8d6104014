import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { enteredNumber, sameId } from '../../Common/numbers';
import type { MappedSegmentId, SegmentId } from '../../Common/segments';
import type { Entered } from '../order/orderDetails';
import type { ProtectedOrder, ProtectionField } from './types';

/** When an exchange takes a market protection percentage and what the form proposes for it. */
export interface Protection {
  /** Mapped segments for which the broker may have set a limit; it is what the form proposes. */
  limited?: readonly number[];
  takes?(order: ProtectedOrder): boolean;
  /** Else 0. */
  proposesPreference?: true;
}

const isAbsent = (price: Entered): boolean => price === undefined || price === null;
const isZero = (price: Entered): boolean => !isAbsent(price) && enteredNumber(price) === 0;
const isOpen = (price: Entered): boolean => isAbsent(price) || isZero(price);

const isBracket = (product: string): boolean => product === Constants.C_S_PRODUCTTYPE_BRACKET_ORDER_TXT;
const isMarginPlus = (product: string): boolean => product === Constants.C_S_PRODUCTTYPE_MP_TEXT;

export const bracketStopAtMarket = ({ legPrice, product }: ProtectedOrder): boolean =>
  isBracket(product) && isZero(legPrice);

export const anyLegAtMarket = ({ price, legPrice, product }: ProtectedOrder): boolean =>
  isOpen(price) || ((isBracket(product) || isMarginPlus(product)) && isZero(legPrice));

export const anyBracketLegAtMarket = ({ price, legPrice, product }: ProtectedOrder): boolean =>
  isBracket(product) && (isOpen(price) || isOpen(legPrice));

export const zeroPriceOrBracketStop = (order: ProtectedOrder): boolean =>
  isZero(order.price) || bracketStopAtMarket(order);

const NOTHING = { limit: '', proposed: '' } as const;

export function protectionField(
  protection: Protection,
  order: ProtectedOrder,
  segment: Entered<SegmentId>,
  mappedSegment: Entered<MappedSegmentId>,
): ProtectionField {
  const limit = brokerLimit(protection, mappedSegment);
  if (limit !== undefined) {
    if (!anyLegAtMarket(order)) return { ...NOTHING, shown: false };
    return { shown: limit > 0 || undefined, limit, proposed: limit };
  }
  if (!protection.takes) return NOTHING;
  if (!protection.takes(order)) return { ...NOTHING, shown: false };
  return { shown: true, limit: '', proposed: protection.proposesPreference ? preferred(segment) : 0 };
}

/** Kept in hundredths of a per cent. */
function brokerLimit(
  { limited = [] }: Protection,
  mappedSegment: Entered<MappedSegmentId>,
): number | undefined {
  const segment = limited.find((id) => sameId(id, mappedSegment));
  const listed = segment === undefined ? undefined : Global.User.MarketProtPercList.getItem(segment);
  return listed === undefined ? undefined : enteredNumber(listed) / 100;
}

/** The preferences may not have arrived yet: that is as if the client had set none. */
function preferred(segment: Entered<SegmentId>): Entered {
  const preference = Global.User.OrderPrefDic?.getItem(String(segment));
  if (!preference) return 0;
  return preference['sPrefType'] === 'USER' ? preference['nProtPerc'] : '';
}
