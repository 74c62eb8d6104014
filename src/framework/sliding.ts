import { html, noChange, nothing, type TemplateResult } from 'lit-html';
import { DrawnElement, define } from './element';
import { focused, focusOn, returnTo, stepAlong } from './focus';
import { swipe } from './gestures';
import { passOverDoubleTap } from './layers';
import { howToScroll } from './motion';
import { page } from './page';
import { toMiddle } from './scrolling';
import type { Drawer, SlideBox } from './types';

export interface SlideBoxOptions {
  handle: string;
  /** Each is drawn while it is shown, and once when it comes near. */
  pages: (() => unknown)[];
  /** Texts of a tab strip above the pages. */
  tabs?: string[];
  /** Reports each move, by swipe, tab or program; not the first page when the box is made. */
  moved?: (index: number) => void;
  /** False: the client cannot swipe from page to page. */
  swipe?: boolean;
  /** The page shown first. */
  start?: number;
}

const SETTLED_MS = 90;

class SlideBoxElement extends DrawnElement<SlideBoxOptions> implements SlideBox {
  private at = -1;
  private readonly visited = new Set<number>();
  private swiping = false;
  /** What the client sees first does not wait for the pages beside it. */
  private isFirstDrawn = false;
  /** On its way to the page that a tab or the program has chosen. */
  private steered = false;
  /** As it was put down. */
  private finger?: Touch | undefined;
  private settling = 0;
  private sizes?: ResizeObserver;

  get index(): number {
    return this.at;
  }

  get count(): number {
    return this.options.pages.length;
  }

  override set view(options: SlideBoxOptions) {
    if (this.at < 0) this.at = options.start ?? 0;
    this.at = Math.min(this.at, Math.max(0, options.pages.length - 1));
    super.view = options;
  }

  slide(index: number, animate = true): void {
    if (index === this.at || index < 0 || index >= this.count) return;
    this.arrive(index);
    this.position(animate);
  }

  next(): void {
    this.slide(this.at + 1);
  }

  previous(): void {
    this.slide(this.at - 1);
  }

  /** Finds its place again after its pages or its size have changed. */
  update(): void {
    this.draw();
    this.position(false);
  }

  override connectedCallback(): void {
    super.connectedCallback();
    // in the place of ion-content
    if (this.parentElement?.matches('.screen')) this.role = 'main';
    this.sizes ??= new ResizeObserver(() => this.position(false));
    this.sizes.observe(this);
    if (!this.isFirstDrawn) requestAnimationFrame(() => setTimeout(this.drawBeside));
  }

  private readonly drawBeside = () => {
    this.isFirstDrawn = true;
    this.draw();
  };

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    this.sizes?.disconnect();
  }

  protected template(): unknown {
    const { pages, tabs } = this.options;
    return html`${tabs ? this.strip(tabs) : nothing}
      <div
        class="slides ${this.isFixed ? 'fixed' : ''}"
        @touchstart=${this.touched}
        @touchmove=${this.dragged}
        @touchend=${this.settle}
        @scroll=${this.settle}
      >
        ${pages.map(
          (draw, index) =>
            // the second class lets what is dragged to its edge scroll it
            html`<section
              class="slide ion-content-scroll-host"
              role=${tabs ? 'tabpanel' : nothing}
              aria-label=${tabs?.[index] ?? nothing}
              tabindex="0"
              ?inert=${index !== this.at}
            >${this.content(draw, index)}</section>`,
        )}
      </div>`;
  }

  private strip(tabs: string[]): TemplateResult {
    return html`<div class="tabs" role="tablist" @keydown=${this.stepped}>
      ${tabs.map(
        (tab, index) =>
          html`<button
            role="tab"
            aria-selected=${index === this.at}
            tabindex=${index === this.at ? 0 : -1}
            @click=${() => this.slide(index)}
          >${tab}</button>`,
      )}
    </div>`;
  }

  private readonly stepped = (event: KeyboardEvent) => {
    stepAlong(event);
    if (!event.defaultPrevented) return;
    const tab = document.activeElement!;
    this.slide(Array.from(tab.parentElement!.children).indexOf(tab));
  };

  private content(draw: () => unknown, index: number): unknown {
    const near = this.isFirstDrawn && Math.abs(index - this.at) <= 1;
    if (index !== this.at && !(near && (this.swiping || !this.visited.has(index)))) return noChange;
    this.visited.add(index);
    return draw();
  }

  private get isFixed(): boolean {
    return !(this.options.swipe ?? true);
  }

  private get strips(): HTMLElement | null {
    return this.querySelector(':scope > .slides');
  }

  private position(animate: boolean): void {
    const slides = this.strips;
    if (!slides || slides.clientWidth === 0) return;
    const left = this.at * slides.clientWidth;
    if (Math.abs(slides.scrollLeft - left) > 1) {
      this.steered = true;
      slides.scrollTo({ left, behavior: howToScroll(animate) });
    }
    const tab = this.querySelector(':scope > .tabs > [aria-selected="true"]');
    if (tab) toMiddle(tab);
  }

  private readonly touched = {
    // a list in a page starts to scroll without waiting for this
    passive: true,
    handleEvent: ({ touches: [finger] }: TouchEvent) => {
      if (this.isFixed) return;
      this.finger = finger;
      this.swiping = true;
      this.draw();
    },
  };

  /** A tap leads to no other page, nor does who scrolls up or down: one that was chosen still comes to its place. */
  private readonly dragged = {
    passive: true,
    handleEvent: ({ touches: [finger] }: TouchEvent) => {
      if (!finger || !this.finger) return;
      const { clientX, clientY } = this.finger;
      if (Math.abs(finger.clientX - clientX) > Math.abs(finger.clientY - clientY)) this.steered = false;
    },
  };

  private readonly settle = () => {
    clearTimeout(this.settling);
    this.settling = window.setTimeout(this.settled, SETTLED_MS);
  };

  private readonly settled = () => {
    const slides = this.strips;
    if (!slides || slides.clientWidth === 0) return;
    this.swiping = false;
    // The browser has brought something into view that it took for hidden.
    if (this.isFixed) return this.position(false);
    const index = Math.round(slides.scrollLeft / slides.clientWidth);
    // a busy phone stands still half way
    if (index !== this.at && this.steered) return this.position(true);
    this.steered = false;
    if (index === this.at) return;
    this.arrive(index);
    this.position(true);
  };

  private arrive(index: number): void {
    this.at = index;
    this.options.moved?.(index);
    this.draw();
    page().redraw();
  }
}

