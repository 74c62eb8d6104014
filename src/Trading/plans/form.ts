import { Attempt, type Ending, tellLasting } from '../../Common/attempt';
import { dayInWords, formatDate } from '../../Common/dates';
import { guarded } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { readNumber } from '../../Common/numbers';
import { mayRead } from '../../Common/service';
import { escapeMarkup } from '../../Common/text';
import { unheardOf } from '../../Common/unheard';
import { clientId } from '../../communicator/orderNumbers';
import type { ScreenScope } from '../../framework/types';
import { groupDigits } from '../scrips/prices';
import { recentPlans } from './book';
import { faultsOf, type PlanFaults } from './checks';
import {
  C_V_EQSIP_MONTHLYFREQ,
  daysOf,
  earliestStart,
  type FrequencyChoice,
  loadDays,
  loadSettings,
  NO_DAYS,
  type PlanDays,
  type PlanSettings,
  readDays,
  readSettings,
  type SipChoice,
  SPECIFIC_DAYS,
} from './days';
import { isSet, loadPlanRecord } from './planRecord';
import { type Before, type PlanTerms, savePlan } from './savePlan';
import { ScripSearch } from './scripSearch';
import { GetLTP, labelOf, type PlanScrip } from './scrips';

const unheardPlan = () => unheardOf<{ name: string }>(clientId(), 'UnheardPlan');

/** Whoever doesn't know whether he has a plan looks into the book: a second one would buy every month. */
export type PlanStep = 'general' | 'frequency' | 'review' | 'done' | 'unknown';

const SOURCE = 'tr_SysOrderEntry';
const PLAN = 'systematic plan';
const UNKNOWN =
  'No answer came, and your plan may still be saved: look into the order book of your plans in a few minutes, before you save it again.';

/** A choice that is offered stays, also where nothing is; one that is not gives way to the first. */
const offered = (choices: readonly SipChoice[], chosen: string): string =>
  choices.some(({ Value }) => Value === chosen) ? chosen : (choices[0]?.Value ?? chosen);

