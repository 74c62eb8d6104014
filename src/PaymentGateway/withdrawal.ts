/*
 * Runs the form that moves a client's money between pots of the trading account or out to a bank.
 * The chosen source decides what is loaded next: targets for an allocation, or banks and then
 * accounts for a withdrawal. A submit checks the form, builds a move from the choices, has it
 * confirmed where needed and sends it as an attempt. When that attempt ends, the balances are
 * asked for again on whichever form is shown by then, which may not be the one that sent it.
 */
import { Attempt, type Ending, tellLasting } from '../Common/attempt';
import { Global } from '../Common/Global';
import type { Paise } from '../Common/numbers';
import { isHere, mayRead } from '../Common/service';
import { escapeMarkup, messageText, plainField } from '../Common/text';
import type { fn_User } from '../Common/User';
import { unheardOf } from '../Common/unheard';
import { clientId } from '../communicator/orderNumbers';
import { rupees } from '../Trading/scrips/amounts';
import { paiseOf } from './amount';
import { askedOnce } from './askedOnce';
import { ALLOCATION, askBalanceTable, type Mode, WITHDRAWAL } from './balances';
import { type AccountRow, accountName, askAccounts, askBanks, type BankRow, type Usual } from './banks';
import { ChoiceList } from './choiceList';
import {
  type Allocation,
  allocate,
  askSources,
  askTargets,
  balanceOf,
  KINDS,
  type Move,
  type MoveKind,
  type Pot,
  type PotTables,
  potsIn,
  withdraw,
} from './moves';
import type { ReportRow } from './reportRows';
import { NOTHING_SENT } from './toBrokerAccount';

/**
 * Holds a key only for a field that is at fault, so a record without keys means that the move can
 * go out.
 */
export type MoveFaults = Partial<Record<'from' | 'to' | 'amount' | 'bank' | 'account', string>>;

/**
 * Allocations and withdrawals share this one name, so while either is under way no form starts
 * another.
 */
const MOVE = 'money of the trading account';

const unheardMove = () => unheardOf<Pick<Move, 'named'>>(clientId(), 'UnheardMove');

/** Who has filled in nothing new taps for the second time. */
const SECOND_TAP_MS = 900;

/** The form that the client sees: a move that was sent from another one changes its balances too. */
let shown: fn_FundAllocationWithdrawalViewModel | undefined;

/** Money from one product or periodicity to another, or out to the client's bank. Made for each visit. */
export class fn_FundAllocationWithdrawalViewModel {
  readonly ModeOptions: { Name: string; Value: Mode }[];
  SelectedMode: Mode;
  isPeriodicityWise = false;
  dtRows: ReportRow[] = [];
  state: 'loading' | 'shown' | 'failed' = 'loading';
  /** A withdrawal names the bank and the account that receive it. */
  PGBankSelectionInFW = false;
  Amount = '';
  /** What became of the last move, as markup. */
  ResponseMessage = '';
  readonly From: ChoiceList<Pot>;
  readonly To: ChoiceList<Pot>;
  readonly PGBankList: ChoiceList<BankRow>;
  readonly BankAccList: ChoiceList<AccountRow>;

  /**
   * The bank and account to preselect. An answer that names none leaves the earlier one in place.
   */
  private usual: Usual | undefined;
  /**
   * Kept from the last answer, so that a change of mode can refill the sources without asking
   * again.
   */
  private sAllDropdownContents: PotTables = {};
  /**
   * Number of the newest refresh. An answer that belongs to an older number is dropped.
   */
  private questions = 0;
  private isTried = false;
  private isLeft = false;
  /**
   * The infinite past keeps the very first tap from counting as a second one.
   */
  private last = { at: Number.NEGATIVE_INFINITY, amount: '' };

