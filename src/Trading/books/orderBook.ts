import { Global } from '../../Common/Global';
import { PagedList } from '../../Common/pagedList';
import { CONVERSION_ENDED } from '../../communicator/messageCodes';
import { orderInBook, saidBy } from '../../communicator/orderNumbers';
import type { fn_OnlineResponse } from '../../communicator/records';
import type { ScreenScope } from '../../framework/types';
import { loadOrders } from '../known/bookRequest';
import { meaningOf } from '../known/meaning';
import { noteTrades } from '../known/missedNews';
import { type OrderRow, readOrderRow, withLegs } from '../known/orderRecord';
import { afterNews } from '../known/tradeNews';
import { OrderChoices } from './orderFilter';
import { SteppedRows } from './steppedRows';

/** The client's orders of the day, as he narrows them. */
export class fn_OrderBookViewModel extends SteppedRows<OrderRow> {
  readonly List: PagedList<OrderRow>;
  OrdList: readonly OrderRow[] = [];
  /** The order whose details are open, by its number. */
  openOrder: string | undefined;
  /** The client looks at them. */
  isOrderBookActive = true;
  /** So many have come since above those that he looks at. They wait, so that nothing moves under his finger. */
  newOrders = 0;
  /** Of the rows that the list has, a screen shows some. */
  isInSight: (row: OrderRow) => boolean = () => true;

  private records: readonly OrderRow[] = [];
  private readonly token: string | undefined;
  private readonly endNews: () => void;

  constructor(
    ScreenScope: ScreenScope,
    readonly Filter = new OrderChoices(),
  ) {
    super(ScreenScope);
    this.List = new PagedList({ name: 'GetOrderBookCalyrApp', load: loadOrders, read: readOrderRow }, () =>
      this.take(),
    );
    this.token = Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => this.hear(record));
    this.endNews = afterNews(() => this.GetOrderBook());
  }

  GetOrderBook(): Promise<void> {
    return this.List.renew();
  }

  private hear(record: fn_OnlineResponse): void {
    if (!this.isOrderBookActive) return;
    if (this.isToldByRow(record)) record.isShown = true;
    if (record.MsgCode !== CONVERSION_ENDED || record.isShown) return;
    record.isShown = true;
    Global.Popup.showAlert('Position Conversion', record.MsgData);
  }

  /** A notice would cover the rows that he sees. Why a change or a cancellation was refused stands in none. */
  private isToldByRow(record: fn_OnlineResponse): boolean {
    const { is, about } = meaningOf(record);
    if (!record.order || record.isLoss || (is === 'refused' && about !== 'order')) return false;
    const isIt = (each: OrderRow) => orderInBook(saidBy(each)) === record.order;
    const row = this.ItemsToDisplay.find((each) => isIt(each) || each.BracketOrderData.some(isIt));
    return row !== undefined && this.isInSight(row);
  }

  /** The client asks for what is new. */
  async Refresh(): Promise<void> {
    await this.GetOrderBook();
    this.showNew();
  }

  private take(): void {
    if (this.List.rows !== this.records) {
      this.records = this.List.rows;
      noteTrades(this.records);
      this.OrdList = withLegs(this.records);
      this.Filter.offer(this.OrdList);
      this.keepInPlace();
    }
    this.ScreenScope.refresh();
  }

  /** An order that the filter no longer takes stays where the client sees it, and the next tap finds its row. */
  private keepInPlace(): void {
    const known = new Set(this.FrontData.map(({ orderGatewayID }) => orderGatewayID));
    const isKnown = ({ orderGatewayID }: OrderRow) => known.has(orderGatewayID);
    const wanted = this.OrdList.filter((row) => this.Filter.takes(row) || isKnown(row));
    const last = this.isOrderBookActive ? wanted.findLastIndex(isKnown) : -1;
    this.FrontData = wanted.filter((row, at) => at > last || isKnown(row));
    this.newOrders = wanted.length - this.FrontData.length;
  }

  readonly OnSearchtypeChange = (): void => {
    this.FrontData = this.OrdList.filter(this.Filter.takes);
    this.newOrders = 0;
    this.startAnew();
  };

  readonly showNew = (): void => {
    if (this.newOrders > 0) this.OnSearchtypeChange();
  };

  readonly showAll = (): void => {
    this.Filter.showAll();
    this.OnSearchtypeChange();
  };

  DestroyView(): void {
    Global.pubsub.unsubscribe(this.token);
    this.endNews();
    this.List.forget();
  }
}
