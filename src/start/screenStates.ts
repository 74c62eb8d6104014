import { logFailure } from '../Common/failures';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import type { ScreenState } from '../framework/types';
import { type MenuRecord, menuItemService } from '../Services/menuItemService';

/** Screens that no menu names. */
const FIXED_STATES: ScreenState[] = [
  { name: 'Main.TopGL', url: '/TopGL', template: 'TopGLPopup', controller: 'TopGLCtrl', cached: false },
  { name: 'Main.MAS', url: '/MAS', template: 'MASPopup', controller: 'MASCtrl', cached: false },
  {
    name: 'Main.GuestAccount',
    url: '/GuestAccount',
    template: 'GuestAccount',
    controller: 'GuestLoginCtrl',
    cached: false,
  },
  {
    name: 'Main.TVChartView',
    url: '/ChartTest',
    template: 'ChartTest',
    controller: 'TVChartCtrl',
    cached: false,
  },
];

/** They are built anew for each visit: what a client typed there must not stay behind in the page. */
const TAKES_SECRETS = ['LoginCtrl', 'ForgetPasswordCtrl', 'PreferencesCtrl'];

/** Makes the server's menu into screens, in place of an earlier one's. A record that cannot be one costs only itself. */
export function CreateStates(): void {
  ScenaGlobal.State.forgetScreens();
  for (const state of [...menuItemService.getMenus().map(stateOf), ...FIXED_STATES]) {
    if (!ScenaGlobal.State.register(state)) logFailure('CreateStates', 'app', `Second screen ${state.name}`);
  }
}

export function stateOf(record: MenuRecord): ScreenState {
  const isFrame = String(record.nAbstract) === '1';
  const isKept = String(record.nCacheView) === '1' && !TAKES_SECRETS.includes(record.sController);
  return {
    name: record.sMenuName,
    url: record.sMenuURL,
    template: record.sTemplateURL,
    controller: record.sController,
    cached: isFrame || isKept,
    abstract: isFrame,
  };
}

/** A screen of the last start's menu, or a fixed one. */
export function expectedState(name: string): ScreenState | undefined {
  const record = menuItemService.lastMenus().find((menu) => menu.sMenuName === name);
  return record ? stateOf(record) : FIXED_STATES.find((state) => state.name === name);
}
