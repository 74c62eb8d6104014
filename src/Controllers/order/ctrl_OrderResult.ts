import { orderWaits } from '../../Common/login/wish';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import { OrderNews } from '../../Trading/order';

export interface OrderResultScope extends ScreenScope {
  /** What the trading service answered. */
  answer: string;
  /** What he has still to think of: a stop loss that stays. */
  note: string;
  news: OrderNews;
  goBack(): void;
  transactions(): void;
}

const MARKET = 'Main.MarketMain';

/** Screens that the client has done with: the first would send the same orders once more. */
const DONE_WITH = ['Main.BulkOrderEntry', 'Main.Login'];

export function OrderResultCtrl(scope: OrderResultScope): void {
  const openInstead = (screen: string) => {
    ScenaGlobal.scenaHistory.nextViewOptions({ disableBack: true });
    void ScenaGlobal.State.go(screen);
  };

  scope.transactions = () => openInstead('Main.MOrderBook');
  scope.goBack = () => {
    const opener = ScenaGlobal.LastVisitedMenu.pop();
    if (opener === undefined) return openInstead(MARKET);
    ScenaGlobal.SharedObject = ScenaGlobal.LastVisitedMenuData.removeItem(opener);
    // past the finished order
    if (!ScenaGlobal.scenaHistory.back(2)) openInstead(MARKET);
  };
  scope.on('ScreenChangeStart', (move) => {
    // a new order, of a message that was tapped, is no way back
    const isOver =
      (move.to === 'Main.OrderEntry' && !orderWaits()) || (move.back && DONE_WITH.includes(move.to));
    if (!isOver) return;
    move.cancel();
    openInstead(MARKET);
  });
  const showNews = () => {
    for (const record of scope.news.records) record.isShown = true;
    scope.refresh();
  };
  scope.on('ScreenEnter', (move) => {
    const { answer, news, note } = move.params;
    scope.answer = String(answer ?? '');
    scope.note = String(note ?? '');
    scope.news = news instanceof OrderNews ? news : new OrderNews();
    showNews();
    scope.news.follow(showNews);
  });
  scope.on('ScreenBeforeLeave', () => scope.news.end());
}
