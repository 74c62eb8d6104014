/**
 * How a capability joins the practice broker.
 *
 * Add one file `practice/services/<capability>.ts`; it is found by itself. It exports what it has of:
 *
 *     // answers to HTTP service calls, by service and method
 *     export const methods: ServiceMethods = {
 *       'TradingJSONWCF.svc/GetProfileList': ({ fields, world }) => reply('1|MY LIST$2|BANKS'),
 *       'TessvalJSONWCF.svc/LogOff': () => refusal('Not now'),
 *     };
 *     // answers to tag=value messages by code (tag 64): one road for both sockets and ProcessCommRequest
 *     export const messages: Messages = { '121': ({ fields, world }) => '64=121|5022=Order sent' };
 *     // pages and outside REST services, by method and path; a path may end in "*"
 *     export const pages: Pages = { 'GET /pages/bank': (request) => html('<h1>Bank</h1>') };
 *     // entries of the masters and of the server menu
 *     export const configuration: Texts = { ORDER_CARD: 'ON' };
 *     export const texts: Texts = { TSVK26: 'Enter a quantity' };
 *     export const menu: MenuEntry[] = [{ state: 'Main.OrderBook', name: 'Order book', ... }];
 *
 * What a capability remembers (lists, orders, alerts) belongs to one broker, never to the module:
 *
 *     const lists = worldPart((world) => new Map<string, string[]>());
 *     ... lists(call.world).get(id)
 *
 * Scrips, prices and texts made of them: `call.world` and `practice/records.ts`.
 *
 * A test starts a broker of its own and steers it (roads get it from `tests/harness.ts`):
 *
 *     const broker = await startBroker({ seed: 1, now: '2026-03-10T10:00:00+05:30' });
 *     broker.behave('GetProfileList', { answer: 'error', times: 1 });  // '*' = every method
 *     broker.behave('Login', { delay: 800 });
 *     broker.behave('GET /pages/bank', { answer: html('<h1>Closed</h1>') });
 *     broker.received('GetProfileList');             // each with exact body, text, fields
 *     await broker.receives('ProcessCommRequest', (call) => call.fields['64'] === '121');
 *     broker.copies.treat('answered');               // what a browser sends again; 'refused' where nobody says
 *     broker.push('64=124|...');                     // to every logged-in client, or to one user
 *     broker.interactive.cut();                      // also silent, refusing, stalling, framing, compressed
 *     await broker.stop();
 */

/** First value of each tag of a tag=value text. A missing tag reads as undefined. */
export type Fields = Record<string, string | undefined>;

export interface Reply {
  ResponseStatus: boolean;
  ResponseString: string;
  ResponseCode: string;
  ResponseDictionary?: { Key: string; Value: string }[];
  ResponseDictList?: { Key: string; Value: string }[][];
  ResponseObject?: string;
  ByteData?: number[];
  Messages?: string[];
  TotalRecords?: number;
}

export interface Call {
  /** Such as 'TradingJSONWCF.svc'. */
  service: string;
  method: string;
  /** `strRequest`: the request text without the session token. */
  text: string;
  fields: Fields;
  /** The session named by the encrypted token or by tag 4; none for guests. */
  session: Session | undefined;
  /** The body as it came. */
  body: string;
  /** As the client reached this broker, such as 'http://127.0.0.1:40123', and its host alone. */
  origin: string;
  host: string;
  world: World;
}

export type ServiceMethod = (call: Call) => Reply | Promise<Reply>;
export type ServiceMethods = Record<string, ServiceMethod>;

export type SocketChannel = 'interactive' | 'broadcast';

export interface Message {
  code: string;
  text: string;
  fields: Fields;
  channel: SocketChannel | 'http';
  session: Session | undefined;
  /** The socket that it came on. */
  connection: Connection | undefined;
  world: World;
  /** Sends a later message to the client that asked: on its own socket, or the interactive one after HTTP. */
  answer(text: string): void;
}

export interface Connection {
  readonly channel: SocketChannel;
  session: Session | undefined;
  send(text: string): void;
  close(): void;
  onClose(task: () => void): void;
}

