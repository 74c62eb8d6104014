import { html, nothing, render } from 'lit-html';
import { focused } from './focus';
import { POPUP_BACK } from './popups';
import type { BackButtonService, ProgressService } from './types';

const HIDES_ITSELF_MS = 50000;

export interface AutoLoginMark {
  /** An automatic login is under way and has not shown its loader yet. */
  isSet(): boolean;
  clear(): void;
}

/** The one busy indication of the application. */
export class ShowLoading implements ProgressService {
  private limit: ReturnType<typeof setTimeout> | undefined;
  private releaseBack = () => {};
  private used: Element | null = null;
  private under: readonly Element[] = [];

  constructor(
    private readonly place: HTMLElement,
    private readonly autoLogin: AutoLoginMark,
    private readonly back: BackButtonService,
    /** Where questions and dialogs stand. */
    private readonly layers: Element,
  ) {
    place.role = 'status';
  }

  /** It stands over what was open when it came, and under what the client has opened since. */
  giveWay(): void {
    const isCovered = Array.from(this.layers.children).some((layer) => !this.under.includes(layer));
    this.place.classList.toggle('covered', isCovered);
  }

  showLoader(duration?: number, cssClass?: string): void {
    if (this.autoLogin.isSet()) {
      this.showAutoLoginLoader(duration, cssClass);
      this.autoLogin.clear();
      return;
    }
    this.show(html`<div class="loader"><span class="spinner" role="img" aria-label="Loading"></span></div>`);
    this.limit = setTimeout(() => this.hideLoader(), HIDES_ITSELF_MS);
    // his eye is on the button that he has pressed
    this.used = focused();
    this.used?.setAttribute('aria-busy', 'true');
  }

  hideLoader(): void {
    this.show(nothing);
  }

  showAutoLoginLoader(_duration?: number, cssClass = 'reconnecting1'): void {
    this.show(
      html`<div class="layer shade">
        <div class="loader ${cssClass}"><span class="spinner"></span>Connecting... Please wait.</div>
      </div>`,
    );
    // What lies behind the shade is out of reach.
    this.releaseBack = this.back.register(POPUP_BACK, () => {});
  }

  hideAutoLoginLoader(): void {
    this.hideLoader();
    this.autoLogin.clear();
  }

  private show(content: unknown): void {
    clearTimeout(this.limit);
    this.releaseBack();
    this.used?.removeAttribute('aria-busy');
    render(content, this.place);
    this.under = Array.from(this.layers.children);
    this.giveWay();
  }
}
