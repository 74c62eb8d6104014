import { html, nothing } from 'lit-html';
import type { fn_LoginModel } from '../../Common/login/LoginModel';
import { passwordRule } from '../../Common/login/passwordPolicy';
import type { fn_SecondLevelAuthViewModel } from '../../Common/login/SecondLevelAuth';
import type { LoginScope } from '../../Controllers/login/ctrl_Login';
import { submitted } from '../../directives/submitted';
import { takesFocus } from '../../directives/takesFocus';
import { field, sentenceCase, titleBar } from '../../framework';
import './signIn.css';

export const Login = (scope: LoginScope) =>
  scope.loginData.Obj2FA ? secondFactor(scope, scope.loginData.Obj2FA) : form(scope, scope.loginData);

const form = (scope: LoginScope, model: fn_LoginModel) => html`
  ${titleBar('Log in', { start: 'menu' })}
  <ion-content>
    <form class="page sign-in" @submit=${submitted(scope.doLogin)}>
      <p>
        ${scope.hasExpired ? 'Your session has ended. Log in to go on.' : 'Trade on NSE, BSE, MCX and NCDEX.'}
      </p>
      <label class="named">
        User id
        <input
          class="input capitals"
          name="username"
          autocomplete="username"
          autocapitalize="characters"
          autocorrect="off" spellcheck="false"
          enterkeyhint="next"
          @keydown=${toPassword}
          ${field(model, 'UserId', { changed: () => model.userChanged() })}
        />
      </label>
      ${password(model, 'UserPassword', 'Password', 'current-password')}
      ${
        model.isNewPasswordVisible
          ? html`${password(model, 'NewPassword', 'New password', 'new-password')}
              <small class="muted">${passwordRule()}</small>
              ${password(model, 'ConfirmPassword', 'New password again', 'new-password')}`
          : nothing
      }
      <button class="main" ?disabled=${model.isLoginEnabled}>
        ${model.isLoginEnabled ? 'Logging in …' : model.isNewPasswordVisible ? 'Change and log in' : 'Log in'}
      </button>
      <div class="links">
        <button type="button" class="quiet" @click=${scope.callFP}>Forgot password</button>
        ${
          model.IsChangePwdMandatory
            ? nothing
            : html`<button type="button" class="quiet" @click=${() => model.toggleNewPassword()}>
                ${sentenceCase(model.ChangeText)}
              </button>`
        }
        <button type="button" class="quiet" @click=${scope.PageNavtoGuestAcc}>Look around as a guest</button>
        <button type="button" class="quiet" @click=${scope.openAccount}>Open an account</button>
        <button type="button" class="quiet" @click=${scope.callET}>Exchange timings</button>
        <button type="button" class="quiet" @click=${scope.callMD}>Memberships</button>
      </div>
    </form>
  </ion-content>
`;

/** Enter in the user id leads on, not to the complaint that there is no password yet. */
function toPassword(event: KeyboardEvent): void {
  const input = event.target as HTMLInputElement;
  const next = input.form?.querySelector<HTMLInputElement>('[type="password"]');
  if (event.key !== 'Enter' || !next || next.value) return;
  event.preventDefault();
  next.focus();
}

const password = (
  model: fn_LoginModel,
  member: 'UserPassword' | 'NewPassword' | 'ConfirmPassword',
  label: string,
  kind: 'current-password' | 'new-password',
) => html`<label class="named">
  ${label}
  <input class="input" type="password" autocomplete=${kind} ${field(model, member)} />
</label>`;

const secondFactor = (scope: LoginScope, model: fn_SecondLevelAuthViewModel) => html`
  ${titleBar('Confirm your login', { start: 'back', back: scope.backToLogin })}
  <ion-content>
    <form class="page sign-in" @submit=${submitted(() => model.AuthenticateClick())}>
      ${model.ECipherMsg ? html`<p role="status">${model.ECipherMsg}</p>` : nothing}
      <label class="named">
        ${model.SecondLevelCaption}
        <input
          class="input"
          type=${model.isSecret ? 'password' : 'text'}
          autocomplete=${model.isSecret ? 'off' : 'one-time-code'}
          autocapitalize="none"
          maxlength=${model.SecondLevelTokenLength}
          ${takesFocus()}
          ${field(model, 'OTPToken')}
        />
      </label>
      ${model.OTPMsg ? html`<p class="wrong" role="alert">${model.OTPMsg}</p>` : nothing}
      <button class="main" ?disabled=${model.isChecking || model.IsValid}>${model.AuthenticateCaption}</button>
      ${
        model.ShowRegenerateCipher
          ? html`<button
              type="button"
              class="quiet"
              ?disabled=${!model.RegenerateEnabled}
              @click=${() => void model.RegenerateCipherClick()}
            >
              ${model.RegenerateCipherText || model.RegCipherText}
            </button>`
          : nothing
      }
      ${model.ShowCipherDisclaimer ? html`<p>The terms and conditions of your broker apply to ciphers.</p>` : nothing}
      <button type="button" class="quiet" @click=${scope.backToLogin}>${sentenceCase('Back to Login')}</button>
    </form>
  </ion-content>
`;