/**
 * Answers begin with tag 64 ('64=209|1=1|7=22|...'): on a socket the broker adds the rest of the header,
 * over HTTP several answers are joined by "#".
 */
export type MessageHandler = (message: Message) => string | string[] | undefined;
export type Messages = Record<string, MessageHandler>;

export interface PageRequest {
  path: string;
  query: URLSearchParams;
  headers: Record<string, string | string[] | undefined>;
  body: string;
  /** Where this broker stands, such as 'http://127.0.0.1:40123'. */
  origin: string;
  world: World;
}

export interface PageReply {
  status?: number;
  type: string;
  body: string | Uint8Array;
  headers?: Record<string, string>;
}

export type PageMethod = (request: PageRequest) => PageReply | Promise<PageReply>;
export type Pages = Record<string, PageMethod>;
/** As its capability names it: 'GET /pages/bank', 'GET /news/*'. */
export type PageName = `${'GET' | 'POST' | 'PUT' | 'DELETE'} ${string}`;

export type Texts = Record<string, string>;

/** One record of the server menu. What is left out is a plain screen of the main menu. */
export interface MenuEntry {
  state: string;
  name: string;
  template: string;
  controller: string;
  url?: string;
  parent?: string;
  shown?: boolean;
  icon?: string;
  cached?: boolean;
  hasChildren?: boolean;
  menuId?: string;
  /** Who sees it: everybody, guests or clients. */
  mode?: 'all' | 'guest' | 'client';
  level?: number;
  sequence?: number;
}

export interface ServiceFile {
  methods?: ServiceMethods;
  messages?: Messages;
  pages?: Pages;
  configuration?: Texts;
  texts?: Texts;
  menu?: MenuEntry[];
}

/** Who may log in. */
export interface Account {
  userId: string;
  password: string;
  groupId: string;
  /** User code and group code of the broker's own tables. */
  userCode: string;
  groupCode: string;
  name: string;
}

export interface Session {
  token: string;
  account: Account;
  startedAt: number;
}

/** A contract of one market segment. Prices are whole numbers in units of 1 / locator. */
export interface Scrip {
  segment: number;
  mappedSegment: number;
  exchange: string;
  token: string;
  symbol: string;
  company: string;
  /** 'EQUITIES', 'FUTSTK', 'OPTIDX', ... */
  instrument: string;
  /** 'EQ', 'A', ...; empty for derivatives. */
  series: string;
  /** '26MAR2026'; empty when the contract does not expire. */
  expiry: string;
  /** In units of 1 / locator; 0 without one. */
  strike: number;
  /** 'CE', 'PE' or empty. */
  optionType: string;
  lot: number;
  /** What a lot trades in units of its price: numerator and denominator of the price's factor, then of a general one. */
  factors: readonly [number, number, number, number];
  tick: number;
  locator: number;
  isin: string;
  /** Token of the underlying in its own segment; empty for cash. */
  assetToken: string;
}

/** A lot, a name or a company that is another one from tomorrow on. */
export type Change = { scrip: Scrip } & Partial<Scrip>;

export interface DepthRow {
  quantity: number;
  price: number;
  orders: number;
}

export interface Quote {
  last: number;
  lastQuantity: number;
  open: number;
  high: number;
  low: number;
  /** Yesterday's. */
  close: number;
  average: number;
  volume: number;
  totalBuy: number;
  totalSell: number;
  yearHigh: number;
  yearLow: number;
  lowerCircuit: number;
  upperCircuit: number;
  openInterest: number;
  lastTradeAt: number;
  bids: DepthRow[];
  asks: DepthRow[];
}

/** An index has a scrip of its own (instrument 'INDEX') for its quotes and subscriptions. */
export interface Index {
  name: string;
  scrip: Scrip;
  members: Scrip[];
}

/** Which numbers of an order its news name, beside that of the exchange. */
export type NamedNumbers = 'own' | 'gateway' | 'both' | 'none';

