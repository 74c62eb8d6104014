import { Global } from '../../Common/Global';
import { QUERIES, type RowNames } from './accordQueries';
import {
  type ContentRecord,
  clientOf,
  fillIn,
  type Given,
  type RecordOf,
  readContent,
  rowsOf,
  type Words,
} from './reader';

type Queries = typeof QUERIES;
export type QueryName = keyof Queries;
/** A row of a query's answer. */
export type RowOf<Name extends QueryName> = Name extends keyof RowNames
  ? RecordOf<RowNames[Name]>
  : ContentRecord;

const addressOf = {
  equity: () => Global.AccordApiEQBaseURL,
  derivatives: () => Global.AccordApiDERVBaseURL,
  commodities: () => Global.AccordApiCOMMBaseURL,
  company: () => Global.AccordApiCompanyBaseURL,
  news: () => Global.AccordApiNewsBaseURL,
};

const isLogged = (name: string) => !/PriceFeeds|PriceChart|IndexQuotes|GlobalIndices|News/.test(name);

async function ask(name: QueryName, words: Words = {}): Promise<ContentRecord[]> {
  const [service, method, query] = QUERIES[name];
  const base = addressOf[service]();
  const access = (service === 'news' ? Global.AccordApiNewsApiSuffix : Global.AccordApiURLSuffix) ?? '';
  const asked = fillIn(query, words);
  if (base && Global.AccordLogWritting && isLogged(name))
    Global.LogManager?.WriteCMOTLog(`Accord REQUEST : Function : ${name} URL : ${base}${method}?${asked}`);
  const rest = [`${method}?${access}`, asked].filter(Boolean).join('&');
  return rowsOf(((await readContent(name, base, rest)) as ContentRecord)['Table']);
}

/**
 * The content vendor of quotes and news. Each query of the table is a method, which gives the rows of the answer:
 * `await AccordService.getNews({ section: 4, part: 38, pageNo: 1 })`. It rejects when the rows could not be had.
 */
export const AccordService = clientOf<
  QueryName,
  { readonly [Name in QueryName]: (...given: Given<Queries[Name][2]>) => Promise<RowOf<Name>[]> }
>(QUERIES, ask);
