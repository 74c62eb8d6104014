import type { Failed } from './drawing';
import type { StorageService } from './types';

/** Key-value storage of the device. What cannot be read counts as missing, and a write never throws. */
export class LocalStorage implements StorageService {
  constructor(private readonly failed: Failed) {}

  get(key: string, fallback = ''): string {
    return this.guard('read', key, () => localStorage.getItem(key)) ?? fallback;
  }

  set(key: string, value: string): void {
    this.guard('write', key, () => {
      // reading is cheap, and most of what a start writes stands there already
      if (localStorage.getItem(key) !== value) localStorage.setItem(key, value);
    });
  }

  getObject<T>(key: string, fallback: T): T {
    const value = this.guard('read', key, () => JSON.parse(localStorage.getItem(key) ?? 'null'));
    return value ?? fallback;
  }

  setObject(key: string, value: unknown): void {
    this.guard('write', key, () => localStorage.setItem(key, JSON.stringify(value)));
  }

  remove(key: string): void {
    this.guard('remove', key, () => localStorage.removeItem(key));
  }

  private guard<T>(operation: string, key: string, body: () => T): T | undefined {
    try {
      return body();
    } catch (error) {
      this.failed(`${operation} "${key}"`, error);
      return undefined;
    }
  }
}
