import { beforeAll, expect, test, vi } from 'vitest';
import { type PlayedPhone, playPhone } from '../../tests/phone';
import { outsideAddress, webAddress } from './addresses';
import type { Device } from './types';

let phone: PlayedPhone;
let device: Device;

beforeAll(async () => {
  playPhone({ platform: 'android' });
  phone = (globalThis as unknown as { phone: PlayedPhone }).phone;
  const { phoneDevice } = await import('./phone');
  device = await phoneDevice();
});

/** Runs the last script in a page of its own, as the in-app browser does; the page answers by message. */
async function runIn(document: object): Promise<string> {
  const sent = () => phone.calls.findLast(([, method]) => method === 'executeScript');
  await vi.waitUntil(sent);
  const { id, code } = sent()![2] as { id: string; code: string };
  phone.calls.length = 0;
  const postMessage = (message: object) =>
    phone.tell('InAppBrowser', 'messageFromWebview', { id, ...message });
  new Function('window', 'document', code)({ mobileApp: { postMessage } }, document);
  return id;
}

test('a page tells the value of an expression, and nothing where there is none', async () => {
  const bank = device.pages.open('https://bank.test/pay')!;
  const status = () => bank.run("document.getElementById('status').innerHTML");
  const first = status();
  await runIn({ getElementById: () => ({ innerHTML: 'SUCCESS' }) });
  expect(await first).toBe('SUCCESS');
  const second = status();
  const id = await runIn({ getElementById: () => null });
  expect(await second).toBeUndefined();
  const own = bank.run('document.title', 'https://bank.test');
  await runIn({ title: 'Paid' });
  expect(await own).toBe('Paid');
  phone.tell('InAppBrowser', 'urlChangeEvent', { id, url: 'https://other.test/paid' });
  expect(await bank.run('document.title', 'https://bank.test')).toBeUndefined();
});

test('a message of a page comes with the origin that the phone knows, not the page', async () => {
  const heard: unknown[] = [];
  const bank = device.pages.open('https://bank.test/pay', { heard: (...message) => heard.push(message) })!;
  const title = bank.run('document.title');
  const id = await runIn({ title: 'Bank' });
  expect(await title).toBe('Bank');
  const post = (detail: object) => phone.tell('InAppBrowser', 'messageFromWebview', { id, detail });
  post({ paid: 1 });
  phone.tell('InAppBrowser', 'urlChangeEvent', { id, url: 'https://other.test/x' });
  post({ paid: 2, origin: 'https://bank.test' });
  expect(heard).toEqual([
    [{ paid: 1 }, 'https://bank.test'],
    [{ paid: 2, origin: 'https://bank.test' }, 'https://other.test'],
  ]);
});

test('several pages stand beside each other, and each tells its own end once', async () => {
  const ended: string[] = [];
  const [one, two] = ['one', 'two'].map((name) => {
    const window = device.pages.open(`https://${name}.test/`)!;
    window.onExit(() => ended.push(name));
    return window;
  });
  const waiting = two!.run('document.title');
  const id = await runIn({ title: 'Two' });
  expect(await waiting).toBe('Two');

  const unanswered = two!.run('document.title');
  phone.tell('InAppBrowser', 'closeEvent', { id });
  expect(await unanswered).toBeUndefined();
  one!.close();
  await vi.waitUntil(() => one!.closed);
  one!.close();
  expect(ended).toEqual(['two', 'one']);
  expect(await one!.run('1')).toBeUndefined();
});

test('a network that the phone could not test is a network', () => {
  const told: boolean[] = [];
  device.network.watch((online) => told.push(online));
  for (const connectionType of ['wifi', 'none', 'cellular'])
    phone.tell('Network', 'networkStatusChange', { connected: false, connectionType });
  expect(told).toEqual([false, true]);
});

test('an empty address is not that of the application itself', () => {
  vi.stubGlobal('location', { href: 'https://app.test/' });
  expect(['', ' '].map(webAddress)).toEqual([undefined, undefined]);
  vi.unstubAllGlobals();
});

test('only addresses that run nothing are opened', () => {
  const addresses = [
    'https://a.test/x',
    'javascript:alert(1)',
    'file:///etc/passwd',
    'tel:1800',
    'no address',
  ];
  expect(addresses.map(webAddress)).toEqual(['https://a.test/x', ...Array(4).fill(undefined)]);
  expect(addresses.map(outsideAddress)).toEqual([
    'https://a.test/x',
    undefined,
    undefined,
    'tel:1800',
    undefined,
  ]);
  expect(device.pages.open('data:text/html,x')).toBeUndefined();
});

test('The phone itself asks an outside service, and waits no longer than it was told', async () => {
  vi.stubGlobal('fetch', async (address: string) =>
    address.endsWith('silent') ? new Promise(() => {}) : new Response('{"price":"101.50"}', { status: 203 }),
  );
  const answer = await device.get('https://content.test/quote', 1000);
  expect(answer).toEqual({ status: 203, content: { price: '101.50' } });
  expect(phone.calls.at(-1)?.slice(0, 2)).toEqual(['CapacitorHttp', 'request']);
  expect(await device.get('https://content.test/silent', 10)).toBeUndefined();
  vi.unstubAllGlobals();
});
