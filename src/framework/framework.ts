import './framework.css';
import { BackButton, HISTORY_BACK } from './backButton';
import { datePicker } from './calendar';
import type { Failed } from './drawing';
import { followFocus } from './focus';
import { defineElements } from './ionic';
import { Layers, passOverMoved } from './layers';
import { type AutoLoginMark, ShowLoading } from './loader';
import { LostCode, type NewStart } from './lostCode';
import { modalDialogs } from './modals';
import { Navigation, type NavigationSettings } from './navigation';
import { usePage } from './page';
import { popoverService } from './popover';
import { type PopupSettings, PopupWindow } from './popups';
import { createRootScope, nodeOf } from './scope';
import { scrollArea } from './scrolling';
import { DiskStorage, LocalStorage, SafeStorage } from './storage';
import { ToastMessage } from './toast';
import { useToday } from './today';
import type { Drawer, HandleService, ScreenParts, ScreenState, SlideBox } from './types';
import { followTaps } from './untilRead';

export interface FrameworkSettings {
  /** Where a screen's code is found; nothing for a name that the application does not know. */
  find: (state: ScreenState) => ScreenParts | undefined;
  /** Gets one call for each failure of what screens handed over. */
  failed: Failed;
  /** The title of popups that have none of their own. */
  popupTitle: () => string;
  loginState: string;
  autoLogin: AutoLoginMark;
  /** Leaves a parameter for the screen that `openWith` opens. */
  handOver: NavigationSettings['handOver'];
  nativeAlert?: PopupSettings['nativeAlert'];
  newStart?: NewStart;
  /** With which periods and calendars begin. */
  today?: () => Date;
}

const NO_NEW_START: NewStart = { isPossible: () => false, warning: () => '' };

export type Framework = ReturnType<typeof createFramework>;

/** After any of these the screen is redrawn without being asked. */
const ACTIONS = ['click', 'input', 'change', 'focusout', 'keyup', 'submit'];

/** Builds the page and gives the services under the names that `ScenaGlobal` and `Global` have for them. */
export function createFramework(host: HTMLElement, settings: FrameworkSettings) {
  const { failed } = settings;
  defineElements();
  if (settings.today) useToday(settings.today);
  const place = (name: string) => {
    const element = document.createElement('div');
    element.className = name;
    host.append(element);
    return element;
  };
  const ground = place('ground');
  const over = place('layers');

  const RootScope = createRootScope(failed);
  const root = nodeOf(RootScope);
  const { drawing } = root;
  const back = new BackButton();
  const layers = new Layers(ground, over, back);
  const Progress = new ShowLoading(place('busy'), settings.autoLogin, back, over);
  const toasts = new ToastMessage(place('toasts'));
  const notLoaded = (what: string, isSaid?: boolean) => void lostCode.tell(what, isSaid);
  const State = new Navigation({ ...settings, ground, root, drawing, notLoaded });
  back.register(HISTORY_BACK, () => void State.history.back());
  State.onChanged(() => toasts.makeRoom());
  const changed = () => {
    toasts.giveWay();
    Progress.giveWay();
  };
  new MutationObserver(changed).observe(over, { childList: true });
  const Popup = new PopupWindow({
    root: RootScope,
    layers,
    drawing,
    failed,
    title: settings.popupTitle,
    login: () => void State.go(settings.loginState),
    isMissed: () => toasts.hasJustGone,
    nativeAlert: settings.nativeAlert,
  });

  const lostCode = new LostCode(Popup, RootScope, toasts, settings.newStart ?? NO_NEW_START);

  const find = (handle: string): unknown =>
    State.find(handle) ?? over.querySelector(`[data-handle="${CSS.escape(handle)}"]`) ?? undefined;
  const Handles: HandleService = {
    slides: (handle) => find(handle) as SlideBox | undefined,
    drawer: (handle) => find(handle) as Drawer | undefined,
    scroll: (handle) => {
      const element = find(handle) as Element | undefined;
      return element && scrollArea(element, RootScope.afterDraw);
    },
  };

  const DatePicker = datePicker(layers, State);
  usePage({
    back,
    layers,
    pickDay: DatePicker,
    history: State.history,
    handles: Handles,
    redraw: drawing.request,
    onChanged: (handler) => State.onChanged(handler),
  });
  passOverMoved(host);
  followTaps(host);
  followFocus();
  for (const action of ACTIONS)
    host.addEventListener(action, drawing.request, { capture: true, passive: true });
  const showField = () => {
    const { activeElement: focused } = document;
    if (focused?.matches('input, textarea')) focused.scrollIntoView({ block: 'nearest' });
  };
  // the keyboard that a field has opened must not cover it
  addEventListener('resize', showField);
  // Safari leaves it behind the buttons that stay at the foot of a dialog
  over.addEventListener('focusin', showField);
  // Safari shows what is pressed only on a page that listens to touches
  document.addEventListener('touchstart', () => {}, { passive: true });
  document.addEventListener('keydown', (event) => {
    const opened = layers.takesBack || document.querySelector('slide-drawer.open');
    if (event.key === 'Escape' && opened) back.press();
  });

  const local = new LocalStorage(failed);
  const disk = new DiskStorage(failed);
  return {
    RootScope,
    State,
    scenaHistory: State.history,
    BackButton: back,
    Handles,
    Popup,
    ModalDialog: modalDialogs(layers, drawing, failed),
    Popover: popoverService(drawing, failed),
    Progress,
    ToastMessage: toasts,
    LocalStorage: local,
    WindowStorage: new LocalStorage(failed, () => sessionStorage),
    DiskStorage: disk,
    SafeStorage: new SafeStorage(local, disk),
    DatePicker,
    Timeout: (task: () => void, ms = 0) => RootScope.after(ms, task),
  };
}
