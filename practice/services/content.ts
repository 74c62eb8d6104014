import type { Answers } from '../content/answer';
import { codeOf } from '../content/answer';
import { companyAnswers } from '../content/company';
import { eventAnswers } from '../content/events';
import { newsAnswers } from '../content/news';
import { json, type PageRequest, type Pages, refusal, reply, type ServiceMethods } from '../types';

/** Two outside services know what the broker does not. */
const answers: Answers = { ...companyAnswers, ...eventAnswers };

function cmots({ path, world }: PageRequest) {
  const [, , kind = '', ...words] = path.split('/').map(decodeURIComponent);
  return json({ response: { data: answers[kind]?.(world, ...words) ?? null } });
}

function accord({ path, query, world }: PageRequest) {
  const method = path.split('/')[3] ?? '';
  return json(newsAnswers[method]?.(world, query) ?? { Table: [] });
}

export const pages: Pages = { 'GET /cmots/*': cmots, 'GET /accord/*': accord };

export const methods: ServiceMethods = {
  'TradingJSONWCF.svc/GetCMOTCodeFromTokenSymbol': ({ fields, world }) =>
    fields['31'] ? reply(codeOf(world, fields['31'])) : refusal(),
};
