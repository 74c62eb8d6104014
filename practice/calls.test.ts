import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { encryptPassword, encryptSessionToken } from '../src/Common/encryption';
import { Global } from '../src/Common/Global';
import { callService } from '../src/Common/service';
import { settings } from '../src/Common/settings';
import { secretField } from '../src/Common/text';
import { type PracticeBroker, startBroker } from './broker';
import { reply } from './types';

/** The application's own service call against the broker. */
let broker: PracticeBroker;
let keyFolder: string;
let service: string;

beforeAll(async () => {
  keyFolder = mkdtempSync(join(tmpdir(), 'practice-'));
  broker = await startBroker({ keyFolder });
  service = `${broker.address}/TessvalJSONWCF.svc/`;
});
beforeEach(() => {
  Global.isSessionExpired = false;
});
afterEach(() => {
  vi.useRealTimers();
  broker.behaveWell();
  broker.forget();
});
afterAll(async () => {
  await broker.stop();
  rmSync(keyFolder, { recursive: true });
});

test('A call arrives with the exact body', async () => {
  broker.behave('GetBigSavingInfo', { answer: ({ text }) => reply(text) });
  const text = '31=A "quoted" \\ text|32=\u20b9';
  const outcome = await callService(service, 'GetBigSavingInfo', text);
  expect(outcome).toEqual({ outcome: 'reply', reply: reply(text) });
  expect(broker.received('GetBigSavingInfo')[0]?.body).toBe(`{"strRequest":${JSON.stringify(text)}}`);
});

test('The broker reads the password and the session that the application encrypted', async () => {
  settings.rsaPublicKey = broker.publicKey;
  const session = broker.world.startSession(broker.world.accounts[0]!);
  Global.User.EncryptedQCToken = encryptSessionToken(session.token);
  broker.behave('Login', {
    answer: ({ fields, session, world }) =>
      reply(`${session?.account.userId} ${world.password(fields['69'])}`),
  });
  const outcome = await callService(service, 'Login', `69=${secretField(encryptPassword('pass/=é'))}/TOKEN`);
  expect(outcome).toEqual({ outcome: 'reply', reply: reply('ASHA01 pass/=é') });
});

describe('Every call ends with its outcome', () => {
  test('late', async () => {
    broker.behave('*', { delay: 60 });
    const start = performance.now();
    expect((await callService(service, 'GetAppsMenu')).outcome).toBe('reply');
    expect(performance.now() - start).toBeGreaterThan(50);
  });

  test('lost: never answered', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    broker.behave('GetAppsMenu', { answer: 'none' });
    const outcome = callService(service, 'GetAppsMenu');
    await broker.receives('GetAppsMenu');
    await vi.advanceTimersByTimeAsync(45_000);
    expect(await outcome).toEqual({ outcome: 'failed' });
  });

  test.each(['cut', 'error', 'malformed'] as const)('%s', async (answer) => {
    broker.behave('GetAppsMenu', { answer, times: 1 });
    expect(await callService(service, 'GetAppsMenu')).toEqual({ outcome: 'failed' });
    expect((await callService(service, 'GetAppsMenu')).outcome).toBe('reply');
  });

  test('expired, by the test or by a session that the broker does not know', async () => {
    const ended = vi.fn();
    const token = Global.pubsub.subscribe('SESEXPRES', ended);
    broker.behave('GetAppsMenu', { answer: 'expired', times: 1 });
    expect(await callService(service, 'GetAppsMenu')).toEqual({ outcome: 'expired' });
    expect(await callService(service, 'GetAppsMenu', '67=|4=GONE')).toEqual({ outcome: 'expired' });
    await expect.poll(() => ended.mock.calls.length, { interval: 5 }).toBe(1);
    Global.pubsub.unsubscribe(token);
  });
});

test('A page of another origin may call', async () => {
  const answer = await fetch(`${service}GetAppsMenu`, {
    method: 'OPTIONS',
    headers: { Origin: 'http://localhost', 'Access-Control-Request-Headers': 'content-type' },
  });
  expect(answer.ok).toBe(true);
  expect(Object.fromEntries(answer.headers)).toMatchObject({
    'access-control-allow-origin': 'http://localhost',
    'access-control-allow-headers': 'content-type',
  });
});
