import { Constants } from '../Common/constants';
import { guarded } from '../Common/failures';
import { fixed } from '../Common/numbers';
import type { MappedSegmentId, SegmentId } from '../Common/segments';
import { usualLocator } from '../Common/segmentTerms';
import { TagTable } from './fields';
import { decimalsOf, scaledText } from './prices';
import {
  fn_MostActiveResponse,
  fn_MostActiveScrip,
  fn_TopGainerResponse,
  fn_TopGainerScrip,
} from './records';
import { fn_Scrip } from './scrip';
import { GetExchangeName, mappedSegmentOf } from './segments';

/**
 * Gainers, losers and the most active scrips. A list is a record for each scrip, joined by "|" after tag 36;
 * over HTTP several lists are joined by "#" behind a header row.
 */
const head = new TagTable();
const row = new TagTable();

/** How the screens write the fields of a scrip; the trading methods know it. */
export interface ScripTexts {
  GetSeries(series: string | undefined, mappedSegmentId?: MappedSegmentId | string): string;
  GetInstrName(instrument: string, mappedSegmentId?: MappedSegmentId | string): string;
  GetExpiryDate(
    expiry: string | undefined,
    mappedSegmentId?: MappedSegmentId | string,
    instrument?: string,
  ): string;
  GetOptionType(optionType: string | undefined): string;
}

const CURRENCY_LOCATOR = 10_000_000;
const isScaledMost = (segment: SegmentId) => usualLocator(segment) === CURRENCY_LOCATOR;

/** Most-active lists on a socket scale every other segment by 100, whatever the record says. */
const OWN_LOCATOR_WHEN_ACTIVE: ReadonlySet<SegmentId> = new Set([
  Constants.C_V_MSX_DERIVATIVES,
  Constants.C_V_MSX_FAO,
  Constants.C_V_BFX_DERIVATIVES,
]);

type LocatorRule = (segment: SegmentId, sent: number) => number;

const gainersOnSocket: LocatorRule = (segment, sent) =>
  sent > 0 ? (isScaledMost(segment) ? CURRENCY_LOCATOR : sent) : 100;
const activeOnSocket: LocatorRule = (segment, sent) => {
  if (!(sent > 0)) return 100;
  if (OWN_LOCATOR_WHEN_ACTIVE.has(segment)) return sent;
  return isScaledMost(segment) ? CURRENCY_LOCATOR : 100;
};
const overHttp: LocatorRule = (segment, sent) =>
  isScaledMost(segment) ? CURRENCY_LOCATOR : sent > 0 ? sent : 100;

/** One record of a list, with the scrip and the scale of its prices. */
class Listed {
  readonly scrip = new fn_Scrip();
  readonly decimals: number;
  private readonly locator: number;

  constructor(segment: SegmentId, rule: LocatorRule, texts?: ScripTexts) {
    const mapped = mappedSegmentOf(segment);
    this.locator = rule(segment, row.whole(399));
    this.decimals = decimalsOf(this.locator, mapped);
    const { scrip } = this;
    scrip.ScripDet.MktSegId = segment;
    scrip.ScripDet.MapMktSegId = mapped;
    scrip.ScripDet.Token = row.value(7);
    scrip.DecimalLocator = String(this.locator);
    scrip.Symbol = row.value(31);
    if (texts) {
      scrip.ExchangeName = GetExchangeName(segment);
      scrip.Series = texts.GetSeries(row.value(32), mapped);
      scrip.InstrumentName = texts.GetInstrName(row.value(43), mapped);
      scrip.ExpiryDate = texts.GetExpiryDate(row.value(33), mapped, scrip.InstrumentName);
      scrip.OptionType = texts.GetOptionType(row.value(35));
      scrip.StrikePrice = this.strike();
      scrip.MarketLot = row.value(47);
      scrip.PriceTick = row.value(48);
    } else {
      scrip.Series = row.value(32);
      scrip.InstrumentName = row.value(43);
      scrip.ExpiryDate = row.value(33);
      scrip.OptionType = row.value(35);
      scrip.StrikePrice = this.price(34);
    }
  }

  price(tag: number): string {
    return scaledText(row.number(tag), this.locator, this.decimals);
  }

  /** With a point the strike is in rupees already. */
  private strike(): string {
    const sent = row.value(34).trim();
    if (['', '0', '0.00', '-1', 'NA'].includes(sent)) return 'NA';
    return sent.includes('.') ? fixed(row.number(34), this.decimals) : this.price(34);
  }
}

