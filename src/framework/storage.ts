import type { Failed } from './drawing';
import type { DiskStorageService, SafeStorageService, StorageService } from './types';

/**
 * Key-value storage of the device, or of one window. What cannot be read counts as missing, and a write never throws:
 * where it fails, the old value goes as well.
 */
export class LocalStorage implements StorageService {
  constructor(
    private readonly failed: Failed,
    /** A browser may refuse it. */
    private readonly place = () => localStorage,
  ) {}

  get(key: string, fallback = ''): string {
    return this.guard('read', key, () => this.place().getItem(key)) ?? fallback;
  }

  set(key: string, value: string): void {
    this.guard('write', key, () => {
      // reading is cheap, and most of what a start writes stands there already
      if (this.place().getItem(key) !== value) this.place().setItem(key, value);
    });
  }

  getObject<T>(key: string, fallback: T): T {
    const value = this.guard('read', key, () => JSON.parse(this.place().getItem(key) ?? 'null'));
    return value ?? fallback;
  }

  setObject(key: string, value: unknown): void {
    this.guard('write', key, () => this.place().setItem(key, JSON.stringify(value)));
  }

  remove(key: string): void {
    this.guard('remove', key, () => this.place().removeItem(key));
  }

  onChange(key: string, task: () => void): void {
    addEventListener('storage', (event) => {
      if (event.key === key) task();
    });
  }

  private guard<T>(operation: string, key: string, body: () => T): T | undefined {
    try {
      return body();
    } catch (error) {
      this.failed(`${operation} "${key}"`, error);
      if (operation === 'write') this.remove(key);
      return undefined;
    }
  }
}

const STORE = 'records';
const LONGEST_S = 5;

/**
 * For what must hold even if the application is killed a moment later: browsers bring everything else to the disk
 * seconds after it was written, and say nothing when they can't. Several windows may change a record, one at a time.
 */
export class DiskStorage implements DiskStorageService {
  private database: Promise<IDBDatabase> | undefined;
  /** While the page is left: it may be shown again as it was. */
  private back: Promise<unknown> | undefined;
  private readonly underWay = new Set<() => void>();
  /** Of the disk. */
  private answers = 0;

  constructor(private readonly failed: Failed) {
    addEventListener('pagehide', () => {
      this.back = new Promise((shown) => addEventListener('pageshow', shown, { once: true }));
      for (const leave of this.underWay) leave();
    });
  }

  async read<T>(key: string): Promise<T | undefined> {
    let found: T | undefined;
    await this.attempt(`read "${key}"`, () =>
      this.exchange<T>(key, 'readonly', (value) => {
        found = value;
        return value;
      }),
    );
    return found;
  }

  async change<T>(key: string, change: (before: T | undefined) => T | undefined): Promise<boolean> {
    if (await this.attempt(`write "${key}"`, () => this.exchange(key, 'readwrite', change))) return true;
    return this.attempt(`remove "${key}"`, () => this.exchange(key, 'readwrite', () => undefined));
  }

  /** A connection that was lost while the phone slept is made anew. */
  private async attempt(operation: string, work: () => Promise<void>): Promise<boolean> {
    // where nothing may be kept, nothing old stands either
    if (!isAllowed()) return true;
    const ended = new AbortController();
    const again = () => {
      this.database = undefined;
      return work();
    };
    try {
      await Promise.race([work().catch(again), this.silence(ended.signal)]);
      return true;
    } catch (error) {
      this.failed(operation, error);
      return false;
    } finally {
      ended.abort();
    }
  }

  /**
   * Counted second by second: what a page has missed while it stood still, or its phone slept, is none. On a busy phone
   * one step after the other may take its time.
   */
  private async silence(ended: AbortSignal): Promise<never> {
    let [heard, seconds] = [this.answers, 0];
    while (seconds < LONGEST_S && !ended.aborted) {
      await new Promise((next) => setTimeout(next, 1000));
      seconds = heard === this.answers ? seconds + 1 : 0;
      heard = this.answers;
    }
    throw new Error('No answer from the disk');
  }

