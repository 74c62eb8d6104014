import { html } from 'lit-html';
import type { GuestScope } from '../../Controllers/login/ctrl_GuestLogin';
import { submitted } from '../../directives/submitted';
import { field, titleBar } from '../../framework';
import './signIn.css';

interface GuestForm {
  title: string;
  text: string;
  button: string;
  send: () => void;
  links: [text: string, open: () => void][];
}

const NUMBER = { filter: (text: string) => text.replace(/[^\d+]/g, '') };

/** Three of the guests' screens ask for nothing but a mobile number. */
export const guestForm = (scope: GuestScope, { title, text, button, send, links }: GuestForm) => html`
  ${titleBar(title)}
  <ion-content>
    <form class="page sign-in" @submit=${submitted(send)}>
      <p>${text}</p>
      <div class="beside">
        <label class="named country">
          Country
          <span class="input"
            >+<input inputmode="numeric" maxlength="3" autocomplete="off" ${field(scope.GuestObj, 'CountryCode', NUMBER)}
          /></span>
        </label>
        <label class="named">
          Mobile number
          <input
            class="input"
            type="tel"
            maxlength="20"
            autocomplete="tel-national"
            ${field(scope.GuestObj.UserData, 'mobile', NUMBER)}
          />
        </label>
      </div>
      <button class="main" ?disabled=${scope.GuestObj.isSending}>${button}</button>
      <div class="links">
        ${links.map(([label, open]) => html`<button type="button" class="quiet" @click=${open}>${label}</button>`)}
      </div>
    </form>
  </ion-content>
`;
