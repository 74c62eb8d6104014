import { guarded } from '../Common/failures';
import { fixed } from '../Common/numbers';
import { TagTable } from './fields';
import { fn_IndexDetailsResponse, fn_IndexInfoResponse } from './records';

const fields = new TagTable();

/** The segment under which the screens list the indices of each index type. */
const SEGMENTS: Record<number, number | undefined> = { 1: 1, 21: 3, 31: 6, 41: 8, 51: 2 };

/** India VIX, the one index with four decimals. */
const VOLATILITY_INDEX = '26017';

/** The value of one index (222). */
export function ProcessIndexInfoResponse(text: string): fn_IndexInfoResponse | undefined {
  return guarded('ProcessIndexInfoResponse', 'QCParser', undefined, () => {
    fields.read(text);
    const record = new fn_IndexInfoResponse();
    const token = fields.has(7) ? fields.value(7) : '0';
    const decimals = token === VOLATILITY_INDEX ? 4 : 2;
    const points = (tag: number) => (fields.number(tag) || 0) / 10 ** decimals;
    record.IndexType = fields.whole(26) || 0;
    record.Scrip = { MktSegId: SEGMENTS[record.IndexType], Token: token };
    record.IndexValue = fixed(points(27), decimals);
    record.ClosingIndexValue = points(41);
    record.Trend = trend(Number(record.IndexValue) - record.ClosingIndexValue);
    record.LUT = fields.value(66);
    record.OpenIndex = points(75);
    record.HighIndex = points(77);
    record.LowIndex = points(78);
    return record;
  });
}

function trend(change: number): '+' | '-' | '=' {
  return change > 0 ? '+' : change < 0 ? '-' : '=';
}

/** The details of one index (225) stand in the message's last field. */
export function ProcessIndexDetailsResponse(text: string): fn_IndexDetailsResponse {
  const record = new fn_IndexDetailsResponse();
  record.SegmentId = fields.read(text).value(1);
  fields.read(text, '$', text.lastIndexOf('|') + 1);
  record.IndexName = fields.value(100);
  record.IndexValue = fields.value(27);
  record.HighPrice = fields.value(77);
  record.LowPrice = fields.value(78);
  record.OpenPrice = fields.value(75);
  record.ClosePrice = fields.value(76);
  record.LifeTimeHighPrice = fields.value(93);
  record.LifeTimeLowPrice = fields.value(94);
  record.MarketCapitalizationInLacs = fields.value(102);
  record.PercNetChange = fields.value(99);
  return record;
}
