import { orderWaits } from '../../Common/login/wantedScreen';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import type { OrderRow } from '../../Trading/books/orderRecord';
import { ordersNow } from '../../Trading/books/ordersNow';
import { OrderNews, type Standing, standingOf } from '../../Trading/order';

export interface OrderResultScope extends ScreenScope {
  /** What the trading service answered. */
  answer: string;
  /** What he has still to think of: a stop loss that stays. */
  note: string;
  news: OrderNews;
  standing: Standing;
  goBack(): void;
  transactions(): void;
}

const MARKET = 'Main.MarketMain';

/** So long the book may lag behind the news of an order. */
const BOOK_LAG_MS = 900;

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
    ScenaGlobal.SharedObject = ScenaGlobal.LastVisitedMenuData.removeItem(opener) ?? null;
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
  /** Of an order that was changed the book knows what has traded before. */
  let booked: OrderRow | undefined;
  const show = () => {
    scope.standing = standingOf(scope.news.order, scope.news.records, booked);
    scope.refresh();
  };
  const lookUp = async () => {
    const number = scope.news.order?.GatewayOrderNo;
    booked = (await ordersNow())?.find(({ orderGatewayID }) => orderGatewayID === number);
    show();
  };
  const showNews = () => {
    const { records, order } = scope.news;
    for (const record of records) record.isShown = true;
    if (order?.ModifyFlag && records.length > 0) scope.after(BOOK_LAG_MS, () => void lookUp());
    show();
  };
  scope.on('ScreenEnter', (move) => {
    const { answer, news, note, later } = move.params;
    scope.answer = String(answer ?? '');
    scope.note = String(note ?? '');
    if (later instanceof Promise)
      void later.then((text) => {
        scope.note = String(text);
        scope.refresh();
      });
    scope.news = news instanceof OrderNews ? news : new OrderNews();
    showNews();
    scope.news.follow(showNews);
  });
  scope.on('ScreenBeforeLeave', () => scope.news.end());
}
