import { sameId } from '../../Common/numbers';
import type { IndexSelection } from '../../Trading/market/indexRow';
import { GetScripDescForMW } from '../../Trading/scrips/descriptions';
import type { fn_Scrip } from '../../Trading/scrips/scrip';
import { GetExchangeName, GetMarketSegmentID } from '../../Trading/scrips/segments';
import { fn_MWData } from '../../Trading/watchlist/priceRows';
import { CMOTSService, type RowOf } from './cmots';
import { priceText } from './figures';
import { readable, scripOf } from './movers';

const groupOf = ({ ScripDet }: fn_Scrip) => (ScripDet as Partial<IndexSelection>).CMOTGroup;

/**
 * How many members of each index rose, fell and stayed today; nothing of those that the vendor does not know or does
 * not answer.
 */
export async function countMembers(indices: readonly fn_Scrip[]) {
  const exchanges = new Set(indices.filter(groupOf).map(({ ExchangeName }) => ExchangeName));
  const counts = new Map(await Promise.all(Array.from(exchanges, countsOf)));
  return indices.map((index) => {
    const found = counts.get(index.ExchangeName)?.find(({ Group }) => sameId(Group, groupOf(index)));
    return found && { Advances: found.Advances, Declines: found.Declines, NoChange: found.UnChanged };
  });
}

async function countsOf(exchange: string): Promise<readonly [string, RowOf<'getAdvancesDeclines'>[]]> {
  try {
    return [exchange, await CMOTSService.getAdvancesDeclines({ exchange: exchange.toLowerCase() })];
  } catch {
    return [exchange, []];
  }
}

/** The shares of an index with their prices; nothing when they could not be had. */
export async function askForMembers({
  SegmentId,
  CMOTGroup,
}: IndexSelection): Promise<fn_MWData[] | undefined> {
  if (!CMOTGroup) return undefined;
  const segment = GetMarketSegmentID(Number(SegmentId));
  const exchange = GetExchangeName(segment);
  const market = { MarketSegmentId: segment, InstrName: 'EQUITIES' };
  try {
    const rows = await CMOTSService.getIndexConstituents({ exchange: exchange.toLowerCase(), CMOTGroup });
    return readable(rows, (row) => {
      const member = new fn_MWData(scripOf(row, market, exchange));
      member.ScripDetail.MWSecurityDesc = GetScripDescForMW(member.ScripDetail);
      member.price(priceText(row.Price), priceText(row.prevclosePrice), 2);
      return member;
    });
  } catch {
    return undefined;
  }
}
