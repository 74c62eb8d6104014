import { alert } from '../../Common/alerts';
import type { Ending } from '../../Common/attempt';
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { Figure, fn_MultiTouchLineResponse, fn_OnlineResponse } from '../../communicator/records';
import type { ScreenScope } from '../../framework/types';
import { fn_OrderEntryViewModel, OrderNews } from '../order';
import { fn_MWData, PriceRows } from '../watchlist/priceRows';
import { closable, closesTooMuch, readable, together } from './held';
import type { fn_NetPosition } from './position';
import { readParts } from './readPositions';
import { type NamedOrder, refusalOf, sendSeveral, told } from './severalOrders';
import { type BulkOrders, closingText } from './squareOff';

/** What the client may change of a closing order. */
const TERMS = [
  'SelOrderTypeMod',
  'SelValidity',
  'SelQty',
  'SelPrice',
  'SelTriggerPrice',
  'SelDate',
  'SelDiscQty',
  'SelProdPer',
  'SelCOL',
] as const;
type Terms = Pick<fn_OrderEntryViewModel, (typeof TERMS)[number]>;

/** The order that closes a position on one of its exchanges. */
export class fn_BulkOrder extends fn_MWData {
  boolIsOrderChecked = true;
  terms: Terms | undefined;

  constructor(
    readonly position: fn_NetPosition,
    private startPrice: Figure,
    /** The price is of another time: the first quote brings that of now. */
    private isStale: boolean,
  ) {
    super(position.ScripDetail);
    this.LTP = startPrice;
  }

  override take(quote: fn_MultiTouchLineResponse): void {
    super.take(quote);
    if (!this.isStale || !(Number(quote.LTP) > 0)) return;
    this.isStale = false;
    this.startPrice = quote.LTP;
  }

  get BuySell(): 'BUY' | 'SELL' {
    return this.position.AllowedNetQty > 0 ? 'SELL' : 'BUY';
  }

  get Net_Qty(): unknown {
    return this.terms?.SelQty ?? Math.abs(this.position.AllowedNetQty);
  }

  /** None at market. */
  get Price(): unknown {
    return this.terms ? this.terms.SelPrice : this.startPrice;
  }

  /** A form with the order as it stands; it ends with `DestroyView`. */
  form(scope?: ScreenScope): fn_OrderEntryViewModel {
    const order = new fn_OrderEntryViewModel(scope);
    order.isBOE = true;
    const text = closingText(this.position, this.position.AllowedNetQty, this.startPrice);
    order.PopulateOE(text, scope ? undefined : false);
    order.SelQty = String(this.Net_Qty);
    order.IsPopulatePrice = false;
    if (this.terms) {
      order.SelOrderTypeMod = this.terms.SelOrderTypeMod;
      order.OnOrderTypesChange();
      order.SelValidity = this.terms.SelValidity;
      order.OnValidityChange();
      Object.assign(order, this.terms);
    }
    return order;
  }
}

const tell = (text: string) => Global.Popup.showAlert(Constants.C_S_ALERT_TITLE, text);

const CONVERTED = '252';
const CLOSED = ['AMO', 'CLOSE'];

/** Closes a position that lies on several exchanges: one order for each of them. */
export class fn_BulkOrderEntryModel {
  /** The form of the order that is being changed. */
  OrderModel: fn_OrderEntryViewModel | undefined;
  private changed: fn_BulkOrder | undefined;
  private isSubmitting = false;
  private isGone = false;
  private readonly rows: PriceRows<fn_BulkOrder>;
  private readonly parts: () => Promise<fn_NetPosition[] | undefined>;
  private readonly news: string;

