// No screen uses this yet: single trades as they happen, and the turnover of an exchange.
import { guarded } from '../Common/failures';
import { TagTable } from './fields';
import { decimalsOf, PriceFormatter } from './prices';
import { fn_ExchangeStaticticsResponse, fn_TradeTickerResponse } from './records';
import { GetExchangeName, mappedSegmentOf } from './segments';

/** Readers of two answers for which the servers have no message code yet. */
const fields = new TagTable();

export function ProcessExchangeStatisticsResponse(text: string): fn_ExchangeStaticticsResponse {
  fields.read(text);
  const record = new fn_ExchangeStaticticsResponse();
  record.MktSegId = fields.value(1);
  record.TradesValue = fields.value(91);
  record.TradesVolume = fields.value(79);
  return record;
}

export function ProcessTradeTickerResponse(text: string): fn_TradeTickerResponse {
  const record = new fn_TradeTickerResponse();
  guarded('ProcessTradeTickerResponse', 'QCParser', undefined, () => {
    fields.read(text);
    const segment = fields.whole(1) || -1;
    const mapped = mappedSegmentOf(segment);
    const locator = fields.whole(399) > 0 ? fields.whole(399) : 100;
    const decimals = decimalsOf(locator, mapped);
    const price = (tag: number) => PriceFormatter(fields.number(tag), locator, decimals) || 0;
    const time = fields.value(74).slice(11, 17);

    record.Scrip = { MktSegId: segment, Token: fields.value(7), MapMktSegId: mapped };
    record.DecimalLocator = locator;
    record.Exchange = GetExchangeName(segment);
    record.LTP = price(8);
    record.BuyPrice = price(3);
    record.SellPrice = price(6);
    record.LTQ = fields.whole(9) || 0;
    record.Volume = fields.whole(79) || 0;
    record.LUT = time === '' ? '' : `${time.slice(0, 2)}:${time.slice(2, 4)}:${time.slice(4)}`;
    record.ATP = (fields.number(80) || 0) / locator;
    record.BuySell = Number(record.LTP) === Number(record.BuyPrice) ? 'SELL' : 'BUY';
    record.OrderSide = record.BuySell;
    record.Symbol = fields.value(31);
  });
  return record;
}
