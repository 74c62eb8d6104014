import { fixed, numberOr } from '../../Common/numbers';
import { segmentSet } from '../../Common/segments';
import { lotSegments } from '../../Common/segmentTerms';
import type { fn_BestFiveResponse, fn_MultiTouchLineResponse } from '../../communicator/records';
import { type Figure, fn_BestFiveRow } from '../../communicator/records';
import { momentText, timeOfValue } from '../market/indexRow';
import { GetChangeInRs } from '../scrips/priceChanges';
import type { fn_Scrip } from '../scrips/scrip';
import { GetLifeTimeHighCaption, GetLifeTimeLowCaption } from '../scrips/securityInfo';

/** What depth and touchline both tell, under one set of names. */
interface Day {
  last: Figure | undefined;
  close: Figure | undefined;
  open: Figure | undefined;
  high: Figure | undefined;
  low: Figure | undefined;
  yearHigh: Figure | undefined;
  yearLow: Figure | undefined;
  volume: Figure | undefined;
  openInterest: Figure | undefined;
  openInterestChange: string | undefined;
  decimals: number;
}

const MULTIPLIED: ReadonlySet<number> = new Set(lotSegments('turnover'));
const PRICE_MULTIPLIED = segmentSet('NCDEX_DERIVATIVES');

const NONE = '-';
const shown = (figure: Figure | undefined): string => (figure ? String(figure) : NONE);

/** Nothing while there was no trade. A price of Friday names its day on Saturday. */
const timeText = (stamp?: string): string => timeOfValue({ LUT: momentText(stamp) });

/**
 * Prices, day and depth of one scrip. Each scrip that is shown gets its own: what comes late for the one before
 * stays with it.
 */
export class QuoteFigures {
  ScripLTP = '0.00';
  NetChangeInRs = '0.00';
  ScripPercChange = '(0.00%)';
  ScripChangeCssClass = 'mwgridnochg';
  ClosePrice = NONE;
  OpenPrice = NONE;
  HighPrice = NONE;
  LowPrice = NONE;
  LifeTimeHighPrice = NONE;
  LifeTimeLowPrice = NONE;
  readonly LifeTimeHighCaption: string;
  readonly LifeTimeLowCaption: string;
  /** Where the last price lies between low and high, in per cent. */
  AvgPrice = 0;
  AvgLifeTimePrice = 0;
  Volume = 0;
  ATP = NONE;
  LTQ = NONE;
  LTT = NONE;
  /** Of the last change, which a bid makes as well. */
  LUT = '';
  /** The day's limits. */
  DPR = NONE;
  DPRLow = NONE;
  /** Trade execution range. */
  TER = NONE;
  OI = '';
  PercOpenInt = '';
  nFormat = 2;
  TotalBidQty = '';
  TotalAskQty = '';
  readonly B5Data = [0, 1, 2, 3, 4].map((level) => new fn_BestFiveRow(level));
  /** No live price has come yet. */
  ReqInProgress = true;

  PriceNumerator = 1;
  PriceDenominator = 1;
  GenNumerator = 1;
  GenDenominator = 1;

  /** Starts from what the list that the client comes from has shown. */
  constructor(
    private readonly scrip: fn_Scrip,
    last?: Figure,
    close?: Figure,
  ) {
    this.LifeTimeHighCaption = GetLifeTimeHighCaption(scrip.ScripDet.MktSegId);
    this.LifeTimeLowCaption = GetLifeTimeLowCaption(scrip.ScripDet.MktSegId);
    if (numberOr(last, 0) === 0) return;
    this.price(last, close, String(last).split('.')[1]?.length ?? 2);
    this.ClosePrice = numberOr(close, 0) === 0 ? NONE : String(close);
  }

