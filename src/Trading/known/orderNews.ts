import { Global } from '../../Common/Global';
import {
  BRACKET_TOLD,
  ORDER_ACKNOWLEDGED,
  ORDER_ANSWERED,
  ORDER_TOLD,
  STOP_LOSS_TRIGGERED,
  TRADED,
} from '../../communicator/messageCodes';
import { type OrderNumbers, orderOf } from '../../communicator/orderNumbers';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { fn_OnlineResponse } from '../../communicator/records';

const ORDER_NEWS = [ORDER_TOLD, TRADED, STOP_LOSS_TRIGGERED, BRACKET_TOLD];

/** That the gateway has an order is no news; that it does not take one is. */
const isNews = ({ MsgCode, isRefusal }: fn_OnlineResponse) =>
  ORDER_NEWS.includes(MsgCode) || (MsgCode === ORDER_ACKNOWLEDGED && isRefusal);

/**
 * What is heard of one order since it was sent; without one, of all. It begins with the order and not with its
 * result screen: an exchange can refuse an order before the trading service has answered it.
 */
export class OrderNews {
  /** The request has reached the gateway, whatever became of its answer; `hasArrived` tells whether that still holds. */
  readonly arrival: Promise<void>;
  private arrived!: () => void;
  /** What the trading service has answered. */
  answer: fn_OnlineResponse | undefined;
  private heard: readonly fn_OnlineResponse[] = [];
  private readonly numbers: OrderNumbers | undefined;
  private token: string | undefined;

  /** `order` as it leaves. */
  constructor(public order?: Readonly<fn_OrderEntryRequest>) {
    this.arrival = new Promise((resolve) => {
      this.arrived = resolve;
    });
    this.numbers = order && orderOf(order);
  }

  /** Newest first. What was taken for news of this order may turn out to be another one's. */
  get records(): readonly fn_OnlineResponse[] {
    return this.heard.filter((record) => isNews(record) && this.isOurs(record));
  }

  get hasArrived(): boolean {
    return this.heard.some((record) => !record.isAbsent && this.isOurs(record) && this.answers(record));
  }

  /** Takes over from whoever followed them before. */
  follow(heard?: () => void): void {
    Global.pubsub.unsubscribe(this.token);
    this.token = Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => {
      const { MsgCode, Request } = record;
      if (MsgCode === ORDER_ANSWERED && Request && Request.Key === this.order?.Key) this.answer = record;
      if (!this.isOurs(record)) return;
      this.heard = [record, ...this.heard];
      if (this.answers(record)) this.arrived();
      if (isNews(record)) heard?.();
    });
  }

  /** Of an order without an answer, which may never have arrived. */
  hearLate(heard: (record: fn_OnlineResponse) => void): void {
    this.follow(() => {
      const [record] = this.records;
      if (!record || !this.answers(record)) return;
      this.end();
      record.isShown = true;
      heard(record);
    });
  }

  end(): void {
    Global.pubsub.unsubscribe(this.token);
  }

  private isOurs({ order }: fn_OnlineResponse): boolean {
    return !this.order || order === this.numbers;
  }

  /** A trade of an order says nothing of its change. */
  private answers({ RequestType }: fn_OnlineResponse): boolean {
    const { ModifyFlag, CancelFlag } = this.order ?? {};
    return ModifyFlag ? RequestType === '2' : !CancelFlag || RequestType === '3';
  }
}

/** Of orders that leave together, some of them later than the others. */
export class NewsOfSeveral {
  readonly orders: OrderNews[] = [];
  private all: readonly fn_OnlineResponse[] = [];
  private heard = () => {};

  get records(): readonly fn_OnlineResponse[] {
    return this.all.filter((record) => this.orders.some(({ records }) => records.includes(record)));
  }

  add(news: OrderNews): void {
    this.orders.push(news);
    news.follow(() => {
      this.all = [news.records[0]!, ...this.all];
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
