import type { Ending } from '../Common/attempt';
import { Global } from '../Common/Global';
import { numberOr, sameId } from '../Common/numbers';
import type { fn_OrderEntryRequest } from './orderRequest';
import type { fn_OnlineResponse } from './records';

/**
 * An order has a number of the client's own, one of the gateway and one of the exchange. Hardly a message names all
 * three: what it leaves out is known from those before it.
 */
interface Numbers {
  own: string;
  gateway: string;
  exchange: string;
  /** Not every server repeats the client's own number: then the gateway takes orders as they were sent. */
  isExpected: boolean;
  /** As far as they are known: a number that begins anew names another order. */
  token: string;
  side: string;
  /** As it has left: without a number of its own an order is known by its terms alone. */
  sent?: { side: string; quantity: number };
  /** From before the last login, and no book has named it since. */
  isOld: boolean;
}

export type OrderNumbers = Readonly<Numbers>;

const NONE_KNOWN: OrderNumbers = {
  own: '',
  gateway: '',
  exchange: '',
  isExpected: false,
  token: '',
  side: '',
  isOld: false,
};

/** Who logs in again is the same client. */
export const clientId = (): string => `${Global.User.GroupId} ${Global.User.UserId}`;

/** Every client has numbers of his own. */
class Orders {
  /** New orders that the gateway has not named yet, the oldest first. */
  readonly unnamed = new Set<Numbers>();
  readonly byGateway = new Map<string, Numbers>();
  readonly byExchange = new Map<string, Numbers>();
}

const clients = new Map<string, Orders>();

function ofClient(): Orders {
  const id = clientId();
  const known = clients.get(id);
  if (known) return known;
  const orders = new Orders();
  clients.set(id, orders);
  return orders;
}

const ACKNOWLEDGED = '123';
const TRADED = '124';
const NEW = '1';
/** An order that no exchange has taken yet. */
const NONE = '0';

/** A new order is known by its own number until the gateway names it. */
export async function awaitNumber(
  order: Readonly<fn_OrderEntryRequest>,
  send: () => Promise<Ending>,
): Promise<Ending> {
  if (order.GatewayOrderNo !== '') return send();
  const { unnamed, byGateway } = ofClient();
  const numbers: Numbers = {
    ...NONE_KNOWN,
    own: String(order.ClientOrderNumber),
    isExpected: true,
    token: String(order.TokenNo),
    sent: { side: order.OrderSide, quantity: numberOr(order.Qty, 0) },
  };
  // a server may count anew
  for (const other of unnamed) if (other.own === numbers.own) unnamed.delete(other);
  for (const other of byGateway.values()) if (other.own === numbers.own) other.own = '';
  unnamed.add(numbers);
  const ending = await send();
  if (ending.end === 'refused') unnamed.delete(numbers);
  // it may never have arrived: what the gateway takes without a number is a later order
  if (ending.end === 'unknown') numbers.isExpected = false;
  return ending;
}

/** What the gateway has named in a gap is told to nobody. */
export function expectNoNumbers(): void {
  for (const numbers of ofClient().unnamed) numbers.isExpected = false;
}

/** From a row of the book; `own` is the number of an order that this client has sent in this session. */
export function learnNumbers(
  gateway: string,
  exchange: string,
  own = '',
  { token, side }: Pick<OrderNumbers, 'token' | 'side'> = NONE_KNOWN,
): OrderNumbers {
  const orders = ofClient();
  const known = orders.byGateway.get(gateway);
  const isSame = known && names(known, token) && (!side || !known.side || known.side === side);
  const sent = own === '' ? undefined : [...orders.unnamed].find((numbers) => numbers.own === own);
  const numbers = sent ?? (isSame ? known : { ...NONE_KNOWN, own });
  Object.assign(numbers, { gateway, exchange: exchange || numbers.exchange, isOld: false });
  if (token) Object.assign(numbers, { token, side });
  keep(orders, numbers);
  return numbers;
}

/** The same object for as long as the number names the same order. */
export const numbersOf = (gateway: string): OrderNumbers | undefined => ofClient().byGateway.get(gateway);

/** A night may lie before a login, and after it numbers begin anew. */
export function doubtNumbers(): void {
  for (const numbers of ofClient().byGateway.values()) numbers.isOld = true;
}

/** Once the book has named those that still count. */
export function forgetOldNumbers(isWanted: (numbers: OrderNumbers) => boolean): void {
  const { byGateway, byExchange } = ofClient();
  for (const [gateway, numbers] of byGateway) {
    if (!numbers.isOld || isWanted(numbers)) continue;
    byGateway.delete(gateway);
    if (byExchange.get(numbers.exchange) === numbers) byExchange.delete(numbers.exchange);
  }
}

