import type { TemplateResult } from 'lit-html';

/**
 * What the application's screens, models and widgets see of the framework.
 * The framework knows nothing of trading.
 */

export type ScreenEvent =
  | 'ScreenChangeStart'
  | 'ScreenLoaded'
  | 'ScreenBeforeEnter'
  | 'ScreenEnter'
  | 'ScreenAfterEnter'
  | 'ScreenBeforeLeave'
  | 'ScreenLeave'
  | 'ScreenUnloaded';

/** A move from one screen to another. Handlers of `ScreenChangeStart` may cancel it. */
export interface Move {
  readonly from: string;
  readonly to: string;
  readonly params: StateParams;
  /** True when the client goes back (button, hardware key or program). */
  readonly back: boolean;
  cancelled: boolean;
  cancel(): void;
}

export type StateParams = Record<string, unknown>;

export interface Timer {
  cancel(): void;
}

/**
 * What a template draws and a controller fills. Reads go through to the parent (widget, screen, shell,
 * root); a write stays on the scope where it was made.
 */
export interface ScreenScope {
  /** Redraws what is on the screen, at most once a frame; does nothing when the screen has gone. */
  refresh(): void;
  /** The same for what changes all the time, live prices above all: at most ten times a second. */
  refreshSoon(): void;
  /** Handlers end with the scope; the result ends one earlier. */
  on(event: ScreenEvent, handler: (move: Move) => void): () => void;
  /**
   * Runs when a refresh finds another value, and once when the watch is made with `now`. `depth` says how
   * far to look into a value: 0 the value itself, 1 the members of a list or record, 2 their members too.
   */
  watch<T>(
    read: () => T,
    changed: (value: T, before: T | undefined) => void,
    now?: boolean,
    depth?: number,
  ): () => void;
  /** Timers end with the scope; the screen is redrawn after the task. */
  after(ms: number, task: () => void): Timer;
  every(ms: number, task: () => void): Timer;
  /** Runs once, after the next redraw: what was changed before is then on the screen. */
  afterDraw(task: () => void): void;
  /** A pull to refresh of this screen has been served: the one of that list, or every one. */
  endRefresh(list?: string): void;
  /** A step of an endless list of this screen has been served: the one of that list, or every one. */
  endLoadMore(list?: string): void;
  /** Ended together with the scope, in reverse order. */
  own(end: () => void): void;
  /** A scope of its own below this one: dialogs, popups, widgets. */
  child<S extends ScreenScope>(members?: Partial<S>): S;
  /** Ends a scope made with `child`, and all below it. The framework ends those of screens. */
  end(): void;
  readonly ended: boolean;
  // biome-ignore lint/suspicious/noExplicitAny: the root's and the shell's members are read through any scope
  [member: string]: any;
}

export type Template<S extends ScreenScope = ScreenScope> = (scope: S) => TemplateResult;
export type Controller<S extends ScreenScope = ScreenScope> = (scope: S) => void;

/** Where a screen's code is found; each is loaded when the screen is first opened. */
export interface ScreenParts {
  controller: () => Promise<Controller<never>>;
  template: () => Promise<Template<never>>;
}

export interface ScreenState {
  /** "Main.OrderEntry" is shown inside the view of "Main". */
  name: string;
  url: string;
  /** Names of the closed tables of templates and controllers. */
  template: string;
  controller: string;
  cached: boolean;
  /** A frame for other screens; it cannot be opened itself, and once built it stays. */
  abstract?: boolean;
}

/** `ScenaGlobal.State` */
export interface StateService {
  readonly current: { readonly name: string; readonly params: StateParams };
  /** A question or a dialog stands over the screen. */
  readonly isCovered: boolean;
  /** Going to the current state builds and enters nothing, unless `reload` is set. */
  go(name: string, params?: StateParams, options?: GoOptions): Promise<boolean>;
  /**
   * Opens a screen with a new parameter in `SharedObject`, dropping what the screen had saved for itself; the
   * current one is built anew.
   */
  openWith(name: string, parameter: unknown, options?: GoOptions): Promise<boolean>;
  has(name: string): boolean;
  /** Accepts a screen before its frame; false for a second state of one name. */
  register(state: ScreenState): boolean;
  /** What was registered, while no screen is open yet. */
  forgetScreens(): void;
  /**
   * Code for what a tap opens over the shown screen; the client sees that it comes. Nothing when he has gone on or
   * tapped again meanwhile, or when it could not be loaded, which he reads.
   */
  loadHere<T>(load: () => Promise<T>): Promise<T | undefined>;
  /** The code of a part is lost, which says so in its place: it may take a new start to have it. */
  missed(): void;
  /** The screen that was asked for last is shown, or will not be. */
  arrived(): Promise<unknown>;
  /** Runs after each completed move. */
  onChanged(handler: (state: ScreenState) => void): () => void;
}

