import { Global } from './Global';

/** Shows a message and goes on at once; `closed` runs after the client's OK. */
export function alert(message: unknown, closed?: () => void): void {
  Global.Popup.showAlert(Global.AppMsgBoxTitle, message, closed);
}

/** Asks a question and goes on at once; the answer is the handler that runs. */
export function confirm(message: unknown, yes?: () => void, no?: () => void): void {
  Global.Popup.showConfirm(Global.AppMsgBoxTitle, message, yes, no);
}

/** For whoever waits for an answer that does not come. */
export function tellNoAnswer(): void {
  Global.ToastMessage.showToastMessage('No answer from the server. Please try again.');
}
