import { search } from 'ionicons/icons';
import { html, nothing } from 'lit-html';
import type { fn_UserSettings, IdentityField, RecoveryKind } from '../../Common/login/ForgottenPassword';
import type { ForgotPasswordScope } from '../../Controllers/login/ctrl_ForgetPassword';
import { submitted } from '../../directives/submitted';
import { addIcons, barButton, dropdown, field, placeholder, titleBar } from '../../framework';
import { captchaField } from './captchaField';
import './signIn.css';

addIcons({ search });

export const ForgotPassword = (scope: ForgotPasswordScope) => {
  const { forgotObj: model } = scope;
  return html`
    ${titleBar('', { end: barButton('Search', 'search', scope['goSymbolLookUp']) })}
    <ion-content>
      ${
        model.form === 'loading'
          ? placeholder('loading')
          : model.form === 'failed'
            ? placeholder('failed', 'The form could not be loaded.', {
                text: 'Try again',
                run: () => void model.GetForgotPasswordParam(),
              })
            : form(model)
      }
    </ion-content>
  `;
};

const form = (model: fn_UserSettings) => html`
  <form class="page sign-in" @submit=${submitted(() => model.ValidateForgotPwdReq())}>
    <h1>Forgot Password</h1>
    <div class="choice" role="group" aria-label="What do you need?">
      ${kind(model, 'ResetPassword', 'Reset')} ${model.IsUnlock ? kind(model, 'UnlockAccount', 'Unlock') : nothing}
      ${model.Is2FA ? kind(model, '2FA', '2FA') : nothing}
    </div>
    <label class="named">
      User id
      <input
        class="input capitals"
        autocomplete="username"
        autocapitalize="characters"
        spellcheck="false"
        ${field(model, 'UserId')}
      />
    </label>
    ${
      model.DisplayGroupId
        ? html`<label class="named">Group id <input class="input capitals" ${field(model, 'GroupId')} /></label>`
        : nothing
    }
    ${model.identity.map(identityField)}
    ${
      model.questionCaption === undefined
        ? nothing
        : html`<div class="named">
              ${model.questionCaption}
              ${dropdown(model, 'SecretQuestionCode', { data: model.Questions, label: model.questionCaption })}
            </div>
            <label class="named">
              Secret answer
              <input class="input" type="password" autocomplete="off" ${field(model, 'SecretAnswer')} />
            </label>`
    }
    ${
      model.ShowOption
        ? html`<div class="named" role="group" aria-labelledby="recovery-options">
            <span id="recovery-options">Options</span>
            <label class="tick"><input type="checkbox" ${field(model, 'PwdOptn')} />Password</label>
            <label class="tick"><input type="checkbox" ${field(model, 'PTNOptn')} />PTN</label>
          </div>`
        : nothing
    }
    ${model.captcha ? captchaField(model.captcha) : nothing}
    ${model.ResponseMsg ? html`<p class="answer" role="status">${model.ResponseMsg}</p>` : nothing}
    <button class="main" ?disabled=${model.isSending}>Submit</button>
    <button type="button" class="quiet" @click=${() => model.ClearFields()}>Clear</button>
  </form>
`;

const kind = (model: fn_UserSettings, value: RecoveryKind, label: string) => html`<button
  type="button"
  aria-pressed=${model.ForgotPasswordType === value}
  @click=${() => model.choose(value)}
>
  ${label}
</button>`;

const identityField = (identity: IdentityField) => html`<label class="named">
  ${identity.caption}
  <input class="input ${identity.type === 'P' ? 'capitals' : ''}" autocomplete="off" ${field(identity, 'text')} />
</label>`;
