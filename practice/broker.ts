import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { refusedClaim } from './claims';
import { control } from './control';
import { Copies } from './copies';
import { readFields } from './fields';
import {
  allowOrigins,
  answerFromAfar,
  answerPreflight,
  isFromHere,
  readBody,
  send,
  sendJson,
  sendSite,
} from './http';
import { Inbox } from './inbox';
import { PracticeSocket } from './sockets';
import { messageFrom, sparingReply } from './sparing';
import {
  type Behaviour,
  type Broker,
  type BrokerOptions,
  type Call,
  type Connection,
  type Message,
  type Messages,
  type PageBehaviour,
  type PageName,
  type PageReply,
  type PageRequest,
  type Pages,
  type ReceivedCall,
  type ReceivedMessage,
  type Reply,
  refusal,
  reply,
  type ServiceFile,
  type ServiceMethod,
  type ServiceMethods,
  type SocketChannel,
} from './types';
import { PracticeWorld } from './world';

const SESSION_ENDED = '109';

const files = Object.values(
  import.meta.glob<ServiceFile>(['./services/*.ts', '!./services/*.test.ts'], { eager: true }),
);
const methods: ServiceMethods = Object.assign({}, ...files.map((file) => file.methods));
const messages: Messages = Object.assign({}, ...files.map((file) => file.messages));
const pages: Pages = Object.assign({}, ...files.map((file) => file.pages));

type Rule = (Behaviour | PageBehaviour) & { method: string };

export { CODE } from './clients';

export async function startBroker(options: BrokerOptions = {}): Promise<PracticeBroker> {
  const broker = new PracticeBroker(options);
  try {
    await broker.open();
  } catch (error) {
    broker.world.stop();
    throw error;
  }
  return broker;
}

/** By whatever clock a test has turned. */
const sleep = (ms: number) => new Promise((end) => setTimeout(end, ms));

export class PracticeBroker implements Broker {
  readonly world: PracticeWorld;
  readonly unanswered: string[] = [];
  readonly failures: string[] = [];
  readonly copies = new Copies();
  interactive!: PracticeSocket;
  broadcast!: PracticeSocket;
  private readonly calls = new Inbox<ReceivedCall>();
  private readonly socketMessages = new Inbox<ReceivedMessage>();
  private readonly server = createServer((request, response) => {
    this.answer(request, response).catch((error) => this.fail(request.url ?? '', error, response));
  });
  private readonly host: string;
  private rules: Rule[] = [];
  /** Calls that a slow line has not brought yet. */
  private onTheirWay = 0;

  constructor(private readonly options: BrokerOptions) {
    this.host = options.host ?? '127.0.0.1';
    this.world = new PracticeWorld(options, files);
    this.world.push = (text, channel = 'interactive', userId) => this.push(text, channel, userId);
  }

  async open(): Promise<void> {
    // a call that leaves while its connection is closed here would be lost, and only browsers send it again
    this.server.keepAliveTimeout = 0;
    const openSocket = (channel: SocketChannel) =>
      PracticeSocket.open(channel, this.host, 0, this.world, this.socketMessages, (connection, message) =>
        this.answerSocket(connection, message),
      );
    await new Promise<void>((resolve, reject) => {
      this.server.once('error', reject);
      this.server.listen(this.options.port ?? 0, this.host, resolve);
    });
    [this.interactive, this.broadcast] = await Promise.all([
      openSocket('interactive'),
      openSocket('broadcast'),
    ]);
    this.world.interactivePort = this.interactive.port;
    this.world.broadcastPort = this.broadcast.port;
  }

  get address(): string {
    const host = this.host === '0.0.0.0' ? '127.0.0.1' : this.host;
    return `http://${host}:${(this.server.address() as AddressInfo).port}`;
  }

  get publicKey(): string {
    return this.world.publicKey;
  }

  setTime(now: string | number | null): void {
    this.world.setTime(now);
  }

  behave(page: PageName, behaviour: PageBehaviour): () => void;
  behave(method: string, behaviour: Behaviour): () => void;
  behave(method: string, behaviour: Behaviour | PageBehaviour): () => void {
    const rule: Rule = { method, ...behaviour };
    this.rules.unshift(rule);
    return () => {
      this.rules = this.rules.filter((other) => other !== rule);
    };
  }

  /**
   * Answers wait until the test lets them go, however fast or busy the machine is. What is asked from then on is answered
   * as ever.
   */
  hold(method: string, behaviour: Behaviour = {}): () => void {
    let letGo = () => {};
    const after = new Promise<void>((resolve) => {
      letGo = resolve;
    });
    const answersAgain = this.behave(method, { ...behaviour, after });
    return () => {
      answersAgain();
      letGo();
    };
  }

