import { expect, onTestFinished, test, vi } from 'vitest';
import { learnTime } from '../dates';
import { storeIn } from '../fixture';
import { Global } from '../Global';
import { ScenaGlobal } from '../ScenaGlobal';
import { fn_User } from '../User';
import {
  type AutoLoginDetails,
  hasLoggedOut,
  markLoggedOff,
  rememberedForAutomaticLogin,
  rememberForAutomaticLogin,
  takeBackLogOff,
  tellLogOut,
} from './remembered';

const phoneSays = vi.hoisted(() => (time: string) => vi.setSystemTime(`2026-03-${time}+05:30`));
vi.hoisted(() => phoneSays('10T23:50:00'));

test('A phone that is an hour ahead notes the day of the login as soon as it has heard the servers’ time', async () => {
  onTestFinished(() => void vi.useRealTimers());
  const disk = new Map<string, unknown>();
  storeIn(new Map(), { disk });
  const day = () => (disk.get('autoLoginDetails') as AutoLoginDetails).lastUpdateTime;
  Global.IBTServerTime = '10-3-2026';
  phoneSays('11T00:59:50');
  await rememberForAutomaticLogin(Object.assign(new fn_User(), { UserId: 'ASHA01' }));
  expect(day()).toBe('11-03-2026');
  phoneSays('11T01:00:05');
  learnTime('11-Mar-2026 000005');
  await vi.waitFor(() => expect(day()).toBe('10-03-2026'));
});

test('A page that ends before the disk has noted a log-out takes nothing of it away', async () => {
  storeIn(new Map());
  const client = Object.assign(new fn_User(), { UserId: 'ASHA01' });
  const isLoggedOff = async () => (await rememberedForAutomaticLogin())?.isLoggedOff;
  await rememberForAutomaticLogin(client);
  const { change } = ScenaGlobal.DiskStorage;
  ScenaGlobal.DiskStorage.change = () => new Promise(() => {});
  void markLoggedOff(client);
  ScenaGlobal.DiskStorage.change = change;
  expect([await isLoggedOff(), await rememberForAutomaticLogin(client, true)]).toEqual([true, false]);
  await takeBackLogOff();
  expect(await isLoggedOff()).toBe(false);
  void markLoggedOff(client);
  await rememberForAutomaticLogin(client);
  expect(await isLoggedOff()).toBe(false);
});

test('Who is out stays so, whoever logs in and out after him, until his own password', async () => {
  storeIn(new Map());
  const clients = ['ASHA01', 'VIKRAM02'].map((UserId) => Object.assign(new fn_User(), { UserId }));
  for (const client of clients) {
    await rememberForAutomaticLogin(client);
    void markLoggedOff(client);
    expect(hasLoggedOut(client)).toBe(false);
    tellLogOut();
  }
  expect(clients.map(hasLoggedOut)).toEqual([true, true]);
  await rememberForAutomaticLogin(clients[0]!);
  expect(clients.map(hasLoggedOut)).toEqual([false, true]);
});
