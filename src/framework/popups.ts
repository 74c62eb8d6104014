import { html, nothing } from 'lit-html';
import { type Drawing, type Failed, View } from './drawing';
import type { Layers } from './layers';
import { markup } from './markup';
import { nodeOf } from './scope';
import type { OpenPopup, PopupOptions, PopupService, ScreenScope } from './types';

export const POPUP_BACK = 400;

export interface PopupSettings {
  root: ScreenScope;
  layers: Layers;
  drawing: Drawing;
  failed: Failed;
  title: () => string;
  login: () => void;
  /** Whether a tap on the shade may have been meant for what lay there. */
  isMissed: () => boolean;
  /** The device's own alert; false when it has none. */
  nativeAlert?: (text: string, closed: () => void, title: string, button: string) => boolean;
}

interface Question {
  title?: string;
  text: unknown;
  buttons: PopupOptions['buttons'];
  /** What leaving it without a button means. */
  left?: () => void;
  closed?: () => void;
  stays?: boolean;
}

/** Every message and question that a screen or a model shows. */
export class PopupWindow implements PopupService {
  open = 0;
  private readonly messages = new Set<() => void>();
  private made = 0;

  constructor(private readonly settings: PopupSettings) {}

  showAlert(
    _title: unknown,
    text: unknown,
    closed?: () => void,
    stays = false,
    onward?: { text: string; action: () => void },
  ): OpenPopup {
    const buttons = [{ text: 'OK' }, ...(onward ? [onward] : [])];
    return this.ask({ text, buttons, closed, stays });
  }

  showConfirm(
    _title: unknown,
    text: unknown,
    yes?: (() => void) | null,
    no?: (() => void) | null,
    _labels?: unknown,
  ): OpenPopup {
    const refuse = () => no?.();
    return this.ask({
      text,
      buttons: [
        { text: 'No', action: refuse },
        { text: 'Yes', action: () => yes?.() },
      ],
      left: refuse,
    });
  }

  showConfirmExit(title: unknown, yes?: (() => void) | null, no?: (() => void) | null): OpenPopup {
    return this.showConfirm(title, 'Are you sure you want to exit the application?', yes, no);
  }

  showPopup(title: string, view: string, subtitle: string, scope: ScreenScope): OpenPopup {
    const body = () => html`${subtitle ? html`<p>${subtitle}</p>` : nothing}${markup(view)}`;
    return this.raise({ title, buttons: [{ text: 'Cancel' }, { text: 'Save' }] }, scope, body);
  }

  showConfirmAction(): void {
    this.settings.login();
  }

  showAlertAction(title: string, text: unknown, closed: () => void = () => {}): void {
    const { nativeAlert } = this.settings;
    if (nativeAlert?.(String(text ?? ''), closed, title, 'OK')) return;
    this.ask({ title: this.settings.title(), text, buttons: [{ text: 'OK' }], closed });
  }

  show(options: PopupOptions): OpenPopup {
    const { template, scope } = options;
    return this.raise(options, scope, () => template(scope as never));
  }

  dropMessages(): void {
    for (const drop of this.messages) drop();
  }

  private ask({ text, left, closed, stays, ...options }: Question): OpenPopup {
    let isDropped = false;
    const drop = () => {
      isDropped = true;
      popup.close();
    };
    const end = () => {
      this.messages.delete(drop);
      if (!isDropped) closed?.();
    };
    const message = { ...options, cssClass: 'message', closed: end };
    const popup = this.raise(message, this.settings.root, () => markup(text), left);
    if (!stays) this.messages.add(drop);
    return popup;
  }

  private raise(
    options: Omit<PopupOptions, 'template' | 'scope'>,
    scope: ScreenScope,
    body: () => unknown,
    left?: () => void,
  ): OpenPopup {
    const { layers, drawing, failed } = this.settings;
    const { over } = nodeOf(scope).home;
    const layer = document.createElement('div');
    layer.className = 'layer shade';
    layer.classList.toggle('only-shows', options.onlyShows === true);
    const id = `popup-${++this.made}`;
    const press = (action?: () => void) => () => {
      popup.close();
      action?.();
    };
    const template = () => html`<div
      class="popup ${options.cssClass ?? ''}"
      role=${options.buttons ? 'alertdialog' : 'dialog'}
      aria-modal="true"
      aria-labelledby="${id}-title ${options.buttons ? id : ''}"
      aria-describedby=${options.describedBy ?? nothing}
    >
      ${options.title ? html`<h2 id="${id}-title">${options.title}</h2>` : nothing}
      <div class="popup-body" id=${id}>${body()}</div>
      ${
        options.buttons
          ? html`<div class="popup-buttons">
              ${options.buttons.map(
                ({ text, action }) => html`<button type="button" @click=${press(action)}>${text}</button>`,
              )}
            </div>`
          : nothing
      }
    </div>`;
    const view = new View(layer, template, scope, failed);
    const leave = press(left);
    let settle = () => {};
    let disown = () => {};
    const closed = new Promise<void>((resolve) => {
      settle = resolve;
    });
    const popup: OpenPopup = {
      closed,
      tapOutsideCloses: options.tapOutsideCloses ?? false,
      close: () => {
        if (!lower) return;
        lower();
        lower = undefined;
        this.open--;
        disown();
        over.delete(popup.close);
        drawing.hide(view);
        view.remove();
        settle();
        options.closed?.();
      },
    };
    layer.addEventListener('click', (event) => {
      const isOutside = event.target === layer && !this.settings.isMissed();
      if (isOutside && popup.tapOutsideCloses && this.open === 1) leave();
    });
    view.draw();
    drawing.show(view);
    let lower: (() => void) | undefined = layers.raise(layer, POPUP_BACK, leave);
    const text = layer.querySelector<HTMLElement>('.popup-body')!;
    // without a field in it, a long one can only be scrolled by key when it takes the focus itself
    if (text.scrollHeight > text.clientHeight) text.tabIndex = 0;
    this.open++;
    disown = nodeOf(scope).owned(popup.close);
    over.add(popup.close);
    return popup;
  }
}
