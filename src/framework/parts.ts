import { html, nothing, type TemplateResult } from 'lit-html';
import { page, sideMenu } from './page';
import { nodeOf } from './scope';
import { sentenceCase } from './sentenceCase';
import type { ScreenScope } from './types';

export interface TitleBarOptions {
  /** A back arrow where there is a way back and else the menu button, unless told otherwise. */
  start?: 'back' | 'menu' | 'none';
  /** What the back arrow does instead of going back by one screen. */
  back?: () => void;
  /** Buttons at the right. */
  end?: unknown;
  /** What stands under the bar and does not scroll. */
  below?: unknown;
}

const backIcon = /android/i.test(globalThis.navigator?.userAgent ?? '') ? 'arrow-back' : 'chevron-back';

/** A title that holds a name, of an index or of the client's own list, comes as a template and keeps its letters. */
export function titleBar(title: unknown, options: TitleBarOptions = {}): TemplateResult {
  const { history } = page();
  const start = options.start ?? (history.hasBackLink ? 'back' : 'menu');
  const menu = start === 'menu' && sideMenu();
  const way =
    start === 'back'
      ? barButton('Back', backIcon, options.back ?? (() => history.back()))
      : menu && barButton('Menu', 'menu', () => menu.toggle());
  return html`<ion-header>
    <ion-toolbar>
      ${way ? html`<ion-buttons slot="start">${way}</ion-buttons>` : nothing}
      <ion-title role=${title ? 'heading' : nothing} aria-level=${title ? 1 : nothing}><span class="bar-title">${typeof title === 'string' ? sentenceCase(title) : title}</span></ion-title>
      <ion-buttons slot="end">${options.end ?? nothing}</ion-buttons>
    </ion-toolbar>
    ${options.below ?? nothing}
  </ion-header>`;
}

/** A button of the title bar: `barButton('Filter', 'filter-outline', scope.toggleFilter)`. */
export const barButton = (label: string, icon: string, run: () => void, isOff = false): TemplateResult =>
  html`<ion-button aria-label=${label} ?disabled=${isOff} @click=${run}><ion-icon slot="icon-only" name=${icon}></ion-icon></ion-button>`;

/** The place in a frame's template where its screens appear. */
export function screens(scope: ScreenScope): HTMLElement {
  return nodeOf(scope).home.outlet();
}

export type PlaceholderKind = 'loading' | 'empty' | 'failed' | 'denied';

const placeholderIcons = {
  empty: 'file-tray-outline',
  failed: 'cloud-offline-outline',
  denied: 'lock-closed-outline',
};

/** What stands in the place of content that is not there. */
export function placeholder(
  kind: PlaceholderKind,
  text: unknown = kind === 'loading' ? 'Loading' : nothing,
  action?: { text: string; run: () => void },
): TemplateResult {
  return html`<div class="placeholder ${kind}" role="status">
    ${
      kind === 'loading'
        ? html`<span class="spinner"></span>`
        : html`<ion-icon name=${placeholderIcons[kind]} aria-hidden="true"></ion-icon>`
    }
    <p>${text}</p>
    ${action ? html`<button class="quiet" @click=${action.run}>${action.text}</button>` : nothing}
  </div>`;
}
