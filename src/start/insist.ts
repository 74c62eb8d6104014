import { html } from 'lit-html';
import { guardedAsync } from '../Common/failures';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { device } from '../device';

/** What could not be had, while the client is being asked. */
const missing: string[] = [];
let question: Promise<void> | undefined;

/** Carries out a step of the start until it succeeds. Steps that fail together share one dialog. */
export async function insist(what: string, attempt: () => Promise<boolean>): Promise<void> {
  while (!(await guardedAsync(what, 'Start', false, attempt))) {
    missing.push(what);
    ScenaGlobal.RootScope.refresh();
    question ??= askToRetry('Could not reach the server', () => {
      return `Still missing: ${missing.join(', ')}. Check your connection and try again.`;
    }).then(() => {
      missing.length = 0;
      question = undefined;
    });
    await question;
  }
}

/** Settles when the client, or the returning network, wants to go on. */
export async function askToRetry(title: string, text: () => string): Promise<void> {
  for (;;) {
    let leaves = false;
    const exit = () => {
      leaves = true;
      device.life.exit();
    };
    // This dialog says it as well.
    ScenaGlobal.NetWorkCheck.closeNotice();
    const dialog = Global.Popup.show({
      title,
      template: () => html`${text()}`,
      scope: ScenaGlobal.RootScope,
      buttons: [{ text: 'Exit', action: exit }, { text: 'Retry' }],
      cssClass: 'message',
    });
    const unwatch = device.network.watch((online) => online && dialog.close());
    await dialog.closed;
    unwatch();
    if (!leaves) return;
    // Where the platform ends no application, the client is still here and may go on.
    await new Promise((resolve) => setTimeout(resolve, 1000));
  }
}