/** An order as a book lists it. */
export interface BookedOrderRow {
  readonly Buy_Sell: string;
  readonly ScriptData: Readonly<
    Record<'clientNumber' | 'gatewayNumber' | 'exchangeNumber' | 'token' | 'product' | 'quantity', string>
  >;
}

/** Whether a message, or a row of the book, tells of the order that a request enters, changes or cancels. */
export function isAbout(
  what: fn_OnlineResponse | BookedOrderRow,
  request: Readonly<fn_OrderEntryRequest>,
): boolean {
  const { own, gateway, token, side } = namedBy(what);
  if (request.GatewayOrderNo !== '') return sameId(gateway, request.GatewayOrderNo);
  const isItsScrip = token === '' || (sameId(token, request.TokenNo) && side === request.OrderSide);
  return isItsScrip && sameId(own, request.ClientOrderNumber);
}

function namedBy(what: fn_OnlineResponse | BookedOrderRow): Omit<OrderNumbers, 'isExpected' | 'isOld'> {
  if (!('ScriptData' in what)) {
    const { ClientOrderNumber: own, GatewayOrderNo: gateway, ExchangeOrderNo: exchange } = what;
    return { own, gateway, exchange, token: what.Token, side: what.OrderSide };
  }
  const { clientNumber: own, gatewayNumber: gateway, exchangeNumber: exchange, token } = what.ScriptData;
  return { own, gateway, exchange, token, side: what.Buy_Sell };
}

/** What names no scrip may be any order's. */
const names = (numbers: OrderNumbers, token: string): boolean =>
  token === '' || numbers.token === '' || sameId(numbers.token, token);

function keep({ unnamed, byGateway, byExchange }: Orders, numbers: Numbers): void {
  if (numbers.gateway === '') return;
  unnamed.delete(numbers);
  byGateway.set(numbers.gateway, numbers);
  if (numbers.exchange !== '' && numbers.exchange !== NONE) byExchange.set(numbers.exchange, numbers);
}

/** Fills in what a message leaves out. */
export function completeNumbers(record: fn_OnlineResponse): void {
  const orders = ofClient();
  const { unnamed, byGateway } = orders;
  const older = byGateway.get(record.GatewayOrderNo);
  // of an earlier session, whose numbers began at 1, too
  if (older && names(older, record.Token) && hasOwn(unnamed, record.ClientOrderNumber))
    record.ClientOrderNumber = '';
  const numbers = find(orders, record) ?? { ...NONE_KNOWN };
  record.order = numbers;
  numbers.token ||= record.Token;
  numbers.own = record.ClientOrderNumber ||= numbers.own;
  numbers.gateway = record.GatewayOrderNo ||= numbers.gateway;
  numbers.exchange = record.ExchangeOrderNo ||= numbers.exchange;
  keep(orders, numbers);
}

function hasOwn(unnamed: ReadonlySet<Numbers>, own: string): boolean {
  for (const numbers of unnamed) if (own !== '' && numbers.own === own) return true;
  return false;
}

function find({ unnamed, byGateway, byExchange }: Orders, record: fn_OnlineResponse): Numbers | undefined {
  const { MsgCode, RequestType, ClientOrderNumber: own, GatewayOrderNo, ExchangeOrderNo } = record;
  const isEntry = MsgCode === ACKNOWLEDGED && RequestType === NEW;
  const known = [byGateway.get(GatewayOrderNo), byExchange.get(ExchangeOrderNo)].find(
    (numbers) => numbers && names(numbers, record.Token),
  );
  const isRepeated = own === '' && known?.own && !known.isOld;
  if (known && (!isEntry || isRepeated)) return known;
  for (const numbers of unnamed)
    if (own === '' ? isEntry && numbers.isExpected : numbers.own === own) return numbers;
  // told once more
  if (known) return known.isOld ? undefined : known;
  return own === '' ? onlyOne(unnamed, record) : undefined;
}

/** The one that a message without its number can mean. */
function onlyOne(unnamed: ReadonlySet<Numbers>, record: fn_OnlineResponse): Numbers | undefined {
  const { MsgCode, Token, OrderSide, Quantity, OrderQuantity } = record;
  const alike = [...unnamed].filter(({ token, sent }) => {
    if (!sent || !Token || !sameId(token, Token) || sent.side !== OrderSide) return false;
    return MsgCode === TRADED ? Quantity <= sent.quantity : OrderQuantity === sent.quantity;
  });
  return alike.length === 1 ? alike[0] : undefined;
}