  behaveWell(): void {
    this.rules = [];
    this.copies.treat('refused');
    const sound = {
      ...{
        silent: false,
        empty: false,
        refusing: false,
        stalling: false,
        delay: 0,
        breaking: false,
        beating: true,
      },
      ...{ framing: 'joined', compressed: false },
    };
    for (const socket of [this.interactive, this.broadcast]) Object.assign(socket, sound);
  }

  received(method?: string): readonly ReceivedCall[] {
    return method ? this.calls.items.filter((call) => call.method === method) : this.calls.items;
  }

  receives(method: string, matches?: (call: ReceivedCall) => boolean, ms?: number): Promise<ReceivedCall> {
    return this.calls.take((call) => call.method === method && (matches?.(call) ?? true), method, ms);
  }

  receivesMessage(
    code: string,
    matches?: (message: ReceivedMessage) => boolean,
    ms?: number,
  ): Promise<ReceivedMessage> {
    const fits = (message: ReceivedMessage) => message.code === code && (matches?.(message) ?? true);
    return this.socketMessages.take(fits, `message ${code}`, ms);
  }

  /** Whatever a slow line still had has come. */
  async hasAll(): Promise<void> {
    while (this.onTheirWay > 0) await sleep(20);
  }

  forget(): void {
    this.calls.clear();
    this.socketMessages.clear();
  }

  push(text: string, channel: SocketChannel | 'all' = 'interactive', userId?: string): void {
    const message = messageFrom(this.world, text);
    for (const socket of [this.interactive, this.broadcast]) {
      if (channel !== 'all' && channel !== socket.channel) continue;
      for (const client of socket.clients) {
        const user = client.session?.account.userId;
        if (user !== undefined && (userId === undefined || userId === user)) client.send(message);
      }
    }
  }

  async stop(): Promise<void> {
    this.world.stop();
    const closed = new Promise((resolve) => this.server.close(resolve));
    this.server.closeAllConnections();
    await Promise.all([closed, this.interactive.close(), this.broadcast.close()]);
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    allowOrigins(request, response);
    if (request.method === 'OPTIONS') return answerPreflight(request, response);
    if (request.method === 'HEAD') return answerFromAfar(response);
    const host = request.headers.host ?? '';
    const url = new URL(request.url ?? '/', `http://${host}`);
    const path = decodeURIComponent(url.pathname);
    const body = await readBody(request);

    const service = /^\/(\w+\.svc)\/(\w+)$/.exec(path);
    if (service) return this.answerCall(service[1]!, service[2]!, body, url, response);
    if (path.startsWith('/practice/')) {
      if (!isFromHere(request)) return sendJson(response, { error: 'Only from its own address' }, 403);
      const done = control(this, request.method!, url, body);
      return sendJson(response, done ?? { error: `No ${path}` }, done ? 200 : 404);
    }

    const page = nameOfPage(`${request.method} ${path}`);
    if (page) return this.answerPage(page, { path, headers: request.headers, body }, url, response);
    if (await sendSite(this.options.site, path, response)) return;
    send(response, { status: 404, type: 'text/plain', body: `No page ${path}` });
  }

  private async answerPage(
    name: string,
    given: Pick<PageRequest, 'path' | 'headers' | 'body'>,
    url: URL,
    response: ServerResponse,
  ): Promise<void> {
    const { body, headers } = given;
    const isForm = headers['content-type']?.includes('form-urlencoded');
    const fields = Object.fromEntries([...url.searchParams, ...new URLSearchParams(isForm ? body : '')]);
    const text = url.pathname + url.search;
    this.calls.add({ service: 'pages', method: name, body, text, fields, at: this.world.now() });

    const rule = this.takeRule(name);
    if (rule && (await failsOnPurpose(rule, response))) return;
    const answer = (rule as PageBehaviour | undefined)?.answer ?? pages[name]!;
    const request = { ...given, query: url.searchParams, origin: url.origin, world: this.world };
    send(response, typeof answer === 'function' ? await answer(request) : (answer as PageReply));
  }

