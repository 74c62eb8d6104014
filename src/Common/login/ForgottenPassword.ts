import type { ScreenScope } from '../../framework/types';
import { alert, tellNoAnswer } from '../alerts';
import { guarded } from '../failures';
import { Global } from '../Global';
import { ScenaGlobal } from '../ScenaGlobal';
import { callService, type ServiceResponse } from '../service';
import type { Field } from '../text';
import { BAR_REFUSED, faultOfId, messageText, tagValues } from '../text';
import { Captcha } from './captcha';

const SOURCE = 'com_UserSettings';
const LONGEST_USER_ID = 10;

/** What the client wants, and the number by which the server knows it. */
const SEND_MODES = { ResetPassword: 0, UnlockAccount: 9, '2FA': 99 };
export type RecoveryKind = keyof typeof SEND_MODES;

/** Something that only the client knows: the server says which, and what it may look like. */
export interface IdentityField {
  caption: string;
  type: string;
  text: string;
}

/** A row of the server's list of what identifies a client; unused ones have no id. */
interface ParameterRow {
  nParameterId: number | string | null;
  sDisplayName: string;
  sValidationType: string;
  sParamValue: string;
}

/** A new password or PTN, an unlocked account or a new second factor for a client who cannot log in. */
export class fn_UserSettings {
  ForgotPasswordType: RecoveryKind = 'ResetPassword';
  UserId = '';
  GroupId = '';
  identity: IdentityField[] = [];
  /** Caption of the secret question, where the server asks one. */
  questionCaption?: string;
  Questions: { Name: string; Value: string[] }[] = [];
  SecretQuestionCode: string[] = [];
  SecretAnswer = '';
  /** What is reset: the client may tick both. */
  PwdOptn = false;
  PTNOptn = false;
  captcha?: Captcha;
  ResponseMsg = '';

  readonly IsUnlock = isOn('UNLOCK_ACCOUNT');
  Is2FA = false;
  ShowOption = false;
  readonly DisplayGroupId = Global.dConfigMaster['CONST_VAL_EXCHANGEPLAZA'] !== 'OFF';
  form: 'loading' | 'ready' | 'failed' = 'loading';
  /** A request is on its way. */
  isSending = false;
  private hasLeft = false;

  constructor(private readonly FgtScope: ScreenScope) {
    void this.GetForgotPasswordParam();
  }

  /** What he has sent goes its way to the end; the next screen's loader is not this one's to hide. */
  leave(): void {
    this.hasLeft = true;
    if (this.isSending) ScenaGlobal.Progress.hideLoader();
  }

  choose(kind: RecoveryKind): void {
    this.ForgotPasswordType = kind;
    this.ResponseMsg = '';
    this.ShowOption = kind === 'ResetPassword' && isOn('CONST_SECONDLEVEL_AUTH_STATUS') && hasPtn();
    this.RefreshCaptcha();
  }

  RefreshCaptcha(): void {
    void this.captcha?.renew();
  }

  ClearFields(): void {
    this.UserId = '';
    this.GroupId = '';
    for (const field of this.identity) field.text = '';
    this.askFirstQuestion();
    this.SecretAnswer = '';
    this.PwdOptn = false;
    this.PTNOptn = false;
    this.ResponseMsg = '';
    if (this.captcha) this.captcha.answer = '';
  }

  ValidateForgotPwdReq(): void {
    if (this.isSending) return;
    this.ResponseMsg = '';
    const { Validations: errors } = Global;
    errors.RemoveAllErrors();
    const isRight = this.check();
    if (errors.HasErrors) alert(errors.GetErrorMessage());
    else if (this.form !== 'ready') void this.GetForgotPasswordParam();
    else if (!isRight) alert('Invalid details provided');
    else void this.send();
  }

  async GetForgotPasswordParam(): Promise<void> {
    this.form = 'loading';
    if (isOn('2FA_RESETPASSWORD')) void this.fn_GetECipherType();
    const reply = await this.ask('GetForgotPasswordParamList');
    this.form = guarded('CallbackGetForgotPwdParams', SOURCE, 'failed', () => {
      if (!reply?.ResponseStatus) return 'failed';
      this.build(JSON.parse(reply.ResponseString).Table as ParameterRow[]);
      return 'ready';
    });
    this.FgtScope.refresh();
  }

