import { ofClient } from '../../Common/clientFields';
import { Global } from '../../Common/Global';
import { callService } from '../../Common/service';
import { recordOf, tagValues } from '../../Common/text';
import type { fn_Scrip, Id } from '../../Trading/scrips/scrip';

type Named = Partial<Record<'CMOTCode' | 'MktSegId' | 'MapMktSegId', Id>> &
  Partial<
    Pick<fn_Scrip, 'ExchangeName' | 'InstrumentName' | 'Symbol' | 'ExpiryDate' | 'StrikePrice' | 'OptionType'>
  >;

/** The broker's token of a scrip that is known by its names: empty when he has none, nothing without an answer. */
export async function lookUpToken(scrip: Named): Promise<string | undefined> {
  const { CMOTCode = 0, MktSegId = 0, MapMktSegId = 0, ExchangeName, InstrumentName } = scrip;
  const { Symbol: symbol, ExpiryDate, StrikePrice, OptionType } = scrip;
  const names = [ExchangeName, InstrumentName, symbol, ExpiryDate, StrikePrice, OptionType];
  const about = [CMOTCode, MktSegId, MapMktSegId, ...names].map((part = '') => recordOf([part], '$'));
  const request = `${tagValues(ofClient('template'))}$${about.join(',')}`;
  const result = await callService(Global.URL_TRADINGWCF, 'GetTokenFromCMOTDetails', request);
  if (result.outcome !== 'reply' || !result.reply.ResponseStatus) return undefined;
  return result.reply.ResponseString.split('$')[0];
}
