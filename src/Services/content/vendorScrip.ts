import { tellNoAnswer } from '../../Common/alerts';
import { whileBusy } from '../../Common/busy';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { ownRecords } from '../../Trading/scrips/ownTerms';
import { type fn_Scrip, keepVendorCode } from '../../Trading/scrips/scrip';
import { fetchDeviceScrips } from '../../Trading/watchlist/deviceList';
import { readDeviceScrips } from '../../Trading/watchlist/scripTexts';
import { lookUpToken } from './tokenLookUp';
import { hasVendorToken, isIncomplete } from './vendorToken';

/**
 * The broker's record of a scrip that a content vendor has listed without its token, or he himself without its terms.
 * Nothing when the broker does not know it or does not answer.
 */
async function brokersRecord(scrip: fn_Scrip): Promise<fn_Scrip | undefined> {
  if (!hasVendorToken(scrip)) return (await ownRecords([scrip]))[0];
  const { CMOTCode, MktSegId } = scrip.ScripDet;
  const Token = await lookUpToken({ ...scrip, ...scrip.ScripDet });
  if (!Token) return undefined;
  const [known] = readDeviceScrips((await fetchDeviceScrips([{ MktSegId, Token }])) ?? '');
  if (known) keepVendorCode(known, CMOTCode);
  return known;
}

/** The same while the client waits. Nothing once he has gone on, and he hears of it when there is none. */
export async function awaitRecord(scrip: fn_Scrip): Promise<fn_Scrip | undefined> {
  if (!isIncomplete(scrip)) return scrip;
  const { name } = ScenaGlobal.State.current;
  const known = await whileBusy(brokersRecord(scrip));
  if (ScenaGlobal.State.current.name !== name) return undefined;
  if (!known) tellNoAnswer();
  return known;
}
