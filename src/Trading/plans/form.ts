import { Attempt, type Ending, endingOf, tellLasting } from '../../Common/attempt';
import { formatDate } from '../../Common/dates';
import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { readNumber, sameId } from '../../Common/numbers';
import { plainField } from '../../Common/text';
import type { ScreenScope } from '../../framework/types';
import { groupDigits } from '../helpers/prices';
import { recentPlans } from './book';
import { faultsOf, type PlanFaults } from './checks';
import { findScrips, labelOf, lastPrice, type PlanScrip, readKey } from './scrips';
import { askPlans, clientFields, loadTables, type PlanRow, templateField } from './service';
import {
  ALL_DATES,
  C_V_EQSIP_FORTHNIGHTLYFREQ,
  C_V_EQSIP_MONTHLYFREQ,
  C_V_EQSIP_WEEKLYFREQ,
  loadDays,
  loadSettings,
  NO_DAYS,
  type PlanDays,
  type PlanSettings,
  readDays,
  readSettings,
  type SipChoice,
  SPECIFIC_DATE,
  SPECIFIC_DAYS,
} from './settings';

/** Whoever doesn't know whether he has a plan looks into the book: a second one would buy every month. */
export type PlanStep = 'general' | 'frequency' | 'review' | 'done' | 'unknown';

/** What a plan is saved as; the client reads exactly this before he confirms. */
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

const OLDEST_TEXT = 2;
const SYMBOL_LENGTH = 100;
const SOURCE = 'tr_SysOrderEntry';
const PLAN = 'systematic plan';

/** So long the book may lag behind a plan whose answer was lost. */
const BOOK_LAG_MS = 1500;

/** A choice that is offered stays; one that is not gives way to the first. */
const offered = (choices: readonly SipChoice[], chosen: string): string =>
  choices.some(({ Value }) => Value === chosen) ? chosen : (choices[0]?.Value ?? '');

const nameOf = (choices: readonly SipChoice[], chosen: string) =>
  choices.find(({ Value }) => Value === chosen)?.Name ?? '';

/** Ten shares on the fifth of every month: a new plan, or one whose first installment is still to come. */
export class fn_EQSipOrderEntryViewModel {
  step: PlanStep = 'general';
  state: 'loading' | 'ready' | 'failed' = 'loading';
  settings: PlanSettings | undefined;
  days: PlanDays = NO_DAYS;
  /** Of the frequency that is chosen now. */
  daysState: 'loading' | 'ready' | 'failed' = 'loading';
  faults: PlanFaults = {};

  ToggleBuySellButton = '1';
  SelectedExchange = '';
  /** What the client types, then the scrip that he chose. */
  SelScripName = '';
  SelScrip: PlanScrip | undefined;
  SymbolLookUp: readonly PlanScrip[] = [];
  LTP = '';
  /** "1" by quantity, "2" by value. */
  SelInvestedBy = '1';
  SelQuantity = '';
  SelCapPrice = '';
  SelectedFrequency = '';
  SelectedFrequencySpecific = SPECIFIC_DAYS;
  SelectedFrequencyDay = '';
  SelectedFrequencyEvery = '';
  SelectedFrequencyDate = '';
  StartDate: Date | undefined = new Date();
  NoOfInstallments = '';

  /** What stands to be confirmed. */
  attempt: Attempt<PlanTerms> | undefined;
  /** Also where an earlier form has sent it. */
  get isSaving(): boolean {
    return Attempt.isUnderWay(PLAN);
  }

  /** The server's own words about a saved plan. */
  told = '';

  private found: { exchange: string; text: string; scrips: readonly PlanScrip[] } | undefined;
  /** What to say where no scrip is offered. */
  foundNone = '';
  private plansBefore: ReadonlyMap<string, string> | undefined;
  private isLeft = false;
  private questions = 0;

  constructor(
    private readonly scope: ScreenScope,
    /** The plan that is changed; empty for a new one. */
    readonly SIPId = '',
  ) {}

  get isModification(): boolean {
    return this.SIPId !== '';
  }

