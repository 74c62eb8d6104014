import { Constants } from '../Common/constants';
import { inIndia } from '../Common/dates';
import { guardedAsync } from '../Common/failures';
import { Global } from '../Common/Global';
import { type Paise, sameId } from '../Common/numbers';
import { messageText } from '../Common/text';
import { paiseOf, roundPaise } from './amount';
import { AccountBalance, BrokerCode } from './bankAnswers';
import { type AccountRow, accountName, askAccounts, askBanks, type BankRow, type Usual } from './banks';
import { ChoiceList } from './choiceList';
import { findFaults, type PaymentFaults } from './paymentChecks';
import {
  type ActiveBank,
  askActiveBanks,
  askGateways,
  askProducts,
  askRoutes,
  isUPI,
  NOTHING,
  PaymentSettings,
  type ProductRow,
  type UPIDetail,
} from './paymentLists';
import { paymentOf } from './paymentPage';
import { isPaying, type Paid, startPayment } from './payments';
import {
  canHold,
  needsBrokerCode,
  onlyHolds,
  type Route,
  type RouteRow,
  readRoute,
  takesCharge,
  tellsBalance,
} from './routes';

export type BankingOption = 'NB' | 'DC' | 'UP';
export const HOLD = '0';
export const RELEASE = '1';

/** Over a form that was filled in when its session ended. */
export const NOTHING_SENT = 'Your session was renewed. Nothing was sent.';

/**
 * Money from a bank into the trading account: each choice leads to the next list, and what the client sees is what
 * the payment is made of. Made for each visit.
 */
export class fn_ToBrokerAccountViewModel {
  BankingOption: BankingOption = 'NB';
  ModeOption: typeof HOLD | typeof RELEASE = HOLD;
  AmountEntered = '';
  UPIID = '';
  readonly ExpiryStartDate = inIndia();
  ExpiryDate: Date | undefined = this.ExpiryStartDate;
  ActiveBankList: readonly ActiveBank[] = [];
  PGDisclaimer = '';
  readonly Balance: AccountBalance;

  readonly PGProductList: ChoiceList<ProductRow>;
  readonly PGBankList: ChoiceList<BankRow>;
  readonly GatewayList: ChoiceList<RouteRow>;
  readonly PGMappedBankList: ChoiceList<RouteRow>;
  readonly BankAccList: ChoiceList<AccountRow>;
  readonly PGUPIGateway: ChoiceList<UPIDetail>;

  private settings = new PaymentSettings();
  private UPIDetails: readonly UPIDetail[] = [];
  private usual: Usual | undefined;
  private readonly brokerCode: BrokerCode;
  private isTried = false;
  private keptUPIID = '';
  /** Over a form that was taken over. */
  note = '';

  constructor(
    private readonly changed: () => void,
    private readonly paid: Paid,
  ) {
    this.Balance = new AccountBalance(changed);
    this.brokerCode = new BrokerCode(changed);
    const bankName = ({ sBankName }: { sBankName: string }) => sBankName;
    this.PGProductList = new ChoiceList<ProductRow>({
      name: 'GetToBrokerAccountProductList',
      nothing: NOTHING.product,
      nameOf: ({ sProductName }) => sProductName,
      follow: () => this.ProductSelectionChanged(),
      changed,
    });
    this.PGBankList = new ChoiceList<BankRow>({
      name: 'GetBankListForSelectedProduct',
      nothing: 'Select Bank',
      nameOf: bankName,
      follow: () => this.BankSelectionChanged(),
      changed,
    });
    this.GatewayList = new ChoiceList<RouteRow>({
      name: 'GetGatewayListForSelectedProduct',
      nothing: NOTHING.gateway,
      nameOf: bankName,
      changed,
    });
    this.PGMappedBankList = new ChoiceList<RouteRow>({
      name: 'GetMappedBankListForSelectedBank',
      nothing: NOTHING.gateway,
      nameOf: bankName,
      follow: () => this.MappedBankSelectionChanged(),
      changed,
    });
    this.BankAccList = new ChoiceList<AccountRow>({
      name: 'GetBankAccountList',
      nothing: 'Select Bank Account',
      nameOf: accountName,
      follow: () => this.accountChanged(),
      changed,
    });
    this.PGUPIGateway = new ChoiceList<UPIDetail>({
      name: 'UPIDetails',
      nothing: NOTHING.UPIGateway,
      nameOf: ({ Name }) => Name,
      changed,
    });
  }