/** Everything one broker knows. The same seed and clock make the same world. */
export interface World {
  readonly seed: number;
  readonly scrips: readonly Scrip[];
  readonly indices: readonly Index[];
  readonly accounts: Account[];
  readonly configuration: Texts;
  readonly texts: Texts;
  readonly menu: MenuEntry[];
  /** Writes no more than a server must: `practice/sparing.ts`. */
  isSparing: boolean;
  /** Neither do his books know an order by its client's own number. */
  hidesOwnNumbers: boolean;
  /** Where nobody says, as sparing as he is. */
  numbersInNews: NamedNumbers | undefined;
  productNames: string;
  /** A scrip or an index. Ids may be numbers or texts; the segment is the market segment id. */
  scrip(segment: number | string | undefined, token: number | string | undefined): Scrip | undefined;
  scripOfMapped(
    mappedSegment: number | string | undefined,
    token: number | string | undefined,
  ): Scrip | undefined;
  /** The live quote record of a scrip or an index; always the same object. */
  quote(scrip: Scrip): Quote;
  /** Moves a price as a trade would, and tells every subscriber. */
  trade(scrip: Scrip, price: number, quantity: number): void;
  /** Called after each price move, also those that the world makes by itself. */
  onTrade(listener: (scrip: Scrip, quote: Quote) => void): void;
  now(): number;
  /**
   * Called at each midnight of the exchanges that the clock passes, whether it runs or is set. Who wants the
   * day's trades settled before him asks for `orders(world)` first.
   */
  onDay(listener: () => void): void;
  /**
   * The broker's night, at whatever hour he has it: books and order numbers begin anew, positions are carried, scrips
   * are what the exchanges have made of them, and sessions end.
   */
  night(changes?: readonly Change[]): void;
  /** 0 to 1, from the world's seed. */
  random(): number;
  /** Runs later, unless the broker has stopped. */
  after(ms: number, task: () => void): void;
  startSession(account: Account): Session;
  /** Logs the client off its sockets when there is a reason (tag 451 of message 109). */
  endSession(session: Session, reason?: number): void;
  readonly sessions: Iterable<Session>;
  session(token: string | undefined): Session | undefined;
  /** Decrypts what the application encrypted; `undefined` when it was not made with the broker's key. */
  password(escaped: string | undefined): string | undefined;
  /** To the interactive socket (or another) of everybody, or of one user: '64=907|...'. */
  push(text: string, channel?: SocketChannel | 'all', userId?: string): void;
  /** Ports of the two socket servers, for the login reply; their host is the call's. */
  readonly interactivePort: number;
  readonly broadcastPort: number;
}

/** How a method is to behave from now on. */
export interface Behaviour<Other = 'expired' | 'lost' | 'repeated' | Reply | ServiceMethod> {
  /** Milliseconds before the answer. */
  delay?: number;
  /** The answer waits for it: see `hold`. */
  after?: Promise<void>;
  /**
   * - 'none': no answer, ever
   * - 'cut': the connection breaks
   * - 'error': HTTP status 500
   * - 'malformed': a text that is no JSON
   * - 'expired': the session has ended
   * - 'lost': it is carried out as usual, and the connection breaks in the middle of its answer
   * - 'repeated': the same before its answer: on a connection that was used before a browser sends it again
   * - a reply, or a method, in the place of the usual one
   */
  answer?: 'none' | 'cut' | 'error' | 'malformed' | Other;
  /** For that many calls; for all when left out. */
  times?: number;
  /** Of `ProcessCommRequest`, which carries all of them: the code of the one that is meant, such as 121 for an order. */
  message?: string;
}

export type PageBehaviour = Behaviour<PageReply | PageMethod>;

/** Of a page or an outside service the text is the address, and the fields are those of its query and form. */
export interface ReceivedCall {
  service: string;
  method: string;
  /** The exact body. */
  body: string;
  text: string;
  fields: Fields;
  at: number;
}

export interface ReceivedMessage {
  channel: SocketChannel;
  code: string;
  text: string;
  fields: Fields;
  at: number;
}

