import type { ScreenScope } from '../../framework/types';
import { tellNoAnswer } from '../alerts';
import { Global } from '../Global';
import { leadingInteger } from '../numbers';
import type { FieldName } from '../requestFields';
import { ScenaGlobal } from '../ScenaGlobal';
import { type CallTerms, callService, replyOf, type ServiceOutcome, type ServiceResponse } from '../service';
import type { Field } from '../text';
import { BAR_REFUSED, messageText, secretField, tagValues } from '../text';

const CODE_LENGTH = 10;

/** What the server says of a code, or of a cipher that was asked for. */
const STATUS = { accepted: '0', stillValid: '3', exhausted: '4', notRegistered: '9' } as const;
const MAY_BE_USED = 'It may have been used when no answer came: go back to the login for a new one.';
/** Beside the status: the message is for the client, or his cipher is locked. */
const SHOWN = '3';
const LOCKED = '10';

/** Asks a client who has passed the password for the second factor, until the server accepts it. */
export class fn_SecondLevelAuthViewModel {
  /** "Login" asks the server for a single-sign-on session as well. */
  PageSource = '';
  ParentCallback?: () => void;
  /** The screen that shows the prompt. */
  Scopedata?: ScreenScope;

  OTPToken = '';
  OTPMsg = '';
  ECipherMsg = '';
  IsValid = false;
  /** The code is on its way to the server. */
  isChecking = false;
  /** A code to which no answer came. The server may have taken it, and takes most codes once. */
  private unanswered: string | undefined;

  readonly SecondLevelCaption = Global.dConfigMaster['SEONDLEVELAUTH_OTP_CAPTION'] || 'Code';
  readonly AuthenticateCaption = Global.dConfigMaster['AUTHENTICATE_BUTTON_CAPTION'] || 'Confirm';
  readonly RegCipherText = Global.dConfigMaster['GENERATE_CIPHER_CAPTION'] || 'Generate cipher';
  readonly ShowCipherDisclaimer = Global.dConfigMaster['ECIPHER_TERMS_CONDITIONS_FILE_FLAG'] === 'ON';
  readonly SecondLevelTokenLength = tokenLength(CODE_LENGTH);
  /** A PTN stays the same: nobody else may read it. */
  readonly isSecret = isPtnClient();

  ShowRegenerateCipher =
    Global.User.IsCipherEnabled && Global.User.CipherValidity !== Global.Constants.ECIPHER_VAL_SESSION;
  RegenerateEnabled = true;
  /** Counts down until another cipher may be asked for. */
  RegenerateCipherText = '';
  private secondsLeft = 0;
  private countdown?: ReturnType<typeof setInterval>;
  private closed = false;

  /** Nothing counts and no answer is shown from now on. */
  close(): void {
    this.closed = true;
    this.stopCountdown();
  }

  AuthenticateClick(): void {
    if (this.isChecking || this.IsValid) return;
    // a cipher that names what to enter is needed for the next try as well
    this.OTPMsg = '';
    if (Number(this.OTPToken) === 0) this.OTPMsg = messageText(Global.dMsgMaster, 'OTP5');
    else if (this.OTPToken.includes('|')) this.OTPMsg = BAR_REFUSED;
    else void this.Authenticate2FA();
  }

  private async Authenticate2FA(): Promise<void> {
    this.isChecking = true;
    ScenaGlobal.Progress.showLoader();
    const code = this.OTPToken;
    const fields: Field[] = [
      ['code', secretField(code)],
      ['isLoginLevel', Global.User.IsLoginLevel],
      ['startsSession', this.PageSource === 'Login'],
    ];
    // a copy of the request would be refused: its code is used
    const answer = await this.ask('AuthenticateUser', fields, { isApart: true });
    this.isChecking = false;
    if (this.closed) return;
    ScenaGlobal.Progress.hideLoader();
    if (answer.outcome === 'reply') {
      this.Auhenticate2FACompleted(answer.reply);
      if (this.OTPMsg && code === this.unanswered && !this.isSecret)
        this.OTPMsg = `${this.OTPMsg.replace(/[^.!?]$/, '$&.')} ${MAY_BE_USED}`;
    } else {
      if (answer.outcome === 'failed') this.unanswered = code;
      tellNoAnswer();
    }
    this.Scopedata?.refresh();
  }

  private Auhenticate2FACompleted(answer: ServiceResponse): void {
    const fields = answer.ResponseString.split('|');
    if (fields.length < 2) {
      tellNoAnswer();
      return;
    }
    const [status, message = '', detail = '', kind] = fields;
    if (status === STATUS.accepted) {
      this.IsValid = true;
      this.ParentCallback?.();
      return;
    }
    this.OTPMsg = message;
    if (!isCipherClient()) return;
    if (status === STATUS.exhausted) this.OTPMsg = lockedUntil(message, detail);
    else if (kind === SHOWN) this.OTPMsg = message + detail;
    else if (detail === LOCKED) {
      this.OTPMsg = '';
      this.ShowRegenerateCipher = false;
    } else if (status === STATUS.notRegistered && Global.User.IsCipherEnabled)
      this.ShowRegenerateCipher = false;
  }

