import { alert } from '../../Common/alerts';
import { type Ending, tellLasting } from '../../Common/attempt';
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { enteredNumber, fixed, type Rupees } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { mayRead } from '../../Common/service';
import { soon } from '../../Common/soon';
import { together } from '../../Common/together';
import { CONVERSION_ENDED } from '../../communicator/messageCodes';
import type { Figure, fn_MultiTouchLineResponse, fn_OnlineResponse } from '../../communicator/records';
import type { ScreenScope } from '../../framework/types';
import { LONGEST_WAIT_MS } from '../known/holds';
import type { fn_NetPosition } from '../known/position';
import type { PositionType } from '../known/readPositions';
import { fn_OrderEntryViewModel, leaveSent, NewsOfSeveral, openResult, RESULT } from '../order';
import type { OrderDetailValues } from '../order/orderDetails';
import { contractOnExchange } from '../scrips/contractNames';
import { GetPriceFormatterWithDLAndMksSegID, RoundNearestPriceTick } from '../scrips/prices';
import type { fn_Scrip } from '../scrips/scrip';
import { fn_MWData, PriceRows } from '../watchlist/priceRows';
import {
  ANOTHER_WAY,
  ClosedPosition,
  type Left,
  leftOf,
  NOT_READ,
  NOT_SENT,
  ORDERS_UNKNOWN,
  ordersSoon,
  readStays,
  UNDER_WAY,
  whileClosing,
} from './closing';
import { Held, readable } from './held';
import { inShort, marketNotes, type NamedOrder, refusalOf, sendSeveral, told } from './severalOrders';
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

/** What the client has chosen and changed; the way back, and a renewed session, lead to it. */
export interface BulkVisit {
  wasHere: boolean;
  readonly rows: Map<string, Pick<fn_BulkOrder, 'boolIsOrderChecked' | 'terms' | 'prepared'>>;
}

/** The order that closes a position on one of its exchanges. */
export class fn_BulkOrder extends fn_MWData {
  boolIsOrderChecked = true;
  terms: Terms | undefined;
  /** The order as it was checked with these terms. */
  prepared: Partial<OrderDetailValues> | undefined;
  /** It is being sent: what stands there stays. */
  isLocked = false;

  constructor(
    readonly position: fn_NetPosition,
    private startPrice: Figure,
    /** The price is of another time: the first quote brings that of now. */
    private isStale: boolean,
  ) {
    super(position.ScripDetail);
    this.LTP = startPrice;
    this.startPrice = onTickOf(position.ScripDetail, startPrice);
    this.isStale ||= !(enteredNumber(startPrice) > 0);
  }

  override take(quote: fn_MultiTouchLineResponse): void {
    super.take(quote);
    if (!this.isStale || this.isLocked || !(Number(quote.LTP) > 0)) return;
    this.isStale = false;
    this.startPrice = quote.LTP;
  }

  get BuySell(): 'BUY' | 'SELL' {
    return this.position.AllowedNetQty > 0 ? 'SELL' : 'BUY';
  }

  get Net_Qty(): unknown {
    return this.terms?.SelQty ?? Math.abs(this.position.AllowedNetQty);
  }

  /** The order that would leave now. */
  get order(): Partial<OrderDetailValues> {
    const { MktSegId } = this.ScripDetail.ScripDet;
    return (
      this.prepared ?? {
        SelOperation: this.BuySell,
        SelQty: String(this.Net_Qty),
        // it has a limit, which is not known yet
        ...(enteredNumber(this.startPrice) > 0 && { SelPrice: String(this.startPrice) }),
        SelOrderTypes: 'RL',
        MarketSegmentId: MktSegId,
        SelDecimalloc: this.ScripDetail.DecimalLocator,
      }
    );
  }

