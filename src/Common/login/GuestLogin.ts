import type { ModalDialog, ScreenScope, Timer } from '../../framework/types';
import { alert, tellNoAnswer } from '../alerts';
import { deviceFacts } from '../deviceFacts';
import { Global } from '../Global';
import { leadingInteger } from '../numbers';
import { ScenaGlobal } from '../ScenaGlobal';
import { callService } from '../service';
import type { Field } from '../text';
import { plainField, tagValues } from '../text';
import { openGuestStart } from './guestStart';
import { askStates, type GuestState, NO_STATE } from './guestStates';

/** What a guest wants of the server. */
export const SIGN_UP = 0;
export const SIGN_IN = 1;
export const OPEN_ACCOUNT = 2;
export const FORGOTTEN = 3;
type GuestRequest = typeof SIGN_UP | typeof SIGN_IN | typeof OPEN_ACCOUNT | typeof FORGOTTEN;

const SEND_CODE = 1;
const CHECK_CODE = 3;
const CODE_LENGTH = 6;
const MOST_WRONG_CODES = 3;
const RESEND_SECONDS = 60;
/** The former dialog has gone by then. */
const REGENERATE_MS = 500;

const INDIA = '1';
const INDIAN_CODE = '91';

/** What the guest types. His number, with the country before it, is his user id as well. */
export interface GuestForm {
  mobile: string;
  name: string;
  email: string;
  pin: string;
  terms: boolean;
}

const EMAIL =
  /^([^<>()[\]\\.,;:\s@']+(\.[^<>()[\]\\.,;:\s@']+)*|'.+')@(\[\d{1,3}(\.\d{1,3}){3}\]|([A-Za-z\d-]+\.)+[A-Za-z]{2,})$/;

const EMPTY_FORM: GuestForm = { mobile: '', name: '', email: '', pin: '', terms: false };

/** Makes a visitor a known guest: mobile number, one-time code, guest login. */
export class fn_GuestLogin {
  readonly UserData = { ...EMPTY_FORM };
  CountryCode = INDIAN_CODE;
  /** "1" is India, anything else another country. */
  DefaultCountrys = INDIA;
  selectOtherCountry = '';
  States: GuestState[] = [];
  selectState = NO_STATE;

  OTPToken = '';
  lblOTPMessage = '';
  isCodeWrong = false;
  /** Seconds until another code may be asked for. */
  TimerValue = 0;
  readonly PhoneNoCC = Global.dConfigMaster['CLRA_CUSTOMER_CARE'] ?? '';
  /** A request is on its way. */
  isSending = false;

  private flag: GuestRequest = SIGN_UP;
  private number = '';
  private visit = 0;
  private OTPCounter = 0;
  private dialog?: ModalDialog;
  private countdown?: Timer;

  constructor(
    private readonly scope: ScreenScope,
    private readonly makeCodeDialog: () => ModalDialog,
  ) {}

  get IsVisible(): boolean {
    return this.DefaultCountrys === INDIA;
  }

  /** The guest goes elsewhere: what the server still answers counts for nothing. */
  leave(): void {
    this.visit++;
    this.isSending = false;
    this.CloseOTPPopup();
  }

  get isAccountFormComplete(): boolean {
    const { name, email, mobile, terms } = this.UserData;
    const isFilled = [name, email, mobile].every((text) => text.trim() !== '');
    return isFilled && this.wrongFields.length === 0 && terms;
  }

  /** What is filled in on the form for a trading account, but cannot be right. */
  get wrongFields(): (keyof GuestForm)[] {
    const { pin, email, mobile } = this.UserData;
    const wrong: (keyof GuestForm)[] = [];
    if (this.IsVisible && pin !== '' && !/^\d{6}$/.test(pin)) wrong.push('pin');
    if (email !== '' && !EMAIL.test(email)) wrong.push('email');
    if (mobile !== '' && !this.isNumberComplete) wrong.push('mobile');
    return wrong;
  }

  /** Ten digits in India; elsewhere 11 to 20 characters with the country's own code. */
  private get isNumberComplete(): boolean {
    const number = this.wholeNumber;
    return number.startsWith(`+${INDIAN_CODE}`) ? /^\+91\d{10}$/.test(number) : /^\+\d{10,19}$/.test(number);
  }

  get FilterStateData(): { Name: string; Value: GuestState }[] {
    return this.States.filter((state) => state.CountryId === INDIA).map((state) => ({
      Name: state.StateName,
      Value: state,
    }));
  }

  async DropDown(): Promise<void> {
    this.States = await askStates();
    this.scope.refresh();
  }

  /** The form starts anew: a number of one country is none of another. */
  chooseCountry(country: string): void {
    this.DefaultCountrys = country;
    Object.assign(this.UserData, { ...EMPTY_FORM, terms: this.UserData.terms });
    this.selectState = NO_STATE;
  }