  constructor(
    private readonly scope: ScreenScope,
    bulk: Partial<BulkOrders> | undefined,
    isBack = false,
  ) {
    const { CombinedData = [], PositionType = 0, SelectedRowLTP = '', Position } = bulk ?? {};
    this.rows = new PriceRows<fn_BulkOrder>(scope, undefined, undefined, () => []);
    const positions = CombinedData.flatMap(readable).filter(({ AllowedNetQty }) => AllowedNetQty !== 0);
    this.rows.show(positions.map((position) => new fn_BulkOrder(position, SelectedRowLTP, isBack)));
    this.rows.start();
    this.parts = together(
      async () => Position && (await readParts(Position, PositionType))?.flatMap(readable),
    );
    this.news = Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => {
      if (record.MsgCode !== CONVERTED || !record.MsgData || record.isShown) return;
      record.isShown = true;
      alert(record.MsgData);
    });
  }

  get arrBOEData(): readonly fn_BulkOrder[] {
    return this.rows.all;
  }

  get chosen(): readonly fn_BulkOrder[] {
    return this.arrBOEData.filter(({ boolIsOrderChecked }) => boolIsOrderChecked);
  }

  get boolEnbDisSubmit(): boolean {
    return this.arrBOEData.length > 0 && !this.isSubmitting;
  }

  ModifyOrderDetails(row: fn_BulkOrder): void {
    this.CloseModel();
    this.changed = row;
    this.OrderModel = row.form(this.scope);
    this.OrderModel.GetEstimatedCostDetails();
  }

  /** False when the order can't be as the client wants it: he reads why. */
  async UpdatedOrder(): Promise<boolean> {
    const { OrderModel: form, changed: row } = this;
    if (!form || !row) return false;
    const refusal = await refusalOf(form);
    if (form !== this.OrderModel) return false;
    if (refusal) tell(refusal);
    if (refusal !== undefined) return false;
    row.terms = Object.fromEntries(TERMS.map((name) => [name, form[name]])) as unknown as Terms;
    this.CloseModel();
    return true;
  }

  CloseModel(): void {
    this.OrderModel?.DestroyView();
    this.OrderModel = undefined;
    this.changed = undefined;
  }

  async OnSubmitBulkOrder(): Promise<void> {
    if (!this.boolEnbDisSubmit) return;
    if (this.chosen.length === 0) {
      tell(Constants.C_S_ORDER_NOT_SELECTED);
      return;
    }
    this.isSubmitting = true;
    const orders = this.chosen.map((row) => this.order(row));
    const refusals = await Promise.all(orders.map(({ order }) => this.refusalNow(order)));
    const drop = () => {
      for (const { order } of orders) order.DestroyView();
      this.isSubmitting = false;
      this.scope.refresh();
    };
    if (this.isGone) return drop();
    if (refusals.some((refusal) => refusal !== undefined)) {
      const shown = refusals.flatMap((refusal, at) =>
        refusal ? [`${refusal} for Row ${orders[at]!.number}`] : [],
      );
      if (shown.length > 0) tell(told(shown));
      return drop();
    }
    Global.Popup.showConfirm('Order Entry', question(orders), () => void this.send(orders).then(drop), drop);
  }

  private order(row: fn_BulkOrder): NamedOrder & { number: number } {
    const order = row.form();
    const { Key, SegmentId, Token } = row.position;
    order.closes = {
      key: Key,
      left: async () => {
        const parts = await this.parts();
        const part = parts?.find((each) => each.SegmentId === SegmentId && each.Token === Token);
        return parts && closable(part?.AllowedNetQty ?? 0, row.BuySell);
      },
    };
    return { name: row.ScripDetail.ExchangeName, number: this.arrBOEData.indexOf(row) + 1, order };
  }

  private async refusalNow(order: fn_OrderEntryViewModel): Promise<string | undefined> {
    return (order.closes && (await closesTooMuch(order.closes, order.SelQty))) ?? (await refusalOf(order));
  }

  /** The first one that has arrived leads to the result, which tells of them all. */
  private async send(orders: readonly NamedOrder[]): Promise<void> {
    const news = new OrderNews();
    news.follow();
    let isTold = false;
    const arrived = ({ text: answer = '' }: Ending) => {
      if (isTold || this.isGone) return;
      isTold = true;
      ScenaGlobal.scenaHistory.nextViewOptions({ disableBack: true });
      void ScenaGlobal.State.go('Main.OrderResult', { answer, news });
    };
    ScenaGlobal.Progress.showLoader();
    await sendSeveral(orders, { scope: this.scope, arrived });
    ScenaGlobal.Progress.hideLoader();
    if (!isTold) news.end();
  }

  DestroyView(): void {
    this.isGone = true;
    this.CloseModel();
    this.rows.stop();
    Global.pubsub.unsubscribe(this.news);
  }
}

function question(orders: readonly NamedOrder[]): string {
  const isClosed = orders.some(({ order }) =>
    CLOSED.includes(order.dcOrderDetails.items.MarketStatus?.toUpperCase() ?? ''),
  );
  const state = isClosed ? '<br>The market is closed: it is sent as an after-market order.' : '';
  return `Do you want to place the order?${state}`;
}
