import { numberOr } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { SHARE_SEGMENTS } from '../../Common/segments';
import { askForScrip } from '../../Trading/exchange/scripLookup';
import type { QuotedScrip } from '../../Trading/quote/scripRecord';
import { type fn_Scrip, keepVendorCode, sameScrip } from '../../Trading/scrips/scrip';

const isShare = ({ ScripDet }: fn_Scrip) => SHARE_SEGMENTS.has(Number(ScripDet.MktSegId));

/** The vendor's code of the company behind a scrip; empty where it has none. */
export function companyCode(scrip: QuotedScrip): Promise<string> {
  const known = isShare(scrip) ? scrip.ScripDet.CMOTCode : scrip.AssetCMOTCode;
  if (numberOr(known, 0) > 0) return Promise.resolve(String(known));
  const fields = [
    ['symbol', scrip.Symbol],
    ['token', isShare(scrip) ? scrip.ScripDet.Token : scrip.AssetToken],
  ] as const;
  return new Promise((found, failed) =>
    askForScrip(
      'GetCMOTCodeFromTokenSymbol',
      fields,
      ({ ResponseString }) => {
        const code = numberOr(ResponseString, 0) > 0 ? ResponseString.trim() : '';
        if (code) keepCode(scrip, code);
        found(code);
      },
      failed,
    ),
  );
}

/** The next visit asks for the figures at once. */
function keepCode(scrip: QuotedScrip, code: string): void {
  if (!isShare(scrip)) {
    scrip.AssetCMOTCode = code;
    return;
  }
  scrip.ScripDet.CMOTCode = code;
  const visited = ScenaGlobal.LocalStorage.getObject<fn_Scrip[]>('LastVisited', []);
  if (!Array.isArray(visited)) return;
  const entry = visited.find((each) => each?.ScripDet && sameScrip(each.ScripDet, scrip.ScripDet));
  if (!entry || numberOr(entry.CMOTCode, 0) > 0) return;
  keepVendorCode(entry, code);
  ScenaGlobal.LocalStorage.setObject('LastVisited', visited);
}
