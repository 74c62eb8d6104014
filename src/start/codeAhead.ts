import { Global } from '../Common/Global';
import { findScreen } from '../screens';
import { expectsQuickTour } from './deviceRegistration';
import { expectedState } from './screenStates';

/** The code of the first screen loads while the server answers. */
export function loadFirstScreen(isKnownHere: boolean): void {
  loadAhead('Main');
  loadAhead(!isKnownHere ? 'Main.GuestAccount' : expectsQuickTour() ? 'Main.QuickTour' : 'Main.MarketMain');
}

/** Long enough for the prices of the screen that the client reads meanwhile. */
const READS_MS = 1500;
const LEADS_TO_ORDERS = ['Main.MarketMain', 'Main.WatchList', 'Main.QuoteDetails'];

/** A client's next tap is often "Buy": the form is there before it. */
export function loadNextScreen(current: string): void {
  if (Global.User.QCToken === '' || !LEADS_TO_ORDERS.includes(current)) return;
  setTimeout(() => loadAhead('Main.OrderEntry'), READS_MS);
}

function loadAhead(name: string): void {
  const state = expectedState(name);
  const parts = state && findScreen(state);
  // What cannot be loaded now is loaded, and reported, when the screen opens.
  parts?.controller().catch(() => {});
  parts?.template().catch(() => {});
}
