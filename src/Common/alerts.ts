import type { OpenPopup } from '../framework/types';
import { tellLasting } from './attempt';
import { Global } from './Global';

/** Shows a message and goes on at once; `closed` runs after the client's OK. */
export function alert(message: unknown, closed?: () => void): void {
  Global.Popup.showAlert(Global.AppMsgBoxTitle, message, closed);
}

/** Asks a question and goes on at once; the answer is the handler that runs. */
export function confirm(message: unknown, yes?: () => void, no?: () => void): OpenPopup {
  return Global.Popup.showConfirm(Global.AppMsgBoxTitle, message, yes, no);
}

export const NO_ANSWER = 'No answer from the server. Try again.';

/** For whoever waits for an answer that does not come. */
export function tellNoAnswer(): void {
  Global.ToastMessage.showToastMessage(NO_ANSWER);
}

/**
 * A new password or PTN may hold already: whoever tries the old one again and again locks his account. He may
 * read this on the login screen.
 */
export function tellUnknownSecret(name: 'password' | 'PTN', outcome: string): void {
  if (outcome === 'offline' || outcome === 'unsendable') tellNoAnswer();
  else if (outcome === 'expired') tellLasting(`Your session had ended: your ${name} was not changed.`);
  else tellLasting(`No answer came. Your new ${name} may be valid already: log in with the new one first.`);
}
