import { Global } from '../../Common/Global';
import { QUERIES, type Query, type RowNames } from './accordQueries';
import { type ContentRecord, clientOf, fillIn, type RowIn, readContent, rowsOf, type Words } from './reader';

type QueryName = keyof typeof QUERIES;
type Paths = { readonly [Name in QueryName]: (typeof QUERIES)[Name][2] };
export type RowOf<Name extends QueryName> = RowIn<RowNames, Name>;

const addressOf = {
  equity: () => Global.AccordApiEQBaseURL,
  derivatives: () => Global.AccordApiDERVBaseURL,
  commodities: () => Global.AccordApiCOMMBaseURL,
  company: () => Global.AccordApiCompanyBaseURL,
  news: () => Global.AccordApiNewsBaseURL,
};

/** Its tables have one row each, and only their order tells what it counts. */
const BY_TABLE: QueryName = 'getIndexAdvanceDecline';

const isLogged = (name: string) => !/PriceFeeds|PriceChart|IndexQuotes|GlobalIndices|News/.test(name);

async function ask(name: QueryName, words: Words = {}): Promise<ContentRecord[]> {
  const [service, method, query, tables = 'Table'] = QUERIES[name] as Query;
  const base = addressOf[service]();
  const access = (service === 'news' ? Global.AccordApiNewsApiSuffix : Global.AccordApiURLSuffix) ?? '';
  const asked = fillIn(query, words);
  if (base && Global.AccordLogWritting && isLogged(name))
    Global.LogManager?.WriteCMOTLog(`Accord REQUEST : Function : ${name} URL : ${base}${method}?${asked}`);
  const rest = [`${method}?${access}`, asked].filter(Boolean).join('&');
  const reply = (await readContent(name, base, rest)) as ContentRecord;
  const found = tables.split(' ').map((table) => rowsOf(reply[table]));
  return name === BY_TABLE ? found.map(([row = {}]) => row) : found.flat();
}

/**
 * The content vendor of quotes and news. Each query of the table is a method, which gives the rows of the answer:
 * `await AccordService.getNews({ section: 4, part: 38, pageNo: 1 })`. It rejects when the rows could not be had.
 */
export const AccordService = clientOf<Paths, RowNames>(QUERIES, ask);
