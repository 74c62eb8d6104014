import { Global } from '../Common/Global';
import { Logout, leaveApplication } from '../Common/login/sessionEnd';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import type { ScreenScope } from '../framework/types';
import { type MenuRecord, menuItemService } from '../Services/menuItemService';

export interface MenuGroup {
  id: number;
  menuId: string;
  menu: MenuRecord;
  items: MenuRecord[];
}

export interface ShellScope extends ScreenScope {
  AggregateMenuList: MenuGroup[];
  shownGroup: MenuGroup | null;
  selectedMenuItem: string;
  IsLoggedIn: boolean;
  isMenuVisible: boolean;
  toggleGroup(group: MenuGroup): void;
  NavigateToMenu(menu: MenuRecord): void;
  login(): void;
  Logout(): void;
}

const TOP_LEVEL = '0';
const NEEDS_LOGIN = '1';
const EXIT_QUESTION = 'Are you sure you want to exit the application?';
/** Ranks just above going back by one screen. */
const SHELL_BACK = 101;

/** The frame around every screen, with the side menu. */
export function AppCtrl(scope: ShellScope): void {
  const root = ScenaGlobal.RootScope;
  root['IsLoggedIn'] = Global.User.QCToken !== '';
  root['isMenuVisible'] = ScenaGlobal.LocalStorage.get('GuestRegister') === '1';

  scope.AggregateMenuList = menuGroups(menuItemService.getMenus());
  scope.shownGroup = null;
  scope.toggleGroup = (group) => {
    if (group.items.length > 0) scope.shownGroup = scope.shownGroup === group ? null : group;
    else scope.NavigateToMenu(group.menu);
  };
  scope.NavigateToMenu = (menu) => {
    ScenaGlobal.Handles.drawer('menu')?.close();
    if (!scope.IsLoggedIn && menu.nAppMode === NEEDS_LOGIN) {
      ScenaGlobal.RedirectState = menu.sMenuName;
      scope.login();
    } else void ScenaGlobal.State.go(menu.sMenuName);
  };
  scope.login = () => void ScenaGlobal.State.go('Main.Login');
  scope.Logout = () => {
    ScenaGlobal.Handles.drawer('menu')?.close();
    Logout();
  };
  scope.on('ScreenEnter', (move) => {
    scope.selectedMenuItem = move.to;
  });
  scope.own(
    ScenaGlobal.BackButton.register(SHELL_BACK, () => {
      if (ScenaGlobal.scenaHistory.back()) return;
      Global.Popup.showConfirm(Global.AppMsgBoxTitle, EXIT_QUESTION, leaveApplication);
    }),
  );
}

function menuGroups(records: readonly MenuRecord[]): MenuGroup[] {
  const shown = records.filter((record) => record.cDisplay === 'Y');
  const groups = shown
    .filter((record) => record.nParentId === TOP_LEVEL)
    .map((menu, id): MenuGroup => ({ id, menuId: menu.nMenuId, menu, items: [] }));
  for (const record of shown) {
    if (record.nParentId === TOP_LEVEL) continue;
    for (const group of groups) if (group.menuId === record.nParentId) group.items.push(record);
  }
  return groups;
}
