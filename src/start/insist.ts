import { html } from 'lit-html';
import { guardedAsync } from '../Common/failures';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { device } from '../device';

let question: Promise<void> | undefined;

/** Carries out a step of the start until it succeeds. Steps that fail together share one dialog. */
export async function insist(what: string, attempt: () => Promise<boolean>): Promise<void> {
  while (!(await guardedAsync(what, 'Start', false, attempt))) {
    question ??= askAfterFailure().finally(() => {
      question = undefined;
    });
    await question;
  }
}

const askAfterFailure = () =>
  device.network.online === false
    ? askToRetry('No internet connection', 'Check your connection and try again.')
    : askToRetry("Our servers can't be reached", 'Try again in a few minutes.');

/** Settles when the client, or the returning network, wants to go on. */
export async function askToRetry(title: string, text: string): Promise<void> {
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
      template: () => html`${text}`,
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
