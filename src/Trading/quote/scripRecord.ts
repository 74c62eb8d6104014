import { guarded } from '../../Common/failures';
import type { SegmentId } from '../../Common/segments';
import { FormatScripDescForMW } from '../scrips/descriptions';
import { type fn_Scrip, keepVendorCode } from '../scrips/scrip';
import { scripOfStore, vendorCodeOf } from '../scrips/scripStore';

/** A contract has the content vendor's code of what lies under it. */
export interface QuotedScrip extends fn_Scrip {
  AssetCMOTCode?: string;
}

const FEWEST_FIELDS = 7;

/** The answer to a question for one scrip of that segment. */
export function readQuotedScrip(text: string, segment: SegmentId): QuotedScrip | undefined {
  return guarded('fn_GetScripDetails', 'tr_BestFive', undefined, () => {
    const fields = text.split('|');
    if (fields.length < FEWEST_FIELDS) throw new Error('The record of a scrip is too short');
    const scrip: QuotedScrip = scripOfStore(fields, segment);
    scrip.IsGlobal = scrip.ScripDet.IsGlobal = fields[14] ?? '';
    scrip.Spread = fields[15] ?? '';
    const code = vendorCodeOf(fields);
    if (scrip.InstrumentName !== 'EQUITIES') scrip.AssetCMOTCode = code;
    else keepVendorCode(scrip, code);
    scrip.MWSecurityDesc = scrip.MWSecurityDescShort = FormatScripDescForMW(scrip);
    return scrip;
  });
}
