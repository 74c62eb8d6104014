import { Global } from '../../Common/Global';
import { PagedList } from '../../Common/pagedList';
import type { fn_OnlineResponse } from '../../communicator/records';
import type { ScreenScope } from '../../framework/types';
import { loadOrders } from './bookRequest';
import { OrderChoices } from './orderFilter';
import { type OrderRow, readOrderRow, withLegs } from './orderRow';
import { SteppedRows } from './steppedRows';

/** Orders, trades, triggered stop losses and bracket orders. */
const NEWS = ['122', '124', '150', '422'];
const CONVERTED = '252';

/** So long the book may lag behind the news of an order. */
const BOOK_LAG_MS = 3000;

/** The client's orders of the day, as he narrows them. */
export class fn_OrderBookViewModel extends SteppedRows<OrderRow> {
  readonly List: PagedList<OrderRow>;
  readonly Filter = new OrderChoices();
  OrdList: readonly OrderRow[] = [];
  /** The order whose details are open, by its number. */
  openOrder: string | undefined;
  /** The client looks at them. */
  isOrderBookActive = true;

  private records: readonly OrderRow[] = [];
  private askedAt = Number.NEGATIVE_INFINITY;
  private isWCFReqInProgress = false;
  private readonly token: string | undefined;

  constructor(ScreenScope: ScreenScope) {
    super(ScreenScope);
    this.List = new PagedList({ name: 'GetOrderBookCalyrApp', load: loadOrders, read: readOrderRow }, () =>
      this.take(),
    );
    this.token = Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => this.hear(record));
  }

  async GetOrderBook(): Promise<void> {
    this.askedAt = performance.now();
    this.isWCFReqInProgress = true;
    this.List.expire();
    await this.List.more();
    this.isWCFReqInProgress = false;
  }

  private hear(record: fn_OnlineResponse): void {
    if (NEWS.includes(record.MsgCode)) this.renewSoon();
    if (record.MsgCode !== CONVERTED || !this.isOrderBookActive) return;
    record.isShown = true;
    Global.Popup.showAlert('Position Conversion', record.MsgData);
  }

  /** When the book knows what has become of an order. */
  renewSoon(): void {
    const heardAt = performance.now();
    this.ScreenScope.after(BOOK_LAG_MS, () => {
      const isOnItsWay = this.isWCFReqInProgress && this.askedAt > heardAt;
      if (!isOnItsWay) void this.GetOrderBook();
    });
  }

  private take(): void {
    if (this.List.rows !== this.records) {
      this.records = this.List.rows;
      this.OrdList = withLegs(this.records);
      this.Filter.offer(this.OrdList);
      this.keepInPlace();
    }
    this.ScreenScope.refresh();
  }

  /** An order that the filter no longer takes stays where the client sees it, and the next tap finds its row. */
  private keepInPlace(): void {
    const shown = new Set(this.FrontData.map(({ orderGatewayID }) => orderGatewayID));
    this.FrontData = this.OrdList.filter((row) => this.Filter.takes(row) || shown.has(row.orderGatewayID));
  }

  readonly OnSearchtypeChange = (): void => {
    this.FrontData = this.OrdList.filter(this.Filter.takes);
    this.startAnew();
  };

  readonly showAll = (): void => {
    this.Filter.showAll();
    this.OnSearchtypeChange();
  };

  DestroyView(): void {
    Global.pubsub.unsubscribe(this.token);
    this.List.forget();
  }
}