  async ValidateData(request: GuestRequest): Promise<void> {
    if (this.isSending) return;
    if (request !== SIGN_IN) this.flag = request;
    if (this.UserData.mobile.trim() && !this.CountryCode.trim())
      return void alert('Please enter proper country code');
    if (!this.isNumberComplete) return void alert('Please enter proper mobile number');
    this.number = this.wholeNumber;
    const reply = await this.ask('GuestValidation', [
      ['flag', request],
      ['userId', this.number],
      ['password', ''],
      ['mobileNumber', this.number],
      ['mobileNumber2', this.number],
      ...deviceFields(),
      ['version', ScenaGlobal.ApplicationVersion ?? ''],
    ]);
    if (reply) await this.CallBackValidateData(reply);
  }

  private async CallBackValidateData(reply: string[]): Promise<void> {
    const status = reply[0]!;
    // the kind of the request; a refusal may bring a text alone
    switch (reply.at(-1)) {
      case String(SIGN_UP):
        if (['0', '3', '4', '7'].includes(status)) await this.askForCode();
        else this.refuseNumber(wordsOf(reply));
        break;
      case String(SIGN_IN):
        if (status === '0') {
          this.enterSession();
          ScenaGlobal.scenaHistory.nextViewOptions({ historyRoot: true });
          await ScenaGlobal.State.go('Main.MarketMain');
        } else tellOnLogin(SIGN_IN_REFUSALS[status] ?? 'Invalid User ID & Password');
        break;
      case String(OPEN_ACCOUNT):
        alert('Your request has been sent.');
        break;
      case String(FORGOTTEN):
        tellOnLogin(FORGOTTEN_ANSWERS[status] ?? 'Invalid Details provied');
        break;
      default:
        alert(wordsOf(reply) ?? 'The server did not accept your request.');
    }
  }

  private refuseNumber(words = 'Error in retriving OTP, Kindly contact administrator.'): void {
    Global.LogManager?.WriteLog('Exception: Error in Mobile OTP', 'CallBackValidateData()', 'com_GuestLogin');
    this.UserData.mobile = '';
    this.CountryCode = INDIAN_CODE;
    alert(words);
  }

  private async askForCode(): Promise<void> {
    this.OTPCounter = 0;
    this.OTPToken = '';
    this.dialog?.remove();
    this.dialog = this.makeCodeDialog();
    this.dialog.show();
    await this.ResendOTP();
  }

  /** A new code, and as many tries as for the first. */
  async ResendOTP(): Promise<void> {
    this.OTPCounter = 0;
    this.lblOTPMessage = 'Enter OTP sent to your mobile';
    this.isCodeWrong = false;
    this.TimerValue = leadingInteger(Global.dConfigMaster['CLRA_OTPTIMER']) ?? RESEND_SECONDS;
    this.countdown?.cancel();
    this.countdown = this.scope.every(1000, () => {
      if (--this.TimerValue <= 0) this.countdown?.cancel();
    });
    await this.CheckOTP('', SEND_CODE);
  }

  private endCountdown(): void {
    this.countdown?.cancel();
    this.TimerValue = 0;
  }

  /**
   * Starts over with the same form: the number is checked anew, and a new code comes with a new dialog.
   * No screen uses it yet.
   */
  RegenerateOTP(): void {
    this.lblOTPMessage = '';
    this.OTPCounter = 0;
    this.CloseOTPPopup();
    const { visit } = this;
    this.scope.after(REGENERATE_MS, () => {
      if (visit === this.visit) void this.ValidateData(SIGN_UP);
    });
  }

  async ValidateOTP(): Promise<void> {
    if (this.isSending) return;
    if (!this.OTPToken) alert('Please enter OTP ');
    else if (this.OTPToken.length !== CODE_LENGTH) alert('Please enter proper 6 digit OTP ');
    else await this.CheckOTP(this.OTPToken, CHECK_CODE);
  }

  CloseOTPPopup(): void {
    this.endCountdown();
    this.dialog?.remove();
    this.dialog = undefined;
  }

