/*
 * Checks a password change, sends it with both passwords encrypted and reports how it went. The
 * three typed fields are the shared state: validation reads them, the request is built from them,
 * and cancelling or a full answer empties them. Validation is the way in and starts the sending
 * only when no check objects.
 */
import type { ScreenScope } from '../../framework/types';
import { alert, tellUnknownSecret } from '../alerts';
import { tellLasting } from '../attempt';
import { guarded } from '../failures';
import { Global } from '../Global';
import { ScenaGlobal } from '../ScenaGlobal';
import { callApart } from '../service';
import { messageText, secretField, tagValues } from '../text';
import {
  isDefaultPassword,
  isGoodPassword,
  isPassword,
  longestPassword,
  numberedErrors,
  SHORTEST_PASSWORD,
} from './passwordPolicy';

/** Lets a logged-in client choose another password. */
export class fn_ChangePasswordModel {
  /**
   * Read once, when the object is made; the group and session token are read only when the request
   * is built.
   */
  readonly UserId = Global.User.UserId;
  readonly minLengthPwd = SHORTEST_PASSWORD;
  readonly maxLengthPwd = longestPassword();
  oldPassword = '';
  newPassword = '';
  confirmPassword = '';
  /** The change is on its way. */
  isSending = false;

  constructor(private readonly context: ScreenScope) {}

  /** Whether the login would take the new password: until then the change cannot be sent. */
  get isNewPasswordGood(): boolean {
    return isGoodPassword(this.newPassword);
  }

  ValidateChangePwdReq(): void {
    if (this.isSending) return;
    const { oldPassword, newPassword, confirmPassword } = this;
    const errors: string[] = [];
    // Two empty fields are equal as well, so this error then joins those of the checks below.
    if (oldPassword === newPassword) errors.push('New password cannot be same as old password');
    if (!isPassword(oldPassword))
      errors.push('Password does not meet the policy requirement or cannot be blank');
    if (!isPassword(newPassword))
      errors.push('New Password does not meet the policy requirement or cannot be blank');
    if (!isPassword(confirmPassword))
      errors.push(
        'Confirm Password does not meet the policy requirement or does not matches new password or cannot be blank',
      );
    // Collected errors come first and together. Only without them is the default password refused,
    // and after that a mismatch: two acceptable but different passwords get as far as TSVK16.
    if (errors.length > 0) Global.Popup.showAlert('Change Password Error!', numberedErrors(errors));
    else if (isDefaultPassword(newPassword)) alert(messageText(Global.dMsgMaster, 'TSVK280'));
    else if (confirmPassword !== newPassword) alert(messageText(Global.dMsgMaster, 'TSVK16'));
    else void this.fn_ProcessLogin();
  }

  CancelChangePassword(): void {
    this.oldPassword = '';
    this.newPassword = '';
    this.confirmPassword = '';
  }

  private async fn_ProcessLogin(): Promise<void> {
    // Built before the flag and loader are set, so that stopping without a request leaves neither
    // to undo.
    const request = guarded('ProcessLoginRequest()', 'com_ChangePass', undefined, () => this.request());
    if (!request) return;
    // Nothing is awaited between the test of this flag and here, so two quick calls cannot both
    // send.
    this.isSending = true;
    ScenaGlobal.Progress.showLoader();
    const answer = await callApart(Global.URL_TESSVALWCF, 'Login', request, 'leaver');
    ScenaGlobal.Progress.hideLoader();
    this.isSending = false;
    // Without a reply the typed passwords stay in the fields.
    if (answer.outcome !== 'reply') tellUnknownSecret('password', answer.outcome);
    else this.fn_ChangePasswordCompleated(answer.reply.ResponseString);
    this.context.refresh();
  }

  /** Whatever the server decided, its message says it, also when the session ends over it. */
  private fn_ChangePasswordCompleated(reply: string): void {
    const fields = reply.split('|');
    // "a|b|c=Done" has three parts and yields "Done". "Denied" has one, is shown whole and leaves
    // the fields filled; an empty reply also counts as one part.
    if (fields.length < 3) {
      if (reply) tellLasting(reply);
      else tellUnknownSecret('password', 'reply');
      return;
    }
    const message = fields[2]!.split('=')[1] ?? '';
    this.CancelChangePassword();
    ScenaGlobal.Timeout(() => tellLasting(message), 200);
  }

  private request(): string {
    const { User: user, Constants: constants, CommonMethods: methods } = Global;
    return tagValues([
      ['message', constants.C_V_MSGCODES_CHANGEPWDREQUEST],
      ['userId', this.UserId.toUpperCase()],
      ['password', secretField(methods.EncryptPwd(this.oldPassword))],
      ['newPassword', secretField(methods.EncryptPwd(this.newPassword))],
      ['connection', constants.C_S_CONNECTIONTYPE],
      ['ipAddress', ''],
      ['groupId', user.GroupId],
      ['isEncrypted', true],
      ['session', user.QCToken],
      ['loginProduct', productCode()],
      ['force', 0],
      ['authenticate', 0],
    ]);
  }
}

/**
 * Anything but a tablet counts as mobile, and any login mode but 2 as refresh: mode 1 on a tablet
 * gives the tablet refresh code.
 */
function productCode(): number {
  const c = Global.Constants;
  const isStreaming = Global.User.LoginMode === 2;
  if (Global.applicationType === Global.TABLET)
    return isStreaming ? c.C_V_WEB_HTML5_TABLET_STREAMING : c.C_V_WEB_HTML5_TABLET_REFRESH;
  return isStreaming ? c.C_V_WEB_HTML5_MOBILE_STREAMING : c.C_V_WEB_HTML5_MOBILE_REFRESH;
}
