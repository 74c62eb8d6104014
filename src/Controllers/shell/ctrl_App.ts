import { inIndia } from '../../Common/dates';
import { Global } from '../../Common/Global';
import { Logout, leaveApplication } from '../../Common/login/sessionEnd';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { device } from '../../device';
import { type MenuRecord, menuItemService } from '../../Services/menuItemService';
import { type MenuActions, menuActions, TECHNICAL_CARE } from './menuActions';
import { type MenuGroup, type MenuLists, menuLists, withDeliveries } from './menuLists';
import { VersionNoCheck, type VersionScope } from './versionCheck';

export interface ShellScope extends VersionScope, MenuLists, MenuActions {
  /** The expanded group of the side menu. */
  shownGroup: MenuGroup | null;
  /** Name of the current screen. */
  selectedMenuItem: string;
  UserName: string;
  /** Beside the screens, where there is room, the menu stands open. */
  isWide: boolean;
  isKeyboardShown: boolean;
  /** How many main screens have room at the bottom; the others stand among all screens. */
  stripRoom: number;
  IsUAT: boolean;

  // of the root: read by every screen
  IsLoggedIn: boolean;
  IsGuestLoggedIn: boolean;
  isMenuVisible: boolean;
  UserId: string;
  /** A screen that needs the whole window sets it false on the root while it is shown. */
  viewMenu: boolean;

  toggleGroup(group: MenuGroup): void;
  isGroupShown(group: MenuGroup): boolean;
  /** The name of an entry's icon; that of the current screen has a form of its own. */
  isMenuShown(menu: MenuRecord): string;
  NavigateToMenu(menu: MenuRecord): void;
  NavigateDrawerMenu(item: MenuRecord | MenuGroup): void;
  login(): void;
  Dashboard(): void;
  goSymbolLookUp(): void;
  ShowPopUp(): void;
  Logout(): void;
  fitStrip(count: number): void;
  toggleDrawer(): void;
  swipeAction(): void;
}

const NEEDS_LOGIN = '1';
const SHARE = 'Main.SharethisApp';
const CALL = 'Main.ClickToCall';
/** Ranks just above going back by one screen. */
const SHELL_BACK = 101;
/** A tablet, or a phone's browser on a desk. */
const WIDE = '(min-width: 768px)';

/** The frame around every screen, with the menus. */
export function AppCtrl(scope: ShellScope): void {
  setRootFlags();
  Object.assign(scope, menuActions(), menuLists(offeredHere(menuItemService.getMenus())), {
    shownGroup: null,
    selectedMenuItem: '',
    UserName: Global.User.UserName,
    isWide: false,
    isKeyboardShown: device.keyboard.shown,
    stripRoom: Number.POSITIVE_INFINITY,
    IsUAT: ScenaGlobal.IsUATBuild,
  });
  nameSystematicPlans(scope.MenuList);
  navigation(scope);

  scope.on('ScreenEnter', (move) => {
    scope.selectedMenuItem = move.to;
    scope.UserName = Global.User.UserName;
    Global.pubsub.publish('userBasedAddRemoveMenu');
  });
  const token = Global.pubsub.subscribe('userBasedAddRemoveMenu', () => {
    scope.AggregateMenuList = withDeliveries(scope, Global.User);
    scope.refresh();
  });
  scope.own(() => void Global.pubsub.unsubscribe(token));
  scope.own(
    device.keyboard.watch((isShown) => {
      scope.isKeyboardShown = isShown;
      scope.refresh();
    }),
  );
  followWidth(scope);
  scope.own(ScenaGlobal.BackButton.register(SHELL_BACK, goBack));
  VersionNoCheck(scope);
  void offerSpeech(scope);
}

function setRootFlags(): void {
  const { QCToken, UserId } = Global.User;
  const IsLoggedIn = QCToken !== '';
  Object.assign(ScenaGlobal.RootScope, {
    IsLoggedIn,
    PrevLoggedInStatus: IsLoggedIn,
    IsGuestLoggedIn: ScenaGlobal.GuestUserLoginStatus,
    UserId: UserId || 'Guest',
    isMenuVisible: ScenaGlobal.LocalStorage.get('GuestRegister') === '1',
    viewMenu: true,
    TickerScrip: [],
    DefaultIndices: [],
  });
}

const offeredHere = (menus: readonly MenuRecord[], hears = false) =>
  menus
    .filter(
      ({ sMenuName, sController }) =>
        (device.canShare || sMenuName !== SHARE) && (hears || sController !== 'VoiceCommandCtrl'),
    )
    .flatMap((menu) => (menu.sMenuName === CALL ? [menu, ...technicalCare(menu)] : [menu]));

/** The server's menu has no entry of its own for it. */
const technicalCare = (call: MenuRecord): MenuRecord[] =>
  Global.dConfigMaster['CLRA_TECHNICAL_CARE']
    ? [{ ...call, sMenuName: TECHNICAL_CARE, sDisplayName: 'Technical care' }]
    : [];

