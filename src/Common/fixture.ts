import { vi } from 'vitest';
import { LocalStorage } from '../framework/storage';
import { ScenaGlobal } from './ScenaGlobal';

/** What the application stores on the device stands in these maps. */
export function storeIn(
  kept: Map<string, string>,
  { window = new Map<string, string>(), disk = new Map<string, unknown>() } = {},
): void {
  const storage = (place: Map<string, string>) => ({
    getItem: (key: string) => place.get(key) ?? null,
    setItem: (key: string, value: string) => void place.set(key, value),
    removeItem: (key: string) => void place.delete(key),
  });
  vi.stubGlobal('localStorage', storage(kept));
  const failed = (_operation: string, error: unknown) => {
    throw error;
  };
  // there is no other window
  ScenaGlobal.LocalStorage = Object.assign(new LocalStorage(failed), { onChange() {} });
  ScenaGlobal.WindowStorage = new LocalStorage(failed, () => storage(window) as unknown as Storage);
  ScenaGlobal.DiskStorage = {
    read: async (key) => disk.get(key) as never,
    change: async (key, change) => {
      disk.set(key, change(disk.get(key) as never));
      return true;
    },
  };
  ScenaGlobal.SafeStorage = ScenaGlobal.LocalStorage;
}
