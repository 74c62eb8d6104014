import { Global } from '../Global';
import { ScenaGlobal } from '../ScenaGlobal';

/** Where the application stands for whoever is not logged in: the quick tour once on each device, then the market. */
export function openGuestStart(): Promise<boolean> {
  const { LocalStorage, RootScope, State, scenaHistory } = ScenaGlobal;
  LocalStorage.set('GuestRegister', '1');
  RootScope['isMenuVisible'] = true;
  scenaHistory.nextViewOptions({ historyRoot: true });
  if (LocalStorage.get('Walkthrough', Global.QuickTourInfo) !== '0')
    return State.go('Main.MarketMain', {}, { reload: true });
  Global.QuickTourInfo = '1';
  LocalStorage.set('Walkthrough', '1');
  return State.go('Main.QuickTour');
}