/** Reads each record after tag 36 into `row` and visits those of a scrip. */
function eachListed(list: string, visit: (first: boolean) => void): void {
  const count = list.search(/(^|\|)36/);
  if (count < 0) return;
  let start = list.indexOf('|', count + 1) + 1;
  for (let first = true; start > 0; first = false) {
    const bar = list.indexOf('|', start);
    row.read(list, '$', start, bar < 0 ? list.length : bar);
    if (row.value(7) !== '') visit(first);
    start = bar + 1;
  }
}

function gainer(listed: Listed): fn_TopGainerScrip {
  const record = new fn_TopGainerScrip();
  const sign = row.value(87);
  record.ScripDetail = listed.scrip;
  record.TradedPrice = listed.price(8);
  record.PrevClosePrice = listed.price(92);
  record.ChangeMarketIndicator = sign;
  record.PercentChanged = `${sign} ${fixed(row.number(99), 2)}`;
  const change = Math.abs(Number(record.TradedPrice) - Number(record.PrevClosePrice));
  record.NetChangeInRs = `(${sign}${change.toFixed(2)})`;
  return record;
}

const listKind = () => (row.value(87) === '-' ? '2' : '1');

/** Gainers or losers from a socket (158). */
export function ProcessTopGainerResponse(text: string): fn_TopGainerResponse {
  const record = new fn_TopGainerResponse();
  guarded('ProcessTopGainerResponse', 'QCParser', undefined, () => {
    const segment = readHead(record, text);
    record.NoOfRecords = head.value(36);
    eachListed(text, (first) => {
      if (first) record.ResponseType = listKind();
      record.TopGainerData.push(gainer(new Listed(segment, gainersOnSocket)));
    });
  });
  return record;
}

/** The most active scrips from a socket (160). */
export function ProcessMostActiveResponse(text: string): fn_MostActiveResponse {
  const record = new fn_MostActiveResponse();
  guarded('ProcessMostActiveResponse', 'QCParser', undefined, () => {
    const segment = readHead(record, text);
    record.NoOfRecords = head.value(36);
    record.Mode = head.whole(95) || 0;
    eachListed(text, () => {
      const active = new fn_MostActiveScrip();
      active.ScripDetail = new Listed(segment, activeOnSocket).scrip;
      active.Value = (row.number(91) || 0).toFixed(2);
      active.Volume = (row.number(79) || 0).toFixed(2);
      record.MostActiveData.push(active);
    });
  });
  return record;
}

/** Gainers or losers over HTTP (161): each list takes the place of the one before. */
export function ProcessTGLResponse(reply: string, texts: ScripTexts): fn_TopGainerResponse {
  const record = new fn_TopGainerResponse();
  guarded('ProcessTopGainerResponse', 'WCFParser', undefined, () =>
    eachListedOverHttp(record, reply, texts, (listed, first) => {
      if (first) {
        record.ResponseType = listKind();
        record.TopGainerData = [];
      }
      const mover = gainer(listed);
      mover.Volume = row.value(79);
      mover.PriceFormat = listed.decimals;
      record.TopGainerData.push(mover);
    }),
  );
  return record;
}

/** The most active scrips over HTTP (162). */
export function ProcessMASResponse(reply: string, texts: ScripTexts): fn_MostActiveResponse {
  const record = new fn_MostActiveResponse();
  guarded('ProcessMostActiveResponse', 'WCFParser', undefined, () =>
    eachListedOverHttp(record, reply, texts, (listed) => {
      const active = new fn_MostActiveScrip();
      active.ScripDetail = listed.scrip;
      active.TradedPrice = listed.price(8);
      active.PrevClosePrice = listed.price(92);
      active.MarketIndicator = row.value(87);
      active.Value = row.value(91);
      active.Volume = row.value(79);
      active.PriceFormat = listed.decimals;
      record.MostActiveData.push(active);
      record.Mode = active.MarketIndicator === '+' ? '2' : '1';
    }),
  );
  return record;
}

type Movers = fn_TopGainerResponse | fn_MostActiveResponse;

function eachListedOverHttp(
  record: Movers,
  reply: string,
  texts: ScripTexts,
  visit: (listed: Listed, first: boolean) => void,
): void {
  const [header = '', ...lists] = reply.split('#');
  const segment = readHead(record, header);
  for (const list of lists) {
    if (head.read(list).has(36)) record.NoOfRecords = head.value(36);
    eachListed(list, (first) => visit(new Listed(segment, overHttp, texts), first));
  }
}

/** The list's segment is the result. */
function readHead(record: Movers, text: string): number {
  head.read(text);
  record.SegmentId = head.value(1);
  record.MarketType = head.whole(38) || 0;
  return head.whole(1) || 0;
}