  private build(rows: ParameterRow[]): void {
    const inUse = (row: ParameterRow | undefined) => row !== undefined && row.nParameterId !== null;
    const isAsked = (row: ParameterRow | undefined, type: string) =>
      inUse(row) && row!.sValidationType === type && row!.sParamValue === 'ON';
    const [, , , question, captcha, characters] = rows;
    // The login asked for the kind of PTN: whoever was quick in coming here was quicker than the answer.
    this.ShowOption = hasPtn();
    this.identity = rows
      .slice(0, 3)
      .filter(inUse)
      .map((row) => ({ caption: row.sDisplayName, type: row.sValidationType, text: '' }));
    if (isAsked(question, 'Q')) {
      this.questionCaption = question!.sDisplayName;
      void this.fn_FillSecretQuestions();
    }
    if (isAsked(captcha, 'C')) {
      this.captcha = new Captcha(characters?.sParamValue ?? '', () => this.FgtScope.refresh());
      this.RefreshCaptcha();
    }
  }

  private async fn_FillSecretQuestions(): Promise<void> {
    const reply = await this.ask('CalyrGetSecretQuestions');
    if (!reply?.ResponseStatus || !reply.ResponseString) return;
    this.Questions = reply.ResponseString.split('$').map((row) => {
      const fields = row.split('|');
      return { Name: fields[1] ?? '', Value: fields };
    });
    this.askFirstQuestion();
    this.FgtScope.refresh();
  }

  /** The list shows one of them from the start. */
  private askFirstQuestion(): void {
    this.SecretQuestionCode = this.Questions[0]?.Value ?? [];
  }

  /** Only the grid of numbers can be made anew here. */
  private async fn_GetECipherType(): Promise<void> {
    const answer = await callService(Global.URL_TESSVALWCF, 'GetCipherType');
    this.Is2FA =
      answer.outcome === 'reply' &&
      answer.reply.ResponseStatus === true &&
      answer.reply.ResponseString === '3' &&
      isOn('VIVORIR_ECIPHER_STATUS') &&
      isOn('VIVORIR_CIPHERGRID_STATUS');
    this.FgtScope.refresh();
  }

  /** Collects what is missing; false when something entered cannot be right. */
  private check(): boolean {
    const { Validations: errors, dMsgMaster: texts } = Global;
    const userId = this.UserId.trim();
    if (isOn('CONST_VAL_EXCHANGEPLAZA') && !this.GroupId.trim())
      errors.AddError('GroupId', messageText(texts, 'TSVK18'));
    if (!userId) errors.AddError('UserId', messageText(texts, 'TSVK3'));
    else if (userId.length > LONGEST_USER_ID) errors.AddError('UserId', messageText(texts, 'TSVK4'));
    const wrongId = faultOfId(userId, this.GroupId);
    if (wrongId) errors.AddError('UserId', wrongId);
    let isRight = true;
    for (const { caption, type, text } of this.identity) {
      if (!isRight) break;
      if (!text.trim()) errors.AddError(caption, `Please enter ${caption}`);
      else isRight = ValidateFields(type, text.trim());
    }
    if (this.questionCaption !== undefined && !this.SecretAnswer)
      errors.AddError('Secret Answer', messageText(texts, 'TSVK170'));
    if (this.SecretAnswer.includes('|')) errors.AddError('Secret Answer', BAR_REFUSED);
    if (isOn('CONST_SECONDLEVEL_AUTH_STATUS') && this.ShowOption && !this.PwdOptn && !this.PTNOptn)
      errors.AddError('Option', messageText(texts, 'TSVK171'));
    if (this.captcha && !this.captcha.answer.trim())
      errors.AddError('Captcha', 'Please enter the value for captcha');
    return isRight;
  }

  private async send(): Promise<void> {
    this.isSending = true;
    ScenaGlobal.Progress.showLoader();
    if (!this.captcha || (await this.captcha.isRight(refuseCaptcha))) await this.identify();
    if (!this.hasLeft) ScenaGlobal.Progress.hideLoader();
    this.isSending = false;
    this.FgtScope.refresh();
  }