  constructor(private readonly changed: () => void) {
    const isAllowed = ['', 'ON'].includes(Global.dConfigMaster['PG_ALLOCATEFUND_FLAG'] ?? '');
    this.ModeOptions = [{ Name: 'Withdraw Funds', Value: WITHDRAWAL }];
    // Put in front because the first option is the mode that a new form opens in; without it that
    // is the withdrawal.
    if (isAllowed) this.ModeOptions.unshift({ Name: 'Allocate Funds', Value: ALLOCATION });
    this.SelectedMode = this.ModeOptions[0]!.Value;
    const pots = (name: string, follow?: () => void) =>
      new ChoiceList<Pot>({ name, nothing: 'Select', nameOf: ({ Name }) => Name, follow, changed });
    this.From = pots('GetFundAllocationWithdrawalComboItems', () => this.sourceChanged());
    this.To = pots('GetFundAllocationWithdrawalToComboItems');
    this.PGBankList = new ChoiceList<BankRow>({
      name: 'GetBankListForSelectedProduct',
      nothing: 'Select Bank',
      nameOf: ({ sBankName }) => sBankName,
      follow: () => this.PGBankSelFromFE(),
      changed,
    });
    this.BankAccList = new ChoiceList<AccountRow>({
      name: 'GetBankAccountList',
      nothing: 'Select Bank Account',
      nameOf: accountName,
      changed,
    });
  }

  /** What is told from now on has no form to stand on, until the client comes back to it. */
  leave(): void {
    this.isLeft = true;
    // A newer form may have taken the place already, and it must stay the shown one when the older
    // form is left.
    if (shown === this) shown = undefined;
  }

  Initialize(mode = this.ModeOptions[0]!.Value): void {
    this.isLeft = false;
    shown = this;
    this.SelectedMode = mode;
    this.restart();
    void this.RefreshProductBalanceTable();
  }

  /** The form of a renewed session takes the place of the one that the client has filled in. */
  resume(before: fn_FundAllocationWithdrawalViewModel): void {
    // Has to come first: it empties the amount and clears the lists before its first wait, and
    // would wipe out whatever had been carried over earlier.
    this.Initialize(before.SelectedMode);
    // Still in time for the sources, which are picked by kind only once the tables have come.
    this.isPeriodicityWise = before.isPeriodicityWise;
    this.keepChoices(before);
    // what is on its way is told by itself, and must not go out again with one tap
    if (!before.Amount || before.isUnderWay) return;
    this.Amount = before.Amount;
    this.ResponseMessage = NOTHING_SENT;
  }

  /**
   * Also called with the form itself as the argument, to hold on to its own choices through a
   * refresh.
   */
  private keepChoices({ From, To, PGBankList, BankAccList }: fn_FundAllocationWithdrawalViewModel): void {
    this.From.keep(From);
    this.To.keep(To);
    this.PGBankList.keep(PGBankList);
    this.BankAccList.keep(BankAccList);
  }

  get kind(): MoveKind {
    if (this.SelectedMode === WITHDRAWAL) return 'withdrawal';
    return this.isPeriodicityWise ? 'periodicity' : 'product';
  }

  SelectedModeBtnClicked(mode: Mode): void {
    this.SelectedMode = mode;
    if (mode === WITHDRAWAL) this.isPeriodicityWise = false;
    this.restart();
    this.bindFromDropdownList();
  }

  choosePeriodicityWise(isPeriodicityWise: boolean): void {
    this.isPeriodicityWise = isPeriodicityWise;
    this.restart();
    this.bindFromDropdownList();
  }

  /**
   * Leaves the lists alone; callers refill or reload them where the mode calls for it.
   */
  private restart(): void {
    this.ResponseMessage = '';
    this.Amount = '';
    this.isTried = false;
  }

  /** The balances and, after them, what money can be taken from. */
  async RefreshProductBalanceTable(): Promise<void> {
    const question = ++this.questions;
    this.From.clear();
    this.sourceChanged();
    // The source list counts as loading while the balances are still awaited, although it is asked
    // for only after them. That keeps isChoosing true all the while.
    this.state = this.From.state = 'loading';
    const table = await askBalanceTable(this.SelectedMode);
    // If a second refresh starts while the first waits, the counter stands at 2, and the answer to
    // question 1 ends here without touching the form.
    if (question !== this.questions) return;
    this.state = table ? 'shown' : 'failed';
    this.dtRows = table?.rows ?? this.dtRows;
    // Must be set before the sources arrive, since sourceChanged reads it to decide whether banks
    // are needed. After a failure the former value and rows stay.
    this.PGBankSelectionInFW = table?.namesBank ?? this.PGBankSelectionInFW;
    if (table)
      await this.From.ask(async () => {
        const tables = await askSources();
        if (!tables) return undefined;
        // Stored before the next line, because the sources getter reads from this field.
        this.sAllDropdownContents = tables;
        return { rows: this.sources };
      });
    else this.From.clear();
    this.changed();
  }

  private get sources(): Pot[] {
    return potsIn(this.sAllDropdownContents, KINDS[this.kind].sources);
  }

