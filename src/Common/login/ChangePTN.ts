import type { ScreenScope } from '../../framework/types';
import { alert, tellUnknownSecret } from '../alerts';
import { tellLasting } from '../attempt';
import { Global } from '../Global';
import { callApart } from '../service';
import { BAR_REFUSED, secretField, tagValues } from '../text';
import { Captcha } from './captcha';
import { tokenLength } from './SecondLevelAuth';

const CAPTCHA_CHARACTERS = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ23456789'].join(',');
const LONGEST_CODE = 30;
/** So long a client takes to see that there is an answer, and to read it. */
const READING_MS = 5000;

/** Lets a logged-in client choose another PTN, the code that he types after his password. */
export class fn_ChangePTN {
  txtPTN = '';
  txtNewPTN = '';
  txtConfirmPTN = '';
  ResponseMsg = '';
  readonly PtnMaxlength = tokenLength(LONGEST_CODE);
  /** Only where the broker wants one. */
  readonly captcha?: Captcha;
  /** The change is on its way. */
  isSending = false;
  private isLeft = false;
  private answeredAt = 0;
  private readonly client = Global.User;

  constructor(private readonly ScopeData: ScreenScope) {
    if (Global.dConfigMaster['CAPTCHA_ACTIVE_STATUS'] === 'ON')
      this.captcha = new Captcha(CAPTCHA_CHARACTERS, () => ScopeData.refresh());
    this.RefreshCaptcha();
  }

  /** What is told from now on has no form to stand on, nor has what the end of the session takes away unread. */
  leave(): void {
    this.isLeft = true;
    const isUnread = Date.now() - this.answeredAt < READING_MS;
    if (isUnread && this.ResponseMsg && this.client !== Global.User) tellLasting(this.ResponseMsg);
  }

  RefreshCaptcha(): void {
    void this.captcha?.renew();
  }

  ClearFields(): void {
    this.ResponseMsg = '';
    this.txtPTN = '';
    this.txtNewPTN = '';
    this.txtConfirmPTN = '';
    if (this.captcha) this.captcha.answer = '';
  }

  ValidateChangePtn(): void {
    if (this.isSending) return;
    const { Validations: errors } = Global;
    errors.RemoveAllErrors();
    this.ResponseMsg = '';
    const { txtPTN, txtNewPTN, txtConfirmPTN, captcha } = this;
    const isBlank = (text: string) => text.trim() === '';
    if (isBlank(txtPTN)) errors.AddError('Old PTN', 'Please enter Old PTN');
    if (isBlank(txtNewPTN)) errors.AddError('New PTN', 'Please enter New PTN');
    if (isBlank(txtConfirmPTN)) errors.AddError('Confirm PTN', 'Please enter Confirm PTN');
    if (`${txtPTN}${txtNewPTN}`.includes('|')) errors.AddError('PTN', BAR_REFUSED);
    if (txtNewPTN !== txtConfirmPTN)
      errors.AddError('New PTN and Confirm PTN', 'Enter Confirm PTN same as New PTN');
    if (txtNewPTN === txtPTN) errors.AddError('New PTN and Old PTN', 'New PTN cannot be same as old PTN');
    if (captcha && isBlank(captcha.answer)) errors.AddError('Captcha', 'Please enter the value for captcha');
    if (errors.HasErrors) alert(errors.GetErrorMessage());
    else void this.send();
  }

  private async send(): Promise<void> {
    this.isSending = true;
    if (!this.captcha || (await this.captcha.isRight((refusal) => alert(refusal)))) await this.ChangePtn();
    this.isSending = false;
    this.ScopeData.refresh();
  }

  private async ChangePtn(): Promise<void> {
    const { UserId, GroupId, QCToken } = Global.User;
    const request = tagValues([
      ['userId', UserId.toUpperCase()],
      ['groupId', GroupId.toUpperCase()],
      ['oldPTN', secretField(this.txtPTN)],
      ['newPTN', secretField(this.txtNewPTN)],
      ['isEncrypted', true],
      ['ipAddress', ''],
      ['session', QCToken],
    ]);
    const answer = await callApart(Global.URL_TRADINGWCF, 'GetChangePTNForTrevianApp', request, 'leaver');
    if (answer.outcome !== 'reply' || !answer.reply.ResponseString) {
      tellUnknownSecret('PTN', answer.outcome);
      return;
    }
    const { ResponseStatus, ResponseString } = answer.reply;
    if (ResponseStatus) this.ClearFields();
    if (this.isLeft) tellLasting(ResponseString);
    else {
      this.ResponseMsg = ResponseString;
      this.answeredAt = Date.now();
    }
  }
}
