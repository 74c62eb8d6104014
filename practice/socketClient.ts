/*
 * Speaks the framed protocol of the two socket servers from the client's side, so that tests can
 * send texts and wait for answers. Incoming bytes gather in a buffer, whole frames are cut from
 * it, and their messages queue up in `messages`. The waiting methods look at that queue first and
 * wait for the socket only when it falls short.
 */
import { once } from 'node:events';
import { inflateSync } from 'node:zlib';
import WebSocket from 'ws';
import { readFields } from './fields';
import type { Broker, Fields, SocketChannel } from './types';

/** A client of the sockets for tests: it knows nothing of the application's. */
export async function connect(broker: Broker, channel: SocketChannel): Promise<SocketClient> {
  const socket = new WebSocket(`ws://127.0.0.1:${broker[channel].port}`);
  const client = new SocketClient(socket, channel);
  await once(socket, 'open');
  return client;
}

export class SocketClient {
  readonly messages: string[] = [];
  private stream = Buffer.alloc(0);

  constructor(
    readonly socket: WebSocket,
    private readonly channel: SocketChannel,
  ) {
    socket.on('message', (data: Buffer) => this.read(data));
  }

  send(text: string): void {
    const tail = this.channel === 'broadcast' ? '\0\0\0\0' : '';
    // The length counts the four zero bytes as well: a broadcast text of 10 characters is
    // announced as 00014. Latin-1 makes characters and bytes equal in number.
    const length = String(text.length + tail.length).padStart(5, '0');
    this.socket.send(Buffer.from(`\x02${length}${text}${tail}`, 'latin1'));
  }

  /** The first messages, once there are so many. */
  async until(count: number): Promise<string[]> {
    while (this.messages.length < count) await this.next(`message ${this.messages.length + 1}`);
    return this.messages.slice(0, count);
  }

  /** Takes messages away up to the first of a code, and reads that one. */
  async take(code: number): Promise<Fields> {
    for (;;) {
      const message = this.messages.shift();
      if (message === undefined) await this.next(`message of code ${code}`);
      else if (readFields(message)['64'] === String(code)) return readFields(message);
    }
  }

  private async next(what: string): Promise<void> {
    // The listener of the constructor was added earlier and runs first, so the queue is already
    // filled when this wait ends. After three seconds it fails.
    await once(this.socket, 'message', { signal: AbortSignal.timeout(3000) }).catch((cause) => {
      throw new Error(`No ${what}`, { cause });
    });
  }

  private read(data: Buffer): void {
    this.stream = Buffer.concat([this.stream, data]);
    while (this.stream.length >= 6) {
      // One byte of mark and five digits precede the body: 00014 puts the end at 20. An unfinished
      // frame stays in the buffer until more arrives.
      const end = 6 + Number(this.stream.toString('latin1', 1, 6));
      if (this.stream.length < end) return;
      const frame = this.stream.subarray(6, end);
      const body = this.stream[0] === 5 ? inflateSync(frame) : frame;
      this.messages.push(...body.toString('latin1').split('\x02').filter(Boolean));
      this.stream = this.stream.subarray(end);
    }
  }
}
