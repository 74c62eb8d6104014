import { atSessionEnd } from '../../Common/atSessionEnd';
import { Constants } from '../../Common/constants';
import { fetchDeviceScrips } from '../watchlist/deviceList';
import { readDeviceScrips } from '../watchlist/scripTexts';
import { type fn_Scrip, type ScripId, sameScrip } from './scrip';
import { isOfShares } from './segments';

/** What the broker has said of shares, by segment and token; nothing where he knows none. */
const listings = new Map<string, fn_Scrip | undefined>();
atSessionEnd(() => listings.clear());

const keyOf = ({ MktSegId, Token }: ScripId) => `${Number(MktSegId)} ${String(Token).trim()}`;

const EXCHANGES = [Constants.C_V_NSE_CASH, Constants.C_V_BSE_CASH, Constants.C_V_MSX_CASH];

/** What lies on all exchanges together has the token that it has on one of them. */
const placesOf = ({ ScripDet }: fn_Scrip): ScripId[] =>
  Number(ScripDet.MktSegId) === Constants.C_V_COMBINED_CASH
    ? EXCHANGES.map((MktSegId) => ({ MktSegId, Token: ScripDet.Token }))
    : [ScripDet];

/** Where one of them is not known, nobody can say so. */
export const hasOtherIsin = ({ ISIN: one }: fn_Scrip, { ISIN: other }: fn_Scrip): boolean =>
  Boolean(one && other) && one !== other;

/** The broker's own record of a share that came with less, once `learnListings` has asked for it. */
export function listingOf(scrip: fn_Scrip): fn_Scrip | undefined {
  const known = placesOf(scrip).map((place) => listings.get(keyOf(place)));
  return known.find((each) => each && !hasOtherIsin(each, scrip));
}

const isinOf = (scrip: fn_Scrip): string => scrip.ISIN || (listingOf(scrip)?.ISIN ?? '');

const isShare = ({ ScripDet }: fn_Scrip): boolean => isOfShares(ScripDet.MktSegId);

/**
 * Whether both are one security, wherever it is listed. A symbol may name a share and its bond, or two companies on two
 * exchanges, and one share may have two symbols: it decides only where nothing better is known. `learnIsins` knows more.
 */
export function sameSecurity(one: fn_Scrip, other: fn_Scrip): boolean {
  const isOnOneExchange = Number(one.ScripDet.MktSegId) === Number(other.ScripDet.MktSegId);
  if (isOnOneExchange) return sameScrip(one.ScripDet, other.ScripDet);
  if (isShare(one) !== isShare(other)) return false;
  if (!isShare(one)) return contractOf(one) === contractOf(other);
  const [isin, otherIsin] = [isinOf(one), isinOf(other)];
  return isin && otherIsin ? isin === otherIsin : one.Symbol.trim() === other.Symbol.trim();
}

/** The same where some listings of the one are known: that on the exchange of the other knows best. */
export function isListedAs(known: readonly fn_Scrip[], scrip: fn_Scrip): boolean {
  const isHere = ({ ScripDet }: fn_Scrip) => Number(ScripDet.MktSegId) === Number(scrip.ScripDet.MktSegId);
  const here = known.filter(isHere);
  return (here.length > 0 ? here : known).some((each) => sameSecurity(each, scrip));
}

const contractOf = ({ InstrumentName, Symbol: name, ExpiryDate, StrikePrice, OptionType }: fn_Scrip) =>
  [InstrumentName, name, ExpiryDate, Number(StrikePrice) || 0, OptionType].join(' ');

/** For `sameSecurity`: asks for those without an ISIN. */
export const learnIsins = (scrips: readonly fn_Scrip[]): Promise<void> =>
  learnListings(scrips.filter(({ ISIN }) => !ISIN));

/**
 * Asks the broker for shares, once a session. It may take as long as any call: who cannot wait that long goes on with what is
 * known.
 */
export async function learnListings(scrips: readonly fn_Scrip[]): Promise<void> {
  const places = scrips.filter(isShare).flatMap(placesOf);
  const unknown = new Map(places.map((place) => [keyOf(place), place]));
  for (const key of listings.keys()) unknown.delete(key);
  if (unknown.size === 0) return;
  const text = await fetchDeviceScrips([...unknown.values()]);
  if (text === undefined) return;
  for (const key of unknown.keys()) listings.set(key, undefined);
  for (const scrip of readDeviceScrips(text)) listings.set(keyOf(scrip.ScripDet), scrip);
}
