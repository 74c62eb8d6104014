import { html, nothing } from 'lit-html';
import { Global } from '../Common/Global';
import { maySee } from '../Common/maySee';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import type { fn_Scrip } from '../Trading/scrips/scrip';

/** Tell me when it reaches a price. A guest is asked to log in, whatever the scrip. */
export function openAlert(scrip: fn_Scrip): void {
  if (Global.User.QCToken === '') Global.Popup.showConfirmAction();
  else void open(scrip, async () => (await import('../Controllers/alerts/alertDialog')).setAlert);
}

export const openDepth = (scrip: fn_Scrip): void =>
  void open(scrip, async () => (await import('./depthPopup')).ShowPopUpForMarketDepth);

/** Nothing for a guest whose broker doesn't show him any. */
export const depthButton = (run: () => void): unknown =>
  maySee('CLRA_B5_ALLOWED') ? html`<button @click=${run}>Depth</button>` : nothing;

export const openWatchLists = (scrip: fn_Scrip): void =>
  void open(scrip, async () => {
    const { ShowPopUpForWatchList } = await import('./addToWatchList');
    return (known) => void ShowPopUpForWatchList(ScenaGlobal.RootScope, known);
  });

/** Its code comes with the first tap, and with it the broker's record of what a content vendor has listed. */
async function open(scrip: fn_Scrip, load: () => Promise<(scrip: fn_Scrip) => void>): Promise<void> {
  const popup = await ScenaGlobal.State.loadHere(async () => {
    const [show, { awaitRecord }] = await Promise.all([load(), import('../Services/content/vendorScrip')]);
    const known = await awaitRecord(scrip);
    return known && (() => show(known));
  });
  popup?.();
}
