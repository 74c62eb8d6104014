import { duringSession } from '../../Common/atSessionEnd';
import { type Ending, endingOf } from '../../Common/attempt';
import { ofClient } from '../../Common/clientFields';
import { formatDate } from '../../Common/dates';
import { Global } from '../../Common/Global';
import { readNumber } from '../../Common/numbers';
import { plainField } from '../../Common/text';
import { LAG_MS } from '../known/tradeNews';
import { recentPlans, type SystematicPlan } from './book';
import { C_V_EQSIP_MONTHLYFREQ, daysOf } from './days';
import { isSet, loadPlanRecord, type PlanRecord } from './planRecord';
import type { PlanScrip } from './scrips';
import { askPlansOnce, templateField } from './service';

/**
 * What a plan is saved as. The service wants each of the days that the form holds, whatever the frequency; the client
 * reads those that decide.
 */
export interface PlanTerms {
  type: string;
  typeName: string;
  scrip: PlanScrip;
  price: string;
  investedBy: string;
  quantity: string;
  capPrice: string;
  frequency: string;
  day: string;
  week: string;
  monthlyOption: string;
  date: string;
  startDate: string;
  installments: string;
  /** Of the plan that is changed. */
  id: string;
}

/** What there was when the client was asked: all plans, or the one that he changes. */
export interface Before {
  plans?: Promise<ReadonlyMap<string, SystematicPlan> | undefined> | undefined;
  plan?: PlanRecord | undefined;
}

export async function savePlan(terms: Readonly<PlanTerms>, { plans, plan }: Before): Promise<Ending> {
  const { scrip } = terms;
  const isMonthly = Number(terms.frequency) === C_V_EQSIP_MONTHLYFREQ;
  const result = await askPlansOnce('SaveEQSIPOrderDetails', [
    ...ofClient('userId', 'groupId'),
    ['planType', terms.type],
    ['token', scrip.Code],
    ['planSymbol', plainField(scrip.Symbol)],
    ['segment', scrip.Exchange],
    ['series', scrip.Series],
    ['planPrice', readNumber(terms.price) === undefined ? 0 : terms.price],
    ['investedBy', terms.investedBy],
    ['invested', terms.quantity],
    ['capPrice', terms.capPrice],
    ['frequency', terms.frequency],
    ['weekday', terms.day],
    ['week', terms.week],
    ['startDate', terms.startDate],
    ['installments', terms.installments],
    ['planStatus', terms.startDate === '' ? 1 : 2],
    ...(isMonthly ? [['monthlyOption', terms.monthlyOption] as const] : []),
    ['date', terms.date],
    ['company', plainField(scrip.Company)],
    ['planTypeName', terms.typeName],
    ['planId', terms.id],
    ['planId', ''],
    ['deviceType', Global.applicationType],
    templateField(),
  ]);
  const ending = endingOf(result);
  if (ending.end !== 'unknown') return ending;
  // the book may lag behind a plan as that of orders does, and a second plan buys twice
  await new Promise((resolve) => setTimeout(resolve, LAG_MS));
  const known = await duringSession(terms.id ? endingOfChange(terms, plan) : endingOfNew(terms, plans));
  return known ?? UNKNOWN;
}

const SAVED: Ending = { end: 'done', text: 'Your plan was saved.' };
const UNKNOWN: Ending = { end: 'unknown' };

/** What the book doesn't show may still be on its way: only what stands there is an answer. */
async function endingOfChange(terms: Readonly<PlanTerms>, before: PlanRecord | undefined): Promise<Ending> {
  const plan = await loadPlanRecord(terms.id);
  if (!plan || !holds(plan, terms)) return UNKNOWN;
  // which days of a month count stands in no record: it may be all that was changed
  const isMonthly = Number(terms.frequency) === C_V_EQSIP_MONTHLYFREQ;
  return isMonthly && (!before || holds(before, terms)) ? UNKNOWN : SAVED;
}

const COMPARED = [
  'quantity',
  'capPrice',
  'frequency',
  'installments',
  'investedBy',
] as const satisfies (keyof PlanRecord & keyof PlanTerms)[];

/** A record may drop the days that do not decide when the plan buys. */
function decidingDays({ frequency, monthlyOption }: Readonly<PlanTerms>) {
  const shown = daysOf(frequency, monthlyOption);
  const isShown = { day: shown.days, week: shown.weeks, date: shown.dates };
  return (['day', 'week', 'date'] as const).filter((field) => isShown[field]);
}

/** Whether a change whose answer was lost stands in the plan. */
function holds(plan: PlanRecord, terms: Readonly<PlanTerms>): boolean {
  const figure = (text: string) => readNumber(text) ?? text;
  const isSame = (one: string, other: string) =>
    figure(one) === figure(other) || (!isSet(one) && !isSet(other));
  return (
    (plan.start ? formatDate(plan.start, 'dd-mm-yyyy') : '') === terms.startDate &&
    [...COMPARED, ...decidingDays(terms)].every((field) => isSame(plan[field], terms[field]))
  );
}

/** One like it may be there already: only a plan that has come since is the one that was saved. */
async function endingOfNew({ scrip }: Readonly<PlanTerms>, asked: Before['plans']): Promise<Ending> {
  const before = await asked;
  const now = before && (await recentPlans());
  if (!now) return UNKNOWN;
  // a share and its bond may have one symbol
  const isIt = ({ sSymbol, sSeries }: SystematicPlan) =>
    sSymbol === scrip.Symbol && (!sSeries || sSeries === scrip.Series);
  return [...now].some(([id, plan]) => !before.has(id) && isIt(plan)) ? SAVED : UNKNOWN;
}
