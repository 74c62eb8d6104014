import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { isUsual } from '../../communicator/requestEndings';
import type { ScreenScope } from '../../framework/types';
import { untilRead } from '../../framework/untilRead';
import { wordsUnlessTaken } from '../../Trading/known/answerWords';
import type { OrderRow } from '../../Trading/known/orderRecord';
import { ordersNow } from '../../Trading/known/ordersNow';
import { LAG_MS } from '../../Trading/known/tradeNews';
import { NewsOfSeveral, OrderNews, type Standing, standingOf, standingOfAll } from '../../Trading/order';

export interface OrderResultScope extends ScreenScope {
  /** What the trading service answered, where nothing else shows that it has taken the order. */
  answer: string;
  /** What he has still to think of: a stop loss that stays. */
  note: string;
  news: OrderNews | NewsOfSeveral;
  standing: Standing;
  /** Of orders that have left together. */
  all: ReturnType<typeof standingOfAll> | undefined;
  goBack(): void;
  transactions(): void;
}

const isNews = (news: unknown): news is OrderNews | NewsOfSeveral =>
  news instanceof OrderNews || news instanceof NewsOfSeveral;

const MARKET = 'Main.MarketMain';

/** The book mostly knows soon what was told, and sometimes later. */
const BOOK_LAGS_MS = [900, LAG_MS];

/** Screens that the client has done with: the forms would send the same orders once more. */
const DONE_WITH = ['Main.OrderEntry', 'Main.BulkOrderEntry', 'Main.Login'];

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
    // a new order, of the menu or of a message that was tapped, is no way back
    if (!move.back || !DONE_WITH.includes(move.to)) return;
    move.cancel();
    openInstead(MARKET);
  });
  /** Of an order that was changed the book knows what has traded before. */
  let booked: OrderRow | undefined;
  /** The one that was sent, or the only one of several. */
  const only = () => {
    const { news } = scope;
    if (news instanceof OrderNews) return news;
    return news.orders.length === 1 ? news.orders[0] : undefined;
  };
  const show = () => {
    const { news } = scope;
    scope.standing = standingOf(only()?.order, news.records, booked);
    scope.all = news instanceof NewsOfSeveral && !only() ? standingOfAll(news.orders) : undefined;
    scope.refresh();
  };
  const lookUp = async () => {
    const number = only()?.order?.GatewayOrderNo;
    booked = (await ordersNow())?.find(({ orderGatewayID }) => orderGatewayID === number) ?? booked;
    show();
  };
  const showNews = () => {
    const { records } = scope.news;
    for (const record of records) record.isShown = true;
    if (only()?.order?.ModifyFlag && records.length > 0)
      for (const lag of BOOK_LAGS_MS) scope.after(lag, () => void lookUp());
    show();
  };
  let market = '';
  let isLeft = false;
  const showAnswer = async (answer: string) => {
    const sent = only();
    const words = sent?.order && (await wordsUnlessTaken(sent.order, answer));
    // elsewhere a notice tells them
    if (!words || isUsual(words) || isLeft) return;
    if (sent.answer) sent.answer.isShown = true;
    scope.answer = words;
    scope.refresh();
  };
  scope.on('ScreenEnter', (move) => {
    const { answer, news, note, later } = move.params;
    isLeft = false;
    scope.answer = '';
    scope.note = String(note ?? '');
    if (later instanceof Promise)
      void later.then((text) => {
        scope.note = String(text);
        scope.refresh();
      });
    scope.news = isNews(news) ? news : new OrderNews();
    void showAnswer(String(answer ?? ''));
    showNews();
    scope.news.follow(showNews);
    // the close ends an order at which he still looks
    market = Global.pubsub.subscribe('MKTSTATUSRES', () => void scope.after(0, show));
    Global.MarketStatus?.RequestStatus();
  });
  // where he has confirmed stands the way to his orders now: his second tap must not lead away from what he has to read
  scope.on('ScreenAfterEnter', () => {
    const shown = document.querySelector('.screen:not([hidden]) > ion-content > .outcome');
    const result = shown?.closest<HTMLElement>('.screen');
    if (result) untilRead(result);
  });
  scope.on('ScreenBeforeLeave', () => {
    isLeft = true;
    Global.pubsub.unsubscribe(market);
    scope.news.end();
  });
}
