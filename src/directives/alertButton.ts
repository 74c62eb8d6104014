import { notificationsOutline } from 'ionicons/icons';
import { html, type TemplateResult } from 'lit-html';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { addIcons } from '../framework';
import type { fn_Scrip } from '../Trading/scrips/scrip';

addIcons({ notificationsOutline });

/** A bell beside a scrip: tell me when it reaches a price. The form loads when it is first opened. */
export const alertButton = (scrip: () => fn_Scrip): TemplateResult =>
  html`<button type="button" aria-label="Set an alert" @click=${() => void openAlert(scrip())}>
    <ion-icon name="notifications-outline" aria-hidden="true"></ion-icon>
  </button>`;

export async function openAlert(scrip: fn_Scrip): Promise<void> {
  const form = await ScenaGlobal.State.loadHere(async () => {
    const [{ setAlert }, { awaitRecord }] = await Promise.all([
      import('../Controllers/alerts/alertDialog'),
      import('../Services/content/vendorScrip'),
    ]);
    // a guest is asked to log in, whatever the scrip
    const known = Global.User.QCToken === '' ? scrip : await awaitRecord(scrip);
    return known && (() => setAlert(known));
  });
  form?.();
}