  readonly Init = async (): Promise<void> => {
    this.state = 'loading';
    this.scope.refresh();
    const settings = await this.loadSettings();
    const isThere = settings && (await this.begin(settings));
    this.state = isThere ? 'ready' : 'failed';
    this.scope.refresh();
  };

  private async loadSettings(): Promise<PlanSettings | undefined> {
    const tables = await loadSettings();
    return tables && guarded('fn_BindSettingDetails', SOURCE, undefined, () => readSettings(tables));
  }

  private async begin(settings: PlanSettings): Promise<boolean> {
    this.settings = settings;
    this.ToggleBuySellButton = settings.types[0]?.isAllowed ? '1' : '2';
    this.SelectedExchange = settings.exchanges[0]?.Value ?? '';
    this.SelectedFrequency = settings.frequencies[0]?.Value ?? '';
    this.SelectedFrequencySpecific = settings.monthlyOptions[0]?.Value ?? SPECIFIC_DAYS;
    return this.isModification ? this.loadPlan() : this.OnFrequencyChange();
  }

  // the scrip

  readonly OnExchangeChange = (): void => {
    this.SelScripName = '';
    this.SelQuantity = '';
    this.SelCapPrice = '';
    this.typed();
  };

  /** Another text is another scrip: until one is chosen there is none. */
  readonly typed = (): void => {
    this.faults = {};
    const text = this.SelScripName.trim().toUpperCase();
    if (this.SelScrip && text !== labelOf(this.SelScrip).toUpperCase()) this.SelScrip = undefined;
    if (!this.SelScrip) this.LTP = '';
    const { found, SelectedExchange: exchange } = this;
    this.foundNone = '';
    this.SymbolLookUp = [];
    if (text.length < OLDEST_TEXT || text.includes(':')) this.questions++;
    else if (found?.exchange === exchange && text.includes(found.text)) this.offer(text);
    else void this.search(exchange, text);
  };

  /** One answer serves every longer text. */
  private async search(exchange: string, text: string): Promise<void> {
    const question = ++this.questions;
    this.found = undefined;
    const scrips = await findScrips(exchange, text);
    if (question !== this.questions) return;
    if (scrips) {
      this.found = { exchange, text, scrips };
      this.offer(text);
    } else this.foundNone = 'The scrips could not be looked up. Type again.';
    this.scope.refresh();
  }

  /** What begins with the text comes first: a short symbol stands in many names. */
  private offer(text: string): void {
    if (this.SelScrip) return;
    const place = ({ Symbol: symbol, Company }: PlanScrip) => {
      const at = symbol.toUpperCase().indexOf(text);
      if (at >= 0) return at === 0 ? symbol.length : SYMBOL_LENGTH + at;
      return Company.toUpperCase().includes(text) ? 2 * SYMBOL_LENGTH : undefined;
    };
    this.SymbolLookUp = (this.found?.scrips ?? [])
      .map((scrip) => ({ scrip, at: place(scrip) }))
      .filter(({ at }) => at !== undefined)
      .sort((one, other) => one.at! - other.at!)
      .map(({ scrip }) => scrip);
    if (this.SymbolLookUp.length === 0) this.foundNone = 'No such scrip on this exchange';
  }

  readonly OnScripChange = (scrip: PlanScrip): void => {
    this.SelScrip = scrip;
    this.SelScripName = labelOf(scrip);
    this.SymbolLookUp = [];
    this.LTP = '';
    void this.askPrice(scrip);
  };

  private async askPrice(scrip: PlanScrip): Promise<void> {
    const price = await lastPrice(scrip);
    if (this.SelScrip !== scrip) return;
    this.LTP = price;
    this.scope.refresh();
  }

  // the days

  /** True when the days have come. */
  readonly OnFrequencyChange = async (): Promise<boolean> => {
    const frequency = this.SelectedFrequency;
    this.faults = {};
    this.days = NO_DAYS;
    this.daysState = 'loading';
    this.scope.refresh();
    const tables = await loadDays(frequency);
    if (frequency !== this.SelectedFrequency) return true;
    this.daysState = tables ? 'ready' : 'failed';
    if (tables) {
      this.days = readDays(frequency, tables);
      this.SelectedFrequencyDay = offered(this.days.days, this.SelectedFrequencyDay);
      this.SelectedFrequencyEvery = offered(this.days.weeks, this.SelectedFrequencyEvery);
      this.SelectedFrequencyDate = offered(this.days.dates, this.SelectedFrequencyDate);
    }
    this.scope.refresh();
    return tables !== undefined;
  };