define('slide-box', SlideBoxElement);

/** Pages side by side, with a tab strip when `tabs` are given. */
export const slideBox = (options: SlideBoxOptions): TemplateResult =>
  html`<slide-box data-handle=${options.handle} .view=${options}></slide-box>`;

export interface DrawerOptions {
  handle: string;
  side: 'left' | 'right' | 'top' | 'bottom';
  /** Drawn while the drawer is open. */
  content: () => unknown;
  /** Shown with a close button above the content. */
  title?: string;
  /** Says each time whether it is open now. */
  moved?: (open: boolean) => void;
}

const DRAWER_BACK = 150;

class DrawerElement extends DrawnElement<DrawerOptions> implements Drawer {
  private release?: () => void;
  private isEmpty = true;

  get isOpen(): boolean {
    return this.release !== undefined;
  }

  get offset(): number {
    const panel = this.querySelector<HTMLElement>(':scope > .drawer-panel');
    if (!this.isOpen || !panel) return 0;
    return this.options.side === 'left' || this.options.side === 'right'
      ? panel.offsetWidth
      : panel.offsetHeight;
  }

  readonly open = (): void => {
    if (this.isOpen) return;
    const endBack = page().back.register(DRAWER_BACK, this.close);
    const endMoves = page().onChanged(this.close);
    const showRest = this.hideRest();
    this.release = () => {
      endBack();
      endMoves();
      showRest();
    };
    passOverDoubleTap(this);
    this.isEmpty = false;
    this.moved(true);
    focusOn(this.querySelector(':scope > .drawer-panel'));
  };

  readonly close = (): void => {
    if (!this.release) return;
    this.release();
    this.release = undefined;
    this.moved(false);
    void this.empty();
  };

  /** What it showed goes once it is out of sight: the next client may stand here then. */
  private async empty(): Promise<void> {
    const panel = this.querySelector(':scope > .drawer-panel');
    await Promise.allSettled(panel?.getAnimations().map(({ finished }) => finished) ?? []);
    if (this.isOpen) return;
    this.isEmpty = true;
    this.draw();
  }

  readonly toggle = (): void => {
    if (this.isOpen) this.close();
    else this.open();
  };

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    this.release?.();
    this.release = undefined;
  }

  protected template(): unknown {
    const { side, title, content } = this.options;
    this.classList.toggle('open', this.isOpen);
    return html`<div class="drawer-shade" @click=${this.close}></div>
      <div
        class="drawer-panel ${side}"
        role="dialog"
        aria-modal="true"
        aria-label=${title ?? 'Menu'}
        tabindex="-1"
        ?inert=${!this.isOpen}
        ${side === 'left' || side === 'right' ? swipe(side, this.close) : nothing}
      >
        ${title ? html`<div class="drawer-title"><h2>${title}</h2><button class="close" aria-label="Close" @click=${this.close}><ion-icon name="close"></ion-icon></button></div>` : nothing}
        ${this.isOpen ? content() : this.isEmpty ? nothing : noChange}
      </div>`;
  }

  /** What the drawer covers takes no keys; the result gives them back, and the focus to where it was. */
  private hideRest(): () => void {
    const before = focused();
    const rest = Array.from(this.parentElement!.children).filter(
      (element): element is HTMLElement =>
        element.localName !== this.localName && !(element as HTMLElement).inert,
    );
    for (const element of rest) element.inert = true;
    return () => {
      for (const element of rest) element.inert = false;
      returnTo(before);
    };
  }

  private moved(open: boolean): void {
    this.options.moved?.(open);
    this.draw();
    page().redraw();
  }
}

define('slide-drawer', DrawerElement);

/** A panel that slides over the screen from one side; a tap beside it, the back key and a move close it. */
export const drawer = (options: DrawerOptions): TemplateResult =>
  html`<slide-drawer data-handle=${options.handle} .view=${options}></slide-drawer>`;
