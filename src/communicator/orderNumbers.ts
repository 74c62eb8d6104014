import type { Ending } from '../Common/attempt';
import { inIndia } from '../Common/dates';
import { Global } from '../Common/Global';
import { numberOr, sameId } from '../Common/numbers';
import type { fn_OrderEntryRequest } from './orderRequest';
import { fn_OnlineResponse } from './records';
import { ResponseStore } from './responseStore';

/**
 * Which order a message, a request or a row of the book is about: one object stands for each, and whoever wants to
 * know compares that. An order has a number of the client's own, one of the gateway and one of the exchange, and hardly
 * a message names all three. What leaves side by side overtakes each other, and other devices of the client send, too.
 */

/** As far as it was told. */
interface Said {
  own: string;
  gateway: string;
  exchange: string;
  token: string;
  side: string;
  /** In the codes of messages. */
  product: string;
  quantity: number;
}

interface Order extends Said {
  /** The exchange or the book has named its gateway number: an acknowledgement tells too little to be sure. */
  isNamed: boolean;
  /** 1: it may never have arrived, or what was told of it came in a gap. 2: the book does not know it. */
  doubt: 0 | 1 | 2;
  /** From before the last login, or the last night, and no book has named it since. */
  isOld: boolean;
  /** How often what was told of it has turned out to be another order's. */
  mistaken: number;
  /** Where nobody has told its product: as which it was to be changed or cancelled, and the gateway refused. */
  askedAs?: string;
  refusedAs?: string | undefined;
}

export type OrderNumbers = Readonly<Said & Pick<Order, 'mistaken'>>;

/** Who logs in again is the same client. */
export const clientId = (): string => `${Global.User.GroupId} ${Global.User.UserId}`;

/** What was taken for an order's own by an acknowledgement alone. */
const guesses = new WeakMap<Order, fn_OnlineResponse[]>();
const guessedOf = (order: Order): readonly fn_OnlineResponse[] => guesses.get(order) ?? [];
/** Trades that have named the exchange's number alone, of an order that nobody had named yet. */
const guessedTrades = new WeakMap<Order, fn_OnlineResponse[]>();
/**
 * What names his number, but other terms: the broker may have booked the order so, or another device of his stands at
 * the same number. It is this order's until one with its own terms comes.
 */
const doubtful = new WeakMap<Order, Doubt>();
interface Doubt {
  told: fn_OnlineResponse[];
  /** A part of it may have traded, which tells no terms. */
  hasOtherTerms: boolean;
  /** Whose the other numbers were before. */
  before: Order | undefined;
}
/** What was told of it may be another order's. */
export const hasOtherTerms = (order: OrderNumbers): boolean =>
  doubtful.get(order as Order)?.hasOtherTerms === true;
/** What the gateway refuses need not get a number. */
const isAnswered = (order: Order): boolean => order.gateway !== '' || guessedOf(order).length > 0;
const mayBeMeant = (order: Order): boolean =>
  order.doubt < 2 && (hasOtherTerms(order) || (!isAnswered(order) && order.exchange === ''));

/** Of a new order, while several could be meant. */
interface Refusal {
  record: fn_OnlineResponse;
  among: readonly Order[];
  /** Without numbers, two of the same words may be one message or two: it says no more than why an order is missing. */
  mayBeCopy: boolean;
}

/** Every client has numbers of his own. */
class Orders {
  readonly byRequest = new Map<number, Order>();
  /** New orders of this device, the oldest first. */
  readonly sent = new Set<Order>();
  readonly byGateway = new Map<string, Order>();
  readonly byExchange = new Map<string, Order>();
  /** Numbers of new orders that the gateway has taken or refused while several could be meant. */
  readonly unclaimed = new Set<string>();
  readonly refusals = new Set<Refusal>();
  day = '';
}

const clients = new Map<string, Orders>();

