import { atSessionEnd } from '../../Common/atSessionEnd';
import { fetchDeviceScrips } from '../watchlist/deviceList';
import { readDeviceScrips } from '../watchlist/scripTexts';
import { type fn_Scrip, type ScripId, sameScrip } from './scrip';
import { isOfShares } from './segments';

/** What the broker has said, by segment and token; empty where it knows none. */
const isins = new Map<string, string>();
atSessionEnd(() => isins.clear());

const keyOf = ({ MktSegId, Token }: ScripId) => `${Number(MktSegId)} ${String(Token).trim()}`;

const isinOf = ({ ISIN, ScripDet }: fn_Scrip): string => ISIN.trim() || (isins.get(keyOf(ScripDet)) ?? '');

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
export function isListedAs(listings: readonly fn_Scrip[], scrip: fn_Scrip): boolean {
  const isHere = ({ ScripDet }: fn_Scrip) => Number(ScripDet.MktSegId) === Number(scrip.ScripDet.MktSegId);
  const here = listings.filter(isHere);
  return (here.length > 0 ? here : listings).some((each) => sameSecurity(each, scrip));
}

const contractOf = ({ InstrumentName, Symbol: name, ExpiryDate, StrikePrice, OptionType }: fn_Scrip) =>
  [InstrumentName, name, ExpiryDate, Number(StrikePrice) || 0, OptionType].join(' ');

/**
 * Asks the broker, once a session, for the ISINs of shares that came without. It may take as long as any call: who cannot
 * wait that long goes on with what is known.
 */
export async function learnIsins(scrips: readonly fn_Scrip[]): Promise<void> {
  const unknown = new Map(
    scrips
      .filter((scrip) => isShare(scrip) && !isinOf(scrip) && !isins.has(keyOf(scrip.ScripDet)))
      .map(({ ScripDet }) => [keyOf(ScripDet), ScripDet]),
  );
  if (unknown.size === 0) return;
  const text = await fetchDeviceScrips([...unknown.values()]);
  if (text === undefined) return;
  for (const key of unknown.keys()) isins.set(key, '');
  for (const { ScripDet, ISIN } of readDeviceScrips(text)) isins.set(keyOf(ScripDet), ISIN.trim());
}