  /** The form starts afresh; what the client types meanwhile stays. */
  Initialize(): void {
    this.reset();
    this.BankingOption = 'NB';
    this.clearFrom('bank');
    if (this.ActiveBankList.length === 0)
      void guardedAsync('GetActiveBankList', 'PaymentGateway', undefined, () => this.GetActiveBankList());
    void this.PGProductList.ask(() => this.GetPGProductList());
  }

  /** The form of a renewed session takes the place of the one that the client has filled in. */
  resume(before: fn_ToBrokerAccountViewModel): void {
    this.Initialize();
    this.BankingOption = before.BankingOption;
    this.ModeOption = before.ModeOption;
    this.keptUPIID = before.UPIID;
    this.PGProductList.keep(before.PGProductList);
    this.PGBankList.keep(before.PGBankList);
    this.GatewayList.keep(before.GatewayList);
    this.PGMappedBankList.keep(before.PGMappedBankList);
    this.BankAccList.keep(before.BankAccList);
    this.PGUPIGateway.keep(before.PGUPIGateway);
    // what is on its way is told by itself, and must not go out again with one tap
    if (!before.AmountEntered || isPaying()) return;
    this.AmountEntered = before.AmountEntered;
    this.note = NOTHING_SENT;
  }

  private async GetActiveBankList(): Promise<void> {
    const answer = await askActiveBanks();
    if (!answer) return;
    this.ActiveBankList = answer.banks;
    this.PGDisclaimer = answer.disclaimer;
    this.changed();
  }

  private async GetPGProductList() {
    const answer = await askProducts();
    if (!answer) return undefined;
    const { rows, settings, UPIDetails } = answer;
    this.settings = settings;
    this.UPIDetails = UPIDetails;
    return { rows, chosen: rows[0] };
  }

  BankingOptionClicked(option: BankingOption): void {
    if (option === this.BankingOption) return;
    this.BankingOption = option;
    this.PGProductList.picked = this.PGProductList.chosen ?? this.PGProductList.rows[0] ?? '';
  }

  private clearFrom(first: 'bank' | 'route' | 'account'): void {
    if (first === 'bank') {
      this.PGBankList.clear();
      this.GatewayList.clear();
      this.PGUPIGateway.clear();
      this.UPIID = '';
    }
    if (first !== 'account') this.PGMappedBankList.clear();
    this.BankAccList.clear();
    this.Balance.clear();
  }

  private ProductSelectionChanged(): void {
    this.clearFrom('bank');
    this.UPIID = this.keptUPIID;
    this.keptUPIID = '';
    const product = this.PGProductList.chosen;
    if (!product) return;
    const { sProductId } = product;
    if (this.BankingOption === 'UP') {
      const rows = this.UPIDetails.filter((detail) => sameId(detail.sProductId, sProductId));
      this.PGUPIGateway.fill({ rows, chosen: rows[0] });
    }
    if (this.BankingOption === 'DC') void this.GatewayList.ask(() => askGateways(sProductId));
    else void this.PGBankList.ask(() => this.askBanks(sProductId, this.BankingOption));
  }

  private async askBanks(product: number | string, option: BankingOption) {
    const found = await askBanks([product, option]);
    if (!found) return undefined;
    const rows = found.rows.filter(({ sMasterBankId }) => !isUPI(sMasterBankId));
    this.usual = found.usual ?? this.usual;
    return { rows, chosen: rows.find(({ sMasterBankId }) => sMasterBankId === found.usual?.bank) };
  }

