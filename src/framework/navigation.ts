import { attempt, type Drawable, type Drawing, type Failed, View } from './drawing';
import { focused, leadToScreen, nameOf } from './focus';
import { History, type Visit, visit } from './history';
import { passOverDoubleTap } from './layers';
import { isStill } from './motion';
import { leadBack, type Place, placeOn } from './place';
import { nodeOf, type ScopeNode } from './scope';
import { scrollByKey } from './scrolling';
import type {
  Controller,
  GoOptions,
  Move,
  ScreenEvent,
  ScreenParts,
  ScreenState,
  StateParams,
  StateService,
  Template,
} from './types';

const MOST_KEPT = 8;
const APPEAR_MS = 180;

interface Code {
  controller: Controller<never>;
  template: Template<never>;
}

class Screen {
  readonly view: View;
  constructor(
    readonly key: string,
    readonly node: ScopeNode,
    code: Code,
    place: HTMLElement,
    failed: Failed,
  ) {
    node.home = node;
    const element = document.createElement('div');
    place.append(element);
    this.view = new View(element, code.template, node.scope, failed);
    attempt(failed, 'controller', () => code.controller(node.scope as never));
  }

  get element(): HTMLElement {
    return this.view.element;
  }

  /** To the screen with its widgets, and to the frame around it. */
  tell(event: ScreenEvent, move: Move): void {
    this.node.deliver(event, move);
    this.node.report(event, move);
  }
}

class ScreenMove implements Move {
  cancelled = false;
  constructor(
    readonly from: string,
    readonly to: string,
    readonly params: StateParams,
    readonly back: boolean,
  ) {}
  cancel(): void {
    this.cancelled = true;
  }
}

interface How {
  animate: boolean;
  reload?: boolean;
  back?: boolean;
  lost?: () => void;
}

export interface NavigationSettings {
  /** Where frames appear, and screens that stand in none. */
  ground: HTMLElement;
  root: ScopeNode;
  drawing: Drawing;
  failed: Failed;
  find: (state: ScreenState) => ScreenParts | undefined;
  /** Leaves a parameter for the next screen. */
  handOver: (name: string, parameter: unknown, options?: GoOptions) => void;
  /** Tells the client that something could not be loaded, unless it stands there already. */
  notLoaded: (what: string, isSaid?: boolean) => void;
}

/** Moves from screen to screen, and keeps the views that want to be kept. */
export class Navigation implements StateService {
  readonly history = new History(
    (path, animate) => void this.move(path.at(-1)!, () => path, { animate, back: true }),
    () => this.clearCache(),
  );

  private readonly states = new Map<string, ScreenState>();
  private readonly code = new Map<ScreenState, Promise<Code>>();
  private readonly frames = new Map<ScreenState, Screen>();
  /** Least recently shown first. */
  private readonly kept = new Map<string, Screen>();
  private readonly places = new WeakMap<Visit, Place>();
  private readonly listeners = new Set<(state: ScreenState) => void>();
  private shown: Screen | undefined;
  private visit: Visit | undefined;
  /** A later wish ends an earlier one that has not been carried out. */
  private wishes = 0;
  private newest: Promise<unknown> = Promise.resolve();
  private loading = 0;
  /** The last one that waits for its code on the shown screen. */
  private tap: object | undefined;
  /** Handlers of a move are running: what they ask for comes after it. */
  private moving = false;

  private readonly application = globalThis.document?.title;
  /** Follows the screen: a quote is called by the scrip that it shows now. */
  private readonly title: Drawable = {
    draw: () => {
      const { element } = this.shown!;
      const content = element.getElementsByTagName('ion-content')[0];
      if (content !== this.content) scrollByKey(content);
      this.content = content;
      const name = nameOf(element);
      if (name === this.named) return;
      this.named = name;
      document.title = [name, this.application].filter(Boolean).join(' – ');
    },
  };
  private named: string | undefined;
  private content: Element | undefined;

  constructor(private readonly settings: NavigationSettings) {}

  get current(): { name: string; params: StateParams } {
    return this.history.current ?? visit('');
  }

  has(name: string): boolean {
    return this.states.has(name);
  }

  register(state: ScreenState): boolean {
    if (this.states.has(state.name)) return false;
    this.states.set(state.name, state);
    return true;
  }

  forgetScreens(): void {
    if (this.shown) return;
    for (const frame of this.frames.values()) {
      this.settings.drawing.hide(frame.view);
      frame.node.end();
      frame.view.remove();
    }
    for (const known of [this.frames, this.states, this.code]) known.clear();
  }

  async loadHere<T>(load: () => Promise<T>): Promise<T | undefined> {
    const tap = {};
    const layer = focused()?.closest<HTMLElement>('.layer, .drawer-panel:not([inert])');
    // the one that the same tap has closed is not where he is
    const over = layer?.isConnected ? layer : undefined;
    this.await(tap);
    try {
      const code = await load();
      const isClosed = over && (over.inert || !over.isConnected);
      return tap === this.tap && !isClosed ? code : undefined;
    } catch (error) {
      return this.lose('load', 'This', error);
    } finally {
      if (tap === this.tap) this.await(undefined);
    }
  }

