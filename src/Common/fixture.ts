import { vi } from 'vitest';
import { LocalStorage } from '../framework/storage';
import { ScenaGlobal } from './ScenaGlobal';

/** What the application stores on the device stands in this map. */
export function storeIn(kept: Map<string, string>): void {
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    removeItem: (key: string) => void kept.delete(key),
  });
  ScenaGlobal.LocalStorage = new LocalStorage((_operation, error) => {
    throw error;
  });
}
