import { Global } from '../../Common/Global';
import { numberOr, readNumber } from '../../Common/numbers';
import type { ListSource } from '../../Common/pagedList';
import type { SegmentId } from '../../Common/segments';
import { inLakhs, signed } from '../../Trading/scrips/amounts';
import { GetScripDescForMW } from '../../Trading/scrips/descriptions';
import { groupDigits } from '../../Trading/scrips/prices';
import { GetExchangeName } from '../../Trading/scrips/segments';
import { fn_MWData } from '../../Trading/watchlist/priceRows';
import { CMOTSService } from './cmots';
import { priceText } from './figures';
import { scripOf } from './movers';
import type { ContentRecord } from './reader';

export class ScannedShare extends fn_MWData {
  /** Why it is in the list. */
  note = '';
}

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

const opened = (row: ContentRecord) => {
  const gap = readNumber(row['gapupperc']);
  return gap === undefined ? '' : `Opened ${signed(gap)}%`;
};

const traded = (row: ContentRecord) => {
  const volume = numberOr(row['vol_traded'], 0);
  return volume > 0 ? `Vol ${inLakhs(volume)}` : '';
};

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
    note: traded,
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

/** The lists that the broker has, by their names. */
export const scansOffered = (): string[] =>
  SCANS.filter(({ isScreener }) => !isScreener || Global.CMOTScreenerApiBaseURL).map(({ name }) => name);

/** Shares of an exchange that stand out today. */
export function scanned(name: string, segment: SegmentId): ListSource<ScannedShare> {
  const scan = SCANS.find((each) => each.name === name)!;
  const market = { MarketSegmentId: segment, InstrName: 'EQUITIES' };
  const exchange = GetExchangeName(segment);
  return {
    name: `Scanner, ${name}`,
    load: async () => ({ records: await scan.ask(exchange.toLowerCase()), isLast: true }),
    read: (row) => {
      const record = row as ContentRecord;
      const share = new ScannedShare(scripOf(record, market, exchange));
      share.ScripDetail.MWSecurityDesc = GetScripDescForMW(share.ScripDetail);
      const last = priceText(record[scan.last]);
      const close = scan.close
        ? priceText(record[scan.close])
        : priceText(Number(last) - numberOr(record[scan.change!], 0));
      share.price(last, close, 2);
      share.note = scan.note(record);
      return share;
    },
  };
}
