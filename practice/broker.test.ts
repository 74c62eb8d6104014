import { mkdtempSync, rmSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import WebSocket from 'ws';
import { type PracticeBroker, startBroker } from './broker';
import { readFields } from './fields';
import { connect } from './socketClient';
import type { ServiceFile } from './types';

const NOW = '2026-03-10T10:00:00+05:30';
let broker: PracticeBroker;
let keyFolder: string;

beforeAll(async () => {
  keyFolder = mkdtempSync(join(tmpdir(), 'practice-'));
  broker = await startBroker({ now: NOW, keyFolder });
});
afterEach(() => broker.behaveWell());
afterAll(async () => {
  await broker.stop();
  rmSync(keyFolder, { recursive: true });
});

test.each<[string, { origin?: string; host?: string }, number]>([
  ['a developer or a phone', {}, 200],
  ['the application', { origin: 'own' }, 200],
  ['another page in his browser', { origin: 'http://elsewhere.example' }, 403],
  ['another page whose name leads here', { host: 'elsewhere.example' }, 403],
])('The test bench answers %s with %o: %i', async (_who, headers, status) => {
  const origin = headers.origin === 'own' ? { origin: broker.address } : {};
  const answered = await new Promise((resolve, reject) => {
    const asked = request(`${broker.address}/practice/received`, { headers: { ...headers, ...origin } });
    asked.on('response', ({ statusCode }) => resolve(statusCode)).on('error', reject);
    asked.end();
  });
  expect(answered).toBe(status);
});

describe('Socket servers', () => {
  test.each([
    { channel: 'interactive', code: 255, framing: 'single', compressed: false },
    { channel: 'interactive', code: 255, framing: 'joined', compressed: true },
    { channel: 'broadcast', code: 101, framing: 'cut', compressed: true },
  ] as const)('log on and follow a price: $channel, $framing, compressed $compressed', async (given) => {
    Object.assign(broker[given.channel], { framing: given.framing, compressed: given.compressed });
    const session = broker.world.startSession(broker.world.accounts[0]!);
    const client = await connect(broker, given.channel);
    const scrip = broker.world.scrip(1, 1001)!;
    client.send(`63=DX3.0|64=${given.code}|65=1|66=10:00:00|67=ASHA01|68=|4=${session.token}`);
    client.send(`63=DX3.0|64=206|65=1|66=10:00:00|4=${session.token}|1=1$7=1001|230=1`);
    const [logOn, first] = await client.until(2);
    expect(logOn).toMatch(/^63=DX3.0\|64=102\|.*\|63=DX3.0\|64=110\|/);
    expect(Number(readFields(first!)['65'])).toBe(first!.length);

    broker.world.trade(scrip, scrip.tick * 1000, 7);
    const [, , moved] = await client.until(3);
    expect(readFields(moved!)).toMatchObject({ 64: '209', 66: '10-Mar-2026 100000', 8: '5000', 9: '7' });

    client.send(`64=206|4=${session.token}|1=1$7=1001|230=2`);
    await broker.receivesMessage('206', ({ fields }) => fields['230'] === '2');
    broker.world.trade(scrip, scrip.tick * 1001, 7);
    broker.push('64=907|19=Bye');
    broker.push('64=907|19=Bye', 'broadcast');
    const [, , , next] = await client.until(4);
    expect(readFields(next!)['64']).toBe('907');
    client.socket.close();
    broker.forget();
  });

  test('keep one socket of a session: the older is logged off', async () => {
    const session = broker.world.startSession(broker.world.accounts[0]!);
    const [older, newer] = [await connect(broker, 'interactive'), await connect(broker, 'interactive')];
    for (const client of [older, newer]) {
      client.send(`63=DX3.0|64=255|65=1|66=10:00:00|67=ASHA01|68=|4=${session.token}`);
      await client.until(1);
    }
    const [, logOff] = await older.until(2);
    expect(readFields(logOff!)).toMatchObject({ 64: '109', 451: '9' });
    await expect.poll(() => older.socket.readyState).toBe(WebSocket.CLOSED);
    expect(newer.socket.readyState).toBe(WebSocket.OPEN);
    newer.socket.close();
  });

  test('turn away an unknown session', async () => {
    const client = await connect(broker, 'interactive');
    client.send('63=DX3.0|64=255|65=1|66=10:00:00|67=ASHA01|68=|4=GONE');
    const [answer] = await client.until(1);
    expect(readFields(answer!)).toMatchObject({ 64: '109', 451: '10' });
    await expect.poll(() => client.socket.readyState).toBe(WebSocket.CLOSED);
  });
});

test('The same seed and time make the same world', async () => {
  const other = await startBroker({ now: NOW, keyFolder });
  const prices = (world: PracticeBroker['world']) => world.scrips.map((scrip) => world.quote(scrip).high);
  const fresh = await startBroker({ now: NOW, keyFolder });
  expect(prices(other.world).reverse()).toEqual(
    [...fresh.world.scrips].reverse().map((s) => fresh.world.quote(s).high),
  );
  await Promise.all([other.stop(), fresh.stop()]);
});

test('Every segment has scrips, each with a token of its own', () => {
  const { scrips } = broker.world;
  const segments = new Set(scrips.map((scrip) => scrip.segment));
  for (const segment of [1, 2, 3, 4, 5, 6, 7, 8, 11, 13, 15, 16, 33, 38]) expect(segments).toContain(segment);
  expect(new Set(scrips.map((scrip) => `${scrip.segment}/${scrip.token}`)).size).toBe(scrips.length);
});

test('No two capabilities answer the same call', () => {
  const files = Object.entries(
    import.meta.glob<ServiceFile>(['./services/*.ts', '!./services/*.test.ts'], { eager: true }),
  );
  const owners = new Map<string, string>();
  const twice: string[] = [];
  for (const [path, { methods, messages, pages, menu }] of files)
    for (const name of [
      ...Object.keys({ ...methods, ...pages }),
      ...Object.keys(messages ?? {}).map((code) => `message ${code}`),
      ...(menu ?? []).map((entry) => `screen ${entry.state}`),
    ]) {
      if (owners.has(name)) twice.push(`${name}: ${owners.get(name)}, ${path}`);
      owners.set(name, path);
    }
  expect(twice).toEqual([]);
});