  /** Copies what the record says: the channel fills the same record again with the next message. */
  ProcessBestFiveResponse(depth: fn_BestFiveResponse, showsRange: boolean): void {
    this.ReqInProgress = false;
    for (const [level, row] of this.B5Data.entries()) {
      const from = depth.BestFiveData[level];
      if (from) Object.assign(row, from);
    }
    this.TotalBidQty = String(depth.TotBuyQty ?? '');
    this.TotalAskQty = String(depth.TotSellQty ?? '');
    this.LUT = timeText(depth.LUT);
    this.LTT = timeText(depth.LTT) || NONE;
    this.LTQ = shown(depth.LTQ);
    this.ATP = shown(depth.ATPPrc);
    this.band(depth.DPR);
    if (showsRange) this.TER = shown(depth.TER);
    this.day({
      last: depth.LTP,
      close: depth.ClosePrc,
      open: depth.OpenPrc,
      high: depth.HighPrc,
      low: depth.LowPrc,
      yearHigh: depth.YrHighPrc,
      yearLow: depth.YrLowPrc,
      volume: depth.Volume,
      openInterest: depth.OI,
      openInterestChange: depth.PercOpenInt,
      decimals: depth.PriceFormat,
    });
  }

  /** What a guest gets: the depth stays empty. */
  takeTouchline(quote: fn_MultiTouchLineResponse): void {
    this.ReqInProgress = false;
    this.LUT = timeText(quote.LUT);
    this.ATP = shown(quote.ATP);
    this.LTQ = shown(quote.LTQ);
    this.band(quote.DPR);
    this.day({
      last: quote.LTP,
      close: quote.ClosePrice,
      open: quote.OpenPrice,
      high: quote.HighPrice,
      low: quote.LowPrice,
      yearHigh: quote.LifeTimeHigh,
      yearLow: quote.LifeTimeLow,
      volume: quote.Volume,
      openInterest: quote.OI ?? quote.OpenInt,
      openInterestChange: quote.PercOpenInt,
      decimals: quote.PriceFormat,
    });
  }

  private day(day: Day): void {
    this.OpenPrice = shown(day.open);
    this.HighPrice = shown(day.high);
    this.LowPrice = shown(day.low);
    this.ClosePrice = shown(day.close);
    this.LifeTimeHighPrice = shown(day.yearHigh);
    this.LifeTimeLowPrice = shown(day.yearLow);
    this.Volume = numberOr(day.volume, 0);
    this.OI = shown(day.openInterest);
    this.PercOpenInt = day.openInterestChange ?? '';
    this.price(day.last, day.close, day.decimals);
    this.AvgPrice = place(this.ScripLTP, this.LowPrice, this.HighPrice);
    this.AvgLifeTimePrice = place(this.ScripLTP, this.LifeTimeLowPrice, this.LifeTimeHighPrice);
  }

  private price(last: Figure | undefined, close: Figure | undefined, decimals: number): void {
    this.nFormat = decimals;
    this.ScripLTP = last ? String(last) : fixed(0, decimals);
    // a scrip that has not been traded yet has not fallen
    const traded = Number(last) === 0 ? '' : last;
    const change = GetChangeInRs(traded, close, decimals);
    this.NetChangeInRs = change[0];
    this.ScripPercChange = change[1];
    this.ScripChangeCssClass = change[2];
  }

  /** "100.00-120.00": lower and upper limit. */
  private band(text = ''): void {
    const [low, high] = text.split('-').map((part) => part.trim());
    this.DPRLow = low || NONE;
    this.DPR = high || NONE;
  }

  /** How old the last price is: some contracts are offered all day and traded once a week. */
  get timeOfPrice(): string {
    return this.LTT === NONE ? this.LUT : this.LTT;
  }

  /** The day's turnover in rupees; nothing before the first average price. */
  get traded_value(): number {
    const value = numberOr(this.ATP, 0) * this.Volume;
    const priced = this.PriceNumerator / this.PriceDenominator;
    const { MktSegId } = this.scrip.ScripDet;
    if (PRICE_MULTIPLIED.has(MktSegId)) return value * priced;
    if (!MULTIPLIED.has(MktSegId)) return value;
    return value * priced * (this.GenNumerator / this.GenDenominator) * numberOr(this.scrip.MarketLot, 1);
  }
}

function place(last: string, low: string, high: string): number {
  const [from, to, price] = [numberOr(low, 0), numberOr(high, 0), numberOr(last, 0)];
  if (to <= from || price === 0) return 0;
  return Math.min(100, Math.max(0, ((price - from) / (to - from)) * 100));
}
