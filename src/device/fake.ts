// No screen uses this: a device for tests.
import type { Device, Network, PageOptions, PageWindow, Push, PushEvents } from './types';

/** A page that a model opened: the test reads its address, answers its scripts and closes it. */
export class FakeWindow implements PageWindow {
  closed = false;
  /** Gives each expression its value. */
  answer: (expression: string) => unknown = () => undefined;
  private readonly exits: (() => void)[] = [];

  constructor(
    readonly address: string,
    readonly addressBar: boolean,
    /** Sends a message as a page of that origin. */
    readonly tell: NonNullable<PageOptions['heard']> = () => {},
  ) {}

  onExit(task: () => void): void {
    this.exits.push(task);
  }

  async run(expression: string): Promise<unknown> {
    return this.closed ? undefined : this.answer(expression);
  }

  close(): void {
    if (this.closed) return;
    this.closed = true;
    for (const task of this.exits.splice(0)) task();
  }
}

class FakeNetwork implements Network {
  online: boolean | undefined = true;
  private readonly watchers = new Set<(online: boolean) => void>();

  watch(changed: (online: boolean) => void): () => void {
    this.watchers.add(changed);
    return () => void this.watchers.delete(changed);
  }

  set(online: boolean): void {
    this.online = online;
    for (const changed of this.watchers) changed(online);
  }
}

class FakePush implements Push {
  events: PushEvents | undefined;
  readonly topics = new Set<string>();

  async start(events: PushEvents): Promise<void> {
    this.events = events;
  }
  async join(topic: string): Promise<void> {
    this.topics.add(topic);
  }
  async leave(topic: string): Promise<void> {
    this.topics.delete(topic);
  }
}

/**
 * A phone for unit tests. It does nothing by itself; the test plays the outside world:
 *
 *     const phone = new FakeDevice();
 *     useDevice(phone);
 *     phone.network.set(false);
 *     phone.windows[0]?.close();
 *     phone.push.events?.acted({ callbackData: { action: 'BUY', scrip: '1$22' } });
 */
export class FakeDevice implements Device {
  platform: Device['platform'] = 'Android';
  exited = false;
  isHidden = false;
  readonly windows: FakeWindow[] = [];
  readonly outside: string[] = [];
  readonly shared: { title: string; text: string }[] = [];
  readonly network = new FakeNetwork();
  readonly push = new FakePush();
  readonly moments: Record<'pause' | 'resume' | 'leave' | 'return' | 'back', (() => void)[]> = {
    pause: [],
    resume: [],
    leave: [],
    return: [],
    back: [],
  };

  facts = async () => ({ version: '14', manufacturer: 'Maker', model: 'Model', id: 'device-1' });
  application = async () => ({ version: '1.0.0', packageId: 'app.test' });
  position: Device['position'] = async () => undefined;
  speech: Device['speech'] = { available: async () => false, listen: async () => [] };
  readonly display = { hideSplash() {}, lockPortrait() {}, lockLandscape() {}, overlayStatusBar() {} };
  readonly keyboard = { shown: false, watch: () => () => {}, close() {}, showAccessoryBar() {} };

  readonly life = {
    onPause: (task: () => void) => void this.moments.pause.push(task),
    onResume: (task: () => void) => void this.moments.resume.push(task),
    onLeave: (task: () => void) => void this.moments.leave.push(task),
    onReturn: (task: () => void) => void this.moments.return.push(task),
    whileHidden: () =>
      this.isHidden ? new Promise<void>((seen) => void this.moments.resume.push(seen)) : undefined,
    onBack: (task: () => void) => void this.moments.back.push(task),
    exit: () => {
      this.exited = true;
    },
  };

  readonly pages = {
    open: (address: string, { addressBar = true, heard }: PageOptions = {}) => {
      const window = new FakeWindow(address, addressBar, heard);
      this.windows.push(window);
      return window;
    },
    openOutside: async (address: string) => this.outside.push(address) > 0,
    forget: () => {},
  };

  readonly canShare = true;

  /** The outside services of a test. */
  get: Device['get'] = async () => undefined;
  askJson: Device['askJson'] = async () => undefined;
  askForm: Device['askForm'] = async () => undefined;

  async share(message: { title: string; text: string }): Promise<void> {
    this.shared.push(message);
  }
}
