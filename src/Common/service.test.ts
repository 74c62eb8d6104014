import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { takeFailures } from '../../tests/setup';
import { endLostFetches } from '../device/fetchWithin';
import { forgetSession } from './atSessionEnd';
import { Global } from './Global';
import { ScenaGlobal } from './ScenaGlobal';
import { callApart, callForDevice, callService } from './service';
import { recordOf, tagValues } from './text';
import { fn_User } from './User';

const SERVICE = 'http://broker.test/TradingJSONWCF.svc/';
const bodies: Record<string, string>[] = [];
let answer: () => Promise<Response>;

beforeEach(() => {
  bodies.length = 0;
  Global.User = new fn_User();
  Global.isSessionExpired = false;
  ScenaGlobal.isNetworkAvailable = true;
  ScenaGlobal.DevicePlatform = null;
  answer = async () => Response.json({ ResponseStatus: true, ResponseString: 'done' });
  // as Safari, which ends no call at a signal when it has kept the page
  vi.stubGlobal('fetch', (_address: string, request: { body: string }) => {
    bodies.push(JSON.parse(request.body));
    return answer();
  });
});

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('the session travels as its encrypted token, and preferences go with every method but the channel', async () => {
  Global.User.EncryptedQCToken = 'secret==';
  const bound = { strQCToken: 'secret==', EncQCToken: 'true' };
  const requests: [string, string, Record<string, string>][] = [
    ['GetOrders', '', { strRequest: '' }],
    ['GetOrders', '1="\\|', { strRequest: '1="\\|' }],
    ['GetOrders', '1=22|/plain token', { strRequest: '1=22|', ...bound, isDetailsReq: 'true' }],
    ['GetOrders', '1=22|/', { strRequest: '1=22|', ...bound, isDetailsReq: 'true' }],
    ['ProcessCommRequest', '64=206/a/b', { strRequest: '64=206', ...bound }],
  ];
  for (const [method, text] of requests) await callService(SERVICE, method, text);
  Global.User.GeneralPrefDetails = [{ nUseThousandSep: 1 }];
  await callService(SERVICE, 'GetOrders', 'x/');

  const withPreferences = { strRequest: 'x', ...bound, isThouSepReq: '1', isDetailsReq: 'true' };
  expect(bodies).toEqual([...requests.map(([, , body]) => body), withPreferences]);
});

test('the end of a session is announced once, and no success handler hears of it', async () => {
  vi.useFakeTimers();
  const announced: unknown[] = [];
  const token = Global.pubsub.subscribe('SESEXPRES', (_topic, argument) => announced.push(argument));
  const handler = vi.fn();
  answer = async () => Response.json({ ResponseStatus: false, ResponseCode: 109 });
  Global.CommonMethods.AjaxCall(SERVICE, 'GetOrders', 'x/', handler);
  answer = async () => Response.json({ ResponseStatus: false, ResponseCode: '112' });
  expect(await callService(SERVICE, 'GetOrders', 'x/')).toEqual({ outcome: 'expired' });
  await vi.runAllTimersAsync();
  expect(announced).toEqual(['true']);
  expect(handler).not.toHaveBeenCalled();
  Global.pubsub.unsubscribe(token);
});

test('an answer that comes after the next login does not end that session', async () => {
  vi.useFakeTimers();
  const announced = vi.fn();
  const token = Global.pubsub.subscribe('SESEXPRES', announced);
  Global.User.QCToken = 'expired';
  answer = async () => {
    Global.User = Object.assign(new fn_User(), { QCToken: 'new' });
    return Response.json({ ResponseStatus: false, ResponseCode: 109 });
  };
  void callService(SERVICE, 'ProcessCommRequest', '64=206');
  await vi.runAllTimersAsync();
  expect(announced).not.toHaveBeenCalled();
  expect(Global.isSessionExpired).toBe(false);
  Global.pubsub.unsubscribe(token);
});

