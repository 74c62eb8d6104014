import { Global } from '../../Common/Global';
import { callService } from '../../Common/service';
import { recordOf, tagValue } from '../../Common/text';
import { fetchDeviceScrips } from '../watchlist/deviceList';
import { readDeviceScrips } from '../watchlist/scripTexts';
import type { fn_Scrip } from './scrip';
import { hasVendorToken } from './vendorToken';

/**
 * The broker's record of a scrip that a content vendor has listed without its token. Nothing when the broker
 * does not know it or does not answer.
 */
export async function brokersRecord(scrip: fn_Scrip): Promise<fn_Scrip | undefined> {
  if (!hasVendorToken(scrip)) return scrip;
  const {
    ScripDet,
    ExchangeName,
    InstrumentName,
    Symbol: symbol,
    ExpiryDate,
    StrikePrice,
    OptionType,
  } = scrip;
  const { CMOTCode = 0, MktSegId, MapMktSegId } = ScripDet;
  const description = [ExchangeName, InstrumentName, symbol, ExpiryDate, StrikePrice, OptionType];
  const about = [CMOTCode, MktSegId, MapMktSegId, ...description].map((part) => recordOf([part], '$'));
  const request = `${tagValue(5015, Global.User.SITemplateId)}$${about.join(',')}`;
  const result = await callService(Global.URL_TRADINGWCF, 'GetTokenFromCMOTDetails', request);
  const Token =
    result.outcome === 'reply' && result.reply.ResponseStatus && result.reply.ResponseString.split('$')[0];
  if (!Token) return undefined;
  const [known] = readDeviceScrips((await fetchDeviceScrips([{ MktSegId, Token }])) ?? '');
  if (known && CMOTCode) known.CMOTCode = known.ScripDet.CMOTCode = CMOTCode;
  return known;
}
