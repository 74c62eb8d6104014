import { Global } from '../../Common/Global';
import { sameId } from '../../Common/numbers';
import { clientId, numbersOf } from '../../communicator/orderNumbers';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { fn_OnlineResponse } from '../../communicator/records';

const ORDER_NEWS = ['122', '124', '150', '422'];
const ACKNOWLEDGED = '123';

const ANSWERED = '121';
export const isSameRequest = (one?: Readonly<fn_OrderEntryRequest>, other?: Readonly<fn_OrderEntryRequest>) =>
  sameId(one?.ClientOrderNumber, other?.ClientOrderNumber) && one?.GatewayOrderNo === other?.GatewayOrderNo;

/** That the gateway has an order is no news; that it does not take one is. */
const isNews = ({ MsgCode, isRefusal }: fn_OnlineResponse) =>
  ORDER_NEWS.includes(MsgCode) || (MsgCode === ACKNOWLEDGED && isRefusal);

/** Another scrip, or of a new order the other side. */
const isOfAnother = (
  { Token, OrderSide }: fn_OnlineResponse,
  order: Readonly<fn_OrderEntryRequest>,
): boolean =>
  Boolean(Token) &&
  (!sameId(Token, order.TokenNo) || (order.GatewayOrderNo === '' && OrderSide !== order.OrderSide));

/** Orders that may never have arrived. */
const doubtful = new Set<OrderNews>();

/**
 * What is heard of one order since it was sent; without one, of all. It begins with the order and not with its
 * result screen: an exchange can refuse an order before the trading service has answered it.
 */
export class OrderNews {
  /** Newest first. */
  records: readonly fn_OnlineResponse[] = [];
  /** The request has reached the gateway, whatever became of its answer. */
  readonly arrival: Promise<void>;
  private arrived!: () => void;
  /** What the trading service has answered. */
  answer: fn_OnlineResponse | undefined;
  private readonly client = clientId();
  private gatewayNumber: unknown;
  /** Another day gives its number to another order. */
  private numbers: unknown;
  /** By a message that has told its scrip as well. */
  private isNamed: boolean;
  private token: string | undefined;

  /** `order` as it leaves. */
  constructor(public order?: Readonly<fn_OrderEntryRequest>) {
    this.arrival = new Promise((resolve) => {
      this.arrived = resolve;
    });
    this.gatewayNumber = order?.GatewayOrderNo ?? '';
    this.isNamed = this.gatewayNumber !== '';
  }

  /** Takes over from whoever followed them before. */
  follow(heard?: () => void): void {
    Global.pubsub.unsubscribe(this.token);
    // a server may count anew
    for (const other of doubtful)
      if (
        other.client === this.client &&
        sameId(other.order?.ClientOrderNumber, this.order?.ClientOrderNumber)
      )
        other.end();
    this.token = Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => {
      if (record.MsgCode === ANSWERED && isSameRequest(record.Request, this.order)) this.answer = record;
      if (!this.isOurs(record)) return;
      if (this.answers(record)) this.arrived();
      if (!isNews(record)) return;
      this.records = [record, ...this.records];
      heard?.();
    });
  }

  /** Of an order without an answer, which may never have arrived. */
  hearLate(heard: (text: string) => void): void {
    this.follow(() => {
      const [record] = this.records;
      if (!record || !this.answers(record)) return;
      this.end();
      record.isShown = true;
      heard(record.MsgData.trim());
    });
    doubtful.add(this);
  }

  end(): void {
    Global.pubsub.unsubscribe(this.token);
    doubtful.delete(this);
  }

  /** The next client has orders of the same numbers, and so may have another session of this one. */
  private isOurs(record: fn_OnlineResponse): boolean {
    if (!this.order) return true;
    if (this.client !== clientId() || isOfAnother(record, this.order)) return false;
    const { MsgCode, RequestType, ClientOrderNumber, GatewayOrderNo, Token } = record;
    const hasOurNumber = sameId(ClientOrderNumber, this.order.ClientOrderNumber);
    if (this.gatewayNumber !== '') this.numbers ??= numbersOf(String(this.gatewayNumber));
    if (sameId(GatewayOrderNo, this.gatewayNumber)) {
      this.isNamed ||= Boolean(Token);
      return this.numbers === numbersOf(GatewayOrderNo);
    }
    if (this.gatewayNumber === '' || (hasOurNumber && Token && !this.isNamed)) {
      if (!hasOurNumber) return false;
      // what the gateway had named without its scrip was the other one
      Object.assign(this, { gatewayNumber: GatewayOrderNo, isNamed: Boolean(Token), records: [] });
      this.numbers = numbersOf(GatewayOrderNo);
      return true;
    }
    // a browser repeats what broke, and the gateway refuses the copy: that is no news of any order
    if (MsgCode === ACKNOWLEDGED && RequestType === '1' && hasOurNumber) record.isShown = true;
    return false;
  }

  /** A trade of an order says nothing of its change. */
  private answers({ RequestType }: fn_OnlineResponse): boolean {
    const { ModifyFlag, CancelFlag } = this.order ?? {};
    return ModifyFlag ? RequestType === '2' : !CancelFlag || RequestType === '3';
  }
}

/** Of orders that leave together, some of them later than the others. */
export class NewsOfSeveral {
  records: readonly fn_OnlineResponse[] = [];
  readonly orders: OrderNews[] = [];
  private heard = () => {};

  add(news: OrderNews): void {
    this.orders.push(news);
    news.follow(() => {
      this.records = [news.records[0]!, ...this.records];
      this.heard();
    });
  }

  /** It was not sent. */
  drop(news: OrderNews): void {
    news.end();
    this.orders.splice(this.orders.indexOf(news), 1);
  }

  follow(heard: () => void): void {
    this.heard = heard;
  }

  end(): void {
    for (const news of this.orders) news.end();
  }
}