  private get isMonthly(): boolean {
    return Number(this.SelectedFrequency) === C_V_EQSIP_MONTHLYFREQ;
  }

  /** Which of the choices of days belong to the plan. */
  get shown() {
    const frequency = Number(this.SelectedFrequency);
    const { isMonthly, SelectedFrequencySpecific: option } = this;
    const hasDays = isMonthly && option === SPECIFIC_DAYS;
    return {
      monthlyOptions: isMonthly,
      days: frequency === C_V_EQSIP_WEEKLYFREQ || hasDays,
      weeks: hasDays,
      dates: frequency === C_V_EQSIP_FORTHNIGHTLYFREQ || (isMonthly && option === SPECIFIC_DATE),
    };
  }

  /** "Min: 6 Max: 60" */
  get nMinMaxInstallment(): string {
    const chosen = this.settings?.frequencies.find(({ Value }) => Value === this.SelectedFrequency);
    return chosen ? `Min: ${chosen.Min} Max: ${chosen.Max}` : '';
  }

  // the way through the form

  readonly Next = (): void => {
    this.faults = faultsOf(this, 'general');
    if (this.isFaultless) this.step = 'frequency';
  };

  readonly Back = (): void => {
    if (this.isSaving) return;
    this.faults = {};
    this.attempt = undefined;
    this.step = this.step === 'review' && !this.isModification ? 'frequency' : 'general';
  };

  readonly SubmitOrder = (): void => {
    this.faults = this.isModification
      ? { ...faultsOf(this, 'general'), ...faultsOf(this, 'frequency') }
      : faultsOf(this, 'frequency');
    if (!this.isFaultless) return;
    this.attempt = this.newAttempt();
    this.step = 'review';
  };

  private get isFaultless(): boolean {
    return Object.keys(this.faults).length === 0;
  }

  private newAttempt(): Attempt<PlanTerms> {
    const { shown, SelScrip, settings } = this;
    this.plansBefore = undefined;
    if (!this.isModification)
      void recentPlans().then((plans) => {
        this.plansBefore = plans;
      });
    const only = (isPart: boolean, value: string) => (isPart ? value : '');
    const terms: PlanTerms = {
      type: this.ToggleBuySellButton,
      typeName: nameOf(settings?.types ?? [], this.ToggleBuySellButton),
      scrip: SelScrip!,
      price: this.LTP,
      investedBy: this.SelInvestedBy,
      quantity: this.SelQuantity.trim(),
      capPrice: this.SelCapPrice.trim() || '0',
      frequency: this.SelectedFrequency,
      day: only(shown.days, this.SelectedFrequencyDay),
      week: only(shown.weeks, this.SelectedFrequencyEvery),
      monthlyOption: only(shown.monthlyOptions, this.SelectedFrequencySpecific),
      date: only(shown.dates, this.SelectedFrequencyDate),
      startDate: this.StartDate ? formatDate(this.StartDate, 'dd-mm-yyyy') : '',
      installments: this.NoOfInstallments.trim(),
      id: this.SIPId,
    };
    return new Attempt(PLAN, terms, {
      refused: 'Your plan was not saved.',
      unknown:
        'No answer came. It is not known whether your plan was saved: look into the order book of your plans before you save it again.',
    });
  }

