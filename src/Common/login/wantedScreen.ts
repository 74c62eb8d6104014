import { ScenaGlobal } from '../ScenaGlobal';

/** What sent a guest to log in, and opens for him afterwards: a screen, or the order of a recommendation. */
export function wantedScreen(): string {
  return ScenaGlobal.RedirectState === 'Main.BigSavings' ? '' : ScenaGlobal.RedirectState;
}

export function orderWaits(): boolean {
  const waiting = ScenaGlobal.SharedObject;
  return typeof waiting === 'string' && waiting.startsWith('11=');
}

const LOGIN_SCREENS = ['Main.Login', 'Main.ForgotPassword'];

/** Whoever goes elsewhere without having logged in does not want it any more. */
export function forgetWish(goesTo: string): void {
  if (LOGIN_SCREENS.includes(goesTo)) return;
  ScenaGlobal.RedirectState = '';
  if (orderWaits()) ScenaGlobal.SharedObject = null;
}
