import { numberOr, type Paise, type Rupees, readNumber } from '../../Common/numbers';
import type { Figure, fn_MultiTouchLineResponse } from '../../communicator/records';
import { FormatScripDisplayName } from '../scrips/descriptions';
import { fn_Scrip, type fn_ScripKey, scripKey } from '../scrips/scrip';
import { listingOf } from '../scrips/security';
import { GetExchangeName, GetMarketSegmentID } from '../scrips/segments';
import { fn_MWData } from '../watchlist/priceRows';

/** Shares that lie in one place. */
export interface Balance {
  readonly Avail: number;
  readonly Block: number;
  readonly Free: number;
}

/** What the services tell of a share; numbers as they write them. */
export interface HoldingDetails {
  readonly ISIN: unknown;
  readonly ScripName: unknown;
  /** The server's bit. */
  readonly segment: unknown;
  readonly Token: unknown;
  readonly LTP: unknown;
  readonly ClosePrice: unknown;
  /** "NA" where nobody knows it. */
  readonly BuyAvgPrice: unknown;
  readonly DP: Balance;
  readonly Pool: Balance;
  readonly SAR: Balance;
  readonly Today: Balance;
}

/** What was bought for delivery today. */
export interface Purchase {
  readonly quantity: number;
  /** Nothing where nobody knows it. */
  readonly value: number | undefined;
}

const toPaise = (rupees: Rupees): Paise => Math.round(rupees * 100);
const rounded = (rupees: number): number => toPaise(rupees) / 100;

/**
 * All that a client has of one share, wherever it lies, and what it is worth. Amounts are in rupees, to the paisa,
 * and count what is free; one that can't be known is missing, and stays out of every sum.
 */
export class fn_Holding extends fn_MWData {
  readonly ISIN: string;
  readonly ScripName: string;
  readonly DP: Balance;
  readonly Pool: Balance;
  readonly SAR: Balance;
  readonly Today: Balance;
  readonly TotalFree: number;
  /** Pledged, or kept for a sale: the client's, but not counted. */
  readonly TotalBlocked: number;
  readonly BuyAvgPrice: number | undefined;

  MarketValue: number | undefined;
  PurchaseValue: number | undefined;
  MTM: number | undefined;
  todaysGL: number | undefined;

  constructor(details: HoldingDetails, bought?: Purchase) {
    super(scripOf(details));
    const { DP, Pool, SAR, Today } = details;
    this.ISIN = String(details.ISIN ?? '').trim();
    this.ScripName = this.ScripDetail.Symbol;
    this.DP = DP;
    this.Pool = Pool;
    this.SAR = SAR;
    this.Today = Today;
    this.TotalFree = DP.Free + Pool.Free + SAR.Free + Today.Free;
    this.TotalBlocked = DP.Block + Pool.Block + SAR.Block + Today.Block;
    this.BuyAvgPrice = averagePrice(this.TotalFree, readNumber(details.BuyAvgPrice), bought);
    this.take({ LTP: numberOr(details.LTP, 0), ClosePrice: numberOr(details.ClosePrice, 0) });
  }

  /** What lies on all exchanges together has no price there, but on each that lists it. */
  override get PricedScrip(): fn_ScripKey {
    return listingOf(this.ScripDetail)?.ScripDet ?? super.PricedScrip;
  }

  /** The same one in a newer reply. */
  get Key(): string {
    const { MktSegId, Token } = this.ScripDetail.ScripDet;
    return `${this.ISIN} ${MktSegId} ${Token}`;
  }

  /** False for a share that no exchange of this application lists any more. */
  get isListed(): boolean {
    return isFollowable(this.ScripDetail.ScripDet);
  }

  /** Of what was paid, in per cent. */
  get MTMPerc(): number | undefined {
    return this.MTM === undefined || !this.PurchaseValue ? undefined : (this.MTM / this.PurchaseValue) * 100;
  }

