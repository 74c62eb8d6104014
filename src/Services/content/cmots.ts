import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { QUERIES, type RowNames } from './cmotsQueries';
import { type ContentRecord, clientOf, fillIn, type RowIn, readContent, rowsOf, type Words } from './reader';

type QueryName = keyof typeof QUERIES;
type Paths = { readonly [Name in QueryName]: (typeof QUERIES)[Name][0] };
export type RowOf<Name extends QueryName> = RowIn<RowNames, Name>;

/** They have addresses of their own, beside the one of all others. */
const SCREENERS: readonly string[] = [
  'getOpenGapUpForScreener',
  'getOpenGapDownForScreener',
  'getPositiveRunnersForScreener',
  'getNegativeRunnersForScreener',
  'getTopDividendYieldScreener',
  'getNearestToBookValueScreener',
  'getFIIHoldingUpwardTrendScreener',
  'getTurnaroundCompaniesQoQScreener',
  'getTurnaroundCompaniesYoYScreener',
  'getCAGRNetProfitScreener',
  'getCAGRNetSalesScreener',
] satisfies QueryName[];

function baseOf(name: string): string | undefined {
  if (SCREENERS.includes(name)) return Global.CMOTScreenerApiBaseURL;
  return name === 'getHealthScore' ? Global.CMOTHealthCheckApiBaseURL : Global.CMOTApiBaseURL;
}

/** Prices are asked for every few seconds: they would drown the log. */
const isLogged = (name: string) => !name.endsWith('PriceFeeds');

async function ask(name: QueryName, words: Words = {}): Promise<ContentRecord[]> {
  const [path, place = ''] = QUERIES[name] as readonly [string, string?];
  const base = baseOf(name);
  const asked = fillIn(path, words);
  const access = Global.CMOTApiURLSuffix ?? '';
  if (base && Global.CMOTLogWritting && isLogged(name)) {
    const address = base + asked + access.replace(/apikey=.*/, 'apikey=');
    Global.LogManager?.WriteCMOTLog(`CMOT REQUEST : Function : ${name} URL : ${address}`);
  }
  const lists = listed(await readContent(name, base, asked + access), fillIn(place, words));
  return (name === OF_ONE_LIST ? lists.slice(0, 1) : lists).flatMap(({ rows, count }) =>
    name === UNCOUNTED ? rows : rows.slice(0, count),
  );
}

const recordsIn = (record: unknown): ContentRecord[] =>
  Object.values((record ?? {}) as ContentRecord).filter(
    (value): value is ContentRecord => typeof value === 'object' && value !== null,
  );

/** Some lists have their rows beside the count, others are nothing but rows. */
const rowsWithin = (list: unknown): unknown => (Array.isArray(list) ? list : (recordsIn(list)[0] ?? list));

/** A list has no more rows than it counts, except for this one, which may count none. */
const UNCOUNTED: QueryName = 'getSectorWiseNews';
/** Where only the path is known all lists of an answer are read, except for this one: a screen shows its first. */
const OF_ONE_LIST: QueryName = 'getCompanyResults';

function listed(reply: unknown, place: string): { rows: ContentRecord[]; count: number }[] {
  const { response } = reply as { response?: { data?: unknown } };
  const data = (response ? response.data : reply) as ContentRecord | undefined;
  const [listName, rowName] = place.split('.');
  const lists = listName ? [data?.[listName] as ContentRecord | undefined] : recordsIn(data);
  return lists.map((list) => {
    const rows = rowsOf(rowName ? list?.[rowName] : rowsWithin(list));
    return { rows, count: numberOr(list?.['recordcount'], rows.length) };
  });
}

/**
 * The content vendor of companies and markets. Each query of the table is a method, which gives the rows of the
 * answer: `await CMOTSService.getAGM({ fromDate, toDate, pageNo: 1 })`. It rejects when the rows could not be had.
 */
export const CMOTSService = clientOf<Paths, RowNames>(QUERIES, ask);
