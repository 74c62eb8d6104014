import { GetScripDescForMW } from './descriptions';
import { fn_Scrip, type fn_ScripKey, scripKey } from './scrip';
import { GetExpiryDate, GetInstrName, GetOptionType, GetSeries, GetStrikePrice } from './scripFields';
import { GetExchangeName } from './segments';

/** The tagged fields of one scrip: "1=1$7=2885$31=RELIANCE...". */
export type ScripTags = ReadonlyMap<string, string>;

/**
 * One scrip of a `LoadScripDetailsForApp` reply as a scrip record; nothing for a contract that has expired.
 * `segmentOf` reads the segment where it is named otherwise than by its market id.
 */
export function ConvertScripDetailStringToObj(
  text: string,
  segmentOf = (id: number) => id,
): fn_Scrip | undefined {
  const tags = scripTags(text);
  if (Number.parseInt(tags.get('701') ?? '', 10) === 1) return undefined;
  if (!tags.has('43') || !tags.has('34')) throw new Error('No instrument or strike price');
  const segment = segmentOf(Number.parseInt(tags.get('1') ?? '', 10));
  const scrip = readScrip(tags, scripKey(segment, tags.get('7') ?? ''));
  scrip.MWSecurityDesc = GetScripDescForMW(scrip);
  scrip.MWSecurityDescShort = scrip.MWSecurityDesc;
  return scrip;
}

/** A record without its descriptions. `rules` is the mapped segment by whose rules the fields are read. */
export function readScrip(tags: ScripTags, key: fn_ScripKey, rules = key.MapMktSegId): fn_Scrip {
  const value = (tag: string) => tags.get(tag) ?? '';
  const scrip = new fn_Scrip();
  scrip.ScripDet = key;
  scrip.Token = key.Token;
  scrip.ExchangeName = GetExchangeName(key.MktSegId);
  scrip.AssetToken = value('5049');
  scrip.Symbol = value('31');
  scrip.Series = GetSeries(value('32'), rules);
  scrip.InstrumentName = GetInstrName(value('43'), rules);
  scrip.ExpiryDate =
    value('43') === 'COMDTY' ? 'NA' : GetExpiryDate(value('33'), rules, scrip.InstrumentName);
  scrip.DecimalLocator = value('399') === '0' ? '100' : value('399');
  // the raw locator: a strike without one is scaled by the usual locator of its segment
  scrip.StrikePrice = GetStrikePrice(value('34'), rules, scrip.InstrumentName, tags.get('399'));
  scrip.OptionType = GetOptionType(value('35'));
  scrip.MarketLot = value('47');
  scrip.PriceTick = value('48');
  scrip.ISIN = value('426');
  scrip.SPOS = value('462');
  scrip.IsGlobal = value('464');
  scrip.Spread = value('468');
  scrip.FIILimit = value('469');
  scrip.NRILimit = value('470');
  scrip.POS = value('477');
  scrip.ControlType = value('503');
  return scrip;
}

/** The first field of a tag counts. */
export function scripTags(text: string): ScripTags {
  const tags = new Map<string, string>();
  for (const field of text.split('$')) {
    const [tag = '', value] = field.split('=');
    if (value !== undefined && !tags.has(tag)) tags.set(tag, value);
  }
  return tags;
}
