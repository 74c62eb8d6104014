import { html, nothing } from 'lit-html';
import type { GuestScope } from '../../Controllers/login/ctrl_GuestLogin';
import { submitted } from '../../directives/submitted';
import { takesFocus } from '../../directives/takesFocus';
import { barButton, field, titleBar } from '../../framework';
import { callNumber } from '../../Services/outsideApps';
import './signIn.css';

/** Asks a guest for the code that was sent to his number. */
export const OTPAuthentication = ({ GuestObj: model }: GuestScope) => html`
  ${titleBar('Confirm your number', {
    start: 'none',
    end: barButton('Close', 'close', () => model.CloseOTPPopup()),
  })}
  <ion-content>
    <form class="page sign-in" @submit=${submitted(() => void model.ValidateOTP())}>
      <label class="named">
        <span>Code from your message</span>
        <input
          class="input"
          aria-invalid=${model.isCodeWrong}
          aria-describedby="code-news"
          inputmode="numeric"
          autocomplete="one-time-code"
          maxlength="6"
          ${takesFocus()}
          ${field(model, 'OTPToken')}
        />
      </label>
      <p id="code-news" role="status" class=${model.isCodeWrong ? 'wrong' : ''}>${model.lblOTPMessage}</p>
      <button class="main" ?disabled=${model.isSending}>Submit</button>
      <button
        type="button"
        class="quiet"
        ?disabled=${model.isSending || model.TimerValue > 0}
        @click=${() => void model.ResendOTP()}
      >
        ${model.TimerValue > 0 ? `Resend in ${model.TimerValue} s` : 'Resend'}
      </button>
      ${
        model.PhoneNoCC
          ? html`<button type="button" class="quiet" @click=${() => callNumber(model.PhoneNoCC)}>
              Call us: ${model.PhoneNoCC}
            </button>`
          : nothing
      }
    </form>
  </ion-content>
`;
