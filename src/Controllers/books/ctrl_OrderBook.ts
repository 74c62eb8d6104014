import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import { type NetPositionsScope, netPositions } from '../positions/netPositions';
import { finishedOrderLeadsHome } from './finishedOrder';
import { type OrderTabScope, orderTab } from './orderTab';
import { type TradeTabScope, tradeTab } from './tradeTab';

/** What one tab does with the screen. It is made anew at each visit and fills its own part of the scope. */
export interface BookTab {
  /** The client comes to it, or leaves it for another one. */
  show?(): void;
  hide?(): void;
  /** What the filter button opens; a tab without one has none. */
  filterDrawer?: string;
  /** The screen is left. */
  end(): void;
}

/** In the order of the template's `PAGES`. */
const TABS: readonly ((scope: OrderBookScope) => BookTab)[] = [orderTab, tradeTab, netPositions];

export interface OrderBookScope extends ScreenScope, OrderTabScope, TradeTabScope, NetPositionsScope {
  slideIndex: number;
  onSlideMove(index: number): void;
  /** Of the shown tab, which may have none. */
  hasFilter(): boolean;
  toggleFilter(): void;
}

export const SLIDES = 'delSlideOrdMsgList';

export function OrderBookCtrl(scope: OrderBookScope): void {
  const { Handles } = ScenaGlobal;
  let tabs: BookTab[] = [];

  const show = (index: number) => {
    scope.slideIndex = index;
    tabs[index]?.show?.();
  };
  const filterDrawer = () => tabs[scope.slideIndex]?.filterDrawer;
  scope.hasFilter = () => filterDrawer() !== undefined;
  scope.toggleFilter = () => Handles.drawer(filterDrawer() ?? '')?.toggle();
  scope.onSlideMove = (index) => {
    tabs[scope.slideIndex]?.hide?.();
    show(index);
  };
  scope.on('ScreenBeforeEnter', () => {
    tabs = TABS.map((tab) => tab(scope));
    show(0);
  });
  scope.on('ScreenBeforeLeave', () => {
    for (const tab of tabs) tab.end();
    tabs = [];
    Handles.slides(SLIDES)?.slide(0, false);
  });
  finishedOrderLeadsHome(scope);
}
