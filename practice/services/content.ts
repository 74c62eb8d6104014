/*
 * Routes content requests to tables of answers that other modules fill, and finds the token of a
 * scrip from the vendor's description of it. The first word of a /cmots/ path picks an answer
 * function and the rest become its arguments; an /accord/ path picks one by its method and hands
 * it the query.
 */
import type { Answers, Content } from '../content/answer';
import { codeOf, companyOf } from '../content/answer';
import { companyAnswers } from '../content/company';
import { eventAnswers } from '../content/events';
import { moverAnswers } from '../content/movers';
import { newsAnswers } from '../content/news';
import { priceAnswers, quoteAnswers } from '../content/prices';
import { type Call, json, type PageRequest, type Pages, refusal, reply, type ServiceMethods } from '../types';

/** Two outside services know what the broker does not. */
const answers: Answers = { ...companyAnswers, ...eventAnswers, ...priceAnswers };
const tables = { ...newsAnswers, ...quoteAnswers, ...moverAnswers };

function contentOf({ path, world }: PageRequest): Content {
  const [, , kind = '', ...words] = path.split('/').map(decodeURIComponent);
  // An unknown kind gives undefined, which cmots turns into null and oneRow into an empty object.
  return answers[kind]?.(world, ...words);
}

const cmots = (request: PageRequest) => json({ response: { data: contentOf(request) ?? null } });

/** One row where there are ten: `broker.behave('GET /cmots/*', { answer: oneRow })`. */
export function oneRow(request: PageRequest) {
  const lists = Object.entries(contentOf(request) ?? {}).map(([name, list]) => {
    // Takes the first member that is an array. Its first row then stands bare, not in an array of
    // one; a list without an array passes unchanged.
    const [[rows, content] = ['', []]] = Object.entries(list as object).filter(([, value]) =>
      Array.isArray(value),
    );
    return [name, rows ? { recordcount: '1', [rows]: content[0] } : list];
  });
  return json({ response: { data: Object.fromEntries(lists) } });
}

function accord({ path, query, world }: PageRequest) {
  const method = path.split('/')[3] ?? '';
  return json(tables[method]?.(world, query) ?? { Table: [] });
}

export const pages: Pages = { 'GET /cmots/*': cmots, 'GET /accord/*': accord };

/** The content vendor's code and the description of a scrip; its token stands before them in the answer. */
function tokenOf({ text, world }: Call) {
  const echo = text.split('$')[1] ?? '';
  const [code = '', segment, , , , symbol, expiry, strike, type] = echo.split(',');
  const company = companyOf(world, code);
  const wanted = company?.symbol ?? symbol;
  // With a known company the ISIN decides, otherwise the symbol. The strike is divided by the
  // locator before comparing, and "|| 0" makes an empty strike equal to none. The option type
  // counts only where there is a strike.
  const scrip = world.scrips.find(
    (each) =>
      String(each.segment) === segment &&
      (company && each.isin ? each.isin === company.isin : each.symbol === wanted) &&
      each.expiry === expiry &&
      (each.strike / each.locator || 0) === (Number(strike) || 0) &&
      (!each.strike || each.optionType === type),
  );
  return reply(`${scrip?.token ?? ''}$${echo}`);
}

export const methods: ServiceMethods = {
  'TradingJSONWCF.svc/GetTokenFromCMOTDetails': tokenOf,
  'TradingJSONWCF.svc/GetCMOTCodeFromTokenSymbol': ({ fields, world }) =>
    fields['31'] ? reply(codeOf(world, fields['31'])) : refusal(),
};
