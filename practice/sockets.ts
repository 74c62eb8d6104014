/*
 * Runs a WebSocket server whose faults can be switched on while it is in use: silence, delay,
 * refused or stalled handshakes, lost connections, broken frames. Each received frame is read into
 * a message, recorded in the inbox and handed to the handler, which answers through the
 * connection. Answers gather until the turn ends and are then framed and sent in the manner set on
 * the server. Each client reads those settings from its server at the time of sending, so a change
 * affects connections that are already open.
 */
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { readFields } from './fields';
import { readFrame, writeFrame } from './frames';
import type { Inbox } from './inbox';
import { messageTime } from './time';
import type { Connection, ReceivedMessage, Session, SocketChannel, SocketServer, World } from './types';

const MESSAGES_PER_FRAME = 20;
const HEARTBEAT_ANSWER = '64=350';
const LOG_ON_ANSWER = '64=102';

type Handler = (connection: Connection, message: ReceivedMessage) => void;

/** One of the two socket servers: cuts and writes frames, knows nothing of what the messages mean. */
export class PracticeSocket implements SocketServer {
  silent = false;
  empty = false;
  refusing = false;
  stalling = false;
  delay = 0;
  breaking = false;
  beating = true;
  framing: SocketServer['framing'] = 'joined';
  compressed = false;
  readonly clients = new Set<Client>();
  private readonly stalled = new Set<Duplex>();

  private constructor(
    readonly channel: SocketChannel,
    private readonly server: WebSocketServer,
    private readonly world: World,
    private readonly inbox: Inbox<ReceivedMessage>,
    private readonly handle: Handler,
  ) {
    server.on('connection', (socket) => this.accept(socket));
  }

  static async open(
    channel: SocketChannel,
    host: string,
    port: number,
    world: World,
    inbox: Inbox<ReceivedMessage>,
    handle: Handler,
  ): Promise<PracticeSocket> {
    // The handshake check is needed before the PracticeSocket exists, so it looks through this
    // holder, which is filled once the server listens.
    const holder: { socket?: PracticeSocket } = {};
    const server = new WebSocketServer({
      host,
      port,
      perMessageDeflate: false,
      verifyClient: ({ req }, answer) => {
        // A stalled handshake gets no answer at all, neither yes nor no. Its raw socket is kept so
        // that `cut` can end it later.
        if (holder.socket?.stalling) holder.socket.stalled.add(req.socket);
        else answer(!holder.socket?.refusing);
      },
    });
    await new Promise<void>((resolve, reject) => {
      // Whichever comes first settles the promise, so a port that is taken makes `open` fail
      // instead of hang.
      server.once('listening', resolve);
      server.once('error', reject);
    });
    holder.socket = new PracticeSocket(channel, server, world, inbox, handle);
    return holder.socket;
  }

  get port(): number {
    return (this.server.address() as AddressInfo).port;
  }

  get received(): readonly ReceivedMessage[] {
    return this.inbox.items.filter((message) => message.channel === this.channel);
  }

  get connections(): number {
    return this.clients.size;
  }

  reaches(session: Session): boolean {
    return [...this.clients].some((client) => client.session === session);
  }

  /** Who is lost does not hear of his end either. */
  cut(): void {
    for (const client of this.clients) if (!client.isLost) client.cut();
    for (const socket of this.stalled) socket.destroy();
    this.stalled.clear();
  }

  lose(): void {
    // The connection stays open, but nothing passes either way any more. Clients who connect
    // afterwards are not affected.
    for (const client of this.clients) client.isLost = true;
  }

  async close(): Promise<void> {
    this.cut();
    // `cut` passes over lost clients, so they are ended here; the server's close would otherwise
    // wait for their connections.
    for (const client of this.clients) client.cut();
    await new Promise((resolve) => this.server.close(resolve));
  }

