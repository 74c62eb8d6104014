import { html } from 'lit-html';
import { fetchWithin } from '../device/fetchWithin';
import type { PopupService, ScreenScope, ToastService } from './types';

/** What a new start of the application means to the client at the moment. */
export interface NewStart {
  /** Not while something is under way whose end he has to hear. */
  isPossible(): boolean;
  warning(): string;
}

const ANSWER_MS = 5000;

/** Where the application came from. Without an answer a new start would end on a page of the browser's own. */
const isReachable = (): Promise<boolean> =>
  fetchWithin(document.baseURI, ANSWER_MS, { cache: 'no-store' }, async ({ ok }) => ok).catch(() => false);

/**
 * Tells of code that could not be loaded. A network comes back; the files of a version that is gone never do, and
 * browsers remember some that were lost. So whoever meets it again is asked whether to load the application anew.
 */
export class LostCode {
  private isAgain = false;
  private isAsking = false;

  constructor(
    private readonly Popup: Pick<PopupService, 'show'>,
    private readonly scope: ScreenScope,
    private readonly toasts: ToastService,
    private readonly newStart: NewStart,
  ) {}

  /** What is missing in a place that says so itself needs the question alone. */
  readonly tell = async (what: string, isSaid = false): Promise<void> => {
    const mayHelp = this.isAgain && (await isReachable());
    this.isAgain = true;
    if (this.isAsking) return;
    if (!mayHelp || !this.newStart.isPossible()) {
      if (!isSaid) this.toasts.showToastMessage(`${what} could not be loaded. Try again.`);
      return;
    }
    this.isAsking = true;
    const question = this.Popup.show({
      title: 'Load the application anew?',
      template: () => html`${what} could not be loaded. ${this.newStart.warning()}`,
      scope: this.scope,
      buttons: [{ text: 'Not now' }, { text: 'Load anew', action: () => location.reload() }],
      cssClass: 'message',
    });
    await question.closed;
    this.isAsking = false;
  };
}
