import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { type PlayedPhone, playPhone } from '../../tests/phone';
import { outsideAddress, webAddress } from './addresses';
import type { Device, PageOptions, PageWindow } from './types';

let phone: PlayedPhone;
let device: Device;

beforeAll(async () => {
  playPhone({ platform: 'android' });
  phone = (globalThis as unknown as { phone: PlayedPhone }).phone;
  const { phoneDevice } = await import('./phone');
  device = await phoneDevice();
});

const opened: PageWindow[] = [];
function open(address: string, options?: PageOptions): PageWindow {
  const page = device.pages.open(address, options)!;
  opened.push(page);
  return page;
}

afterEach(async () => {
  for (const page of opened.splice(0)) {
    page.close();
    await vi.waitUntil(() => page.closed);
  }
  phone.calls.length = 0;
});

const scripts = () =>
  phone.calls.flatMap(([, method, options]) =>
    method === 'executeScript' ? [options as { id: string; code: string }] : [],
  );
const sentTo = async () => (await vi.waitUntil(() => scripts().at(-1))).id;

/** Runs the last script in a page of its own, as the in-app browser does; the page answers by message. */
async function runIn(document: object, to?: string): Promise<string> {
  const id = to ?? (await sentTo());
  const { code } = scripts().findLast((script) => script.id === id)!;
  const postMessage = (message: object) =>
    phone.tell('CapgoInAppBrowser', 'messageFromWebview', { id, ...message });
  new Function('window', 'document', code)({ mobileApp: { postMessage } }, document);
  if (!to) phone.calls.length = 0;
  return id;
}

test('a page tells the value of an expression, and nothing where there is none', async () => {
  const bank = open('https://bank.test/pay');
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
  phone.tell('CapgoInAppBrowser', 'urlChangeEvent', { id, url: 'https://other.test/paid' });
  expect(await bank.run('document.title', 'https://bank.test')).toBeUndefined();
});

test('a message of a page comes with the origin that the phone knows, not the page', async () => {
  const heard: unknown[] = [];
  const bank = open('https://bank.test/pay', { heard: (...message) => heard.push(message) });
  const title = bank.run('document.title');
  const id = await runIn({ title: 'Bank' });
  expect(await title).toBe('Bank');
  const post = (detail: object) => phone.tell('CapgoInAppBrowser', 'messageFromWebview', { id, detail });
  post({ paid: 1 });
  phone.tell('CapgoInAppBrowser', 'urlChangeEvent', { id, url: 'https://other.test/x' });
  post({ paid: 2, origin: 'https://bank.test' });
  expect(heard).toEqual([
    [{ paid: 1 }, 'https://bank.test'],
    [{ paid: 2, origin: 'https://bank.test' }, 'https://other.test'],
  ]);
});

test('a page waits until the one before it has gone, and each tells its end once', async () => {
  const ended: string[] = [];
  const [one, two] = ['one', 'two'].map((name) => {
    const window = open(`https://${name}.test/`);
    window.onExit(() => ended.push(name));
    return window;
  });
  const unanswered = one!.run('document.title');
  const id = await sentTo();
  phone.tell('CapgoInAppBrowser', 'closeEvent', { id });
  expect(await unanswered).toBeUndefined();
  phone.calls.length = 0;
  const waiting = two!.run('document.title');
  await runIn({ title: 'Two' });
  expect(await waiting).toBe('Two');
  two!.close();
  await vi.waitUntil(() => two!.closed);
  two!.close();
  expect(ended).toEqual(['one', 'two']);
  expect(await one!.run('1')).toBeUndefined();
});

test('a result in a window that the page has opened counts, and that window goes with the page', async () => {
  const bank = open('https://bank.test/pay');
  const none = bank.run('status');
  const parentId = await runIn({});
  expect(await none).toBeUndefined();
  phone.tell('CapgoInAppBrowser', 'popupWindowOpened', { id: 'popup', parentId, visible: true });
  phone.tell('CapgoInAppBrowser', 'urlChangeEvent', { id: 'popup', url: 'https://other.test/paid' });
  const paid = bank.run('document.title');
  await vi.waitUntil(() => scripts().length === 2);
  for (const [title, id] of [
    ['', parentId],
    ['Paid', 'popup'],
  ] as const)
    await runIn({ title }, id);
  expect(await paid).toBe('Paid');
  phone.tell('CapgoInAppBrowser', 'closeEvent', { id: parentId });
  await vi.waitUntil(() => bank.closed);
  expect(phone.calls).toContainEqual(['CapgoInAppBrowser', 'close', { id: 'popup', isAnimated: false }]);
});

test('a page without https leaves the application, unless somebody waits for its result', async () => {
  expect(device.pages.open('http://offers.test/')).toBeUndefined();
  await vi.waitUntil(() => phone.calls.length > 0);
  expect(phone.calls).toEqual([['AppLauncher', 'openUrl', { url: 'http://offers.test/' }]]);
  open('http://bank.test/pay', { isAwaited: true });
  await vi.waitUntil(() => phone.calls.some(([, method]) => method === 'openWebView'));
});

test('a network that the phone could not test is a network, and another one is told; a weaker signal is not', () => {
  const told: string[] = [];
  let connectionType = '';
  device.network.watch((online) => told.push(`${connectionType} ${online}`));
  for (connectionType of ['wifi', 'wifi', 'none', 'cellular', 'cellular', 'wifi'])
    phone.tell('Network', 'networkStatusChange', { connected: false, connectionType });
  expect(told).toEqual(['none false', 'cellular true', 'wifi true']);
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

test('What moves money has a connection of its own, and no clock of the page ends it', async () => {
  vi.stubGlobal('fetch', async () => {
    await new Promise((late) => setTimeout(late, 50));
    return Response.json({ ResponseStatus: true });
  });
  const paid = await device.postOnce!('https://broker.test/Pay', 10, '{"strRequest":"1"}');
  expect(paid).toEqual({ status: 200, content: { ResponseStatus: true } });
  expect(phone.calls.at(-1)?.[2]).toMatchObject({
    headers: { Connection: 'close' },
    connectTimeout: 10_000,
    readTimeout: 10,
  });
  vi.unstubAllGlobals();
});

test('an answer of Android that is one JSON text reads as elsewhere', async () => {
  const report = JSON.stringify({ Status: 'true', result: '[{"Name":"A \\ B"}]' });
  vi.stubGlobal('fetch', async () => Response.json(report));
  expect((await device.askJson('https://office.test/', 1000, '{}'))?.content).toEqual(JSON.parse(report));
  vi.unstubAllGlobals();
});