  private accept(socket: WebSocket): void {
    const client = new Client(this, socket, this.world);
    this.clients.add(client);
    socket.on('close', () => this.clients.delete(client));
    // Without a listener an 'error' event would be thrown and end the process; the 'close' that
    // follows does the clearing up.
    socket.on('error', () => {});
    socket.on('message', (data: Buffer) => {
      if (client.isLost) return;
      const text = readFrame(data);
      const fields = readFields(text);
      const message = { channel: this.channel, code: fields['64'] ?? '', text, fields, at: this.world.now() };
      // Recorded before it is handled, so the inbox has the message even if the handler throws.
      this.inbox.add(message);
      this.handle(client, message);
    });
  }
}

class Client implements Connection {
  session: Session | undefined;
  isLost = false;
  private waiting: string[] = [];

  constructor(
    private readonly server: PracticeSocket,
    private readonly socket: WebSocket,
    private readonly world: World,
  ) {}

  get channel() {
    return this.server.channel;
  }

  /** Messages of one turn go out together. */
  send(text: string): void {
    const { silent, empty, beating, delay } = this.server;
    // While `empty` is set, only answers to a log-on still go out.
    if (this.isLost || silent || (empty && !text.startsWith(LOG_ON_ANSWER))) return;
    if (!beating && text.startsWith(HEARTBEAT_ANSWER)) return;
    // Only the first message of a batch plans a flush; those that follow before it runs just join
    // the queue. Three sends in one turn thus cause one flush.
    if (this.waiting.length === 0) {
      if (delay > 0) setTimeout(() => this.flush(), delay);
      else setImmediate(() => this.flush());
    }
    // The header takes its time now, so a delay does not show in it.
    this.waiting.push(withHeader(text, this.world.now()));
  }

  /** After what this turn still has to say. */
  close(): void {
    // A flush already planned for this turn runs earlier. With a delay, this one sends what is
    // waiting, and the timer later finds nothing to do.
    setImmediate(() => {
      this.flush();
      this.socket.close();
    });
  }

  cut(): void {
    this.socket.terminate();
  }

  onClose(task: () => void): void {
    this.socket.on('close', task);
  }

  private flush(): void {
    if (this.waiting.length === 0) return;
    const messages = this.waiting;
    this.waiting = [];
    const { framing, compressed } = this.server;
    // 45 messages make frames of 20, 20 and 5, or 45 frames when framing is 'single'.
    const perFrame = framing === 'single' ? 1 : MESSAGES_PER_FRAME;
    const frames: Buffer[] = [];
    for (let at = 0; at < messages.length; at += perFrame)
      frames.push(writeFrame(messages.slice(at, at + perFrame), compressed));
    if (this.server.breaking) {
      // Works once: half of the first frame goes out, the connection is ended after it is written,
      // and the other frames of the batch are dropped.
      this.server.breaking = false;
      const [first] = frames;
      this.socket.send(first!.subarray(0, first!.length / 2), () => this.cut());
    } else if (framing === 'single') for (const frame of frames) this.socket.send(frame);
    else if (framing === 'joined') this.socket.send(Buffer.concat(frames));
    else this.sendInPieces(Buffer.concat(frames));
  }

  private sendInPieces(stream: Buffer): void {
    for (let at = 0; at < stream.length; ) {
      // At least one byte, so the loop always moves on. Pieces ignore the borders of frames, and
      // the receiver has to join them again.
      const length = 1 + Math.floor(this.world.random() * stream.length);
      this.socket.send(stream.subarray(at, at + length));
      at += length;
    }
  }
}

/** Puts the full header before a text that begins with tag 64; the length counts its own digits. */
function withHeader(text: string, now: number): string {
  // A text without a bar is all code. Otherwise the rest keeps its leading bar and follows the
  // time directly.
  const codeEnd = text.indexOf('|');
  const code = codeEnd < 0 ? text : text.slice(0, codeEnd);
  const rest = codeEnd < 0 ? '' : text.slice(codeEnd);
  const frame = (length: number) => `63=DX3.0|${code}|65=${length}|66=${messageTime(now)}${rest}`;
  const bare = frame(0).length - 1;
  // `bare` is the length without the digits of the number itself. At 98, two digits would make
  // 100, which has three, so the result is 101; a single pass would give 100.
  return frame(bare + String(bare + String(bare).length).length);
}
