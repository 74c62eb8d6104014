import { html, nothing } from 'lit-html';
import type { Captcha } from '../../Common/login/captcha';
import { field } from '../../framework';
import './captchaField.css';

/** The server's picture, and a field for what the client reads there. */
export const captchaField = (captcha: Captcha) => html`<div class="captcha">
  ${captcha.picture ? html`<img src=${captcha.picture} alt="Characters to copy" />` : nothing}
  <button type="button" class="quiet" title="Refresh" @click=${() => void captcha.renew()}>Other characters</button>
  <label class="named">
    Captcha value
    <input
      class="input"
      autocomplete="off"
      autocapitalize="characters"
      autocorrect="off" spellcheck="false"
      ${field(captcha, 'answer')}
    />
  </label>
</div>`;