  /** A page that is left stands still, and what it has begun would keep all other windows from the disk. */
  private async exchange<T>(
    key: string,
    mode: 'readonly' | 'readwrite',
    change: (before: T | undefined) => T | undefined,
  ): Promise<void> {
    await this.back;
    this.database ??= openDatabase().finally(() => void this.answers++);
    const transaction = (await this.database).transaction(STORE, mode, { durability: 'strict' });
    const store = transaction.objectStore(STORE);
    let leave = () => {};
    const ending = new Promise<void>((resolve, reject) => {
      leave = () => {
        try {
          transaction.abort();
        } catch {
          // it needs the page no more
          return;
        }
        resolve(this.exchange(key, mode, change));
      };
      transaction.oncomplete = () => {
        this.answers++;
        resolve();
      };
      transaction.onabort = () => reject(transaction.error);
      const reading = store.get(key);
      reading.onsuccess = () => {
        this.answers++;
        try {
          const after = change(reading.result);
          if (after === reading.result) return;
          if (after === undefined) store.delete(key);
          else store.put(after, key);
        } catch (error) {
          reject(error);
          transaction.abort();
        }
      };
    });
    this.underWay.add(leave);
    await ending.finally(() => this.underWay.delete(leave));
  }
}

const SAFE = 'copies';
/** Nobody asks for what is a day old. A clock may be wrong by hours. */
const KEPT_MS = 36 * 3600_000;

interface Copy {
  readonly value: unknown;
  readonly at: number;
}

/**
 * For what costs a client money when it is forgotten. It can be read at once, as all local storage can, and has a copy
 * on the disk: browsers take up to minutes with the rest, and phones end an application at any time. A page that ends
 * first leaves no copy, but its local storage stays: the later of the two counts.
 */
export class SafeStorage implements SafeStorageService {
  constructor(
    private readonly local: StorageService,
    private readonly disk: DiskStorageService,
  ) {
    void this.restore();
  }

  getObject<T>(key: string, fallback: T): T {
    return this.local.getObject(key, fallback);
  }

  setObject(key: string, value: unknown): void {
    // a clock may be set back
    const copy = { value, at: Math.max(Date.now(), this.changedAt(key) + 1) };
    this.write(key, copy);
    void this.disk.change<Record<string, Copy>>(SAFE, (copies) => ({ ...copies, [key]: copy }));
  }

  /** The copy says so, too: what was removed may still stand in the other place. */
  remove(key: string): void {
    this.setObject(key, null);
  }

  private get changes(): Record<string, number> {
    return this.local.getObject(SAFE, {});
  }

  private changedAt(key: string): number {
    return this.changes[key] ?? 0;
  }

  private write(key: string, { value, at }: Copy): void {
    if (value === null) this.local.remove(key);
    else this.local.setObject(key, value);
    this.local.setObject(SAFE, { ...this.changes, [key]: at });
  }

  private async restore(): Promise<void> {
    const copies = await this.disk.read<Record<string, Copy>>(SAFE);
    for (const [key, copy] of Object.entries(copies ?? {}))
      if (copy.at >= this.changedAt(key)) this.write(key, copy);
    this.dropOld();
  }

  private dropOld(): void {
    const first = Date.now() - KEPT_MS;
    const { changes } = this;
    const old = Object.keys(changes).filter((key) => changes[key]! < first);
    if (old.length === 0) return;
    for (const key of old) {
      this.local.remove(key);
      delete changes[key];
    }
    this.local.setObject(SAFE, changes);
    // another window may have changed one of them meanwhile
    void this.disk.change<Record<string, Copy>>(
      SAFE,
      (copies) => copies && Object.fromEntries(Object.entries(copies).filter(([, { at }]) => at >= first)),
    );
  }
}

function isAllowed(): boolean {
  try {
    return Boolean(indexedDB);
  } catch {
    return false;
  }
}

function openDatabase(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open('kept', 1);
    opening.onupgradeneeded = () => opening.result.createObjectStore(STORE);
    opening.onsuccess = () => {
      const { result } = opening;
      // another window may wait for it
      result.onversionchange = () => result.close();
      resolve(result);
    };
    opening.onerror = () => reject(opening.error);
  });
}