  /** The server looks whether it may do this for the client; what it says ends the road. */
  private async identify(): Promise<void> {
    const mode = this.sendMode;
    const reply = await this.askFor('ValidateCipherForUser', [['sendMode', mode]]);
    if (!reply) return;
    if (reply.ResponseStatus && !reply.ResponseString) await this.fn_ForgotPassword(mode);
    else this.ResponseMsg = told(reply);
  }

  private async fn_ForgotPassword(mode: number): Promise<void> {
    const texts = this.identity.map((field) => field.text.trim());
    const asksQuestion = this.questionCaption !== undefined;
    const reply = await this.askFor('SendForgotpwdRequest', [
      ['email', texts.find(IsValidEmail)?.toLowerCase() ?? ''],
      ['mobile', texts.find(IsValidMobile) ?? ''],
      ['pan', texts.find(IsValidPAN)?.toUpperCase() ?? ''],
      ['asksQuestion', asksQuestion ? '1' : '0'],
      ['secretQuestion', asksQuestion ? (this.SecretQuestionCode[0] ?? '') : '0'],
      ['secretAnswer', asksQuestion ? this.SecretAnswer.replaceAll('/', '#@@#') : ''],
      ['sendMode', mode],
    ]);
    if (!reply) return;
    const { ResponseStatus, ResponseString: text } = reply;
    if (ResponseStatus && !text && this.Is2FA) {
      await this.fn_ResetCipher();
      return;
    }
    if (ResponseStatus && text) {
      // who reads that his account is open logs in at once
      const isUnlocking = this.IsUnlock && text === Global.dMsgMaster['11008'];
      if (isUnlocking && !(await this.askFor('UnlockAccount'))) return;
      this.ClearFields();
    }
    this.ResponseMsg = told(reply);
  }

  private async fn_ResetCipher(): Promise<void> {
    const reply = await this.askFor('GenerateNewCipher');
    if (reply) this.ResponseMsg = told(reply);
  }

  private get sendMode(): number {
    if (this.ForgotPasswordType === 'ResetPassword' && this.PTNOptn) return this.PwdOptn ? 2 : 1;
    return SEND_MODES[this.ForgotPasswordType];
  }

  private askFor(method: string, fields: Field[] = []) {
    const client: Field[] = [
      ['userId', this.UserId.trim().toUpperCase()],
      ['groupId', this.GroupId.trim().toUpperCase()],
    ];
    return this.ask(method, tagValues([...client, ...fields]));
  }

  private async ask(method: string, request = ''): Promise<ServiceResponse | undefined> {
    const answer = await callService(Global.URL_TESSVALWCF, method, request);
    if (answer.outcome === 'reply') return answer.reply;
    if (this.isSending || !this.hasLeft) tellNoAnswer();
    return undefined;
  }
}

const REFUSED = 'Error occured while processing request.';

/** Some answers bring no text: whoever cannot log in must still know where he stands. */
function told({ ResponseStatus, ResponseString }: ServiceResponse): string {
  return ResponseString || (ResponseStatus ? 'Your request has been sent.' : REFUSED);
}

function refuseCaptcha(text: string): void {
  ScenaGlobal.Timeout(() => alert(text || REFUSED), 100);
}

const isOn = (key: string) => Global.dConfigMaster[key] === 'ON';
const hasPtn = () => Number(Global.User.PTNType) === 1;

const FORMATS: Record<string, (text: string) => boolean> = {
  E: IsValidEmail,
  M: IsValidMobile,
  P: IsValidPAN,
};

/** "E,M" takes an e-mail address or a mobile number; an unknown type takes anything. */
export function ValidateFields(type: string | null, text: string): boolean {
  const formats = (type ?? '').split(',').map((kind) => FORMATS[kind]);
  return formats.some((fits) => fits === undefined || fits(text));
}

export function IsValidEmail(text: string): boolean {
  return /^[A-Za-z\d]([\w.-]*[A-Za-z\d])?@([A-Za-z\d][\w-]*[A-Za-z\d]\.)+[A-Za-z]{2,9}$/.test(text);
}

export function IsValidMobile(text: string): boolean {
  return /^\+?\d*$/.test(text) && text.length > 0 && text.length <= 10;
}

export function IsValidPAN(text: string): boolean {
  return /^[A-Z]{5}\d{4}[A-Z]$/.test(text.toUpperCase());
}
