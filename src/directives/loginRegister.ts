// No screen uses this yet: what a guest finds in the place of something for clients.
import { html, type TemplateResult } from 'lit-html';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { device } from '../device';

export const loginRegister = (): TemplateResult => html`<div class="placeholder denied">
  <ion-icon name="lock-closed-outline" aria-hidden="true"></ion-icon>
  <p>You are not sign in.<br />Please sign in if you want to use this feature.</p>
  <button class="main" @click=${loginClick}>Log in</button>
  <p>Want to create an account with us?</p>
  <button class="quiet" @click=${CreateAccClick}>Open an account</button>
</div>`;

function loginClick(): void {
  ScenaGlobal.SharedObject = null;
  void ScenaGlobal.State.go('Main.Login');
}

function CreateAccClick(): void {
  ScenaGlobal.SharedObject = null;
  const address = Global.dConfigMaster['CLRA_OPEN_ACCOUNT_URL'];
  if (address) device.pages.open(address, { addressBar: true });
  else void ScenaGlobal.State.go('Main.CreateAccount');
}
