import { GetScripDescForMW } from './descriptions';
import { fn_Scrip, scripKey } from './scrip';
import { GetExpiryDate, GetInstrName, GetOptionType, GetSeries, GetStrikePrice } from './scripFields';
import { GetExchangeName } from './segments';

/**
 * One scrip of a `LoadScripDetailsForApp` reply ("1=1$7=2885$31=RELIANCE...") as a scrip record; nothing
 * for a contract that has expired.
 */
export function ConvertScripDetailStringToObj(text: string): fn_Scrip | undefined {
  const fields = fieldsOf(text);
  if (Number.parseInt(fields.get('701') ?? '', 10) === 1) return undefined;
  const instrument = fields.get('43');
  const strike = fields.get('34');
  if (instrument === undefined || strike === undefined) throw new Error('No instrument or strike price');

  const value = (tag: string) => fields.get(tag) ?? '';
  const key = scripKey(Number.parseInt(value('1'), 10), value('7'));
  const scrip = new fn_Scrip();
  scrip.ScripDet = key;
  scrip.Token = key.Token;
  scrip.ExchangeName = GetExchangeName(key.MktSegId);
  scrip.AssetToken = value('5049');
  scrip.Symbol = value('31');
  scrip.Series = GetSeries(fields.get('32'), key.MapMktSegId);
  scrip.InstrumentName = GetInstrName(instrument, key.MapMktSegId);
  scrip.ExpiryDate =
    instrument === 'COMDTY' ? 'NA' : GetExpiryDate(fields.get('33'), key.MapMktSegId, scrip.InstrumentName);
  scrip.DecimalLocator = value('399') === '0' ? '100' : value('399');
  // the raw locator: a strike without one is scaled by the usual locator of its segment
  scrip.StrikePrice = GetStrikePrice(strike, key.MapMktSegId, scrip.InstrumentName, fields.get('399'));
  scrip.OptionType = GetOptionType(fields.get('35'));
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
  scrip.MWSecurityDesc = GetScripDescForMW(scrip);
  scrip.MWSecurityDescShort = scrip.MWSecurityDesc;
  return scrip;
}

/** The first field of a tag counts. */
function fieldsOf(text: string): Map<string, string> {
  const fields = new Map<string, string>();
  for (const field of text.split('$')) {
    const [tag = '', value] = field.split('=');
    if (value !== undefined && !fields.has(tag)) fields.set(tag, value);
  }
  return fields;
}
