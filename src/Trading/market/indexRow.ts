import { formatDate, inIndia, readDate } from '../../Common/dates';
import { sameId } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { MappedSegmentId } from '../../Common/segments';
import type { fn_MultiTouchLineResponse } from '../../communicator/records';
import { openWithScrip } from '../order/openWithScrip';
import { GetScripDescForMW } from '../scrips/descriptions';
import { fn_Scrip, type Id, scripKey } from '../scrips/scrip';
import { ConvertFromMappedSegmentIdToNormal, GetExchangeName } from '../scrips/segments';
import { fn_MWData } from '../watchlist/priceRows';

/** What opens an index. */
export interface IndexSelection {
  IndexName: string;
  Token: Id;
  /** The mapped id. */
  SegmentId: Id<MappedSegmentId>;
  /** What the content vendor calls the index, and its members. */
  CMOTIndexCode?: string;
  CMOTGroup?: string;
  /** The vendor of quotes and news calls both so. */
  AccordIndexCode?: string;
}

const INDEX_DECIMALS = 2;
/** Not every list calls it by the same name. */
const isOfVolatility = ({ Symbol: name, Token }: fn_Scrip) =>
  name.toUpperCase() === 'INDIA VIX' || sameId(Token, 26017);

/** One row of an index list. A list of indices may also hold scrips. */
export class fn_IndexDetails extends fn_MWData {
  /** Time of the last value: "05-03-2021 | 09:30:15". */
  LUT = '';
  /** How many of the index's members rose, fell and stayed, as the server counts them. */
  Advances = '';
  Declines = '';
  NoChange = '';

  override take(quote: fn_MultiTouchLineResponse): void {
    super.take(quote);
    this.LUT = momentText(quote.LUT);
    if (!this.ScripDetail.isIndex) return;
    const decimals = isOfVolatility(this.ScripDetail) ? 4 : INDEX_DECIMALS;
    const value = (figure: Id) => (Number(figure) || 0).toFixed(decimals);
    this.price(value(quote.LTP), value(quote.ClosePrice), decimals);
    if (quote.IsLastPrice) return;
    this.OpenPrice = value(quote.OpenPrice);
    this.HighPrice = value(quote.HighPrice);
    this.LowPrice = value(quote.LowPrice);
  }
}

/**
 * The servers write a moment as "05032021 093015" or "2021-03-05 093015", and the depth has "09:30:15 2021-03-05";
 * another text stays as it is.
 */
export function momentText(stamp = ''): string {
  return stamp
    .replace(/^(\d\d:\d\d:\d\d) (\d{4})-(\d\d)-(\d\d)$/, '$4-$3-$2 | $1')
    .replace(/^(\d{4})-(\d\d)-(\d\d) /, '$3$2$1 ')
    .replace(/^(\d\d)(\d\d)(\d{4}) /, '$1-$2-$3 ')
    .replace(/ (\d\d)(\d\d)(\d\d)$/, ' | $1:$2:$3');
}

/** "09:30:15"; a value of another day names the day: "05 Mar 09:30", and so does one without a time. */
export function timeOfValue({ LUT }: Pick<fn_IndexDetails, 'LUT'>): string {
  const [day = '', time = ''] = LUT.split(' | ');
  const date = readDate(day);
  if (!date) return time || day;
  const isToday = date.toDateString() === inIndia().toDateString();
  return isToday && time ? time : `${formatDate(date, 'dd mmm')} ${time.slice(0, 5)}`.trim();
}

/** The scrip record of an index. */
export function indexScrip({ IndexName, Token, SegmentId, ...codes }: IndexSelection): fn_Scrip {
  const mapped = Number(SegmentId);
  const segment = ConvertFromMappedSegmentIdToNormal(mapped);
  const scrip = new fn_Scrip();
  scrip.ScripDet = Object.assign(scripKey(segment, Token), {
    MapMktSegId: mapped,
    isIndex: true,
    ...codes,
  });
  scrip.Token = Token;
  scrip.Symbol = IndexName;
  scrip.ExchangeName = GetExchangeName(segment);
  scrip.MarketLot = '1';
  scrip.PriceTick = '1';
  scrip.DecimalLocator = '100';
  scrip.isIndex = true;
  scrip.MWSecurityDesc = GetScripDescForMW(scrip);
  return scrip;
}

/** An index opens its members, any other scrip its quote. */
export function OnClick(row: fn_MWData): void {
  const { ScripDetail: scrip } = row;
  if (!scrip.isIndex) {
    void openWithScrip('quote', row);
    return;
  }
  const { Symbol: IndexName, Token, ScripDet } = scrip;
  const { CMOTIndexCode, CMOTGroup, AccordIndexCode } = ScripDet as Partial<IndexSelection>;
  void ScenaGlobal.State.openWith('Main.Index', {
    IndexName,
    Token,
    SegmentId: ScripDet.MapMktSegId,
    CMOTIndexCode,
    CMOTGroup,
    AccordIndexCode,
  } satisfies IndexSelection);
}