  /** Runs for each live quote. */
  override take({ LTP, ClosePrice }: Pick<fn_MultiTouchLineResponse, 'LTP' | 'ClosePrice'>): void {
    this.LTP = LTP;
    this.ClosePrice = ClosePrice;
    const { TotalFree: quantity, BuyAvgPrice: average } = this;
    const close = Number(ClosePrice);
    // servers send 0 until the first trade of the day: whoever looks before that has lost nothing
    const price = Number(LTP) || close;
    this.MarketValue = price > 0 ? rounded(quantity * price) : undefined;
    this.PurchaseValue = price > 0 && average !== undefined ? rounded(quantity * average) : undefined;
    this.MTM = difference(this.MarketValue, this.PurchaseValue);
    this.todaysGL = close > 0 ? difference(this.MarketValue, rounded(quantity * close)) : undefined;
  }
}

const difference = (value: number | undefined, base: number | undefined): number | undefined =>
  value === undefined || base === undefined ? undefined : rounded(value - base);

/** The service's average leaves out what was bought today: that has its own price. What is sold today is the oldest. */
function averagePrice(free: number, before: number | undefined, bought?: Purchase): number | undefined {
  const known = before || undefined;
  if (!bought || bought.quantity <= 0 || free <= 0) return known;
  if (bought.value === undefined) return undefined;
  const today = Math.min(bought.quantity, free);
  const older = free - today;
  if (older > 0 && known === undefined) return undefined;
  return ((bought.value / bought.quantity) * today + older * (known ?? 0)) / free;
}

export const isFollowable = ({ MktSegId, Token }: { MktSegId: Figure; Token: Figure }): boolean =>
  Number(MktSegId) > 0 && Number(Token) > 0;

/** So much of the scrip as a list shows; an order asks for the rest. */
export function scripOf({
  ScripName,
  segment,
  Token,
  ISIN,
}: Pick<HoldingDetails, 'ScripName' | 'segment' | 'Token' | 'ISIN'>): fn_Scrip {
  const scrip = new fn_Scrip();
  const market = GetMarketSegmentID(numberOr(segment, -1));
  scrip.ScripDet = scripKey(market, String(Token ?? '').trim());
  scrip.Token = scrip.ScripDet.Token;
  scrip.Symbol = String(ScripName ?? '').trim();
  scrip.ISIN = String(ISIN ?? '').trim();
  scrip.ExchangeName = GetExchangeName(market);
  scrip.InstrumentName = 'EQUITIES';
  FormatScripDisplayName(scrip);
  if (!isFollowable(scrip.ScripDet)) scrip.DisplayExchange = 'Unlisted';
  return scrip;
}

/** Sums over a list, to the paisa. */
export interface HoldingTotals {
  readonly TotalMarketValue: number;
  /** Of what has a known cost. */
  readonly TotalPurchaseValue: number;
  readonly TotalMTM: number;
  readonly TotaltodaysGL: number;
  /** What the shares with a gain of the day were worth yesterday. */
  readonly yesterday: number;
}

/** The one place where holdings are summed up: a value, cost or gain on top of a list is that of its rows. */
export function totalsOf(holdings: readonly fn_Holding[]): HoldingTotals {
  let [value, cost, gain, today, yesterday] = [0, 0, 0, 0, 0];
  for (const { MarketValue, PurchaseValue, MTM, todaysGL } of holdings) {
    value += toPaise(MarketValue ?? 0);
    cost += toPaise(PurchaseValue ?? 0);
    gain += toPaise(MTM ?? 0);
    if (todaysGL === undefined) continue;
    today += toPaise(todaysGL);
    yesterday += toPaise(MarketValue! - todaysGL);
  }
  return {
    TotalMarketValue: value / 100,
    TotalPurchaseValue: cost / 100,
    TotalMTM: gain / 100,
    TotaltodaysGL: today / 100,
    yesterday: yesterday / 100,
  };
}