test.each([
  ['ANITA', 'nobody', ['a login', 'a password', 'an order']],
  ['ANITA', 'whoever follows her own logout', ['a login', 'a password']],
  ['ANITA', 'whoever has only her password', ['a login']],
  ['ANITA', 'ANITA', ['a login', 'a password', 'an order']],
  ['ANITA', 'BINOY', ['a login']],
  ['a guest', 'BINOY', ['a login', 'a password', 'a watch list', 'an order']],
])('When %s has asked and %s is there by then, he gets the answer to %j', async (before, after, answered) => {
  const logIn = (name: string) => {
    const isClient = /^[A-Z]+$/.test(name);
    const UserId = isClient ? name : '';
    Global.User = Object.assign(new fn_User(), { UserId, QCToken: UserId });
    Global.IsGuestUser = !isClient;
  };
  const got: string[] = [];
  const note = (name: string) => () => void got.push(name);
  logIn(before);
  void callService(SERVICE, 'GetProfileList').then(note('a watch list'));
  void callApart(SERVICE, 'SubmitOrder', '').then(note('an order'));
  void callApart(SERVICE, 'ChangePassword', '', 'leaver').then(note('a password'));
  void callForDevice(SERVICE, 'Login').then(note('a login'));
  Global.User.hasLoggedOut = after.includes('own logout');
  logIn(after);
  // the second factor is still to come
  if (after.includes('her password')) Object.assign(Global.User, { UserId: before, QCToken: 'half' });
  await new Promise((settled) => setTimeout(settled, 20));
  expect(got.sort()).toEqual(answered);

  // who comes back after another one still hears what became of his order
  logIn(before);
  forgetSession();
  await new Promise((settled) => setTimeout(settled));
  expect(got).toContain('an order');
});

test('a reply without a text has an empty one', async () => {
  answer = async () => Response.json({ ResponseStatus: true, ResponseString: null });
  expect(await callService(SERVICE, 'GetOrders')).toMatchObject({ reply: { ResponseString: '' } });
});

test('a request whose value would end its field, its record or the request is not sent', async () => {
  const values = ['A|22=3', 'A/B', '1$7=22'];
  const fields = values.map((value) => tagValues([['listName', value]]));
  const records = values.map((value) => recordOf([value, 10], '|'));
  const outcomes = await Promise.all(
    [...fields, ...records].map((text) => callService(SERVICE, 'SaveList', `67=ASHA01|${text}/token`)),
  );
  const isSent = outcomes.map(({ outcome }) => outcome !== 'unsendable');
  // "$" separates the records of a list only
  expect(isSent).toEqual([false, false, true, false, false, false]);
  expect(bodies.map(({ strRequest }) => strRequest)).toEqual(['67=ASHA01|84=1$7=22']);
  expect(takeFailures()).toHaveLength(5);
});

test('every call ends: refused, broken, unreadable, offline or never answered', async () => {
  vi.useFakeTimers();
  const broken: (() => Promise<Response>)[] = [
    async () => new Response('no', { status: 500 }),
    async () => new Response('<html>'),
    async () => new Response('null'),
    () => Promise.reject(new TypeError('Failed to fetch')),
  ];
  for (const way of broken) {
    answer = way;
    expect(await callService(SERVICE, 'GetOrders')).toEqual({ outcome: 'failed' });
  }

  answer = () => new Promise(() => {});
  const silent = callService(SERVICE, 'GetOrders');
  await vi.advanceTimersByTimeAsync(45_000);
  expect(await silent).toEqual({ outcome: 'failed' });

  const lost = callService(SERVICE, 'GetOrders');
  answer = () => new Promise((come) => setTimeout(come, 2000, Response.json({ ResponseStatus: true })));
  const late = callService(SERVICE, 'GetOrders');
  endLostFetches();
  await vi.advanceTimersByTimeAsync(3000);
  expect((await late).outcome).toBe('reply');
  expect(await lost).toEqual({ outcome: 'failed' });

  const sent = bodies.length;
  ScenaGlobal.isNetworkAvailable = false;
  ScenaGlobal.DevicePlatform = 'Android';
  expect(await callService(SERVICE, 'GetOrders')).toEqual({ outcome: 'offline' });
  expect(bodies).toHaveLength(sent);
});
