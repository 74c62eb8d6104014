import { Global } from '../../Common/Global';
import type { fn_OnlineResponse } from '../../communicator/records';

const ORDER_NEWS = ['122', '124', '150', '422'];
const ACKNOWLEDGED = '123';

/** That the gateway has an order is no news; that it does not take one is. */
const isNews = ({ MsgCode, MsgData }: fn_OnlineResponse) =>
  ORDER_NEWS.includes(MsgCode) || (MsgCode === ACKNOWLEDGED && MsgData.includes('Error'));

/**
 * What is heard of the client's orders since one was sent. It begins with the order and not with its result
 * screen: an exchange can refuse an order before the trading service has answered it.
 */
export class OrderNews {
  /** Newest first. */
  records: readonly fn_OnlineResponse[] = [];
  private token: string | undefined;

  /** Takes over from whoever followed them before. The token ends it. */
  follow(heard?: () => void): string {
    Global.pubsub.unsubscribe(this.token);
    this.token = Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => {
      if (!isNews(record)) return;
      this.records = [record, ...this.records];
      heard?.();
    });
    return this.token;
  }
}
