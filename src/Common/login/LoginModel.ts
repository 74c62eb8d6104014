import type { ScreenScope } from '../../framework/types';
import { tellNoAnswer, tellUnknownSecret } from '../alerts';
import { guarded } from '../failures';
import { Global } from '../Global';
import { ScenaGlobal } from '../ScenaGlobal';
import { callService } from '../service';
import { faultOfId, messageText } from '../text';
import { type Ending, LoginAttempt } from './LoginAttempt';
import {
  isDefaultPassword,
  isGoodPassword,
  isMixedPassword,
  isPassword,
  numberedErrors,
} from './passwordPolicy';
import { fn_SecondLevelAuthViewModel, isCipherClient } from './SecondLevelAuth';

export type LoginEnding =
  | Ending
  /** Nothing was sent: fields are empty, or what stands in them breaks a rule. */
  | { end: 'incomplete'; messages: string[] }
  | { end: 'invalid'; text: string };

/** What the login screen binds. An automatic login has a model of its own, without a screen. */
export class fn_LoginModel {
  UserId = '';
  UserPassword = '';
  NewPassword = '';
  ConfirmPassword = '';
  GroupId = '';

  /** An attempt is under way. */
  isLoginEnabled = false;
  isNewPasswordVisible = false;
  /** The old password has expired: there is no login without a new one. */
  IsChangePwdMandatory = false;
  private expiredUserId = '';
  /** Takes the place of the form while the client is asked for a second factor. */
  Obj2FA?: fn_SecondLevelAuthViewModel;
  private attempt?: LoginAttempt;

  constructor(private readonly scope?: ScreenScope) {}

  get ChangeText(): string {
    return this.isNewPasswordVisible ? 'Back to Login' : 'Change Password';
  }

  toggleNewPassword(): void {
    this.isNewPasswordVisible = !this.isNewPasswordVisible;
    this.NewPassword = '';
    this.ConfirmPassword = '';
  }

  /** The server wants another password before it lets the client in. */
  ChangePwdFieldsforAutoLogin(): void {
    this.IsChangePwdMandatory = true;
    this.isNewPasswordVisible = true;
    this.expiredUserId = this.UserId;
  }

  /** The new password was wanted of somebody else. */
  userChanged(): void {
    if (!this.IsChangePwdMandatory || this.UserId === this.expiredUserId) return;
    this.IsChangePwdMandatory = false;
    this.toggleNewPassword();
  }

  /** With the old one the next try would be refused, and soon the account locked. */
  private keepNewPassword(): void {
    this.UserPassword = this.NewPassword;
    this.IsChangePwdMandatory = false;
    this.toggleNewPassword();
  }

  /** Ends an attempt that has not led to a session yet; its late answers count for nothing. */
  leave(): void {
    this.attempt?.leave();
    this.attempt = undefined;
    if (this.isLoginEnabled) ScenaGlobal.Progress.hideLoader();
    this.endSecondFactor();
    this.UserPassword = this.NewPassword = this.ConfirmPassword = '';
  }

  /** A login by hand. */
  async Login(): Promise<void> {
    if (this.isLoginEnabled) return;
    ScenaGlobal.Progress.showLoader();
    const ending = await this.tryLogin(false);
    // What the client sees stays until the first screen takes its place.
    if (ending.end === 'loggedIn') await ending.firstScreen;
    else if (ending.end !== 'left' && ending.end !== 'loggedOut') {
      ScenaGlobal.Progress.hideLoader();
      const { newPassword = 'invalid' } = this.attempt ?? {};
      if (newPassword !== 'invalid') this.keepNewPassword();
      if (ending.end === 'passwordExpired') this.ChangePwdFieldsforAutoLogin();
      if (newPassword === 'unknown') tellUnknownSecret('password', 'failed');
      else tellEnding(ending);
    }
    this.endSecondFactor();
    this.isLoginEnabled = false;
    this.scope?.refresh();
  }

  /** One attempt with what stands in the fields; the caller tells the client how it ended. */
  async tryLogin(automatic: boolean): Promise<LoginEnding> {
    this.attempt = undefined;
    if (!this.isNewPasswordVisible) this.NewPassword = this.ConfirmPassword = '';
    const refusal = this.check(automatic);
    if (refusal) return refusal;
    this.isLoginEnabled = true;
    const { CommonMethods } = Global;
    const credentials = guarded('Login()', 'com_Login', undefined, () => ({
      userId: this.UserId.trim().toUpperCase(),
      groupId: this.GroupId.trim().toUpperCase(),
      password: CommonMethods.EncryptPwd(this.UserPassword),
      newPassword: this.NewPassword && CommonMethods.EncryptPwd(this.NewPassword),
      automatic,
    }));
    if (!credentials) return { end: 'unanswered' };
    this.attempt = new LoginAttempt(credentials, () => this.showPopup2FA());
    return this.attempt.run();
  }

