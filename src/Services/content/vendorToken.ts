import { lacksTerms } from '../../Trading/scrips/ownTerms';
import type { fn_Scrip } from '../../Trading/scrips/scrip';

const MARK = 'vendor ';

/** Stands for the token of a scrip that only a content vendor has named, so that lists can tell it from others. */
export const vendorToken = (name: string): string => MARK + name;

export const hasVendorToken = ({ ScripDet }: fn_Scrip): boolean => String(ScripDet.Token).startsWith(MARK);

/** Nothing is begun with it until the broker has told more: `awaitRecord`. */
export const isIncomplete = (scrip: fn_Scrip): boolean => hasVendorToken(scrip) || lacksTerms(scrip);
