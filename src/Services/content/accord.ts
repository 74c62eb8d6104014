import { Global } from '../../Common/Global';
import { QUERIES, type RowNames } from './accordQueries';
import {
  type ContentRecord,
  fillIn,
  type Given,
  type RecordOf,
  readContent,
  rowsOf,
  type Word,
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

async function ask(name: QueryName, words: Readonly<Record<string, Word>> = {}): Promise<ContentRecord> {
  const [service, method, query] = QUERIES[name];
  const base = addressOf[service]();
  const access = (service === 'news' ? Global.AccordApiNewsApiSuffix : Global.AccordApiURLSuffix) ?? '';
  const asked = fillIn(query, words);
  if (base && Global.AccordLogWritting && isLogged(name))
    Global.LogManager?.WriteCMOTLog(`Accord REQUEST : Function : ${name} URL : ${base}${method}?${asked}`);
  const rest = [`${method}?${access}`, asked].filter(Boolean).join('&');
  return (await readContent(name, base, rest)) as ContentRecord;
}

/**
 * The content vendor of quotes and news. Each query of the table is a method, which gives the rows of the answer:
 * `await AccordService.getNews({ section: 4, part: 38, pageNo: 1 })`. It rejects when the rows could not be had.
 */
export const AccordService = Object.fromEntries(
  Object.keys(QUERIES).map((name) => [
    name,
    async (words?: Readonly<Record<string, Word>>) => rowsOf((await ask(name as QueryName, words))['Table']),
  ]),
) as unknown as {
  readonly [Name in QueryName]: (...given: Given<Queries[Name][2]>) => Promise<RowOf<Name>[]>;
};
