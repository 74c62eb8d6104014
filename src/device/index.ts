import { browserDevice } from './browser';
import type { Device } from './types';

export type * from './types';

/** The device that the application runs on. Read it when you use it: on a phone it comes a moment later. */
export let device: Device = browserDevice();

/** Takes the phone's own services where the application runs inside one. */
export async function openDevice(): Promise<void> {
  if (!runsInPhone()) return;
  try {
    const { phoneDevice } = await import('./phone');
    device = await phoneDevice();
  } catch (error) {
    console.error('The device services could not be opened', error);
  }
}

/** For tests. */
export function useDevice(other: Device): void {
  device = other;
}

function runsInPhone(): boolean {
  const host = globalThis as { androidBridge?: object; webkit?: { messageHandlers?: { bridge?: object } } };
  return Boolean(host.androidBridge ?? host.webkit?.messageHandlers?.bridge);
}