  missed(): void {
    this.settings.notLoaded('This', true);
  }

  private lose(operation: string, what: string, error: unknown, lost?: () => void): undefined {
    this.settings.failed(operation, error);
    if (lost) lost();
    else this.settings.notLoaded(what);
  }

  onChanged(handler: (state: ScreenState) => void): () => void {
    this.listeners.add(handler);
    return () => void this.listeners.delete(handler);
  }

  go(name: string, params?: StateParams, options: GoOptions = {}): Promise<boolean> {
    const to = visit(name, params);
    const { current } = this.history;
    // asked for again, or built anew for a new session, it is still the same visit
    const isSame = current?.key === to.key || (current?.name === name && current.params === params);
    return this.open(isSame ? current! : to, options);
  }

  openWith(name: string, parameter: unknown, options?: GoOptions): Promise<boolean> {
    this.settings.handOver(name, parameter, options);
    const to = visit(name);
    const isAnother = parameter !== null && parameter !== undefined;
    return this.open(to, { reload: to.key === this.shown?.key, ...options }, isAnother);
  }

  /** `isAnother`: of a scrip, an order, a list of its own. */
  private open(to: Visit, options: GoOptions, isAnother = false): Promise<boolean> {
    const all = { ...options, ...this.history.takeNext(), isAnother };
    if (all.disableBack) to.hidesBack = true;
    if (all.isEnd) to.isEnd = true;
    const moved = this.move(to, () => this.history.with(to, all), {
      animate: options.animate !== false && !all.disableAnimate,
      reload: options.reload,
      lost: options.lost,
    });
    this.newest = moved;
    return moved;
  }

  arrived(): Promise<unknown> {
    return this.newest;
  }

  get isCovered(): boolean {
    return this.settings.ground.inert;
  }

  /** An element that a template gave a handle: in the current screen first, then in the frame around it. */
  find(handle: string): HTMLElement | null {
    const selector = `[data-handle="${CSS.escape(handle)}"]`;
    const screen = this.shown?.view;
    if (screen?.drawn)
      return screen.element.querySelector<HTMLElement>(selector) ?? this.findAround(selector);
    // A screen that is being entered is drawn early only for what nothing else holds.
    const around = this.findAround(selector);
    if (around || !screen) return around;
    screen.draw();
    return screen.element.querySelector(selector);
  }

  private findAround(selector: string): HTMLElement | null {
    for (const frame of this.frames.values()) {
      for (const element of frame.element.querySelectorAll<HTMLElement>(selector)) {
        if (!element.closest('.screen')) return element;
      }
    }
    return null;
  }

  private async move(to: Visit, path: () => readonly Visit[], how: How): Promise<boolean> {
    const state = this.states.get(to.name);
    if (!state || state.abstract) return false;
    const wish = ++this.wishes;
    this.await(undefined);
    if (this.moving) await Promise.resolve();
    if (wish !== this.wishes) return false;
    if (to.key === this.shown?.key && !how.reload) {
      this.history.path = path();
      return true;
    }
    const move = new ScreenMove(this.current.name, to.name, to.params, how.back ?? false);
    this.during(() => this.settings.root.deliver('ScreenChangeStart', move));
    if (move.cancelled || wish !== this.wishes) return false;
    this.countLoading(1);
    const code = await this.load(state, how.lost);
    this.countLoading(-1);
    if (!code || wish !== this.wishes) return false;
    this.during(() => {
      this.history.path = path();
      this.change(state, to, code, move, how);
    });
    for (const listener of this.listeners) attempt(this.settings.failed, 'onChanged', () => listener(state));
    this.lead(move);
    return true;
  }

  /** After everything that closes with a move has given the focus back. The first screen is read from its top. */
  private lead({ from }: Move): void {
    const { element } = this.shown!.view;
    if (from) void leadToScreen(element);
  }

  private await(tap: object | undefined): void {
    this.tap = tap;
    this.countLoading(0);
  }

  /** The client sees that something is on its way when its code takes long. */
  private countLoading(more: 1 | 0 | -1): void {
    this.loading += more;
    this.settings.ground.ariaBusy = String(this.loading > 0 || this.tap !== undefined);
  }

  private during(task: () => void): void {
    this.moving = true;
    try {
      task();
    } finally {
      this.moving = false;
    }
  }

