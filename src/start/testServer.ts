import { alert } from '../Common/alerts';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { type AddressScope, UAT } from '../templates/shell/UAT';

const KEY = 'UAT';
const SETTLE_MS = 1000;

/** In a test build: the address that was given once, or the client's answer. */
export async function askForServer(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, SETTLE_MS));
  ScenaGlobal.UAT_URL = localStorage.getItem(KEY) || (await enteredAddress());
}

function enteredAddress(): Promise<string> {
  return new Promise((resolve) => {
    const scope = ScenaGlobal.RootScope.child<AddressScope>({
      address: '',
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