  private async CheckOTP(code: string, request: number): Promise<void> {
    const { dialog, countdown } = this;
    const fields: Field[] = [
      ['mobileNumber2', this.number],
      ['state', plainField(code)],
      ['codeRequest', request],
    ];
    // A code can be there before the answer that it has been sent: the guest need not wait with it.
    const reply = await this.ask('OTPValidate', fields, request === CHECK_CODE);
    // The guest has closed the dialog, or asks for the code of another number.
    if (!dialog?.isShown || dialog !== this.dialog) return;
    const [status, , , answer] = reply ?? [];
    // what says nothing of the code is no refusal to send one
    const isSent = reply !== undefined && status !== '1' && !isWords(status);
    const isRefused = status === '1' || answer === undefined;
    if (request === SEND_CODE && !isSent) {
      // another one may be on its way since
      if (countdown === this.countdown) this.tellNotSent(reply);
      return;
    }
    if (!reply) return;
    const verdict = isRefused ? undefined : Number(answer);
    if (request === CHECK_CODE) this.isCodeWrong = verdict !== 1;
    if (verdict === 1) {
      this.CloseOTPPopup();
      await this.SaveUserData();
    } else if (verdict === 2) this.countWrongCode();
    else if (request === CHECK_CODE) this.lblOTPMessage = (isRefused && wordsOf(reply)) || 'Invalid OTP';
    this.scope.refresh();
  }

  /** It can be asked for again at once. */
  private tellNotSent(reply: string[] = []): void {
    this.endCountdown();
    this.isCodeWrong = true;
    this.lblOTPMessage = wordsOf(reply) ?? 'The code may not have been sent. Ask for it again.';
    this.scope.refresh();
  }

  private countWrongCode(): void {
    const left = MOST_WRONG_CODES - ++this.OTPCounter;
    this.OTPToken = '';
    this.lblOTPMessage = `Invalid OTP, attempts remaining ${left}`;
    if (left > 0) return;
    this.CloseOTPPopup();
    alert('Your have exceeded max attempt');
  }

  /** The number is the guest's own: the server takes him in. */
  private async SaveUserData(): Promise<void> {
    const { name, pin } = this.UserData;
    const reply = await this.ask('GuestLogin', [
      ['flag', this.flag],
      ['userId', this.number],
      ['password', ''],
      ['name', plainField(name)],
      ['mobileNumber', this.number],
      ['mobileNumber2', this.number],
      ['country', this.IsVisible ? 'INDIA' : 'OTHER'],
      ['state', this.selectState === NO_STATE ? '' : this.selectState.StateName],
      ['codeRequest', ''],
      ...deviceFields(),
      ['pin', plainField(pin)],
      ['version', ScenaGlobal.ApplicationVersion ?? ''],
      ['registration', ScenaGlobal.UserPushNotificationRegId ?? ''],
    ]);
    if (!reply) return;
    if (reply[0] !== '0') {
      alert(reply[0] === '2' ? 'Registration successful' : (wordsOf(reply) ?? 'Try again'));
      await ScenaGlobal.State.go('Main.GuestAccount');
      return;
    }
    this.enterSession();
    ScenaGlobal.LocalStorage.set('GuestUserEmail', this.number);
    ScenaGlobal.LocalStorage.set('GuestUserMobileNo', this.number);
    await openGuestStart();
  }

  private enterSession(): void {
    ScenaGlobal.GuestUserId = this.number;
    ScenaGlobal.GuestUserLoginStatus = true;
    Global.pubsub.publish('REGKEYSAVE', 'G');
    Object.assign(ScenaGlobal.RootScope, { UserId: this.number, IsGuestLoggedIn: true });
  }

  /** A number that begins with "+" names its country itself, and so does one from abroad. */
  private get wholeNumber(): string {
    const number = this.UserData.mobile.trim();
    if (number.startsWith('+')) return number;
    return this.IsVisible ? `+${this.CountryCode.trim()}${number}` : `+${number}`;
  }

  private async ask(method: string, fields: Field[], isAwaited = true): Promise<string[] | undefined> {
    const { visit } = this;
    this.isSending = isAwaited;
    this.scope.refresh();
    // The guest login is the one request that the server does not take as part of a session.
    const session = method === 'GuestLogin' ? '' : `/${Global.User.QCToken}`;
    const answer = await callService(Global.URL_TESSVALWCF, method, tagValues(fields) + session);
    if (visit !== this.visit) return undefined;
    if (isAwaited) this.isSending = false;
    this.scope.refresh();
    if (answer.outcome === 'reply') return (answer.reply.ResponseString ?? '').split('|');
    tellNoAnswer();
    return undefined;
  }
}

/** What the server says to the guest, among the fields of its answer. */
const wordsOf = (reply: string[]) => reply.find(isWords);
const isWords = (field = '') => /\p{L}{2}/u.test(field);

const SIGN_IN_REFUSALS: Record<string, string> = { 1: 'Activation not done ', 2: 'Invalid password' };
const FORGOTTEN_ANSWERS: Record<string, string> = {
  0: 'Your Password send to email',
  1: 'Your UserID send to email',
};

function tellOnLogin(message: string): void {
  alert(message);
  void ScenaGlobal.State.go('Main.GuestLogin');
}

/** What the device does not tell goes as an empty text. */
const deviceFields = () => deviceFacts().map(([name, fact]): Field => [name, plainField(String(fact ?? ''))]);
