import { leadingInteger } from '../../Common/numbers';
import { GetScripDescForMW } from './descriptions';
import { type fn_Scrip, scripKey } from './scrip';
import { readScrip } from './scripText';
import { GetMarketSegmentID } from './segments';

/** Where the tags that scrip records are read from stand in a record of the server's scrip store. */
const TAGS = [
  '7',
  '31',
  '35',
  '34',
  '33',
  '32',
  '43',
  '',
  '47',
  '48',
  '399',
  '426',
  '5049',
  '462',
  '',
  '',
  '469',
  '470',
  '477',
];
const COMPANY = 7;
const SEGMENT = 25;
const VENDOR_CODE = 26;

/** A record of the server's scrip store: 26 fields, and the content vendor's code where it has one. */
export function readStoredScrip(record: string): fn_Scrip {
  const fields = record.split('|');
  const mapped = leadingInteger(fields[SEGMENT]);
  if (mapped === undefined || !fields[0]) throw new Error('No scrip');
  const tags = new Map(TAGS.map((tag, position) => [tag, fields[position] ?? '']));
  const key = scripKey(GetMarketSegmentID(mapped), fields[0]);
  const scrip = readScrip(tags, key);
  scrip.isIndex = scrip.InstrumentName.includes('IDX');
  // formed before the company's name is there, which it would hold otherwise
  scrip.MWSecurityDesc = GetScripDescForMW(scrip);
  scrip.MWSecurityDescShort = scrip.MWSecurityDesc;
  scrip.SecurityDesc = toTitleCase(fields[COMPANY] ?? '');
  const code = fields[VENDOR_CODE]?.trim();
  if (code) {
    scrip.CMOTCode = code;
    key.CMOTCode = code;
  }
  return scrip;
}

/** "RELIANCE INDUSTRIES LTD." as "Reliance Industries Ltd." */
export const toTitleCase = (text: string): string =>
  text.replace(/\w\S*/g, (word) => word[0]!.toUpperCase() + word.slice(1).toLowerCase());