  private bindFromDropdownList(): void {
    // A list that is still loading needs no refill: its pending answer reads the sources for
    // whatever mode is set by then.
    if (this.From.state === 'shown') this.From.fill({ rows: this.sources });
  }

  /**
   * Targets, banks and accounts belong to one source, so they are cleared even when no new source
   * is chosen.
   */
  private sourceChanged(): void {
    this.To.clear();
    this.PGBankList.clear();
    this.BankAccList.clear();
    const source = this.From.chosen;
    if (!source) return;
    const { kind } = this;
    if (kind !== 'withdrawal') void this.To.ask(() => askTargets(kind, source.Value));
    else if (this.PGBankSelectionInFW) void this.PGBankList.ask(() => this.askBanks(source.Value));
  }

  private async askBanks(product: number | string) {
    const found = await askBanks([product]);
    if (!found) return undefined;
    this.usual = found.usual ?? this.usual;
    const { rows, usual } = found;
    // Only a usual bank named in this very answer is preselected; without a match the client has
    // to choose.
    return { rows, chosen: rows.find(({ sMasterBankId }) => sMasterBankId === usual?.bank) };
  }

  private PGBankSelFromFE(): void {
    this.BankAccList.clear();
    const [source, bank] = [this.From.chosen, this.PGBankList.chosen];
    if (!source || !bank) return;
    void this.BankAccList.ask(async () => {
      const found = await askAccounts(source.Value, bank.sMasterBankId);
      if (!found) return undefined;
      const usual = found.rows.find(({ sAccountNo }) => sAccountNo === this.usual?.account);
      // Unlike the bank, an account is preselected whenever there is one: the usual account if
      // listed, else the first.
      return { ...found, chosen: usual ?? found.rows[0] };
    });
  }

  /** Nothing while none can be read. */
  get balance(): Paise | undefined {
    return balanceOf(this.From.chosen);
  }

  /**
   * Worked out afresh at each read, so a fault goes away as soon as the client mends the field.
   * Before the first submit there are none.
   */
  get faults(): MoveFaults {
    if (!this.isTried) return {};
    const { kind, From, To, PGBankList, BankAccList, balance } = this;
    const { noSource, noTarget, tooMuch } = KINDS[kind];
    const faults: MoveFaults = {};
    if (!From.chosen) faults.from = noSource;
    if (kind !== 'withdrawal' && !To.chosen) faults.to = noTarget;
    // The comparison is in paise. With a balance of 50000 paise, 500 rupees pass and 500.01 are
    // too much. A balance that cannot be read counts as 0.
    const amount = paiseOf(this.Amount);
    if (amount === undefined || amount <= 0) faults.amount = 'Please enter amount greater than 0';
    else if (From.chosen && amount > (balance ?? 0)) faults.amount = messageText(Global.dMsgMaster, tooMuch);
    // A missing account is reported only once a bank is chosen, as the accounts depend on it.
    if (kind === 'withdrawal' && this.PGBankSelectionInFW) {
      if (!PGBankList.chosen) faults.bank = 'Please select bank';
      else if (!BankAccList.chosen) faults.account = 'Please select bank account number';
    }
    return faults;
  }

  /** Lists choose for the client when they come: until then nothing is missing. */
  get isChoosing(): boolean {
    return [this.From, this.To, this.PGBankList, this.BankAccList].some(({ state }) => state === 'loading');
  }

  get isUnderWay(): boolean {
    return Attempt.isUnderWay(MOVE);
  }

  /**
   * After 500 has been sent, a tap 400 ms later with 500 still in the field is dropped, while one
   * with 600 goes through.
   */
  private get isSecondTap(): boolean {
    const { at, amount } = this.last;
    return performance.now() - at < SECOND_TAP_MS && ['', amount].includes(this.Amount);
  }

  SubmitClick(): void {
    if (this.isUnderWay || this.isSecondTap) return;
    // Must precede the check below: until it is set, faults comes back empty and an incomplete
    // form would be sent.
    this.isTried = true;
    // beside a form with faults, what became of the last move would read as the answer to this one
    this.ResponseMessage = '';
    if (Object.keys(this.faults).length > 0) return;
    // A withdrawal is confirmed each time, an allocation only while the fate of an earlier move is
    // unknown. The move is built before the question, so what the client confirms is what is sent.
    if (this.kind === 'withdrawal') {
      const move = this.withdrawal();
      this.ask(`Withdraw ${move.named}?`, () => this.send(move, withdraw));
    } else {
      const move = this.allocation(this.kind);
      const send = () => this.send(move, allocate);
      if (unheardMove().read()) this.ask(`Move ${move.named}?`, send);
      else send();
    }
  }

