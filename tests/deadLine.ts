import { type AddressInfo, connect, createServer, type Socket } from 'node:net';

const GREETING = Buffer.from([5, 0]);
const STANDS = Buffer.from([5, 0, 0, 1, 0, 0, 0, 0, 0, 0]);

/** By which a browser reaches the broker. It sends nothing on a connection that does not stand yet. */
export class Line {
  /** So long it takes until a new connection stands. */
  connectMs = 0;
  private isDead = false;
  private dies: { with: string; now: () => void } | undefined;
  private readonly connections = new Set<Socket>();
  private readonly server = createServer((browser) => void this.carry(browser));

  /** Gives the address by which a browser uses it. */
  async open(): Promise<string> {
    await new Promise<void>((opened) => this.server.listen(0, '127.0.0.1', opened));
    return `socks5://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  close(): void {
    for (const browser of this.connections) browser.destroy();
    this.server.close();
  }

  /** Without a word, and with the first request that names this. */
  dieWith(name: string): Promise<void> {
    return new Promise((now) => {
      this.dies = { with: name, now };
    });
  }

  /** What stood is closed by the other side. */
  comeBack(): void {
    for (const browser of this.connections) browser.end();
    this.connections.clear();
    this.isDead = false;
  }

  private async carry(browser: Socket): Promise<void> {
    this.connections.add(browser);
    browser.on('error', () => {}).on('close', () => this.connections.delete(browser));
    const isAlive = () => !this.isDead && this.connections.has(browser);
    const heard = () => new Promise<Buffer>((next) => browser.once('data', next));
    await heard();
    if (!isAlive()) return;
    browser.write(GREETING);
    const address = await heard();
    await new Promise((stands) => setTimeout(stands, this.connectMs));
    if (!isAlive()) return;
    const broker = connect(address.readUInt16BE(address.length - 2), '127.0.0.1');
    broker.on('error', () => {}).on('data', (data) => isAlive() && browser.write(data));
    broker.on('close', () => isAlive() && browser.end());
    browser.on('close', () => broker.destroy());
    browser.on('data', (data) => {
      if (this.dies && data.includes(this.dies.with)) {
        this.isDead = true;
        this.dies.now();
        this.dies = undefined;
      }
      if (isAlive()) broker.write(data);
    });
    browser.write(STANDS);
  }
}
