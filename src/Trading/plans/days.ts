import { ofClient } from '../../Common/clientFields';
import { EQSIPConstants } from '../../Common/constants';
import { inIndia } from '../../Common/dates';
import { Global } from '../../Common/Global';
import { readNumber } from '../../Common/numbers';
import { replyOf } from '../../Common/service';
import { askPlans, loadTables, type PlanRow, readTables, templateField } from './service';

export interface SipChoice {
  Name: string;
  Value: string;
}

export interface FrequencyChoice extends SipChoice {
  Min: number;
  Max: number;
}

/** What the broker offers for plans. */
export interface PlanSettings {
  /** "1" buys, "2" sells; with the broker's own names. */
  types: (SipChoice & { isAllowed: boolean })[];
  exchanges: SipChoice[];
  frequencies: FrequencyChoice[];
  monthlyOptions: SipChoice[];
  /** The least that a plan by value invests; nothing where there is no limit. */
  leastValue: number | undefined;
  /** Where a frequency brings none of its own. */
  weekdays: SipChoice[];
  weeks: SipChoice[];
  /** Of the weekdays, those that a plan may have in a certain week of the month. */
  monthDays: SipChoice[];
}

const choiceOf = ([Value = '', Name = '']: PlanRow): SipChoice => ({ Name, Value });

/** Mapped segments of shares, with the segment that a login is allowed for. */
const SHARES: Readonly<Record<string, string | undefined>> = { 1: '1', 8: '3', 512: '15' };

const TABLES = { types: 0, frequencies: 1, general: 9, monthlyOptions: 10, exchanges: 18 } as const;
const [WEEKDAYS, WEEKS, MONTH_DAYS] = [2, 3, 14];

/** Throws where the answer is no list of settings. */
export function readSettings(tables: readonly PlanRow[][]): PlanSettings {
  const rows = (name: keyof typeof TABLES) => {
    const table = tables[TABLES[name]];
    if (!table) throw new Error(`No table of ${name}`);
    return table;
  };
  const allowed = Global.ExchManager?.LoginAllowed;
  const weekdays = (tables[WEEKDAYS] ?? []).map(choiceOf);
  return {
    types: rows('types')
      .slice(0, 2)
      .map(([, , Name = '', isAllowed], place) => ({
        Name,
        Value: String(place + 1),
        isAllowed: isAllowed === '1',
      })),
    exchanges: rows('exchanges')
      .map(choiceOf)
      .filter(({ Value }) => allowed?.getItem(SHARES[Value] ?? '') === 'ON'),
    frequencies: rows('frequencies')
      .filter((row) => readNumber(row[4]) === 1)
      .map((row) => ({ ...choiceOf(row), Min: readNumber(row[2]) ?? 1, Max: readNumber(row[3]) ?? 999 })),
    monthlyOptions: rows('monthlyOptions').map(choiceOf),
    leastValue: readNumber(rows('general')[0]?.[0]),
    weekdays,
    weeks: (tables[WEEKS] ?? []).map(choiceOf),
    monthDays: weekdays.filter(({ Name }) => tables[MONTH_DAYS]?.some((row) => row[1] === Name)),
  };
}

export const loadSettings = () =>
  loadTables('GetSettingDetails', [...ofClient('userId', 'groupId'), templateField()]);

const { C_V_EQSIP_WEEKLYFREQ, C_V_EQSIP_FORTHNIGHTLYFREQ } = EQSIPConstants;
export const { C_V_EQSIP_MONTHLYFREQ } = EQSIPConstants;
const { C_V_EQSIP_SPECIFICDAYS, C_V_EQSIP_SPECIFICDATE, C_V_EQSIP_ALLDATE } = EQSIPConstants;
export const SPECIFIC_DAYS = String(C_V_EQSIP_SPECIFICDAYS);
export const SPECIFIC_DATE = String(C_V_EQSIP_SPECIFICDATE);
export const ALL_DATES = String(C_V_EQSIP_ALLDATE);

/** Which of the choices of days decide when a plan buys. */
export function daysOf(frequency: string, monthlyOption: string) {
  const isMonthly = Number(frequency) === C_V_EQSIP_MONTHLYFREQ;
  const hasDays = isMonthly && monthlyOption === SPECIFIC_DAYS;
  return {
    monthlyOptions: isMonthly,
    days: Number(frequency) === C_V_EQSIP_WEEKLYFREQ || hasDays,
    weeks: hasDays,
    dates: Number(frequency) === C_V_EQSIP_FORTHNIGHTLYFREQ || (isMonthly && monthlyOption === SPECIFIC_DATE),
  };
}

/** The first day on which a plan can begin: the server refuses the day before its own. */
export const earliestStart = (): Date => new Date(inIndia().setHours(0, 0, 0, 0));

/** The days that a frequency offers; what it does not know is empty. */
export interface PlanDays {
  days: SipChoice[];
  weeks: SipChoice[];
  dates: SipChoice[];
}

export const NO_DAYS: PlanDays = { days: [], weeks: [], dates: [] };

/** One row may hold several, joined by ",". */
const readDates = (table: readonly PlanRow[] = []): SipChoice[] =>
  table
    .flatMap(([dates = '']) => dates.split(','))
    .filter((date) => date !== '')
    .map((date) => ({ Name: date, Value: date }));

export function readDays(
  frequency: string,
  tables: readonly PlanRow[][],
  { weekdays, weeks, monthDays }: PlanSettings,
): PlanDays {
  const choices = (table: readonly PlanRow[] | undefined, usual: SipChoice[]) =>
    table?.length ? table.map(choiceOf) : usual;
  switch (Number(frequency)) {
    case C_V_EQSIP_WEEKLYFREQ:
      return { ...NO_DAYS, days: choices(tables[0], weekdays) };
    case C_V_EQSIP_FORTHNIGHTLYFREQ:
      return { ...NO_DAYS, dates: readDates(tables[0]) };
    case C_V_EQSIP_MONTHLYFREQ:
      return {
        days: choices(tables[0], monthDays),
        weeks: choices(tables[1], weeks),
        dates: readDates(tables[2]),
      };
    default:
      return NO_DAYS;
  }
}

const HAVE_DAYS = [C_V_EQSIP_WEEKLYFREQ, C_V_EQSIP_FORTHNIGHTLYFREQ, C_V_EQSIP_MONTHLYFREQ];

/**
 * What refuses has no rows, and a plan would run on days that nobody has chosen. A daily one has none to choose, and
 * needs no answer.
 */
export async function loadDays(frequency: string): Promise<PlanRow[][] | undefined> {
  const fields = [...ofClient('userId', 'groupId'), ['frequency', frequency], templateField()] as const;
  const reply = await replyOf(askPlans('GetFrequencyDetails', fields));
  const tables = reply && readTables(reply.ResponseString);
  if (reply?.ResponseStatus || tables?.some(({ length }) => length > 0)) return tables;
  return HAVE_DAYS.some((each) => each === Number(frequency)) ? undefined : [];
}
