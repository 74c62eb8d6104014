import { GetScripDescForMW } from '../scrips/descriptions';
import { fn_Scrip, scripKey } from '../scrips/scrip';
import { GetExpiryDate } from '../scrips/scripFields';
import type { OrderDetailValues } from './orderDetails';

/** As scrip records say that a contract has none. */
const NONE = 'NA';

/** The scrip record of a form's contract, or of an order as it was checked, with its description. */
export function contractOf(order: Partial<OrderDetailValues>): fn_Scrip {
  const scrip = new fn_Scrip();
  scrip.ExchangeName = order.SelExchange ?? '';
  scrip.InstrumentName = order.SelInstrument ?? '';
  scrip.Symbol = order.SelSymbol ?? '';
  scrip.Series = order.SelSeries || NONE;
  // a book writes a day for none
  scrip.ExpiryDate = GetExpiryDate(order.SelExpire);
  scrip.StrikePrice = String(order.SelStrikePrice || NONE);
  scrip.OptionType = order.SelOptionType || NONE;
  scrip.MarketLot = String(order.SelMarketLot ?? '');
  scrip.PriceTick = String(order.SelPriceTick ?? '');
  scrip.DecimalLocator = String(order.SelDecimalloc ?? '');
  scrip.Token = order.SelToken ?? '';
  scrip.ScripDet = scripKey(order.MarketSegmentId ?? 0, scrip.Token);
  scrip.MWSecurityDesc = GetScripDescForMW(scrip);
  return scrip;
}