/** "1,500" goes out as 1500. */
const plain = (text: string): string => String(readNumber(text) ?? '');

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
  readonly SymbolLookUp: ScripSearch;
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
  StartDate: Date | undefined = earliestStart();
  NoOfInstallments = '';

  /** What stands to be confirmed. */
  attempt: Attempt<PlanTerms> | undefined;
  /** Also where an earlier form has sent it. */
  get isSaving(): boolean {
    return Attempt.isUnderWay(PLAN);
  }

  /** The server's own words about a saved plan. */
  told = '';

  private daysAsked = 0;
  private readonly before: Before = {};
  private isLeft = false;

  constructor(
    private scope: ScreenScope,
    /** The plan that is changed; empty for a new one. */
    readonly SIPId = '',
    /** Where a plan that was saved just now is found. */
    private readonly openBook = () => {},
  ) {
    this.SymbolLookUp = new ScripSearch(() => {
      this.chooseTyped();
      this.scope.refresh();
    });
  }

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
    if (this.SelScrip && text === labelOf(this.SelScrip).toUpperCase()) return;
    this.SelScrip = undefined;
    this.LTP = '';
    this.SymbolLookUp.find(this.SelectedExchange, text.split(':')[0]!.trim());
    this.chooseTyped();
  };

  /** Who types a scrip as the field shows it has chosen it. */
  private chooseTyped(): void {
    const text = this.SelScripName.trim().toUpperCase();
    const typed = this.SymbolLookUp.scrips.find((scrip) => labelOf(scrip).toUpperCase() === text);
    if (typed && !this.SelScrip) this.OnScripChange(typed);
  }

  readonly OnScripChange = (scrip: PlanScrip): void => {
    this.SelScrip = scrip;
    this.SelScripName = labelOf(scrip);
    this.SymbolLookUp.close();
    this.LTP = '';
    void this.askPrice(scrip);
  };

  private async askPrice(scrip: PlanScrip): Promise<void> {
    const price = await GetLTP(scrip);
    if (this.SelScrip !== scrip) return;
    this.LTP = price;
    if (this.attempt?.terms.price !== price) this.reviewAnew();
    this.scope.refresh();
  }

  // the days

  /** True when the days have come. */
  readonly OnFrequencyChange = (): Promise<boolean> => {
    this.faults = {};
    this.days = NO_DAYS;
    this.daysState = 'loading';
    this.scope.refresh();
    return this.askDays();
  };

  /** On a bad line the client may ask once more: the first answer counts. */
  readonly askDays = async (): Promise<boolean> => {
    const frequency = this.SelectedFrequency;
    const question = ++this.daysAsked;
    const tables = await loadDays(frequency);
    const isOpen = frequency === this.SelectedFrequency && this.daysState === 'loading';
    if (!isOpen || (!tables && question !== this.daysAsked)) return true;
    this.daysState = tables ? 'ready' : 'failed';
    if (tables && this.settings) {
      this.days = this.withOwnDays(readDays(frequency, tables, this.settings), this.settings);
      this.SelectedFrequencyDay = offered(this.days.days, this.SelectedFrequencyDay);
      this.SelectedFrequencyEvery = offered(this.days.weeks, this.SelectedFrequencyEvery);
      this.SelectedFrequencyDate = offered(this.days.dates, this.SelectedFrequencyDate);
    }
    this.scope.refresh();
    return tables !== undefined;
  };

  /** Who changes how much a plan buys doesn't move it to another day, where its own one is offered no more. */
  private withOwnDays(offered: PlanDays, { weekdays, weeks }: PlanSettings): PlanDays {
    const { plan } = this.before;
    if (plan?.frequency !== this.SelectedFrequency) return offered;
    const withOwn = (choices: SipChoice[], own: string, named: SipChoice[] = []) =>
      !isSet(own) || choices.some(({ Value }) => Value === own)
        ? choices
        : [...choices, named.find(({ Value }) => Value === own) ?? { Name: own, Value: own }];
    return {
      days: withOwn(offered.days, plan.day, weekdays),
      weeks: withOwn(offered.weeks, plan.week, weeks),
      dates: withOwn(offered.dates, plan.date),
    };
  }

  readonly OnMonthlyFrequencyChange = (): void => {
    this.faults = {};
  };

  /** Which of the choices of days belong to the plan. */
  get shown() {
    return daysOf(this.SelectedFrequency, this.SelectedFrequencySpecific);
  }

  private get limits(): FrequencyChoice | undefined {
    return this.settings?.frequencies.find(({ Value }) => Value === this.SelectedFrequency);
  }

  /** "Min: 6 Max: 60" */
  get nMinMaxInstallment(): string {
    return this.limits ? `Min: ${this.limits.Min} Max: ${this.limits.Max}` : '';
  }

  AddSubInstallments(direction: 1 | -1): void {
    const { Min = 1, Max = Number.POSITIVE_INFINITY } = this.limits ?? {};
    const count = readNumber(this.NoOfInstallments);
    const next = count === undefined ? Min : Math.min(Max, Math.max(Min, count + direction));
    this.NoOfInstallments = String(next);
  }

  // the way through the form

  readonly Next = (): void => {
    this.faults = faultsOf(this, 'general');
    if (this.isFaultless) this.step = 'frequency';
  };

  get hasStepBefore(): boolean {
    return this.step === 'frequency' || this.step === 'review';
  }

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

  /** A daily plan has no days to choose from. */
  get needsDays(): boolean {
    const { monthlyOptions, days, dates } = this.shown;
    return monthlyOptions || days || dates;
  }

  get awaitsDays(): boolean {
    return this.needsDays && this.daysState === 'loading';
  }

  /** Lists choose for the client when they come: until then nothing is missing. */
  get isChoosing(): boolean {
    const sendsDays = this.isModification || this.step === 'frequency';
    return this.SymbolLookUp.isAsking || (sendsDays && this.awaitsDays);
  }

  private get isFaultless(): boolean {
    return Object.keys(this.faults).length === 0;
  }

  private newAttempt(): Attempt<PlanTerms> {
    const { SelScrip, settings } = this;
    // he may confirm before they have come
    this.before.plans = this.isModification ? undefined : recentPlans();
    const terms: PlanTerms = {
      type: this.ToggleBuySellButton,
      typeName: nameOf(settings?.types ?? [], this.ToggleBuySellButton),
      scrip: SelScrip!,
      price: this.LTP,
      investedBy: this.SelInvestedBy,
      quantity: plain(this.SelQuantity),
      capPrice: plain(this.SelCapPrice) || '0',
      frequency: this.SelectedFrequency,
      day: this.SelectedFrequencyDay,
      week: this.SelectedFrequencyEvery,
      monthlyOption: this.SelectedFrequencySpecific,
      date: this.SelectedFrequencyDate,
      startDate: this.StartDate ? formatDate(this.StartDate, 'dd-mm-yyyy') : '',
      installments: plain(this.NoOfInstallments),
      id: this.SIPId,
    };
    return new Attempt(PLAN, terms);
  }

  /** What the client reads before he confirms. */
  get review(): [label: string, value: string][] {
    const { days, settings, attempt } = this;
    if (!attempt || !settings) return [];
    const { terms } = attempt;
    const shown = daysOf(terms.frequency, terms.monthlyOption);
    const only = (isPart: boolean, value: string) => (isPart ? value : '');
    const every = [only(shown.weeks, nameOf(days.weeks, terms.week)), nameOf(days.days, terms.day)];
    const rows: [string, string][] = [
      ['Exchange', nameOf(settings.exchanges, this.SelectedExchange)],
      ['Scrip', `${labelOf(terms.scrip)} · ${terms.scrip.Company}`],
      ['Plan', terms.typeName],
      [terms.investedBy === '2' ? 'Value' : 'Quantity', groupDigits(terms.quantity)],
      ['Cap price', terms.capPrice === '0' ? 'None' : groupDigits(terms.capPrice)],
      ['Frequency', nameOf(settings.frequencies, terms.frequency)],
      ['Days', only(shown.monthlyOptions, nameOf(settings.monthlyOptions, terms.monthlyOption))],
      ['Every', only(shown.days, every.filter(Boolean).join(' '))],
      ['Date', only(shown.dates, terms.date)],
      ['Start date', dayInWords(terms.startDate) || 'None'],
      ['Installments', terms.installments],
    ];
    return rows.filter(([, value]) => value !== '');
  }

  /** The price of a share that is dearer than what he gives each time. */
  get dearerPrice(): string | undefined {
    const { investedBy, quantity: value, price } = this.attempt?.terms ?? {};
    return investedBy === '2' && (readNumber(price) ?? 0) > (readNumber(value) ?? 0) ? price : undefined;
  }

  readonly Confirm = (): void => {
    const { attempt } = this;
    if (!attempt || this.isSaving) return;
    const doubts: string[] = [];
    if (attempt.terms.startDate === '')
      doubts.push('Order will not get generated as Start date has not been defined.');
    const unheard = this.isModification ? undefined : unheardPlan().read()?.name;
    if (unheard)
      doubts.push(
        `It is not known yet whether your plan for ${escapeMarkup(unheard)} was saved. Save this one all the same?`,
      );
    const save = () => void this.save(attempt);
    if (doubts.length === 0) save();
    else Global.Popup.showConfirm(Global.AppMsgBoxTitle, doubts.join(' '), save);
  };

  private async save(attempt: Attempt<PlanTerms>): Promise<void> {
    const before = { ...this.before };
    const client = Global.User;
    const unheard = this.isModification ? undefined : unheardPlan();
    const unheardBefore = unheard?.read();
    const sending = attempt.send((terms) => {
      unheard?.keep({ name: labelOf(terms.scrip) });
      return savePlan(terms, before);
    });
    this.scope.refresh();
    const ending = await sending;
    if (!ending) return;
    unheard?.hear(ending.end === 'refused', unheardBefore);
    if (ending.end === 'done') this.told = ending.text || 'Your plan was saved.';
    if (mayRead(client)) this.tell(ending);
    if (ending.end !== 'refused') this.step = ending.end;
    else if (!this.isLeft) this.attempt = this.newAttempt();
    this.scope.refresh();
  }

  /** What the form shows by itself needs no message. */
  private tell({ end, text }: Ending): void {
    if (end === 'refused') tellLasting(text || 'Your plan was not saved.');
    else if (this.isLeft && end === 'done') tellLasting(this.told);
    else if (this.isLeft) tellLasting(UNKNOWN, { text: 'Go to your plans', action: this.openBook });
  }

  /** What was sent goes on, and is told wherever the client is. */
  DestroyView(): void {
    this.isLeft = true;
  }

  /** The client has come back to it, on a screen that was built anew. */
  Resume(scope: ScreenScope): void {
    this.scope = scope;
    this.isLeft = false;
    // the one before may have been refused meanwhile, and the price is of another time
    this.reviewAnew();
    if (this.SelScrip) void this.askPrice(this.SelScrip);
  }

  private reviewAnew(): void {
    if (this.step === 'review' && !this.isSaving) this.attempt = this.newAttempt();
  }

  readonly ClearAll = (): void => {
    const { settings } = this;
    this.faults = {};
    Object.assign(this, {
      SelectedExchange: settings?.exchanges[0]?.Value ?? '',
      SelScripName: '',
      SelScrip: undefined,
      LTP: '',
      SelInvestedBy: '1',
      SelQuantity: '',
      SelCapPrice: '',
      NoOfInstallments: '',
      StartDate: earliestStart(),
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
    this.before.plan = plan;
    this.SelScrip = plan.scrip;
    this.SelScripName = labelOf(plan.scrip);
    this.LTP = plan.price;
    this.SelQuantity = plan.quantity;
    this.SelCapPrice = isSet(plan.capPrice) ? plan.capPrice : '';
    this.SelectedFrequency = plan.frequency;
    this.SelectedFrequencyDay = plan.day;
    this.NoOfInstallments = plan.installments;
    this.StartDate = plan.start;
    this.SelectedFrequencyEvery = plan.week;
    this.SelInvestedBy = plan.investedBy;
    this.ToggleBuySellButton = plan.type;
    this.SelectedFrequencyDate = plan.date;
    this.SelectedExchange = plan.exchange;
    this.SelectedFrequencySpecific = plan.monthlyOption ?? this.SelectedFrequencySpecific;
    void this.askPrice(plan.scrip);
    return this.OnFrequencyChange();
  }
}
