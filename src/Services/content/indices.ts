import { Global } from '../../Common/Global';
import { sameId } from '../../Common/numbers';
import type { IndexSelection } from '../../Trading/market/indexRow';
import { GetScripDescForMW } from '../../Trading/scrips/descriptions';
import type { fn_Scrip } from '../../Trading/scrips/scrip';
import { GetExchangeName, GetMarketSegmentID } from '../../Trading/scrips/segments';
import { fn_MWData } from '../../Trading/watchlist/priceRows';
import { CMOTSService, type RowOf } from './cmots';
import { priceText } from './figures';
import { readable, scripOf } from './movers';
import type { QuoteVendor } from './quoteVendors';

/** Who knows the members of an index: he is switched on and has a code for it. */
function vendorOf({ CMOTGroup, AccordIndexCode }: Partial<IndexSelection>): QuoteVendor | undefined {
  if (Global.CMOTApiBaseURL && CMOTGroup) return 'cmots';
  return Global.AccordAllowed && AccordIndexCode ? 'accord' : undefined;
}

/**
 * How many members of each index rose, fell and stayed today; nothing of those that no vendor knows or that he does not
 * answer.
 */
export async function countMembers(indices: readonly fn_Scrip[]) {
  const listed = indices.filter(({ ScripDet }) => vendorOf(ScripDet) === 'cmots');
  const exchanges = new Set(listed.map(({ ExchangeName }) => ExchangeName));
  const counts = new Map(await Promise.all(Array.from(exchanges, countsOf)));
  return Promise.all(
    indices.map(({ ExchangeName, ScripDet }) => {
      const { CMOTGroup, AccordIndexCode }: Partial<IndexSelection> = ScripDet;
      if (vendorOf(ScripDet) === 'accord') return countsOfIndex(AccordIndexCode);
      const found = counts.get(ExchangeName)?.find(({ Group }) => sameId(Group, CMOTGroup));
      return found && { Advances: found.Advances, Declines: found.Declines, NoChange: found.UnChanged };
    }),
  );
}

async function countsOfIndex(code: string | undefined) {
  try {
    return await (await import('./accordMarkets')).accordCounts(code);
  } catch {
    return undefined;
  }
}

async function countsOf(exchange: string): Promise<readonly [string, RowOf<'getAdvancesDeclines'>[]]> {
  try {
    return [exchange, await CMOTSService.getAdvancesDeclines({ exchange: exchange.toLowerCase() })];
  } catch {
    return [exchange, []];
  }
}

/** The shares of an index with their prices; nothing when they could not be had. */
export async function askForMembers(index: IndexSelection): Promise<fn_MWData[] | undefined> {
  if (!vendorOf(index)) return undefined;
  const segment = GetMarketSegmentID(Number(index.SegmentId));
  const exchange = GetExchangeName(segment);
  const market = { MarketSegmentId: segment, InstrName: 'EQUITIES' };
  try {
    return readable(await membersOf(index, exchange), (row) => {
      const member = new fn_MWData(scripOf(row, market, exchange));
      member.ScripDetail.MWSecurityDesc = GetScripDescForMW(member.ScripDetail);
      member.price(priceText(row.Price), priceText(row.prevclosePrice), 2);
      return member;
    });
  } catch {
    return undefined;
  }
}

async function membersOf(index: IndexSelection, exchange: string): Promise<RowOf<'getIndexConstituents'>[]> {
  const { CMOTGroup, AccordIndexCode } = index;
  return vendorOf(index) === 'cmots'
    ? CMOTSService.getIndexConstituents({ exchange: exchange.toLowerCase(), CMOTGroup })
    : (await import('./accordMarkets')).accordMembers(AccordIndexCode);
}