  private BankSelectionChanged(): void {
    this.clearFrom('route');
    const [product, bank] = [this.PGProductList.chosen, this.PGBankList.chosen];
    if (!product || !bank) return;
    if (this.BankingOption === 'UP') this.askAccounts(bank.sMasterBankId);
    else void this.PGMappedBankList.ask(() => askRoutes(product.sProductId, bank.sMasterBankId));
  }

  private MappedBankSelectionChanged(): void {
    this.clearFrom('account');
    const { route } = this;
    // a release that was chosen for one bank is none for the next
    if (!this.ModeSecVisible || this.isModeFixed) this.ModeOption = HOLD;
    if (!route) return;
    if (route.blocksOthers) this.askAccounts(route.masterBankId);
    if (needsBrokerCode(route.bankId)) void this.brokerCode.ask(this.PGBankList.chosen!.sMasterBankId);
  }

  private askAccounts(bank: string): void {
    const product = this.PGProductList.chosen!.sProductId;
    void this.BankAccList.ask(async () => {
      const found = await askAccounts(product, bank);
      if (!found) return undefined;
      const { rows } = found;
      const usual = this.usual?.bank === bank ? this.usual.account : undefined;
      const chosen = rows.length === 1 ? rows[0] : rows.find(({ sAccountNo }) => sAccountNo === usual);
      return { ...found, chosen };
    });
  }

  private accountChanged(): void {
    this.Balance.clear();
    if (this.route?.bankId === 'BOB') void this.GetBalanceDetails();
  }

  async GetBalanceDetails(): Promise<void> {
    const [product, bank, account] = [
      this.PGProductList.chosen,
      this.PGBankList.chosen,
      this.BankAccList.chosen,
    ];
    if (!product || !bank) return;
    if (!account) {
      const { rows, state } = this.BankAccList;
      const isOffered = rows.length > 0 || state === 'loading' || state === 'failed';
      this.Balance.note = isOffered
        ? 'Please select bank account'
        : 'Bank account does not exist for selected bank';
      return;
    }
    if (!this.canCheckBalance) return;
    await this.Balance.ask(product.sProductId, bank.sMasterBankId, account.sAccountNo);
  }

  get route(): Route | undefined {
    const { BankingOption, GatewayList, PGMappedBankList, PGUPIGateway } = this;
    const UPI = PGUPIGateway.chosen;
    const row =
      BankingOption === 'UP'
        ? UPI && { sBankName: UPI.Name, sBankId: UPI.sBankId }
        : (BankingOption === 'DC' ? GatewayList : PGMappedBankList).chosen;
    return row && readRoute(row);
  }

  /** The id of the route; under UPI the bank has no say in the form. */
  private get netBank(): string | undefined {
    return this.BankingOption === 'NB' ? this.route?.bankId : undefined;
  }

  private get ownCode() {
    return this.brokerCode.of(this.PGBankList.chosen?.sMasterBankId);
  }

  get BankBrokerCode(): string {
    return this.ownCode?.code ?? '';
  }

  /** Why the chosen bank has given no code. */
  get brokerCodeNote(): string {
    return needsBrokerCode(this.netBank) ? (this.ownCode?.refusal ?? '') : '';
  }

  get isBrokerCodeAsked(): boolean {
    return needsBrokerCode(this.netBank) && this.ownCode?.isAsked === true;
  }

  get AccountNoSecVisible(): boolean {
    return this.BankingOption === 'UP' || (this.BankingOption === 'NB' && this.route?.blocksOthers === true);
  }

  get ModeSecVisible(): boolean {
    return canHold(this.netBank);
  }

  get isModeFixed(): boolean {
    return onlyHolds(this.netBank);
  }

  /** What a bank has held before is let go again. */
  get isRelease(): boolean {
    return this.ModeSecVisible && !this.isModeFixed && this.ModeOption === RELEASE;
  }

  get ExpiryDateSecVisible(): boolean {
    return this.netBank?.toUpperCase().trim() === 'INGHOLD' && this.ModeOption === HOLD;
  }