export interface GoOptions {
  /** Build the current screen anew in its place. */
  reload?: boolean;
  /** Take the place of the current entry in the history. */
  replace?: boolean;
  animate?: boolean;
  /** It tells how the screen before it has ended: the next of that kind takes the place of both. */
  isEnd?: boolean;
  /** In place of the message that the screen could not be loaded. */
  lost?: () => void;
}

/** `ScenaGlobal.scenaHistory` */
export interface HistoryService {
  /** Goes back by one entry, or by `steps`; false when there is none. */
  back(steps?: number): boolean;
  readonly previous: string | null;
  readonly length: number;
  clearHistory(): void;
  /** Ends every kept view, with its events. */
  clearCache(): void;
  /**
   * Holds for the next move only. `disableBack` hides the next screen's back button and keeps the entries;
   * `historyRoot` forgets them.
   */
  nextViewOptions(options: { disableBack?: boolean; historyRoot?: boolean; disableAnimate?: boolean }): void;
}

/** `ScenaGlobal.LocalStorage`: an unreadable value counts as missing, and a write never throws. */
export interface StorageService {
  get(key: string, fallback?: string): string;
  set(key: string, value: string): void;
  getObject<T>(key: string, fallback: T): T;
  setObject(key: string, value: unknown): void;
  remove(key: string): void;
  /** Another window has written or removed it. */
  onChange(key: string, task: () => void): void;
}

/** `ScenaGlobal.SafeStorage`: outlives the end of the application a moment later. */
export type SafeStorageService = Pick<StorageService, 'getObject' | 'setObject' | 'remove'>;

/** `ScenaGlobal.DiskStorage`: records that are on the disk when a change has settled. */
export interface DiskStorageService {
  /** Nothing when it is missing or cannot be read. */
  read<T>(key: string): Promise<T | undefined>;
  /** Nothing as its result removes the record. False when what stood there before may stand there still. */
  change<T>(key: string, change: (before: T | undefined) => T | undefined): Promise<boolean>;
}

export interface OpenPopup {
  readonly closed: Promise<void>;
  close(): void;
  /** A tap beside it closes it, as long as no other popup is open. */
  tapOutsideCloses: boolean;
}

/** `Global.Popup`: never blocks; several may be open; they outlive a move. Texts are cleaned markup. */
export interface PopupService {
  /** The text and an OK button. The title is not shown. One that stays is read also when the others are dropped. */
  showAlert(
    title: unknown,
    text: unknown,
    closed?: () => void,
    stays?: boolean,
    /** Where the text sends the client. */
    onward?: { text: string; action: () => void },
  ): OpenPopup;
  /** The text, Yes and No. The title and the labels are not shown. Leaving it with the back key is a No. */
  showConfirm(
    title: unknown,
    text: unknown,
    yes?: (() => void) | null,
    no?: (() => void) | null,
    labels?: unknown,
  ): OpenPopup;
  /** The question whether to leave the application. */
  showConfirmExit(title: unknown, yes?: (() => void) | null, no?: (() => void) | null): OpenPopup;
  /** Markup of the caller, with "Cancel" and "Save": each only closes it. */
  showPopup(title: string, view: string, subtitle: string, scope: ScreenScope): OpenPopup;
  /** Sends a guest to the login screen; shows nothing and runs no handler. */
  showConfirmAction(title?: unknown, flag?: unknown, yes?: unknown, no?: unknown): void;
  /** An alert with its title, the device's own where there is one; `closed` runs after OK. */
  showAlertAction(title: string, text: unknown, closed?: () => void): void;
  /** Whoever they were meant for has gone: alerts and questions close unanswered, and no handler runs. */
  dropMessages(): void;
  /** A popup whose body is a template on a scope. It ends with that scope, and when its screen is left. */
  show(options: PopupOptions): OpenPopup;
  readonly open: number;
}

