import { Global } from '../Common/Global';
import type { MappedSegmentId, SegmentId } from '../Common/segments';
import { ConvertFromMappedSegmentIdToNormal } from '../Common/segments';
import { callForDevice } from '../Common/service';
import { StoredList } from '../Common/storedList';
import { tagValues } from '../Common/text';
import { marketData } from './marketData';

/** An exchange and instrument that a guest may see. */
export interface PreLoginExchange {
  ExchName: string;
  ExchangeDesc: string;
  InstrName: string;
  MarketSegmentId: SegmentId;
  MappedMarketSegmentId: MappedSegmentId;
}

declare module '../Common/ScenaGlobal' {
  interface ScenaGlobalState {
    MarketDataService: typeof marketItemservice;
  }
}

const REFRESH_MODE = 1;
const isUsable = (list: readonly PreLoginExchange[]): boolean =>
  list.length > 0 && list.every(({ MappedMarketSegmentId }) => MappedMarketSegmentId > 0);
const stored = new StoredList<PreLoginExchange>('EXCHINFO', fetchExchanges, isUsable, 'EXCINFO');
let exchanges: readonly PreLoginExchange[] = [];
let guestSegments = 0;

/** Market data and server content outside a login session. */
export const marketItemservice = {
  ...marketData,

  /** False when there is no list of exchanges at all. */
  async Init(): Promise<boolean> {
    Global.User.LoginMode = REFRESH_MODE;
    const known = await stored.load();
    exchanges = known ?? [];
    guestSegments = segmentsOf(exchanges);
    return known !== undefined;
  },

  getExchanges(): readonly PreLoginExchange[] {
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
async function fetchExchanges() {
  const request = `${tagValues([['template', Global.DefaultSITemplate]])}|`;
  const result = await callForDevice(Global.URL_TESSVALWCF, 'LoadDefaultExchanges', request);
  if (result.outcome !== 'reply') return undefined;
  const list = (result.reply.ResponseString ?? '').split('|').flatMap((record) => {
    const [ExchName = '', ExchangeDesc = '', mapped = '', InstrName = ''] = record.split('$');
    if (!/^\d*[1-9]\d*$/.test(mapped)) return [];
    const MappedMarketSegmentId = Number(mapped);
    const MarketSegmentId = ConvertFromMappedSegmentIdToNormal(MappedMarketSegmentId);
    return [{ ExchName, ExchangeDesc, InstrName, MarketSegmentId, MappedMarketSegmentId }];
  });
  return { list };
}
