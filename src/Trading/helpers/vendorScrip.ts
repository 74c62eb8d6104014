import { fetchDeviceScrips } from '../watchlist/deviceList';
import { readDeviceScrips } from '../watchlist/scripTexts';
import type { fn_Scrip } from './scrip';
import { lookUpToken } from './tokenLookUp';
import { hasVendorToken } from './vendorToken';

/**
 * The broker's record of a scrip that a content vendor has listed without its token. Nothing when the broker
 * does not know it or does not answer.
 */
export async function brokersRecord(scrip: fn_Scrip): Promise<fn_Scrip | undefined> {
  if (!hasVendorToken(scrip)) return scrip;
  const { CMOTCode, MktSegId } = scrip.ScripDet;
  const Token = await lookUpToken({ ...scrip, ...scrip.ScripDet });
  if (!Token) return undefined;
  const [known] = readDeviceScrips((await fetchDeviceScrips([{ MktSegId, Token }])) ?? '');
  if (known && CMOTCode) known.CMOTCode = known.ScripDet.CMOTCode = CMOTCode;
  return known;
}