  /** What the client reads before he confirms. */
  get review(): [label: string, value: string][] {
    const { days, settings, attempt } = this;
    if (!attempt || !settings) return [];
    const { terms } = attempt;
    const rows: [string, string][] = [
      ['Exchange', nameOf(settings.exchanges, this.SelectedExchange)],
      ['Scrip', `${labelOf(terms.scrip)} · ${terms.scrip.Company}`],
      ['Plan', terms.typeName],
      [terms.investedBy === '2' ? 'Value' : 'Quantity', groupDigits(terms.quantity)],
      ['Cap price', terms.capPrice === '0' ? 'None' : groupDigits(terms.capPrice)],
      ['Frequency', nameOf(settings.frequencies, terms.frequency)],
      ['Days', nameOf(settings.monthlyOptions, terms.monthlyOption)],
      ['Every', [nameOf(days.weeks, terms.week), nameOf(days.days, terms.day)].filter(Boolean).join(' ')],
      ['Date', terms.date],
      ['Start date', terms.startDate || 'None'],
      ['Installments', terms.installments],
    ];
    return rows.filter(([, value]) => value !== '');
  }

  readonly Confirm = (): void => {
    const { attempt } = this;
    if (!attempt || this.isSaving) return;
    if (attempt.terms.startDate !== '') void this.save(attempt);
    else
      Global.Popup.showConfirm(
        Global.AppMsgBoxTitle,
        'Order will not get generated as Start date has not been defined.',
        () => void this.save(attempt),
      );
  };

  private async save(attempt: Attempt<PlanTerms>): Promise<void> {
    const before = this.plansBefore;
    const client = Global.User.UserId;
    const sending = attempt.send((terms) => savePlan(terms, before));
    this.scope.refresh();
    const ending = await sending;
    if (!ending) return;
    if (ending.end === 'done') {
      this.told = ending.text || 'Your plan was saved.';
      this.step = 'done';
      if (this.isLeft && client === Global.User.UserId) tellLasting(this.told);
    } else if (ending.end === 'unknown') this.step = 'unknown';
    else if (!this.isLeft) this.attempt = this.newAttempt();
    this.scope.refresh();
  }

  /** What was sent goes on, and is told wherever the client is. */
  DestroyView(): void {
    this.isLeft = true;
  }

  readonly ClearAll = (): void => {
    const { settings } = this;
    this.faults = {};
    Object.assign(this, {
      SelectedExchange: settings?.exchanges[0]?.Value ?? '',
      SelScripName: '',
      SelScrip: undefined,
      SymbolLookUp: [],
      LTP: '',
      SelInvestedBy: '1',
      SelQuantity: '',
      SelCapPrice: '',
      NoOfInstallments: '',
      StartDate: new Date(),
      SelectedFrequency: offered(settings?.frequencies ?? [], String(C_V_EQSIP_MONTHLYFREQ)),
      SelectedFrequencySpecific: settings?.monthlyOptions[0]?.Value ?? SPECIFIC_DAYS,
      SelectedFrequencyDay: '',
      SelectedFrequencyEvery: '',
      SelectedFrequencyDate: '',
    });
    this.typed();
    void this.OnFrequencyChange();
  };

  /** The plan as it stands, each part where the client left it. */
  private async loadPlan(): Promise<boolean> {
    const plan = await loadPlanRecord(this.SIPId);
    if (!plan) return false;
    const field = (place: number) => plan[place] ?? '';
    this.SelScrip = readKey(field(5));
    this.SelScripName = labelOf(this.SelScrip);
    this.LTP = field(6);
    this.SelQuantity = field(8);
    this.SelCapPrice = field(9);
    this.SelectedFrequency = field(12);
    this.SelectedFrequencyDay = field(13);
    this.NoOfInstallments = field(14);
    this.StartDate = readPlanDate(field(16));
    this.SelectedFrequencyEvery = field(19);
    this.SelInvestedBy = field(20);
    this.ToggleBuySellButton = field(22);
    this.SelectedFrequencyDate = field(23);
    this.SelectedExchange = field(26);
    this.SelectedFrequencySpecific = monthlyOptionOf(plan);
    void this.askPrice(this.SelScrip);
    return this.OnFrequencyChange();
  }
}

/** "2027-01-05" by its parts: in another time zone the moment would be another day. */
export function readPlanDate(text: string): Date | undefined {
  const [, year, month, day] = /^(\d{4})-(\d{1,2})-(\d{1,2})/.exec(text) ?? [];
  return year ? new Date(Number(year), Number(month) - 1, Number(day)) : undefined;
}

