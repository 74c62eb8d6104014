import { html, nothing } from 'lit-html';
import type { fn_ChangePasswordModel } from '../../Common/login/ChangePassword';
import type { fn_ChangePTN } from '../../Common/login/ChangePTN';
import { passwordRule } from '../../Common/login/passwordPolicy';
import { submitted } from '../../directives/submitted';
import { field } from '../../framework';
import { captchaField } from '../login/captchaField';

/** A code that a browser kept beside the password would be no second factor any more. */
const secret = <T extends object>(
  model: T,
  member: keyof T & string,
  label: string,
  kind: 'new-password' | 'current-password' | 'off' = 'current-password',
  longest?: number,
) => html`<label
  class="named"
>
  ${label}
  <input
    class="input"
    type="password"
    autocomplete=${kind}
    maxlength=${longest ?? nothing}
    ${field(model, member)}
  />
</label>`;

export const changePassword = (model: fn_ChangePasswordModel) => {
  const isRefusable = model.newPassword !== '' && !model.isNewPasswordGood;
  return html`<form class="page" @submit=${submitted(() => model.ValidateChangePwdReq())}>
    ${secret(model, 'oldPassword', 'Old password')} ${secret(model, 'newPassword', 'New password', 'new-password')}
    <small class="muted">${passwordRule()}</small>
    ${secret(model, 'confirmPassword', 'Confirm password', 'new-password')}
    <button class="main" ?disabled=${model.isSending || isRefusable}>Change password</button>
    <button type="button" class="quiet" @click=${() => model.CancelChangePassword()}>Clear</button>
  </form>`;
};

export const changePTN = (model: fn_ChangePTN) => {
  /** No longer than the login lets him type. */
  const code = (member: 'txtPTN' | 'txtNewPTN' | 'txtConfirmPTN', label: string) =>
    secret(model, member, label, 'off', model.PtnMaxlength);
  return html`<form class="page" @submit=${submitted(() => model.ValidateChangePtn())}>
    ${code('txtPTN', 'Old PTN')} ${code('txtNewPTN', 'New PTN')} ${code('txtConfirmPTN', 'Confirm PTN')}
    ${model.captcha ? captchaField(model.captcha) : nothing}
    <p role="status">${model.ResponseMsg}</p>
    <button class="main" ?disabled=${model.isSending}>Change PTN</button>
    <button type="button" class="quiet" @click=${() => model.ClearFields()}>Clear</button>
  </form>`;
};