function ofClient(): Orders {
  const id = clientId();
  const orders = clients.get(id) ?? new Orders();
  clients.set(id, orders);
  const today = inIndia().toDateString();
  if (orders.day !== today) {
    doubtAll(orders);
    for (const order of orders.sent) order.doubt ||= 1;
  }
  orders.day = today;
  return orders;
}

const ACKNOWLEDGED = '123';
const TRADED = '124';
const NEW = '1';

const NOTHING: Said = { own: '', gateway: '', exchange: '', token: '', side: '', product: '', quantity: 0 };

const orderFrom = (said: Partial<Said>): Order => ({
  ...NOTHING,
  ...said,
  ...{ isNamed: false, doubt: 0, isOld: false, mistaken: 0 },
});

/** An exchange that has none yet writes 0, and so does a book that keeps none of the client's own. */
const numberIn = (text: unknown): string => (sameId(text, 0) ? '' : String(text).trim());

/** Until the market opens a product has another code. */
const productIn = (code: string): string => code.trim().replace(/^A(?=[MD]$)/, '');

const agree = (one: string, other: string): boolean => one === '' || other === '' || sameId(one, other);

/** The order that a request enters, changes or cancels, for whatever copy of it has left. */
export function orderOf(
  request: Readonly<
    Pick<fn_OrderEntryRequest, 'GatewayOrderNo' | 'ExchangeOrderNo' | 'TokenNo' | 'OrderSide'>
  > &
    Readonly<Partial<fn_OrderEntryRequest>>,
): OrderNumbers {
  const { Key = 0, GatewayOrderNo, ExchangeOrderNo, TokenNo, OrderSide: side } = request;
  const token = String(TokenNo);
  // who changes the stop loss of a margin-plus order names the side of its first leg
  if (GatewayOrderNo !== '')
    return orderInBook({ gateway: String(GatewayOrderNo), exchange: String(ExchangeOrderNo), token });
  const { byRequest } = ofClient();
  const known = byRequest.get(Key);
  if (known) return known;
  const order = orderFrom({ token, side, own: numberIn(request.ClientOrderNumber) });
  byRequest.set(Key, order);
  return order;
}

/** `isNew`: no book had it when the last order left, so it may be that one. */
export function orderInBook(row: Partial<Said>, isNew = false): OrderNumbers {
  const orders = ofClient();
  const said: Said = { ...NOTHING, ...row, product: productIn(row.product ?? '') };
  for (const name of ['own', 'gateway', 'exchange'] as const) said[name] = numberIn(said[name]);
  const { gateway } = said;
  const mayBeSent =
    isNew || orders.unclaimed.has(gateway) || orders.byGateway.get(gateway)?.isNamed === false;
  const order = find(orders, said, mayBeSent) ?? orderFrom(said);
  name(orders, order, said);
  return order;
}

/** An order as a book lists it. */
export interface BookedOrderRow {
  readonly Buy_Sell: string;
  readonly ScriptData: Readonly<
    Record<'clientNumber' | 'gatewayNumber' | 'exchangeNumber' | 'token', string>
  >;
}

/** Whether a message, or a row of the book, tells of the order that a request enters, changes or cancels. */
export const isAbout = (
  what: fn_OnlineResponse | BookedOrderRow,
  request: Readonly<fn_OrderEntryRequest>,
): boolean => ('ScriptData' in what ? orderInBook(saidBy(what)) : what.order) === orderOf(request);

export const saidBy = ({ Buy_Sell: side, ScriptData }: BookedOrderRow): Partial<Said> => {
  const { clientNumber: own, gatewayNumber: gateway, exchangeNumber: exchange, token } = ScriptData;
  return { own, gateway, exchange, token, side };
};

/** Of which of these products an order is: messages tell it, or the gateway knows no such order of another one. */
export function productAmong(
  codes: readonly string[],
  request: Readonly<fn_OrderEntryRequest>,
): string | undefined {
  const { product, refusedAs } = orderOf(request) as Order;
  if (codes.includes(product)) return product;
  return refusedAs && codes.find((code) => code !== refusedAs);
}

