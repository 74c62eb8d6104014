import { searchOutline } from 'ionicons/icons';
import { html, nothing } from 'lit-html';
import { Global } from '../../Common/Global';
import type { fn_UserSettings, IdentityField, RecoveryKind } from '../../Common/login/ForgottenPassword';
import type { ForgotPasswordScope } from '../../Controllers/login/ctrl_ForgetPassword';
import { submitted } from '../../directives/submitted';
import {
  addIcons,
  barButton,
  choice,
  dropdown,
  field,
  named,
  placeholder,
  sentenceCase,
  titleBar,
} from '../../framework';
import { captchaField } from './captchaField';
import './signIn.css';

addIcons({ searchOutline });

export const ForgotPassword = (scope: ForgotPasswordScope) => {
  const { forgotObj: model } = scope;
  return html`
    ${titleBar('Forgot password', { end: barButton('Search', 'search-outline', scope['goSymbolLookUp']) })}
    <ion-content>
      ${
        model.form === 'loading'
          ? placeholder('loading')
          : model.form === 'failed'
            ? placeholder('failed', 'The form could not be loaded', {
                text: 'Try again',
                run: () => void model.GetForgotPasswordParam(),
              })
            : form(model)
      }
    </ion-content>
  `;
};

const KINDS: { Name: string; Value: RecoveryKind }[] = [
  { Name: 'Reset', Value: 'ResetPassword' },
  { Name: 'Unlock', Value: 'UnlockAccount' },
  { Name: '2FA', Value: '2FA' },
];

const isOffered = ({ IsUnlock, Is2FA }: fn_UserSettings, kind: RecoveryKind) =>
  kind === 'UnlockAccount' ? IsUnlock : kind === '2FA' ? Is2FA : true;

const caption = (key: string, otherwise: string) => sentenceCase(Global.dConfigMaster[key] || otherwise);

const form = (model: fn_UserSettings) => html`
  <form class="page sign-in" @submit=${submitted(() => model.ValidateForgotPwdReq())}>
    ${choice({
      label: 'What do you need?',
      values: KINDS.filter(({ Value }) => isOffered(model, Value)),
      chosen: model.ForgotPasswordType,
      choose: (kind) => model.choose(kind),
    })}
    <label class="named">
      ${caption('USERID_CAPTION', 'User id')}
      <input
        class="input capitals"
        autocomplete="username"
        autocapitalize="characters"
        autocorrect="off" spellcheck="false"
        ${field(model, 'UserId')}
      />
    </label>
    ${
      model.DisplayGroupId
        ? html`<label class="named">${caption('GROUPID_CAPTION', 'Group id')} <input class="input capitals" autocapitalize="characters" autocorrect="off" spellcheck="false" ${field(model, 'GroupId')} /></label>`
        : nothing
    }
    ${model.identity.map(identityField)}
    ${
      model.questionCaption === undefined
        ? nothing
        : html`${named(
            model.questionCaption,
            dropdown(model, 'SecretQuestionCode', { data: model.Questions, label: model.questionCaption }),
          )}
            <label class="named">
              Secret answer
              <input class="input" type="password" autocomplete="off" ${field(model, 'SecretAnswer')} />
            </label>`
    }
    ${
      model.ShowOption
        ? named(
            'Options',
            html`<label class="tick"><input type="checkbox" ${field(model, 'PwdOptn')} />Password</label>
              <label class="tick"><input type="checkbox" ${field(model, 'PTNOptn')} />PTN</label>`,
          )
        : nothing
    }
    ${model.captcha ? captchaField(model.captcha) : nothing}
    ${model.ResponseMsg ? html`<p class="answer" role="status">${model.ResponseMsg}</p>` : nothing}
    <button class="main" ?disabled=${model.isSending}>Submit</button>
    <button type="button" class="quiet" @click=${() => model.ClearFields()}>Clear</button>
  </form>
`;

const identityField = (identity: IdentityField) => html`<label class="named">
  ${identity.caption}
  <input class="input ${identity.type === 'P' ? 'capitals' : ''}" autocomplete="off" autocapitalize="off" autocorrect="off" spellcheck="false" ${field(identity, 'text')} />
</label>`;