export interface PopupOptions {
  title?: string;
  template: Template<never>;
  scope: ScreenScope;
  /** Each closes the popup and then runs its action. */
  buttons?: { text: string; action?: () => void }[];
  tapOutsideCloses?: boolean;
  /** He decides nothing there, and may read it for minutes: what is told meanwhile comes at once. */
  onlyShows?: boolean;
  /** Runs once, however the popup closes. */
  closed?: () => void;
  cssClass?: string;
  /** The id of what is read out when it opens, after its title. With buttons that is the whole of it. */
  describedBy?: string;
}

/**
 * `ScenaGlobal.ModalDialog`: made ahead from a template, then shown, hidden and removed. It hides when its
 * screen is left.
 */
export interface ModalDialogService {
  create(options: {
    template: Template<never>;
    scope: ScreenScope;
    /** True unless it is given as false: then the back key means the screen below. */
    hardwareBackCloses?: boolean;
    animation?: 'up' | 'left' | 'right';
    /** The id of what is read out when it opens, after its heading. */
    describedBy?: string;
    /** Runs each time, whoever hides it. */
    hidden?: () => void;
  }): ModalDialog;
}

export interface ModalDialog {
  show(): void;
  hide(): void;
  remove(): void;
  readonly isShown: boolean;
}

/** `ScenaGlobal.Popover`: a small panel beside the element that was tapped; a tap elsewhere hides it. */
export interface PopoverService {
  create(options: { template: Template<never>; scope: ScreenScope }): Popover;
}

export interface Popover {
  show(anchor: Event | Element): void;
  hide(): void;
  remove(): void;
  readonly isShown: boolean;
}

/**
 * `ScenaGlobal.Progress`: the one loader. It hides itself after 50 seconds, whatever duration is passed, and
 * showing it again starts them anew; one hide ends it.
 */
export interface ProgressService {
  showLoader(duration?: number, cssClass?: string): void;
  hideLoader(): void;
  /** "Connecting... Please wait." over a backdrop, until it is hidden. */
  showAutoLoginLoader(duration?: number, cssClass?: string): void;
  hideAutoLoginLoader(): void;
}

/** `Global.ToastMessage`: plain text at the bottom of the screen, for 5000 ms unless told otherwise. */
export interface ToastService {
  /** A letter is what others have written, however long: one stands at a time. */
  showToastMessage(text: string, ms?: number, kind?: News | 'letter'): void;
}

/** What can wait until everything else was read. */
export interface News {
  /** The next news of it take the place of these. */
  about: unknown;
  /** "74 more orders were cancelled": what he reads when too many of a kind wait. */
  sum: (count: number) => string;
}

/** `ScenaGlobal.Timeout` */
export type TimeoutService = (task: () => void, ms?: number) => Timer;

/**
 * `ScenaGlobal.Handles`: slide boxes, drawers and scroll areas are found by the handle that their template
 * gives them: in the current screen first, then in what stands above and around it.
 */
export interface HandleService {
  slides(handle: string): SlideBox | undefined;
  drawer(handle: string): Drawer | undefined;
  scroll(handle: string): ScrollArea | undefined;
}

export interface SlideBox {
  readonly index: number;
  readonly count: number;
  slide(index: number, animate?: boolean): void;
  next(): void;
  previous(): void;
  update(): void;
}

export interface Drawer {
  readonly isOpen: boolean;
  /** How far it stands out, in px. */
  readonly offset: number;
  open(): void;
  close(): void;
  toggle(): void;
}

export interface ScrollArea {
  toTop(animate?: boolean): void;
  toBottom(animate?: boolean): void;
}

/** `ScenaGlobal.DatePicker` */
export interface DatePickerOptions {
  /** The day it opens on; today when it is absent. */
  date?: Date;
  title?: string;
  setLabel?: string;
  from?: Date;
  to?: Date;
  /** A date, or nothing when the client closed the picker. */
  callback: (date?: Date) => void;
}

/** Handlers of the device's back key: the highest priority first, the newest of equals. */
export interface BackButtonService {
  register(priority: number, handler: () => void): () => void;
  /** The client pressed it. */
  press(): void;
}
