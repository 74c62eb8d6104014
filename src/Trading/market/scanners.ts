import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { type ListPage, PagedList } from '../../Common/pagedList';
import type { SegmentId } from '../../Common/segments';
import type { ScreenScope } from '../../framework/types';
import { CMOTSService } from '../../Services/content/cmots';
import { priceText } from '../../Services/content/figures';
import type { ContentRecord } from '../../Services/content/reader';
import { inLakhs, signed } from '../scrips/amounts';
import { GetScripDescForMW } from '../scrips/descriptions';
import { groupDigits } from '../scrips/prices';
import { GetExchangeName, GetMappedMarketSegmentId } from '../scrips/segments';
import { fn_MWData } from '../watchlist/priceRows';
import { isAllowedHere } from './segments';
import { scripOf } from './vendorLists';

interface Scan {
  name: string;
  ask(exchange: string): Promise<readonly ContentRecord[]>;
  last: string;
  /** The member that holds yesterday's price, or what the last one has moved by. */
  close?: string;
  change?: string;
  /** Why the share is in the list. */
  note(row: ContentRecord): string;
  /** It stands on the vendor's second service. */
  isScreener?: true;
}

const yearly =
  (label: string, ...names: string[]) =>
  (row: ContentRecord) => {
    const price = names.map((name) => numberOr(row[name], 0)).find((value) => value > 0);
    return price ? `${label} ${groupDigits(priceText(price))}` : '';
  };

const opened = (row: ContentRecord) => `Opened ${signed(numberOr(row['gapupperc'], 0))}%`;

const SCANS: readonly Scan[] = [
  {
    name: "At year's high",
    ask: (exchange) => CMOTSService.get52WeekHighForScreener({ exchange }),
    last: 'Price',
    change: 'chg',
    note: yearly('High', 'prev_NSE52WHigh', 'prev_BSE52WHigh'),
  },
  {
    name: "At year's low",
    ask: (exchange) => CMOTSService.get52WeekLowForScreener({ exchange }),
    last: 'Price',
    change: 'chg',
    note: yearly('Low', 'prev_NSE52WLow'),
  },
  {
    name: 'Unusual volume',
    ask: (exchange) => CMOTSService.getVolumeGainersForScreener({ exchange }),
    last: 'close_price',
    close: 'prevclose',
    note: (row) => `Vol ${inLakhs(numberOr(row['vol_traded'], 0))}`,
  },
  {
    name: 'Opened higher',
    ask: (exchange) => CMOTSService.getOpenGapUpForScreener({ exchange }),
    last: 'lastprice',
    close: 'prevclose',
    note: opened,
    isScreener: true,
  },
  {
    name: 'Opened lower',
    ask: (exchange) => CMOTSService.getOpenGapDownForScreener({ exchange }),
    last: 'lastprice',
    close: 'prevclose',
    note: opened,
    isScreener: true,
  },
  {
    name: 'Up for 3 days',
    ask: (exchange) => CMOTSService.getPositiveRunnersForScreener({ exchange }),
    last: 'currprice',
    close: 'prevclose',
    note: () => '',
    isScreener: true,
  },
  {
    name: 'Down for 3 days',
    ask: (exchange) => CMOTSService.getNegativeRunnersForScreener({ exchange }),
    last: 'currprice',
    close: 'prevclose',
    note: () => '',
    isScreener: true,
  },
];

export class ScannedShare extends fn_MWData {
  note = '';
}

/** What opens the same list again. */
export interface ScanSelection {
  scan?: string;
  segment?: SegmentId;
}

const { C_V_NSE_CASH, C_V_BSE_CASH } = Constants;

/** Shares that stand out today, as the content vendor finds them: one list at a time. */
export class Scanner {
  readonly scans: readonly string[];
  /** The exchanges that this client sees. */
  readonly markets: readonly { Name: string; Value: number }[];
  scan: string;
  segment: SegmentId;
  readonly List: PagedList<ScannedShare>;

  constructor(Scope: ScreenScope, { scan = '', segment = -1 }: ScanSelection) {
    const offered = SCANS.filter(({ isScreener }) => !isScreener || Global.CMOTScreenerApiBaseURL);
    this.scans = offered.map(({ name }) => name);
    this.markets = [C_V_NSE_CASH, C_V_BSE_CASH]
      .filter((id) => isAllowedHere(GetMappedMarketSegmentId(id)))
      .map((Value) => ({ Name: GetExchangeName(Value), Value }));
    this.scan = this.scans.includes(scan) ? scan : this.scans[0]!;
    this.segment =
      (this.markets.find(({ Value }) => Value === segment) ?? this.markets[0])?.Value ?? C_V_NSE_CASH;
    this.List = new PagedList(this.source(), () => Scope.refresh());
  }

  choose(choice: ScanSelection): void {
    Object.assign(this, choice);
    void this.List.ask(this.source());
  }

  readonly Refresh = (): Promise<void> => this.List.renew();

  /** No other row stays open. */
  toggle(shown: ScannedShare): void {
    for (const row of this.List.rows) row.Visible = row === shown && !row.Visible;
  }

  private source() {
    const scan = SCANS.find(({ name }) => name === this.scan)!;
    const market = { MarketSegmentId: this.segment, InstrName: 'EQUITIES' };
    const exchange = GetExchangeName(this.segment);
    return {
      name: `Scanner, ${scan.name}`,
      load: async (): Promise<ListPage<ContentRecord>> => ({
        records: await scan.ask(exchange.toLowerCase()),
        isLast: true,
      }),
      read: (record: ContentRecord): ScannedShare => {
        const row = new ScannedShare(scripOf(record, market, exchange));
        row.ScripDetail.MWSecurityDesc = GetScripDescForMW(row.ScripDetail);
        const last = priceText(record[scan.last]);
        const close = scan.close
          ? priceText(record[scan.close])
          : priceText(Number(last) - numberOr(record[scan.change!], 0));
        row.price(last, close, 2);
        row.note = scan.note(record);
        return row;
      },
    };
  }
}