  private change(state: ScreenState, to: Visit, code: Code, move: Move, how: How): void {
    const { drawing, root, ground, failed } = this.settings;
    const { key } = to;
    const left = this.shown;
    // some screens go back to their beginning when they are left
    if (left) this.places.set(this.visit!, placeOn(left.element));
    left?.tell('ScreenBeforeLeave', move);
    this.visit = to;
    this.await(undefined);

    let known = this.kept.get(key);
    if (known && how.reload) {
      // The one that is shown still has to be left.
      if (known !== left) this.drop(known, move);
      known = undefined;
    }
    const frame = this.frameOf(state);
    const parent = frame?.node ?? root;
    const screen =
      known ?? new Screen(key, nodeOf(parent.scope.child()), code, frame?.node.outlet() ?? ground, failed);
    this.shown = screen;
    screen.node.asleep = false;
    // Laid out but not yet seen: its handlers may measure and scroll.
    screen.element.className = 'screen entering';
    screen.element.hidden = false;
    if (state.cached) {
      this.kept.delete(key);
      this.kept.set(key, screen);
    }

    if (!known) screen.tell('ScreenLoaded', move);
    screen.tell('ScreenBeforeEnter', move);
    screen.tell('ScreenEnter', move);
    screen.view.draw();
    drawing.show(screen.view);
    screen.element.className = 'screen';
    screen.element.inert = false;
    left?.tell('ScreenLeave', move);
    screen.tell('ScreenAfterEnter', move);
    if (left) {
      drawing.hide(left.view);
      if (this.kept.get(left.key) === left) left.node.sleep();
      else this.unload(left, move);
      this.replace(left, screen, how);
    }
    const place = this.places.get(to);
    if (place) leadBack(screen.element, place);
    for (const old of this.kept.values()) {
      if (this.kept.size <= MOST_KEPT) break;
      this.drop(old, move);
    }
    // drawn after the screen that it reads
    drawing.hide(this.title);
    drawing.show(this.title);
    this.title.draw();
    // What the handlers changed in the frame around the screen.
    drawing.request();
  }

  /** The new screen appears over the old one, which then goes. */
  private replace(left: Screen, screen: Screen, how: How): void {
    const { style } = screen.element;
    const away = () => {
      style.zIndex = '';
      if (left.node.ended) left.view.remove();
      else if (this.shown !== left) left.element.hidden = true;
    };
    left.element.inert = true;
    passOverDoubleTap(screen.element);
    if (!how.animate || isStill()) {
      away();
      return;
    }
    left.element.style.zIndex = '';
    style.zIndex = '1';
    const start = { opacity: 0, transform: `translateX(${how.back ? '-24px' : '24px'})` };
    const end = { opacity: 1, transform: 'none' };
    screen.element
      .animate([start, end], { duration: APPEAR_MS, easing: 'ease-out' })
      .finished.then(away, away);
  }

  private unload(screen: Screen, move: Move): void {
    if (screen.node.ended) return;
    screen.tell('ScreenUnloaded', move);
    screen.node.end();
  }

  /** Ends a view that was kept. */
  private drop(screen: Screen, move: Move): void {
    this.kept.delete(screen.key);
    this.unload(screen, move);
    screen.view.remove();
  }

  private clearCache(): void {
    const { name, params } = this.current;
    for (const screen of [...this.kept.values()]) {
      // What is shown ends when it is left.
      if (screen === this.shown) this.kept.delete(screen.key);
      else this.drop(screen, new ScreenMove(name, name, params, false));
    }
  }

  /** The screen's code; the first time also its frame, which then stays. */
  private async load(state: ScreenState, lost?: () => void): Promise<Code | undefined> {
    const frame = this.states.get(frameName(state));
    if (!frame && frameName(state)) return undefined;
    try {
      const [code, frameCode] = await Promise.all([this.codeOf(state), frame && this.codeOf(frame)]);
      if (!code || (frame && !frameCode)) return undefined;
      if (frame && frameCode && !this.frames.has(frame)) this.buildFrame(frame, frameCode);
      return code;
    } catch (error) {
      return this.lose(`open ${state.name}`, 'This screen', error, lost);
    }
  }

  private codeOf(state: ScreenState): Promise<Code> | undefined {
    const known = this.code.get(state);
    if (known) return known;
    const parts = this.settings.find(state);
    if (!parts) return undefined;
    const loading = Promise.all([parts.controller(), parts.template()]).then(([controller, template]) => ({
      controller,
      template,
    }));
    this.code.set(state, loading);
    // What could not be loaded is tried again at the next opening.
    loading.catch(() => this.code.delete(state));
    return loading;
  }

  private buildFrame(state: ScreenState, code: Code): void {
    const { root, ground, failed, drawing } = this.settings;
    const frame = new Screen(state.name, nodeOf(root.scope.child()), code, ground, failed);
    frame.element.className = 'frame';
    this.frames.set(state, frame);
    frame.view.draw();
    drawing.show(frame.view);
  }

  private frameOf(state: ScreenState): Screen | undefined {
    const frame = this.states.get(frameName(state));
    return frame && this.frames.get(frame);
  }
}

/** "Main.OrderEntry" stands in the frame "Main". */
function frameName(state: ScreenState): string {
  return state.name.slice(0, Math.max(0, state.name.lastIndexOf('.')));
}
