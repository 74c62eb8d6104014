import { alert } from '../Common/alerts';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { callForDevice } from '../Common/service';
import { type AddressScope, UAT } from '../templates/shell/UAT';

const KEY = 'UAT';
const SETTLE_MS = 1000;
const ANSWER_MS = 10_000;

const pause = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/** In a test build: the address that was given once, or the client's answer. */
export async function askForServer(): Promise<void> {
  await pause(SETTLE_MS);
  const known = localStorage.getItem(KEY) ?? '';
  ScenaGlobal.UAT_URL = known && (await leadsSomewhere(known)) ? known : await enteredAddress(known);
}

/** A slow server is one, and without a network nothing can be said of any. */
async function leadsSomewhere(address: string): Promise<boolean> {
  const asked = callForDevice(address + Global.URL_TESSVALWCF, 'GetModuleVersionInfoForApps');
  const answer = await Promise.race([asked, pause(ANSWER_MS)]);
  return answer?.outcome !== 'failed';
}

function enteredAddress(known: string): Promise<string> {
  return new Promise((resolve) => {
    const scope = ScenaGlobal.RootScope.child<AddressScope>({
      address: known,
      save() {
        if (scope.address === '') return alert('Please Enter Url');
        const address = scope.address.replace(/\/?$/, '/');
        localStorage.setItem(KEY, address);
        dialog.remove();
        resolve(address);
      },
      close: () => dialog.hide(),
    });
    const dialog = ScenaGlobal.ModalDialog.create({ template: UAT, scope, animation: 'up' });
    dialog.show();
  });
}
