import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import type { fn_OnlineResponse } from '../communicator/records';
import type { ScreenScope } from '../framework/types';

export interface OrderResultScope extends ScreenScope {
  /** What the trading service answered. */
  answer: string;
  /** What has been heard of the client's orders since, newest first. */
  news: readonly fn_OnlineResponse[];
  goBack(): void;
  transactions(): void;
}

const MARKET = 'Main.MarketMain';
const ORDER_NEWS = ['122', '124', '150', '422'];
const ACKNOWLEDGED = '123';

/** That the gateway has an order is no news; that it does not take one is. */
const isNews = ({ MsgCode, MsgData }: fn_OnlineResponse) =>
  ORDER_NEWS.includes(MsgCode) || (MsgCode === ACKNOWLEDGED && MsgData.includes('Error'));

export function OrderResultCtrl(scope: OrderResultScope): void {
  const openInstead = (screen: string) => {
    ScenaGlobal.scenaHistory.nextViewOptions({ disableBack: true });
    void ScenaGlobal.State.go(screen);
  };

  scope.news = [];
  scope.transactions = () => openInstead('Main.MOrderBook');
  scope.goBack = () => {
    const opener = ScenaGlobal.LastVisitedMenu.pop();
    if (opener === undefined) return openInstead(MARKET);
    ScenaGlobal.SharedObject = ScenaGlobal.LastVisitedMenuData.removeItem(opener);
    // past the finished order
    if (!ScenaGlobal.scenaHistory.back(2)) openInstead(MARKET);
  };
  scope.on('ScreenChangeStart', (move) => {
    const isOver = move.to === 'Main.OrderEntry' || (move.back && move.to === 'Main.Login');
    if (!isOver) return;
    move.cancel();
    openInstead(MARKET);
  });
  let token: string;
  scope.on('ScreenEnter', (move) => {
    scope.answer = String(move.params['answer'] ?? '');
    token = Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => {
      if (!isNews(record)) return;
      scope.news = [record, ...scope.news];
      scope.refresh();
    });
  });
  scope.on('ScreenBeforeLeave', () => void Global.pubsub.unsubscribe(token));
}