  get ExpiryEndDate(): Date {
    const end = new Date(this.ExpiryStartDate);
    end.setDate(end.getDate() + (Number.parseInt(this.setting('holdDays'), 10) || 0));
    return end;
  }

  get CheckBalanceSecVisible(): boolean {
    return tellsBalance(this.netBank) || this.FundsAvailableSecVisible;
  }

  get FundsAvailableSecVisible(): boolean {
    return this.BankingOption === 'NB' && this.route?.masterBankId === 'HDFCS2S';
  }

  get LedgerBalanceSecVisible(): boolean {
    return this.netBank === 'BOB';
  }

  get ReleasableAmountSecVisible(): boolean {
    return this.netBank === 'BOB' && this.setting('showsReleasable') !== 'OFF';
  }

  get canCheckBalance(): boolean {
    return this.setting('tellsBalance') === 'ON';
  }

  /** Such a bank is asked for no sum: it holds what the trades of the day will need. */
  get AmountSecVisible(): boolean {
    if (this.BankingOption === 'DC') return true;
    const bank = this.PGBankList.chosen?.sMasterBankId;
    return !(bank === 'UCOHOLDSYNC' || (bank === 'CBIHOLD' && this.ModeOption === HOLD));
  }

  get PGUPIVisible(): boolean {
    const isMapped = !this.settings.areKnown || (this.setting('hasUPI') || 'False') !== 'False';
    return isMapped && this.netBank !== 'SIBHOLD';
  }

  get ShowBanksAvailableList(): boolean {
    return this.BankingOption !== 'UP' && this.netBank !== 'SIBHOLD';
  }

  setting(name: Parameters<PaymentSettings['get']>[0]): string {
    return this.settings.get(name);
  }

  /** Nothing while no amount can be read. */
  get amount(): Paise | undefined {
    return this.AmountSecVisible ? paiseOf(this.AmountEntered) : 0;
  }

  /** What is sent with the amount is always shown too. */
  get charge(): Paise {
    if (!takesCharge(this.route?.bankId)) return 0;
    const isShown = this.setting('showsCharge') === 'ON' || this.setting('addsCharge') === 'ON';
    return isShown ? (roundPaise(this.setting('charge'), Math.round) ?? 0) : 0;
  }

  get total(): Paise | undefined {
    return this.amount === undefined ? undefined : this.amount + this.charge;
  }

  /** Lists choose for the client when they come: until then nothing is missing. */
  get isChoosing(): boolean {
    const { PGProductList, PGBankList, GatewayList, PGMappedBankList, BankAccList } = this;
    const lists = [PGProductList, PGBankList, GatewayList, PGMappedBankList, BankAccList];
    return lists.some(({ state }) => state === 'loading');
  }

  /** What keeps the form from being sent, at its field, once the client has tried. */
  get faults(): PaymentFaults {
    const faults = this.isTried ? findFaults(this) : {};
    if (this.BankingOption === 'UP' && this.PGBankList.chosen?.sMasterBankId === 'SIBHOLD')
      faults.bank = NOT_BY_UPI();
    return faults;
  }

  SubmitClick(): void {
    if (isPaying()) return;
    this.isTried = true;
    this.note = '';
    if (Object.keys(this.faults).length > 0) return;
    startPayment(paymentOf(this), (payment, ending) => {
      if (ending.end !== 'refused') this.beginNext();
      this.changed();
      this.paid(payment, ending);
    });
  }

  /** It mostly goes the same way. What was paid, or may have been, must not go out again with one tap. */
  private beginNext(): void {
    this.reset();
    this.accountChanged();
  }

  /** Keeps the way of paying. */
  ClearClick(): void {
    this.reset();
    this.PGProductList.picked = '';
  }

  private reset(): void {
    this.isTried = false;
    this.note = '';
    this.AmountEntered = '';
    this.ModeOption = HOLD;
    this.ExpiryDate = this.ExpiryStartDate;
  }
}

const NOT_BY_UPI = () =>
  Global.dMsgMaster['PG50'] ? messageText(Global.dMsgMaster, 'PG50') : Constants.C_S_SIB_ERROR_MSG;