/** Until the gateway names a new order, it is one of those on their way. */
export async function awaitNumber(
  request: Readonly<fn_OrderEntryRequest>,
  send: () => Promise<Ending>,
): Promise<Ending> {
  const order = orderOf(request) as Order;
  if (request.GatewayOrderNo !== '') {
    order.askedAs = productIn(request.ProductType);
    return send();
  }
  const orders = ofClient();
  const { sent } = orders;
  const { own } = order;
  Object.assign(order, { quantity: numberOr(request.Qty, 0), product: productIn(request.ProductType) });
  // a server may count anew
  for (const other of sent) if (own !== '' && other.own === own) sent.delete(other);
  sent.add(order);
  const ending = await send();
  if (ending.end === 'refused') sent.delete(order);
  if (ending.end === 'unknown') order.doubt ||= 1;
  settle(orders);
  return ending;
}

/** What the gateway has named in a gap is told to nobody. */
export function expectNoNumbers(): void {
  for (const order of ofClient().sent) if (order.gateway === '') order.doubt ||= 1;
}

/** What the gateway names from now on is another one. */
export function giveUp(numbers: OrderNumbers): void {
  const order = numbers as Order;
  const orders = ofClient();
  const refusal = [...orders.refusals].find(
    ({ record, among }) => record.GatewayOrderNo === '' && among.includes(order),
  );
  if (refusal && mayBeMeant(order)) {
    refusal.mayBeCopy = true;
    refuse(orders, refusal.record, order);
  }
  order.doubt = 2;
  settle(orders);
}

/** A night may lie before a login, and after it numbers begin anew. */
export const doubtNumbers = (): void => doubtAll(ofClient());

function doubtAll({ byGateway, unclaimed }: Orders): void {
  for (const order of byGateway.values()) order.isOld = true;
  unclaimed.clear();
}

/** Once the book has named those that still count. */
export function forgetOldNumbers(isWanted: (order: OrderNumbers) => boolean): void {
  const { byGateway, byExchange } = ofClient();
  for (const [gateway, order] of byGateway) {
    if (!order.isOld || isWanted(order)) continue;
    byGateway.delete(gateway);
    if (byExchange.get(order.exchange) === order) byExchange.delete(order.exchange);
  }
}

/** Says which order a message is about, as far as that can be said, and fills in the numbers that it leaves out. */
export function completeNumbers(record: fn_OnlineResponse, product = ''): void {
  const orders = ofClient();
  const { MsgCode, Token: token, OrderSide: side, Quantity, OrderQuantity } = record;
  const own = numberIn(record.ClientOrderNumber);
  const gateway = numberIn(record.GatewayOrderNo);
  const exchange = numberIn(record.ExchangeOrderNo);
  Object.assign(record, {
    ...{ ClientOrderNumber: own, GatewayOrderNo: gateway, ExchangeOrderNo: exchange },
    SaidNumbers: [own, gateway, exchange].join(),
  });
  const quantity = MsgCode === TRADED ? Quantity : OrderQuantity;
  const said: Said = { own, gateway, exchange, token, side, product: productIn(product), quantity };
  if (MsgCode === ACKNOWLEDGED) acknowledge(orders, record, said);
  else {
    const isTrade = MsgCode === TRADED;
    const order = find(orders, said, true, isTrade) ?? orderFrom(said);
    name(orders, order, said, isTrade);
    record.order = order;
    const doubt = doubtful.get(order);
    if (doubt) doubt.told.push(record);
    else if (isGuess(orders, order)) guessedTrades.set(order, [...(guessedTrades.get(order) ?? []), record]);
  }
  const order = record.order as Order | undefined;
  if (!order) return;
  order.product ||= said.product;
  if (record.isRefusal && record.RequestType !== NEW) order.refusedAs = order.askedAs;
  record.ClientOrderNumber ||= order.own;
  record.GatewayOrderNo ||= order.gateway;
  record.ExchangeOrderNo ||= order.exchange;
}

