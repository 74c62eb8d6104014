import { guarded } from '../../Common/failures';
import { FormatScripDescForMW } from '../helpers/descriptions';
import { fn_Scrip, scripKey } from '../helpers/scrip';
import {
  GetExpiryDate,
  GetInstrName,
  GetOptionType,
  GetSeries,
  GetStrikePrice,
} from '../helpers/scripFields';
import { GetExchangeName } from '../helpers/segments';

/** A contract has the content vendor's code of what lies under it. */
export interface QuotedScrip extends fn_Scrip {
  AssetCMOTCode?: string;
}

const FEWEST_FIELDS = 7;

/** One record of the server's scrip store: fields in their order, the vendor's code last. */
export function readStoredScrip(text: string, segment: number): QuotedScrip | undefined {
  return guarded('fn_GetScripDetails', 'tr_BestFive', undefined, () => {
    const fields = text.split('|');
    if (fields.length < FEWEST_FIELDS) throw new Error('The record of a scrip is too short');
    const field = (place: number) => fields[place] ?? '';
    const scrip: QuotedScrip = new fn_Scrip();
    const key = scripKey(segment, field(0));
    const mapped = key.MapMktSegId;
    scrip.ScripDet = key;
    scrip.Token = key.Token;
    scrip.ExchangeName = GetExchangeName(segment);
    scrip.Symbol = field(1);
    scrip.Series = GetSeries(field(5), mapped);
    scrip.InstrumentName = GetInstrName(field(6), mapped);
    scrip.DecimalLocator = field(10) === '0' ? '100' : field(10);
    scrip.ExpiryDate = GetExpiryDate(field(4), mapped, scrip.InstrumentName);
    scrip.OptionType = GetOptionType(field(2));
    scrip.StrikePrice = GetStrikePrice(field(3), mapped, scrip.InstrumentName, scrip.DecimalLocator);
    scrip.MarketLot = field(8);
    scrip.PriceTick = field(9);
    scrip.ISIN = field(11);
    scrip.AssetToken = field(12);
    scrip.SPOS = field(13);
    scrip.IsGlobal = key.IsGlobal = field(14);
    scrip.Spread = field(15);
    scrip.FIILimit = field(16);
    scrip.NRILimit = field(17);
    scrip.POS = field(18);
    const isShare = scrip.InstrumentName === 'EQUITIES';
    scrip[isShare ? 'CMOTCode' : 'AssetCMOTCode'] = fields.at(-1) ?? '';
    scrip.MWSecurityDesc = scrip.MWSecurityDescShort = FormatScripDescForMW(scrip);
    return scrip;
  });
}
