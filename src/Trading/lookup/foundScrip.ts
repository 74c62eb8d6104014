import { leadingInteger } from '../../Common/numbers';
import { GetScripDescForMW } from '../scrips/descriptions';
import { type fn_Scrip, keepVendorCode } from '../scrips/scrip';
import { scripOfStore, vendorCodeOf } from '../scrips/scripStore';
import { GetMarketSegmentID } from '../scrips/segments';

const COMPANY = 7;
const SEGMENT = 25;

/** One row of a search: 26 fields, and the content vendor's code where the company has one. */
export function readFoundScrip(row: string): fn_Scrip {
  const fields = row.split('|');
  const mapped = leadingInteger(fields[SEGMENT]);
  if (mapped === undefined || !fields[0]) throw new Error('No scrip');
  const scrip = scripOfStore(fields, GetMarketSegmentID(mapped));
  scrip.isIndex = scrip.InstrumentName.includes('IDX');
  scrip.MWSecurityDesc = scrip.MWSecurityDescShort = GetScripDescForMW(scrip);
  scrip.SecurityDesc = toTitleCase(fields[COMPANY] ?? '');
  keepVendorCode(scrip, vendorCodeOf(fields));
  return scrip;
}

/** "RELIANCE INDUSTRIES LTD." as "Reliance Industries Ltd." */
const toTitleCase = (text: string): string =>
  text.replace(/\w\S*/g, (word) => word[0]!.toUpperCase() + word.slice(1).toLowerCase());