export interface SocketServer {
  readonly port: number;
  readonly connections: number;
  readonly received: readonly ReceivedMessage[];
  /** Whether a connection has logged on for it: what is told before that, nobody hears. */
  reaches(session: Session): boolean;
  /** Breaks every connection. */
  cut(): void;
  /** No connection is heard or hears any more, and nobody is told: a router on the way has forgotten them. */
  lose(): void;
  /** Takes messages and answers nothing. */
  silent: boolean;
  /** Answers the log-on, and nothing else. */
  empty: boolean;
  /** Turns new connections away. */
  refusing: boolean;
  /** Leaves new connections without any answer. */
  stalling: boolean;
  /** Milliseconds until a message leaves. */
  delay: number;
  /** Breaks off in the middle of the next message. */
  breaking: boolean;
  /** Answers heartbeats. */
  beating: boolean;
  /** How frames lie in WebSocket messages: one each, several together, or cut anywhere. */
  framing: 'single' | 'joined' | 'cut';
  compressed: boolean;
}

export interface BrokerOptions {
  /** 0 takes a free port. */
  port?: number;
  host?: string;
  seed?: number;
  /** Freezes the clock; `broker.now` moves it. */
  now?: string | number;
  /** Milliseconds between price moves; 0 keeps prices still. */
  pace?: number;
  /** Writes no more than a server must. */
  isSparing?: boolean;
  /** What he calls his products: "DELIVERY:Normal;CARRYFORWARD:Normal". */
  productNames?: string;
  /** Milliseconds until a call is answered, half as many at times and half as many more: answers overtake each other. */
  lateMs?: number;
  /** Folder of the built application. */
  site?: string;
  /** Folder of the key pair, made when it is not there. */
  keyFolder?: string;
}

export interface Broker {
  readonly address: string;
  readonly world: World;
  readonly interactive: SocketServer;
  readonly broadcast: SocketServer;
  /** `<RSAKeyValue>` text for the build. */
  readonly publicKey: string;
  /** Sets the frozen time, in milliseconds or as a date text; `null` lets the clock run. */
  setTime(now: string | number | null): void;
  /** For one method name, '*' for all of them, or one page. The result takes it back. */
  behave(page: PageName, behaviour: PageBehaviour): () => void;
  behave(method: string, behaviour: Behaviour): () => void;
  /** Takes back every behaviour, of methods and sockets. */
  behaveWell(): void;
  /** Calls in their order, of one method or page or all. */
  received(method?: string): readonly ReceivedCall[];
  /** Waits for a call, also one that has come already. */
  receives(method: string, matches?: (call: ReceivedCall) => boolean, ms?: number): Promise<ReceivedCall>;
  receivesMessage(
    code: string,
    matches?: (message: ReceivedMessage) => boolean,
    ms?: number,
  ): Promise<ReceivedMessage>;
  /** Forgets what was received. */
  forget(): void;
  push(text: string, channel?: SocketChannel | 'all', userId?: string): void;
  /** Service calls that no capability answers, and answers that broke. */
  readonly unanswered: readonly string[];
  readonly failures: readonly string[];
  stop(): Promise<void>;
}

export function reply(text: string, more: Partial<Reply> = {}): Reply {
  return { ResponseStatus: true, ResponseString: text, ResponseCode: '', ...more };
}

export function refusal(text = '', more: Partial<Reply> = {}): Reply {
  return { ResponseStatus: false, ResponseString: text, ResponseCode: '', ...more };
}

export function json(value: unknown): PageReply {
  return { type: 'application/json; charset=utf-8', body: JSON.stringify(value) };
}

export function html(markup: string): PageReply {
  return { type: 'text/html; charset=utf-8', body: markup };
}

/** A capability's own memory, made when a broker first needs it. */
export function worldPart<T extends object>(make: (world: World) => T): (world: World) => T {
  const parts = new WeakMap<World, T>();
  return (world) => {
    let part = parts.get(world);
    if (!part) {
      part = make(world);
      parts.set(world, part);
    }
    return part;
  };
}