async function loadPlanRecord(id: string): Promise<PlanRow | undefined> {
  const tables = await loadTables('GetSIPRequestDetails', [[21018, id], [21019, 'Modify'], templateField()]);
  const plan = tables?.[0]?.[0];
  return plan && plan.length >= 28 ? plan : undefined;
}

const isSet = (field: string | undefined) => field !== undefined && field !== '' && field !== '0';

/** The record does not say it, but its days do; nothing where they fit several, and the client has to choose. */
export function monthlyOptionOf(plan: PlanRow): string {
  const [hasWeek, hasDate] = [isSet(plan[19]), isSet(plan[23])];
  if (hasWeek && hasDate) return '';
  if (hasWeek) return SPECIFIC_DAYS;
  return hasDate ? SPECIFIC_DATE : ALL_DATES;
}

/** Whether a change whose answer was lost stands in the plan. */
function holds(plan: PlanRow, terms: Readonly<PlanTerms>): boolean {
  const start = readPlanDate(plan[16] ?? '');
  const same = (place: number, value: string) =>
    plan[place] === value || sameId(plan[place], value) || (!isSet(plan[place]) && !isSet(value));
  return (
    (start ? formatDate(start, 'dd-mm-yyyy') : '') === terms.startDate &&
    same(8, terms.quantity) &&
    same(9, terms.capPrice) &&
    same(12, terms.frequency) &&
    same(13, terms.day) &&
    same(14, terms.installments) &&
    same(19, terms.week) &&
    same(20, terms.investedBy) &&
    same(23, terms.date)
  );
}

/** `before`: the plans that there were when the client was asked. */
async function savePlan(
  terms: Readonly<PlanTerms>,
  before: ReadonlyMap<string, string> | undefined,
): Promise<Ending> {
  const { scrip } = terms;
  const result = await askPlans('SaveEQSIPOrderDetails', [
    ...clientFields(),
    [21001, terms.type],
    [7, scrip.Code],
    [21002, plainField(scrip.Symbol)],
    [1, scrip.Exchange],
    [32, scrip.Series],
    [21003, readNumber(terms.price) ?? 0],
    [21004, terms.investedBy],
    [21005, terms.quantity],
    [21006, terms.capPrice],
    [21007, terms.frequency],
    [21010, terms.day],
    [21011, terms.week],
    [21008, terms.startDate],
    [21009, terms.installments],
    [21012, terms.startDate === '' ? 1 : 2],
    ...(terms.monthlyOption === '' ? [] : [[21023, terms.monthlyOption] as const]),
    [21022, terms.date],
    [21026, plainField(scrip.Company)],
    [21027, terms.typeName],
    [21018, terms.id],
    [21018, ''],
    [5031, Global.applicationType],
    templateField(),
  ]);
  const ending = endingOf(result);
  if (ending.end !== 'unknown') return ending;
  await new Promise((resolve) => setTimeout(resolve, BOOK_LAG_MS));
  return terms.id ? endingOfChange(terms) : endingOfNew(terms, before);
}

const SAVED: Ending = { end: 'done', text: 'Your plan was saved.' };
const UNKNOWN: Ending = { end: 'unknown' };

async function endingOfChange(terms: Readonly<PlanTerms>): Promise<Ending> {
  const plan = await loadPlanRecord(terms.id);
  if (!plan) return UNKNOWN;
  return holds(plan, terms)
    ? SAVED
    : { end: 'refused', text: 'No answer came, and your plan is as it was. You can save it again.' };
}

/** One like it may be there already: only a plan that has come since is the one that was saved. */
async function endingOfNew(
  { scrip }: Readonly<PlanTerms>,
  before: ReadonlyMap<string, string> | undefined,
): Promise<Ending> {
  const now = before && (await recentPlans());
  if (!now) return UNKNOWN;
  const added = [...now].filter(([id]) => !before.has(id));
  if (added.length === 0)
    return {
      end: 'refused',
      text: 'No answer came, and your plan is not in the book. You can save it again.',
    };
  return added.some(([, symbol]) => symbol === scrip.Symbol) ? SAVED : UNKNOWN;
}