/** A number that is tied to an order of today counts alone; without one an order is known by its terms. */
function find(orders: Orders, said: Said, mayBeSent: boolean, isTrade = false): Order | undefined {
  const ofGateway = orders.byGateway.get(said.gateway);
  const ofExchange = orders.byExchange.get(said.exchange);
  const named = [ofGateway?.isNamed ? ofGateway : undefined, ofExchange].find(
    (order) =>
      order &&
      isOfScrip(order, said) &&
      ((!order.isOld && !isGuess(orders, order)) || agree(order.own, said.own)),
  );
  // what the exchange calls an order is not soon the name of another one, also when a login lies between
  const isToday = (order: Order) => !order.isOld || (isTrade && order === ofExchange);
  const isSure = (order: Order) => !isGuess(orders, order) || hasTerms(order, said, isTrade);
  if (named && isToday(named) && isSure(named) && (named.own !== '' || said.own === '')) return named;
  const open = [...orders.sent].filter(
    (order) => mayHaveNumbers(order, said, isTrade) && isOfScrip(order, said),
  );
  const alike = open.filter((order) => hasTerms(order, said, isTrade));
  if (said.own !== '') {
    const his = open.find(({ own }) => own === said.own);
    return his && isHis(his, said, { isAlike: alike.includes(his), isTrade, mayBeSent }) ? his : named;
  }
  if (!mayBeSent) return named;
  if (ofGateway && alike.includes(ofGateway)) return ofGateway;
  // most trade whole, and what the book does not know comes last
  const unsure = (order: Order) =>
    8 * order.doubt +
    12 * Number(!agree(order.exchange, said.exchange)) +
    2 * Number(isAnswered(order)) +
    Number(order.quantity !== said.quantity);
  return alike.sort((one, other) => unsure(one) - unsure(other))[0] ?? named;
}

/** His number and equal terms decide. With others it is his only while nothing else is known of that number. */
function isHis(
  order: Order,
  { gateway, exchange }: Said,
  { isAlike, isTrade, mayBeSent }: Record<'isAlike' | 'isTrade' | 'mayBeSent', boolean>,
): boolean {
  if (order.isNamed || (isAlike && !isTrade)) return isAlike;
  const isRefused = guessedOf(order).some(({ isRefusal }) => isRefusal);
  const mayBe = agree(order.gateway, gateway) && agree(order.exchange, exchange) && !isRefused;
  return mayBe && (isAlike || mayBeSent);
}

/** What a trade has tied to it by its terms alone may be another order's, until one of them is named. */
const isGuess = ({ sent }: Orders, order: Order): boolean => sent.has(order) && !order.isNamed;

const isOfScrip = (order: Said, { token, side }: Said): boolean =>
  agree(order.token, token) && agree(order.side, side);

/** A number that an order has already is not to be another one, unless only a trade has guessed it. */
const mayHaveNumbers = (order: Order, { own, gateway, exchange }: Said, isTrade: boolean): boolean =>
  order.isNamed
    ? agree(order.gateway, gateway) && agree(order.exchange, exchange)
    : !isTrade || agree(order.exchange, exchange) || own !== '' || gateway !== '';

/** A trade tells its own quantity: it rules out smaller orders only. */
const hasTerms = (order: Order, { product, quantity }: Said, isTrade: boolean): boolean =>
  agree(order.product, product) &&
  (isTrade ? quantity <= order.quantity : quantity === 0 || quantity === order.quantity);