  private ask(question: string, yes: () => void): void {
    const before = unheardMove().read();
    const doubt = before ? `It is not known yet what became of this: ${before.named}. ` : '';
    askedOnce(doubt + question, yes);
  }

  private send<Sent extends Move>(move: Sent, by: (move: Readonly<Sent>) => Promise<Ending>): void {
    // Remembered now, because another client may be signed in when the ending comes.
    const client = Global.User;
    this.last = { at: performance.now(), amount: this.Amount };
    const attempt = new Attempt(MOVE, move, {
      refused: `Nothing was moved: ${move.named}.`,
      unknown: `No answer came: it is not known whether this was moved: ${move.named}. Look at your balances before you move it again.`,
    });
    const unheard = unheardMove();
    // Read before sending, since leave keeps this move in the same record and the earlier one is
    // needed again when the answer is heard.
    const before = unheard.read();
    const leave = (terms: Readonly<Sent>) => {
      // Kept before the request goes out, so that a move whose answer never comes is still
      // remembered.
      unheard.keep({ named: terms.named });
      return by(terms);
    };
    void attempt.send(leave).then((ending) => {
      if (!ending) return;
      unheard.hear(ending.end === 'refused', before);
      this.end(ending, move, client);
    });
  }

  /** As he has typed it. */
  private get sentAmount(): string {
    // "1,50,000" is sent as "150000".
    return this.Amount.trim().replaceAll(',', '');
  }

  /**
   * Relies on SubmitClick having found no faults: both pots are chosen and the amount can be read.
   */
  private allocation(kind: Allocation['kind']): Allocation {
    const [from, to, paise] = [this.From.chosen!, this.To.chosen!, paiseOf(this.Amount)!];
    // The order matters: value and name of the source, then value and name of the target, with the
    // amount after them.
    const pots = [from, to].flatMap(({ Name, Value }) => [Value, plainField(Name)]);
    return {
      method: KINDS[kind].method,
      fields: [...pots, this.sentAmount],
      named: escapeMarkup(`${rupees(paise / 100)} from ${from.Name} to ${to.Name}`),
      kind,
      from,
      to,
      paise,
    };
  }

  private withdrawal(): Move {
    const { From, PGBankList, BankAccList } = this;
    const source = From.chosen!;
    // Where the form asks for no bank, the move carries none and its text leaves out the receiver.
    const [bank, account] = [PGBankList.chosen?.sMasterBankId ?? '', BankAccList.chosen?.sAccountNo ?? ''];
    const receiver = bank ? ` to ${PGBankList.chosenName} ${BankAccList.chosenName}` : '';
    const sent = `${rupees(paiseOf(this.Amount)! / 100)} from ${source.Name}`;
    return {
      method: KINDS.withdrawal.method,
      fields: [source.Value, plainField(source.Name), source.Balance, this.sentAmount, bank, account],
      named: escapeMarkup(sent + receiver),
    };
  }

  /** Whatever became of it, the balances are no longer those that the client has read. */
  private end({ end, text }: Ending, { named }: Move, client: fn_User): void {
    if (end === 'done') this.tellDone(text || `The broker has taken your request: ${named}.`, client);
    // With another client signed in, the form and its balances are not this move's to change.
    if (!isHere(client)) return;
    // An unknown ending counts like a done one here, as the money may have moved. A refusal leaves
    // the amount in place for another try.
    if (end !== 'refused') {
      this.Amount = '';
      this.isTried = false;
      // The refresh clears the lists of a form that did not send this move, so its choices are
      // held on to first.
      if (shown !== this) shown?.keepChoices(shown);
      void shown?.RefreshProductBalanceTable();
    }
    shown?.changed();
  }

  private tellDone(text: string, client: fn_User): void {
    // The message goes on the form only while its client is signed in and has not left it;
    // otherwise it is told in a lasting way, if that client may read it.
    if (isHere(client) && !this.isLeft) this.ResponseMessage = text;
    else if (mayRead(client)) tellLasting(text);
  }

  ClearClick(): void {
    this.restart();
    this.bindFromDropdownList();
  }
}
