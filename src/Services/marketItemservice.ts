import { Global } from '../Common/Global';
import { ConvertFromMappedSegmentIdToNormal } from '../Common/segments';
import { callService } from '../Common/service';
import { StoredList } from '../Common/storedList';
import { marketData } from './marketData';

/** An exchange and instrument that a guest may see. */
export interface PreLoginExchange {
  ExchName: string;
  ExchangeDesc: string;
  InstrName: string;
  MarketSegmentId: number;
  MappedMarketSegmentId: number;
}

declare module '../Common/ScenaGlobal' {
  interface ScenaGlobalState {
    MarketDataService: typeof marketItemservice;
  }
}

const REFRESH_MODE = 1;
const stored = new StoredList<PreLoginExchange>('EXCHINFO', 'EXCINFO');
let exchanges: PreLoginExchange[] = [];
let guestSegments = 0;

/** Market data and server content outside a login session. */
export const marketItemservice = {
  ...marketData,

  /** False when there is no list of exchanges at all. */
  async Init(): Promise<boolean> {
    Global.User.LoginMode = REFRESH_MODE;
    const fresh = (await stored.current()) ?? (await fetchExchanges());
    exchanges = fresh ?? stored.last ?? [];
    guestSegments = segmentsOf(exchanges);
    return fresh !== undefined || exchanges.length > 0;
  },

  getExchanges(): PreLoginExchange[] {
    return exchanges;
  },

  /** The mapped segments that a guest may query, as one mask. */
  getGuestAllowedExchanges(): number {
    return guestSegments;
  },
};

/** The entries of one segment share their description, and the first of them counts. */
function segmentsOf(list: readonly PreLoginExchange[]): number {
  const seen = new Set<string>();
  let mask = 0;
  for (const { ExchangeDesc, MappedMarketSegmentId } of list) {
    if (!seen.has(ExchangeDesc)) mask += MappedMarketSegmentId;
    seen.add(ExchangeDesc);
  }
  return mask;
}

/** An empty list is an answer, too: guests then see no exchange. */
async function fetchExchanges(): Promise<PreLoginExchange[] | undefined> {
  const request = `5015=${Global.DefaultSITemplate}|`;
  const result = await callService(Global.URL_TESSVALWCF, 'LoadDefaultExchanges', request);
  if (result.outcome !== 'reply') return undefined;
  const list = (result.reply.ResponseString ?? '').split('|').flatMap((record) => {
    const [ExchName = '', ExchangeDesc = '', mapped = '', InstrName = ''] = record.split('$');
    if (!/^\d+$/.test(mapped)) return [];
    const MappedMarketSegmentId = Number(mapped);
    const MarketSegmentId = ConvertFromMappedSegmentIdToNormal(MappedMarketSegmentId);
    return [{ ExchName, ExchangeDesc, InstrName, MarketSegmentId, MappedMarketSegmentId }];
  });
  if (list.length > 0) stored.keep(list);
  return list;
}