  /** What forgotten passwords are asked for depends on the broker's kind of PTN. */
  async GetPTNType(): Promise<void> {
    const answer = await callService(Global.URL_TESSVALWCF, 'GetPTNType');
    if (answer.outcome !== 'reply' || !answer.reply.ResponseStatus) return;
    guarded('fn_GetPTNTypeCompleated()', 'com_Login', undefined, () => {
      const type = JSON.parse(answer.reply.ResponseString || 'null')?.Table1?.[0]?.nPTNTypeId;
      if (type !== undefined) Global.User.PTNType = String(type);
    });
  }

  private check(automatic: boolean): LoginEnding | undefined {
    const messages = this.missing();
    if (messages.length > 0) return { end: 'incomplete', messages };
    const wrongId = faultOfId(this.UserId, this.GroupId);
    if (wrongId) return { end: 'invalid', text: wrongId };
    // nobody has chosen what fills the field then: it may be longer than this broker's passwords
    const broken = automatic ? [] : this.brokenRules();
    if (broken.length > 0) return { end: 'invalid', text: numberedErrors(broken) };
    if (isDefaultPassword(this.NewPassword)) return { end: 'invalid', text: message('TSVK280') };
    if (this.ConfirmPassword !== this.NewPassword) return { end: 'invalid', text: message('TSVK16') };
    return undefined;
  }

  private missing(): string[] {
    const fields = [
      [this.UserId, 'TSVK3'],
      [this.UserPassword, 'TSVK6'],
    ];
    if (this.isNewPasswordVisible)
      fields.push([this.NewPassword, 'TSVK271'], [this.ConfirmPassword, 'TSVK254']);
    return fields.filter(([value]) => value!.trim() === '').map(([, code]) => message(code!));
  }

  private brokenRules(): string[] {
    const broken: string[] = [];
    const { UserPassword: old, NewPassword: wanted, ConfirmPassword: repeated } = this;
    if (!isGoodPassword(old)) broken.push('Password does not meet the policy requirement or cannot be blank');
    if (!this.isNewPasswordVisible) return broken;
    if (!isPassword(wanted))
      broken.push('New Password does not meet the policy requirement or cannot be blank');
    if (!isPassword(repeated))
      broken.push(
        'Confirm Password does not meet the policy requirement or does not matches new password or cannot be blank',
      );
    if (!isMixedPassword(wanted))
      broken.push('New Password  does not meet the policy requirement or cannot be blank');
    if (!isMixedPassword(repeated))
      broken.push('Confirm Password does not meet the policy requirement or cannot be blank');
    return broken;
  }

  /** Settles when the server has accepted the code. */
  private showPopup2FA(): Promise<void> {
    return new Promise((accepted) => {
      const model = new fn_SecondLevelAuthViewModel();
      model.Scopedata = this.scope;
      model.ParentCallback = () => {
        ScenaGlobal.Progress.showLoader();
        accepted();
      };
      this.Obj2FA = model;
      ScenaGlobal.Progress.hideLoader();
      if (isCipherClient()) void model.GenerateValidCipher();
      this.scope?.refresh();
    });
  }

  private endSecondFactor(): void {
    this.Obj2FA?.close();
    this.Obj2FA = undefined;
  }
}

const LOGIN_ERROR = 'Login Error!';
const NOT_LOGGED_IN = 'You could not be logged in.';

export function tellEnding(ending: Exclude<LoginEnding, { end: 'loggedIn' | 'left' | 'loggedOut' }>): void {
  switch (ending.end) {
    case 'unanswered':
      tellNoAnswer();
      break;
    case 'notAdmitted':
      Global.ToastMessage.showToastMessage(NOT_LOGGED_IN);
      break;
    case 'incomplete':
      Global.Popup.showAlert(LOGIN_ERROR, numberedErrors(ending.messages));
      break;
    default:
      Global.Popup.showAlert(LOGIN_ERROR, ending.text || NOT_LOGGED_IN);
  }
}

const message = (code: string) => messageText(Global.dMsgMaster, code);