  async GenerateValidCipher(): Promise<void> {
    const fields = await this.askForCipher('GenerateCipher', 'cipherValidity');
    if (!fields) return;
    if (fields[0] === STATUS.accepted && fields[5] === SHOWN) this.ECipherMsg = fields[1]!;
    else if (fields[0] === STATUS.stillValid && fields[4] === SHOWN) this.ECipherMsg = fields[3]!;
    else {
      this.ECipherMsg = '';
      if (fields.length === 2) this.OTPMsg = fields[1]!;
    }
    this.Scopedata?.refresh();
  }

  /** The server says how long the client must wait for another cipher; this one is made at once. */
  async RegenerateCipherClick(): Promise<void> {
    if (!this.RegenerateEnabled) return;
    this.RegenerateEnabled = false;
    this.OTPMsg = '';
    this.ECipherMsg = '';
    const answer = await callService(Global.URL_TESSVALWCF, 'GetCipherCoolingPeriod');
    if (this.closed) return;
    if (answer.outcome === 'reply') {
      const [, period, counts] = answer.reply.ResponseString.split('|');
      if (counts === '1') this.countDown(leadingInteger(period) ?? 0);
      await this.RegenerateCipherForUser();
    } else tellNoAnswer();
    if (!this.countdown) this.RegenerateEnabled = true;
    this.Scopedata?.refresh();
  }

  private async RegenerateCipherForUser(): Promise<void> {
    const fields = await this.askForCipher('GenerateNewCipher', 'newCipherValidity');
    if (!fields) return;
    if (fields.length === 2) this.OTPMsg = fields[1]!;
    else this.ECipherMsg = regenerated(fields);
  }

  private countDown(seconds: number): void {
    this.secondsLeft = seconds;
    this.countdown = setInterval(() => this.tick(), 1000);
    this.tick();
  }

  private tick(): void {
    this.secondsLeft--;
    if (this.secondsLeft > 0) {
      this.RegenerateCipherText = `${this.RegCipherText} in ${this.secondsLeft} seconds`;
    } else {
      this.stopCountdown();
      this.RegenerateCipherText = '';
      this.RegenerateEnabled = true;
    }
    this.Scopedata?.refresh();
  }

  private stopCountdown(): void {
    clearInterval(this.countdown);
    this.countdown = undefined;
  }

  /** The fields of a successful reply that says something. */
  private async askForCipher(method: string, validity: FieldName): Promise<string[] | undefined> {
    const answer = await replyOf(this.ask(method, [[validity, Global.User.CipherValidity ?? 0]]));
    if (this.closed) return undefined;
    if (!answer) tellNoAnswer();
    if (!answer?.ResponseStatus || !answer.ResponseString) return undefined;
    Global.User.CipherRespMsg = answer.ResponseString;
    return answer.ResponseString.split('|');
  }

  private ask(method: string, fields: Field[], terms?: CallTerms): Promise<ServiceOutcome> {
    const { UserId, GroupId } = Global.User;
    const request = tagValues([['userId', UserId], ['groupId', GroupId], ...fields]);
    return callService(Global.URL_TESSVALWCF, method, request, terms);
  }
}

/** A PTN has the length that the broker has set; other codes and PTN fields their own. */
export function tokenLength(otherwise: number): number {
  return (isPtnClient() && leadingInteger(Global.dConfigMaster['PTN_LENGTH'])) || otherwise;
}

function isPtnClient(): boolean {
  return Global.User.AuthVendorId === Global.Constants.C_S_VENDOR_PTN;
}

export function isCipherClient(): boolean {
  return Global.User.AuthVendorId === Global.Constants.C_S_VENDOR_ECIPHER;
}

function lockedUntil(date: string, time: string): string {
  const text = messageText(Global.dMsgMaster, Global.Constants.C_S_2FA_REGENERATE_MESSAGE);
  return text.replace('%%DATE%%', () => date).replace('%%TIME%%', () => time);
}

function regenerated(fields: string[]): string {
  const [status, date = '', time = '', fourth, , sixth] = fields;
  if (status === STATUS.exhausted) return lockedUntil(date, time);
  if (status !== STATUS.accepted || fields.length <= 3) return '';
  if (sixth === SHOWN) return date;
  const done = fields.length > 5 ? sixth || 'Regenerated' : fourth || 'Regenerated ';
  return `${done} on ${date} at ${time}`;
}
