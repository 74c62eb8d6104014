import { expect, onTestFinished, test, vi } from 'vitest';
import { Global } from '../Common/Global';
import { fn_User } from '../Common/User';
import { isNoteOpen, noteShares } from './notes';

test('What a depository has authorised ends with the day of India, also where the client still has the same day', async () => {
  vi.stubEnv('TZ', 'America/New_York');
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-04-01T20:00:00+05:30') });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
  });
  vi.stubGlobal('fetch', () => Promise.reject(new Error('No network')));
  Global.User = Object.assign(new fn_User(), { UserId: 'ASHA01', QCToken: 'T1' });
  expect(await noteShares([{ sISINCode: 'INE001', Quantity: 5 }], [])).toBe(false);
  expect(isNoteOpen('INE001')).toBe(true);
  vi.setSystemTime(new Date('2026-04-02T09:00:00+05:30'));
  expect(isNoteOpen('INE001')).toBe(false);
});