  /** A form with the order as it stands; it ends with `DestroyView`. */
  form(scope?: ScreenScope): fn_OrderEntryViewModel {
    const order = new fn_OrderEntryViewModel(scope);
    order.isBOE = true;
    const text = closingText(this.position, this.position.AllowedNetQty, this.startPrice);
    order.PopulateOE(text, scope ? undefined : false);
    order.SelQty = String(this.Net_Qty);
    // who edits it before there is a price gets the first one
    order.IsPopulatePrice = scope !== undefined && order.SelPrice === '';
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

/** The price may be that of another exchange, which counts in finer steps. */
function onTickOf({ PriceTick, DecimalLocator, ScripDet }: fn_Scrip, price: Figure): Figure {
  const amount: Rupees = enteredNumber(price);
  const tick: Rupees = enteredNumber(PriceTick) / enteredNumber(DecimalLocator);
  if (!(amount > 0 && tick > 0)) return price;
  const decimals = GetPriceFormatterWithDLAndMksSegID(DecimalLocator, ScripDet.MktSegId);
  // without a price it would trade at whatever the market gives
  return fixed(RoundNearestPriceTick(amount, tick) || tick, decimals);
}

const tell = (text: string) => Global.Popup.showAlert(Constants.C_S_ALERT_TITLE, text);

interface RowOrder extends NamedOrder {
  number: number;
  /** Of that position, on its exchange. */
  left(held: Held | undefined): Left;
}

const ON_THEIR_WAY = 'Your orders are on their way. See the order book for their status.';

/** Closes a position that lies on several exchanges: one order for each of them. */
export class fn_BulkOrderEntryModel {
  /** The form of the order that is being changed. */
  OrderModel: fn_OrderEntryViewModel | undefined;
  private changed: fn_BulkOrder | undefined;
  private isSubmitting = false;
  private isSending = false;
  private isGone = false;
  private readonly rows: PriceRows<fn_BulkOrder>;
  /** By its name on all exchanges. */
  private readonly position: Pick<fn_NetPosition, 'Whole'>;
  private readonly type: PositionType;
  private readonly held: () => Promise<Held | undefined>;
  private readonly news: string;
  private readonly notAllowed: readonly string[];
  private readonly client = Global.User;

  constructor(
    private readonly scope: ScreenScope,
    bulk: Partial<BulkOrders> | undefined,
    private readonly visit: BulkVisit = { wasHere: false, rows: new Map() },
  ) {
    const { CombinedData = [], PositionType = 0, SelectedRowLTP = '', Position } = bulk ?? {};
    this.notAllowed = bulk?.NotAllowed ?? [];
    this.position = { Whole: Position?.Whole ?? '' };
    this.type = PositionType;
    this.rows = new PriceRows<fn_BulkOrder>(scope, undefined, undefined, () => []);
    const positions = CombinedData.flatMap(readable).filter(({ AllowedNetQty }) => AllowedNetQty !== 0);
    this.rows.show(
      positions.map((position) =>
        Object.assign(
          new fn_BulkOrder(position, SelectedRowLTP, visit.wasHere),
          visit.rows.get(position.Key),
        ),
      ),
    );
    visit.wasHere = true;
    this.rows.start();
    this.held = together(() => Held.beforeClosing(this.type, [this.position], false));
    this.news = Global.pubsub.subscribe('OLRES', (_topic, record: fn_OnlineResponse) => {
      if (record.MsgCode !== CONVERSION_ENDED || !record.MsgData || record.isShown) return;
      record.isShown = true;
      alert(record.MsgData);
    });
  }

  get arrBOEData(): readonly fn_BulkOrder[] {
    return this.rows.all;
  }

  /** Why there is no order. */
  get noOrders(): string {
    const where = this.notAllowed.join(' and ');
    return where ? `This position lies on ${where}, where you may not trade.` : 'No Data Found!';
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
    row.prepared = form.dcOrderDetails.items;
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
    this.lock(true);
    const orders = this.chosen.map((row) => this.order(row));
    const drop = () => {
      for (const { order } of orders) order.DestroyView();
      this.lock(false);
    };
    const sum = orders.reduce((all, { order }) => all + enteredNumber(order.SelQty), 0);
    const now = Held.now(this.type, false);
    const [refusals, stays] = await Promise.all([
      Promise.all(orders.map((each) => this.refusalNow(each, now))),
      readStays(now, this.position, sum, [], ordersSoon()),
    ]);
    if (this.isGone) return drop();
    if (refusals.some((refusal) => refusal !== undefined)) {
      const shown = refusals.flatMap((refusal, at) =>
        refusal ? [`${refusal} for Row ${orders[at]!.number}`] : [],
      );
      if (!(await now)) shown.push(ANOTHER_WAY);
      if (shown.length > 0) tell(told(shown));
      return drop();
    }
    Global.Popup.showConfirm(
      'Order Entry',
      question(orders, stays),
      () => void this.send(orders, stays).then(drop),
      drop,
    );
  }

  /** From the tap to the outcome nothing changes that the client has read. */
  private lock(isLocked: boolean): void {
    this.isSubmitting = isLocked;
    for (const row of this.arrBOEData) row.isLocked = isLocked;
    this.scope.refresh();
  }

  private order(row: fn_BulkOrder): RowOrder {
    const order = row.form();
    const positions = this.chosen.map(({ position }) => position);
    const left = (held: Held | undefined) => {
      const open = held?.shared(positions).get(row.position.Key) ?? 0;
      return held && leftOf(held, this.position, open, row.BuySell);
    };
    order.closes = new ClosedPosition(
      { left: async () => left(await this.held()) },
      this.position.Whole,
      false,
    );
    return {
      name: contractOnExchange(row.ScripDetail),
      number: this.arrBOEData.indexOf(row) + 1,
      order,
      left,
    };
  }

  /** What was closed elsewhere meanwhile is no longer in the question. */
  private async refusalNow(
    { order, left }: RowOrder,
    now: Promise<Held | undefined>,
  ): Promise<string | undefined> {
    const open = left(await now);
    if (typeof open !== 'object') return open ?? NOT_READ;
    order.SelQty = String(Math.min(open.quantity, enteredNumber(order.SelQty)));
    return refusalOf(order);
  }

  /** The first one that has arrived leads to the result, which tells of them all. */
  private async send(orders: readonly NamedOrder[], stays: string): Promise<void> {
    // the next client keeps his own positions free
    if (this.client !== Global.User) return;
    const news = new NewsOfSeveral();
    for (const { order } of orders) order.newsOfAll = news;
    const later = this.staysNow(orders).then((now) => now ?? stays);
    let result: ReturnType<typeof openResult> | undefined;
    const arrived = ({ text }: Ending) => {
      if (!this.isGone) result ??= openResult(news, text, stays, later);
    };
    ScenaGlobal.Progress.showLoader();
    this.isSending = true;
    await whileClosing([this.position.Whole], this.scope, async (free) => {
      if (free.size === 0) tell(`${UNDER_WAY}. ${NOT_SENT}`);
      else if ((await sendSeveral(orders, { scope: this.scope, arrived })) && !result)
        void later.then((note) => note && mayRead(this.client) && tellLasting(note));
    });
    const opened = await result;
    this.isSending = false;
    ScenaGlobal.Progress.hideLoader();
    if (opened !== 'shown') news.end();
    if (opened === 'lost') await leaveSent();
  }

  /** What others have ordered while the question stood; nothing where nobody knows. */
  private async staysNow(orders: readonly NamedOrder[]): Promise<string | undefined> {
    const leaving = orders.flatMap(({ order }) => order.attempt?.terms ?? []);
    const sum = leaving.reduce((all, { Qty }) => all + enteredNumber(Qty), 0);
    const stays = await soon(readStays(this.held(), this.position, sum, leaving), LONGEST_WAIT_MS);
    return stays === ORDERS_UNKNOWN ? undefined : stays;
  }

  DestroyView(next?: string): void {
    // who leaves while they are sent has not taken them back
    if (this.isSending && next !== RESULT) Global.ToastMessage.showToastMessage(ON_THEIR_WAY);
    for (const { position, boolIsOrderChecked, terms, prepared } of this.arrBOEData)
      this.visit.rows.set(position.Key, { boolIsOrderChecked, terms, prepared });
    this.isGone = true;
    this.CloseModel();
    this.rows.stop();
    Global.pubsub.unsubscribe(this.news);
  }
}

function question(orders: readonly NamedOrder[], stays: string): string {
  const lines = orders.map(({ name, order }) => inShort(order.dcOrderDetails.items, name));
  return told(['Do you want to place the order?', ...lines, ...marketNotes(orders), stays].filter(Boolean));
}