  private async answerCall(
    service: string,
    method: string,
    body: string,
    url: URL,
    response: ServerResponse,
  ): Promise<void> {
    // nobody waits for the log, and a road reads it
    if (method !== 'LogError') await this.comeLate();
    const envelope = readEnvelope(body);
    if (!envelope) return sendJson(response, refusal('The body is no request'), 400);
    const text = envelope.strRequest;
    const fields = readFields(text);
    this.calls.add({ service, method, body, text, fields, at: this.world.now() });

    const rule = this.takeRule(method, fields['64']);
    if (rule && (await failsOnPurpose(rule, response))) return;
    const answer = rule?.answer as Behaviour['answer'];
    if (answer === 'expired') return sendJson(response, refusal('', { ResponseCode: SESSION_ENDED }));
    if (typeof answer === 'object') return sendJson(response, answer);

    const session = envelope.strQCToken
      ? this.world.sessionOfEncrypted(envelope.strQCToken)
      : this.world.session(fields['4']);
    const namesSession = Boolean(envelope.strQCToken || fields['4']);
    if (namesSession && !session) return sendJson(response, refusal('', { ResponseCode: SESSION_ENDED }));

    const call: Call = {
      service,
      method,
      text,
      fields,
      session,
      body,
      origin: url.origin,
      host: url.hostname,
      world: this.world,
    };
    const refused = refusedClaim(call);
    if (refused) return sendJson(response, refused);
    const isLost = answer === 'lost' || answer === 'repeated';
    const other = isLost ? undefined : (answer as ServiceMethod | undefined);
    const known = other ?? methods[`${service}/${method}`];
    if (known || method === 'ProcessCommRequest') {
      const reply = await this.copies.once(call, () => (known ? known(call) : this.answerOverHttp(call)));
      if (answer === 'repeated') return void response.destroy();
      if (isLost) return breakOff(response);
      if (!reply) return sendJson(response, refusal('This request has come twice.'), 409);
      return sendJson(response, this.world.isSparing ? sparingReply(call, reply) : reply);
    }
    this.unanswered.push(`${service}/${method}`);
    sendJson(response, refusal(`No capability answers ${method}`), 404);
  }

  private async comeLate(): Promise<void> {
    const { lateMs = 0 } = this.options;
    if (lateMs === 0) return;
    this.onTheirWay++;
    await sleep(lateMs * (0.5 + Math.random()));
    this.onTheirWay--;
  }

  private takeRule(method: string, message?: string): Rule | undefined {
    const isPage = method.includes(' ');
    const rule = this.rules.find(
      (each) =>
        (each.method === method || (each.method === '*' && !isPage)) &&
        (each.message === undefined || each.message === message),
    );
    if (rule?.times !== undefined && --rule.times <= 0)
      this.rules = this.rules.filter((each) => each !== rule);
    return rule;
  }

  private answerOverHttp(call: Call): Reply {
    const user = call.session?.account.userId;
    const answers = this.answerMessage({
      code: call.fields['64'] ?? '',
      text: call.text,
      fields: call.fields,
      channel: 'http',
      session: call.session,
      connection: undefined,
      world: this.world,
      answer: (text) => user && this.push(text, 'interactive', user),
    });
    return reply(answers.join('#'));
  }

  private answerSocket(connection: Connection, received: ReceivedMessage): void {
    const { code, text, fields, channel } = received;
    try {
      const answers = this.answerMessage({
        code,
        text,
        fields,
        channel,
        session: connection.session,
        connection,
        world: this.world,
        answer: (later) => connection.send(later),
      });
      for (const answer of answers) connection.send(answer);
    } catch (error) {
      this.fail(`message ${code}`, error);
    }
  }

  private answerMessage(message: Message): string[] {
    const handler = messages[message.code];
    if (!handler) {
      this.unanswered.push(`message ${message.code}`);
      return [];
    }
    return [handler(message) ?? []].flat();
  }

  private fail(what: string, error: unknown, response?: ServerResponse): void {
    this.failures.push(`${what}: ${error instanceof Error ? error.stack : error}`);
    if (response && !response.headersSent) sendJson(response, refusal('The answer broke'), 500);
  }
}

function readEnvelope(body: string): { strRequest: string; strQCToken?: string } | undefined {
  try {
    const envelope = JSON.parse(body);
    return typeof envelope?.strRequest === 'string' ? envelope : undefined;
  } catch {
    return undefined;
  }
}

/** As its capability wrote it, such as 'GET /pages/bank' or 'GET /news/*'. */
function nameOfPage(address: string): string | undefined {
  if (pages[address]) return address;
  return Object.keys(pages).find((key) => key.endsWith('*') && address.startsWith(key.slice(0, -1)));
}

/** Browsers send a request again, by themselves, when not even the head of an answer has come. */
function breakOff(response: ServerResponse): void {
  response.writeHead(200, { 'Content-Type': 'application/json' }).write(' ', () => response.destroy());
}

async function failsOnPurpose(rule: Rule, response: ServerResponse): Promise<boolean> {
  if (rule.delay) await sleep(rule.delay);
  await rule.after;
  if (rule.answer === 'cut') response.destroy();
  else if (rule.answer === 'error') sendJson(response, refusal('Server error'), 500);
  else if (rule.answer === 'malformed')
    send(response, { type: 'application/json', body: '{"ResponseStatus":tr' });
  else return rule.answer === 'none';
  return true;
}