/** From the exchange or the book: whatever was taken for this order before, by less, was another one. */
function name(orders: Orders, order: Order, said: Said, isTrade = false): void {
  const { own, gateway, exchange } = said;
  const isSure = !isTrade && said.quantity === order.quantity && agree(order.product, said.product);
  if (doubtful.has(order) && isAnother(order, said, isSure)) takeBack(orders, order);
  const isNew = orders.sent.has(order) && !order.isNamed;
  if (isNew && !isSure && (own !== '' || doubtful.has(order))) {
    doubt(orders, order, said, isTrade);
    return;
  }
  doubtful.delete(order);
  if (exchange !== '') {
    const other = orders.byExchange.get(exchange);
    if (other && other !== order && isGuess(orders, other)) letTradesGo(orders, other);
    if (isGuess(orders, order) && !agree(order.exchange, exchange)) letTradesGo(orders, order);
  }
  if (gateway !== '') {
    const other = orders.byGateway.get(gateway);
    if (other && other !== order && !other.isNamed) letGo(orders, other);
    if (!order.isNamed && order.gateway !== gateway) letGo(orders, order);
    guesses.delete(order);
    orders.unclaimed.delete(gateway);
    orders.byGateway.set(gateway, order);
    // a trade alone tells too little to be sure
    Object.assign(order, { gateway, isNamed: !isNew || !isTrade, isOld: false });
  }
  if (exchange !== '') {
    if (guessedOf(order).some(({ isRefusal }) => isRefusal)) letGo(orders, order);
    orders.byExchange.set(exchange, order);
    order.exchange = exchange;
  }
  // not every message names the gateway's
  if (isNew && own !== '') order.isNamed = true;
  order.own ||= own;
  order.token ||= said.token;
  order.side ||= said.side;
  settle(orders);
}

/** Than what was taken for this one so far. */
function isAnother(order: Order, { gateway, exchange }: Said, isSure: boolean): boolean {
  const isSame = (one: string, other: string) => one !== '' && one === other;
  if (isSame(order.gateway, gateway) || isSame(order.exchange, exchange)) return false;
  const hasOtherNumbers = !agree(order.gateway, gateway) || !agree(order.exchange, exchange);
  return hasOtherNumbers || (isSure && hasOtherTerms(order));
}

function doubt(orders: Orders, order: Order, said: Said, isTrade: boolean): void {
  const { byGateway, byExchange } = orders;
  const { gateway, exchange } = said;
  const other = byGateway.get(gateway) ?? byExchange.get(exchange);
  const isGuessed = other && other !== order && isGuess(orders, other);
  if (isGuessed) {
    letGo(orders, other);
    letTradesGo(orders, other);
  }
  const known = doubtful.get(order) ?? {
    told: [],
    hasOtherTerms: false,
    before: isGuessed || other === order ? undefined : other,
  };
  doubtful.set(order, known);
  known.hasOtherTerms ||= !hasTerms(order, said, isTrade);
  order.gateway ||= gateway;
  order.exchange ||= exchange;
  if (gateway !== '') byGateway.set(gateway, order);
  if (exchange !== '') byExchange.set(exchange, order);
}

/** It was an order of another device. */
function takeBack(orders: Orders, order: Order): void {
  const { own, gateway, exchange, token, side } = order;
  const { told, before } = doubtful.get(order)!;
  doubtful.delete(order);
  letGo(orders, order);
  letTradesGo(orders, order);
  order.mistaken++;
  const other = before ?? orderFrom({ own, gateway, exchange, token, side });
  other.isNamed = true;
  if (gateway !== '') orders.byGateway.set(gateway, other);
  if (exchange !== '') orders.byExchange.set(exchange, other);
  for (const record of told) {
    record.order = other;
    ResponseStore.readAgain(record);
  }
}

function letGo({ byGateway }: Orders, order: Order): void {
  if (byGateway.get(order.gateway) === order) byGateway.delete(order.gateway);
  order.gateway = '';
  for (const record of guessedOf(order)) {
    delete record.order;
    record.isShown = true;
  }
  guesses.delete(order);
}