/** Only the device itself knows whether it understands speech. */
async function offerSpeech(scope: ShellScope): Promise<void> {
  if (!(await device.speech.available())) return;
  Object.assign(scope, menuLists(offeredHere(menuItemService.getMenus(), true)));
  Global.pubsub.publish('userBasedAddRemoveMenu');
}

/** Their screens are titled as the server names them. */
function nameSystematicPlans(menus: readonly MenuRecord[]): void {
  for (const { sMenuName, sDisplayName } of menus) {
    if (sMenuName === 'Main.SystematicOrderEntry') Global.SysOrderEntry = sDisplayName;
    if (sMenuName === 'Main.SystematicOrderBook') Global.SysOrderBook = sDisplayName;
  }
}

function navigation(scope: ShellScope): void {
  const { State, Handles } = ScenaGlobal;
  const open = (name: string) => void State.go(name);
  const today = () => inIndia().toDateString();
  let enteredOn = today();
  scope.on('ScreenEnter', () => {
    enteredOn = today();
  });
  const closeMenus = () => {
    for (const handle of ['menu', 'drwMenuBottom']) Handles.drawer(handle)?.close();
  };

  /** Menu entries that do something instead of opening a screen. */
  const actions: Record<string, (() => void) | undefined> = {
    'Main.RateUs': scope.RateThisApp,
    'Main.Feedback': scope.SendFeedBack,
    [SHARE]: scope.ShareWithFriends,
    [CALL]: scope.openClickToCall,
    [TECHNICAL_CARE]: () => scope.ShowPhoneDialer('TEC'),
    'Main.QuickVideo': scope.openQuickVideo,
  };

  scope.login = () => open('Main.Login');
  scope.Dashboard = () => open('Main.MarketMain');
  scope.goSymbolLookUp = () => open('Main.SymbolLookUp');
  scope.ShowPopUp = () => Global.Popup.showConfirmAction();
  scope.Logout = () => {
    closeMenus();
    Logout();
  };

  scope.isGroupShown = (group) => group === scope.shownGroup;
  scope.isMenuShown = ({ sMenuName, sImgSource }) =>
    sMenuName === scope.selectedMenuItem ? `${sImgSource}-activated` : sImgSource;

  scope.toggleGroup = (group) => {
    if (group.items.length > 0) scope.shownGroup = scope.isGroupShown(group) ? null : group;
    if (group.menu.bHasChild !== '1') scope.NavigateToMenu(group.menu);
  };
  scope.NavigateToMenu = (menu) => {
    closeMenus();
    const act = actions[menu.sMenuName];
    if (act) return act();
    // Where the menu has led, also past a login, it leads on: a back arrow stands on what a screen has opened.
    const keepMenu = () => ScenaGlobal.scenaHistory.nextViewOptions({ disableBack: true });
    const isPromotion = menu.sMenuName === 'Main.BigSavings';
    if (!scope.IsLoggedIn && (isPromotion || menu.nAppMode === NEEDS_LOGIN)) {
      // the promotion is no screen to come back to
      if (!isPromotion) ScenaGlobal.RedirectState = menu.sMenuName;
      keepMenu();
      scope.ShowPopUp();
    } else if (isPromotion)
      void State.loadHere(() => import('./savingsPage')).then((page) => page?.openBigSaving(scope));
    else if (menu.nMenuId !== '-1') {
      keepMenu();
      // an empty form, also where one of a scrip is open
      if (menu.sMenuName === 'Main.OrderEntry') void State.openWith(menu.sMenuName, null);
      // what has been open since yesterday shows yesterday
      else void State.go(menu.sMenuName, undefined, { reload: enteredOn !== today() });
    }
  };
  scope.NavigateDrawerMenu = (item) => scope.NavigateToMenu('menu' in item ? item.menu : item);

  scope.fitStrip = (count) => {
    if (count === scope.stripRoom) return;
    scope.stripRoom = count;
    scope.refresh();
  };
  scope.toggleDrawer = () => Handles.drawer('drwMenuBottom')?.toggle();
  scope.swipeAction = () => Handles.drawer('drwMenuBottom')?.open();
}

function followWidth(scope: ShellScope): void {
  const width = globalThis.matchMedia?.(WIDE);
  if (!width) return;
  const follow = () => {
    scope.isWide = width.matches;
    scope.refresh();
  };
  follow();
  width.addEventListener('change', follow);
  scope.own(() => width.removeEventListener('change', follow));
}

/** What the back key means where a screen has no other use for it. */
export function goBack(): void {
  if (ScenaGlobal.scenaHistory.back()) return;
  Global.Popup.showConfirmExit(Global.AppMsgBoxTitle, leaveApplication);
}
