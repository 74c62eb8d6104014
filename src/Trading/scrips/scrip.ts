import { type fn_Scrip, fn_ScripKey, type Id, type ScripId } from '../../communicator/scrip';
import { GetMappedMarketSegmentId, type SegmentId } from './segments';

export { fn_BestFiveRequest } from '../../communicator/requests';
export { fn_Scrip, fn_ScripKey, type Id, type ScripId } from '../../communicator/scrip';

/** A filled key; segment ids and tokens may come as the texts of a reply. */
export function scripKey(MktSegId: SegmentId | string, Token: number | string): fn_ScripKey {
  const key = new fn_ScripKey();
  const segment = Number(MktSegId);
  key.MktSegId = segment;
  key.Token = String(Token);
  key.MapMktSegId = GetMappedMarketSegmentId(segment);
  return key;
}

/** Two records are the same scrip when segment and token agree, whether they came as number or text. */
export function sameScrip(a: ScripId, b: ScripId): boolean {
  return String(a.Token) === String(b.Token) && Number(a.MktSegId) === Number(b.MktSegId);
}

type Named = Partial<Pick<fn_Scrip, 'Symbol' | 'ISIN'>>;

/** A share that was renamed keeps its ISIN, and one that was split its symbol: who has neither is another company. */
export const isOtherCompany = (kept: Named, now: Named): boolean =>
  areDifferent(kept.Symbol, now.Symbol) && areDifferent(kept.ISIN, now.ISIN);

const areDifferent = (one = '', other = '') => Boolean(one && other) && one.trim() !== other.trim();

/** By the content vendor's code of a company its figures are asked for, and a guest's prices. */
export function keepVendorCode(scrip: fn_Scrip, code: Id | undefined): void {
  if (code) scrip.CMOTCode = scrip.ScripDet.CMOTCode = code;
}