function letTradesGo({ byExchange }: Orders, order: Order): void {
  byExchange.delete(order.exchange);
  order.exchange = '';
  for (const record of guessedTrades.get(order) ?? []) delete record.order;
  guessedTrades.delete(order);
}

/** It names no scrip, and not every server repeats the client's own number. */
function acknowledge(orders: Orders, record: fn_OnlineResponse, said: Said): void {
  const isEntry = record.RequestType === NEW;
  const order = isEntry ? entered(orders, record, said) : orders.byGateway.get(said.gateway);
  if (order) take(orders, record, order);
}

function entered(orders: Orders, record: fn_OnlineResponse, { own, gateway }: Said): Order | undefined {
  const { byGateway, sent, unclaimed, refusals } = orders;
  const tied = byGateway.get(gateway);
  const ours = own === '' ? undefined : [...sent].find((order) => order.own === own);
  if (ours && hasOtherTerms(ours) && !tied) takeBack(orders, ours);
  // overnight numbers begin anew
  if (tied && !tied.isOld && (!ours || tied === ours || !tied.isNamed)) return tied;
  // a browser repeats what broke, and the gateway refuses the copy: that is no news of any order
  if (ours?.gateway) record.isShown = true;
  if (own !== '') return ours?.gateway ? undefined : ours;
  const open = [...sent].filter(mayBeMeant);
  const expected = open.filter(({ doubt }) => doubt === 0);
  const among = expected.length > 0 ? expected : open;
  const id = gateway || `${record.MsgTime} ${record.Reason}`;
  const isRepeated = unclaimed.has(id);
  const isNameless = gateway === '' && record.isRefusal;
  const mayBeCopy = isNameless && isRepeated;
  if (isNameless || among.length > 1) unclaimed.add(id);
  if (among.length === 0 || (among.length === 1 && !mayBeCopy)) return among[0];
  if (!record.isRefusal || (isRepeated && !isNameless)) return undefined;
  record.Notice = `One of your orders was refused. ${record.Reason}`;
  refusals.add({ record, among, mayBeCopy });
  settle(orders);
  return undefined;
}

function take(orders: Orders, record: fn_OnlineResponse, order: Order): void {
  const { byGateway } = orders;
  if (hasOtherTerms(order) && record.GatewayOrderNo !== order.gateway) takeBack(orders, order);
  record.order = order;
  if (order.isNamed) return;
  order.gateway = numberIn(record.GatewayOrderNo);
  guesses.set(order, [...guessedOf(order), record]);
  if (order.gateway !== '') byGateway.set(order.gateway, order);
}

/** Which order was refused is known once all others are. */
function settle(orders: Orders): void {
  const { refusals, sent } = orders;
  const left = (among: readonly Order[]) => among.filter((order) => mayBeMeant(order) && sent.has(order));
  const sure = [...refusals].filter(({ mayBeCopy }) => !mayBeCopy);
  for (const each of sure) {
    if (!refusals.has(each)) continue;
    const open = left(each.among);
    const alike = sure.filter(
      (other) => refusals.has(other) && left(other.among).every((order) => open.includes(order)),
    );
    if (open.length > alike.length) continue;
    const Reason = [...new Set(alike.map(({ record }) => record.Reason))].join(' / ');
    for (const [at, refusal] of alike.entries()) {
      refusals.delete(refusal);
      if (!open[at]) continue;
      refuse(orders, refusal.record, open[at], Reason);
    }
  }
}

/** What was told of one of several, now by its name. */
function refuse(orders: Orders, told: fn_OnlineResponse, order: Order, Reason = told.Reason): void {
  const { Notice: _, isShown: __, ...record } = told;
  told.isShown = true;
  const named = Object.assign(new fn_OnlineResponse(), record, { Reason });
  take(orders, named, order);
  ResponseStore.pass(named);
}
