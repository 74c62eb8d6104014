import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { methods } from '../../../practice/services/login';
import { type Behaviour, refusal, reply, type ServiceMethod } from '../../../practice/types';
import { takeFailures } from '../../../tests/setup';
import { type Device, useDevice } from '../../device';
import { FakeDevice } from '../../device/fake';
import { openOutsidePage } from '../../Services/outsidePage';
import { atSessionEnd } from '../atSessionEnd';
import { formatDate, inIndia } from '../dates';
import { Global } from '../Global';
import { ScenaGlobal } from '../ScenaGlobal';
import { callService } from '../service';
import { fn_AddendumNoticeDisplayModel, NOTICE_NOT_SAVED } from './AddendumNotice';
import { loginAutomatically } from './automaticLogin';
import { openDesk } from './fixture';
import { fn_LoginModel } from './LoginModel';
import type { AutoLoginDetails } from './remembered';
import { Logout, leaveApplication, watchSession } from './sessionEnd';
import { handInSessionParts } from './sessionParts';

const desk = openDesk();
let ended: string[];
let stopWatching: () => void;
let token: string;

atSessionEnd(() => void ended.push('lists'));

beforeEach(async () => {
  ended = [];
  const part = (name: string) => () => void ended.push(name);
  handInSessionParts(async () => ({
    closeChannel: part('channel'),
    forgetHoldings: part('holdings'),
  }));
  Global.AutoLoginFlag = true;
  stopWatching = watchSession();
  token = Global.pubsub.subscribe('AUTOLOGIN', () => void loginAutomatically());
  const model = new fn_LoginModel();
  Object.assign(model, { UserId: 'ASHA01', UserPassword: 'practice1' });
  await model.Login();
  ended = [];
  desk.broker.forget();
});

afterEach(async () => {
  vi.useRealTimers();
  await new Promise((resolve) => setTimeout(resolve, 5));
  stopWatching();
  Global.pubsub.unsubscribe(token);
});

const isGuest = () => {
  expect(ended).toEqual(['lists']);
  expect(Global.User).toMatchObject({ QCToken: '', UserId: '', LoginMode: 1, SITemplateId: 'TESSVALINT' });
  expect(Global).toMatchObject({ IsGuestUser: true, isSessionExpired: false });
  expect(ScenaGlobal.RootScope).toMatchObject({ IsLoggedIn: false, UserId: 'Guest' });
};
const KEY = 'autoLoginDetails';
const record = () => desk.disk.get(KEY) as AutoLoginDetails;
const change = (details: Partial<AutoLoginDetails>) => desk.disk.set(KEY, { ...record(), ...details });
const isLoggedOff = () => record().isLoggedOff;
const until = (screen: string) => vi.waitFor(() => expect(desk.screen).toBe(screen));

test('A logout ends as a guest on the login screen, and the next start does not log in by itself', async () => {
  ScenaGlobal.SharedObject = '11=1|1=1';
  ScenaGlobal.LastVisitedMenu = ['Main.OrderEntry'];
  ScenaGlobal.LastVisitedMenuData.setItem('Main.OrderEntry', '11=1|1=1');
  Object.assign(Global, { IntropSettingDetails: [], boolInteropOnOffFlag: true });
  Logout();
  await until('Main.Login');
  isGuest();
  expect([Global.IntropSettingDetails, Global.boolInteropOnOffFlag]).toEqual([null, undefined]);
  expect([isLoggedOff(), ScenaGlobal.SharedObject]).toEqual([true, null]);
  expect([ScenaGlobal.LastVisitedMenu, ScenaGlobal.LastVisitedMenuData.length]).toEqual([[], 0]);
  expect(desk.alerts).toEqual(['Are you sure you want to logout?', 'You have successfully logout!']);
  expect(desk.broker.received('LogOff')[0]!.text).toMatch(
    /^67=ASHA01\|396=HO\|MID=1\|397=1001\|4=\w{32}\|5018=1\|5015=TESSVALINT\|FAVMOD=0$/,
  );
});

test('A logout that the server no longer needs ends the same way; one without an answer ends nothing', async () => {
  desk.broker.behave('LogOff', { answer: 'error', times: 1 });
  Logout();
  await desk.broker.receives('LogOff');
  await vi.waitFor(() => expect(desk.alerts).toContain('No answer from the server. Try again.'));
  expect([Global.User.UserId, desk.screen, desk.isLoading]).toEqual(['ASHA01', 'Main.MarketMain', false]);
  await vi.waitFor(() => expect(isLoggedOff()).toBe(false));

  desk.broker.behave('LogOff', { answer: 'expired' });
  Logout();
  await until('Main.Login');
  isGuest();
  expect(desk.asked).not.toContain('Login');
});

test.each<{ how: string; behaviour: Behaviour; next: () => unknown }>([
  {
    how: 'of which the first had no answer, and the second one',
    behaviour: { answer: 'error', times: 1 },
    next: Logout,
  },
  {
    how: 'of which only the answer is lost',
    behaviour: { answer: 'lost', times: 1 },
    next: () => {},
  },
  {
    how: 'whose answer is lost before his next tap',
    behaviour: { answer: 'lost', times: 1 },
    next: () => callService(Global.URL_TESSVALWCF, 'GetProfileList', `/${Global.User.QCToken}`),
  },
])('A log-out $how holds', async ({ behaviour, next }) => {
  desk.broker.behave('LogOff', behaviour);
  Logout();
  await vi.waitFor(() => expect(desk.alerts).toContain('No answer from the server. Try again.'));
  void next();
  await vi.waitFor(() => expect(desk.screen).toBe('Main.Login'));
  await new Promise((passed) => setTimeout(passed, 3500));
  expect([isLoggedOff(), desk.broker.received('Login')]).toEqual([true, []]);
});

test.each<Behaviour>([{ answer: 'error', delay: 50 }, { answer: 'none' }])(
  'A session that ends while its logout waits for %o does not stay as a dead one',
  async (behaviour) => {
    desk.broker.behave('LogOff', behaviour);
    Logout();
    await desk.broker.receives('LogOff');
    Global.pubsub.publish('OLRES', { MsgCode: '109', MsgData: '10' });
    await until('Main.Login');
    isGuest();
  },
);

test('A log-out that is answered after 20 seconds holds; who asks for it again reads that it still waits', async () => {
  const passes = controlTime();
  desk.broker.behave('LogOff', { delay: 20_000 });
  Logout();
  await passes(15);
  desk.alerts = [];
  Logout();
  expect(desk.alerts).toEqual(['Still waiting for the server to log you out.']);
  await passes(6);
  isGuest();
  await passes(5);
  expect([desk.screen, isLoggedOff(), desk.broker.received('LogOff').length]).toEqual([
    'Main.Login',
    true,
    1,
  ]);
});

test('Who confirms his log-out when another login has ended his session is not told that he has logged out', async () => {
  change({ login: 'other' });
  Global.pubsub.publish('OLRES', { MsgCode: '109', MsgData: '1' });
  await until('Main.Login');
  desk.alerts = [];
  Logout();
  await new Promise((next) => setTimeout(next, 200));
  expect([desk.alerts.length, desk.broker.received('LogOff'), isLoggedOff()]).toEqual([1, [], false]);
});

test('Whoever leaves the application is logged in by the next start, unless it could not be closed', async () => {
  leaveApplication();
  await until('Main.Login');
  expect(isLoggedOff()).toBe(false);
  await vi.waitFor(() => expect(isLoggedOff()).toBe(true));
});

test('A logout holds on a new device, and also when the application is closed before the answer', async () => {
  Global.AutoLoginFlag = false;
  desk.broker.behave('LogOff', { delay: 100 });
  Logout();
  expect(isLoggedOff()).toBe(true);
  await until('Main.Login');
  expect(isLoggedOff()).toBe(true);
});

test('A session that has expired is not renewed as another client, who keeps what the device knows of him', async () => {
  change({ userId: 'BINOY2' });
  Global.pubsub.publish('OLRES', { MsgCode: '109', MsgData: '2' });
  await until('Main.Login');
  ended.shift();
  isGuest();
  expect([desk.asked.includes('Login'), isLoggedOff()]).toEqual([false, false]);
});

const expires = () => Global.pubsub.publish('OLRES', { MsgCode: '109', MsgData: '2' });

test('A log-out in another window holds when an older page of the same client wakes', async () => {
  change({ login: 'other', isLoggedOff: true });
  expires();
  await until('Main.Login');
  expect([desk.asked.includes('Login'), isLoggedOff()]).toEqual([false, true]);
});

test('A page that the server ends leaves the window alone in which the client has logged in since', async () => {
  change({ login: 'other' });
  Global.pubsub.publish('OLRES', { MsgCode: '109', MsgData: '1' });
  await until('Main.Login');
  expect(isLoggedOff()).toBe(false);
});

test('Of two windows that throw each other out, the one that has just been renewed gives way, and says so', async () => {
  expires();
  await until('Main.MarketMain again');
  change({ login: 'other' });
  expires();
  await until('Main.Login');
  expect(desk.broker.received('Login')).toHaveLength(1);
  expect([desk.alerts, isLoggedOff()]).toEqual([[expect.stringContaining('another window')], false]);
});

test('A log-out in another window holds while a session that ends again and again waits for its renewal', async () => {
  expires();
  await until('Main.MarketMain again');
  expires();
  await new Promise((next) => setTimeout(next, 50));
  change({ login: 'other', isLoggedOff: true });
  await vi.waitFor(() => expect(desk.screen).toBe('Main.Login'));
  expect(desk.broker.received('Login')).toHaveLength(1);
});

test('A window whose new session another login has taken says so, and leaves that one alone', async () => {
  useDevice(Object.assign(new FakeDevice(), { platform: 'browser' }));
  desk.broker.behave('GetDynamicDateTime', { answer: 'expired', delay: 100 });
  expires();
  await desk.broker.receives('GetDynamicDateTime');
  change({ login: 'other' });
  await until('Main.Login');
  expect(desk.alerts).toEqual([expect.stringContaining('another window')]);
  expect(desk.asked).not.toContain('LogOff');
  // which may be loaded anew
  expect(record().needsPassword).toBeUndefined();
});

test.each([0, 30, 200])(
  'Who has just logged in elsewhere stays in there, also when a call hears of it %i ms before the socket',
  async (ms) => {
    Global.interactiveSocketConnected = true;
    const { world } = desk.broker;
    const own = world.session(Global.User.QCToken)!;
    world.endSession(own);
    const other = world.startSession(own.account);
    await callService(Global.URL_TESSVALWCF, 'CheckSession', `/${own.token}`);
    await new Promise((next) => setTimeout(next, ms));
    Global.pubsub.publish('OLRES', { MsgCode: '109', MsgData: '1' });
    await until('Main.Login');
    Global.interactiveSocketConnected = false;
    await new Promise((next) => setTimeout(next, 500));
    expect([...world.sessions]).toEqual([other]);
    expect(desk.alerts).toEqual([expect.stringContaining('another device')]);
  },
);

test('Who logs out as his session expires is out, also where the server does not answer that', async () => {
  Global.interactiveSocketConnected = true;
  onTestFinished(() => {
    Global.interactiveSocketConnected = false;
  });
  const { world } = desk.broker;
  const { QCToken } = Global.User;
  world.endSession(world.session(QCToken)!);
  desk.broker.behave('LogOff', { answer: 'error' });
  await callService(Global.URL_TESSVALWCF, 'CheckSession', `/${QCToken}`);
  await new Promise((next) => setTimeout(next, 20));
  Logout();
  await vi.waitFor(() => expect(desk.screen).toBe('Main.Login'), 5000);
  expect(desk.broker.received('Login')).toEqual([]);
});

test('A window that is loaded anew is not logged in as the client of another one', async () => {
  desk.window.set(KEY, JSON.stringify({ userId: 'BINOY2', groupId: 'HO' }));
  desk.stored.set('Walkthrough', '1');
  await loginAutomatically();
  expect([desk.screen, desk.asked]).toEqual(['Main.MarketMain again', []]);
});

test.each([
  ['after', true],
  ['before', false],
])(
  'A log-out whose page is left %s its call breaks off holds, and is sent again when the page comes back',
  async (_, isLeftLater) => {
    const phone = new FakeDevice();
    useDevice(phone);
    stopWatching();
    stopWatching = watchSession();
    const leave = () => phone.moments.leave.forEach((task) => void task());
    desk.broker.behave('LogOff', { answer: 'error', times: 1 });
    Logout();
    if (!isLeftLater) leave();
    await desk.broker.receives('LogOff');
    await new Promise((next) => setTimeout(next, 50));
    if (isLeftLater) leave();
    expect([isLoggedOff(), desk.screen]).toEqual([true, 'Main.MarketMain']);
    for (const comeBack of phone.moments.return) comeBack();
    await until('Main.Login');
    expect([desk.broker.received('LogOff').length, isLoggedOff()]).toEqual([2, true]);
  },
);

test('A log-out that waits for its page to come back ends no later session', async () => {
  const phone = new FakeDevice();
  useDevice(phone);
  stopWatching();
  stopWatching = watchSession();
  const isLeft = () => phone.moments.leave.forEach((task) => void task());
  const isBack = () => phone.moments.return.forEach((task) => void task());
  desk.broker.behave('LogOff', { answer: 'error', times: 1 });
  Logout();
  isLeft();
  await desk.broker.receives('LogOff');
  await new Promise((next) => setTimeout(next, 700));
  Global.pubsub.publish('OLRES', { MsgCode: '109', MsgData: '1' });
  await until('Main.Login');
  isBack();

  const model = new fn_LoginModel();
  Object.assign(model, { UserId: 'ASHA01', UserPassword: 'practice1' });
  await model.Login();
  isLeft();
  isBack();
  await new Promise((next) => setTimeout(next, 200));
  expect([Global.User.UserId, desk.broker.received('LogOff').length]).toEqual(['ASHA01', 1]);
});

test('Who has logged out in another window while this page was left is out when it comes back', async () => {
  const phone = new FakeDevice();
  useDevice(phone);
  stopWatching();
  stopWatching = watchSession();
  for (const leave of phone.moments.leave) leave();
  const { UserId: userId, GroupId: groupId } = Global.User;
  ScenaGlobal.LocalStorage.setObject('AreOut', [{ userId, groupId }]);
  for (const comeBack of phone.moments.return) comeBack();
  await until('Main.Login');
  expect(desk.alerts).toEqual([expect.stringContaining('logged out in another window')]);
});

test('Who logs out reads it when his device could not save that', async () => {
  ScenaGlobal.DiskStorage.change = async () => false;
  Logout();
  await until('Main.Login');
  expect(desk.alerts.at(-1)).toContain('Your device could not save');
});

test.each([
  [1, 'You have been logged off due to successful login from another device.'],
  [4, 'User will be logged out due 24hr logoff time set.'],
  [8, 'User Forcefully Disconnected.'],
])('The server logs off for reason %i', async (reason, message) => {
  Global.pubsub.publish('OLRES', { MsgCode: '109', MsgData: String(reason) });
  await until('Main.Login');
  isGuest();
  expect([desk.alerts, isLoggedOff()]).toEqual([[message], true]);
});

test('A session is renewed also where the broker takes shorter passwords than the one that fills the field', async () => {
  Global.dConfigMaster['PASSWORD_LENGTH'] = '8';
  const { QCToken } = Global.User;
  desk.broker.world.endSession(desk.broker.world.session(QCToken)!);
  await callService(Global.URL_TESSVALWCF, 'CheckSession', `/${QCToken}`);
  await until('Main.MarketMain again');
  expect(desk.alerts).toEqual([]);
});

test('An expired session goes on as a new one on the same screen; without automatic login it ends', async () => {
  const { QCToken } = Global.User;
  desk.broker.world.endSession(desk.broker.world.session(QCToken)!);
  await callService(Global.URL_TESSVALWCF, 'CheckSession', `/${QCToken}`);
  await until('Main.MarketMain again');
  expect(ended).toEqual(['channel', 'lists']);
  expect(Global.User.QCToken).not.toBe(QCToken);
  expect(desk.broker.received('Login')[0]!.text).toMatch(/^64=261\|.*\|5005=1\|5035=0\|autologin=true$/);

  ended = [];
  Global.AutoLoginFlag = false;
  Global.pubsub.publish('OLRES', { MsgCode: '109', MsgData: '2' });
  await until('Main.Login');
  isGuest();
  expect(desk.alerts).toEqual([]);
});

const isNotLoggedIn = () => Global.pubsub.publish('OLRES', { MsgCode: '109', MsgData: '10' });

test.each<{ what: string; first?: () => void; behaviour?: Behaviour; screen: string; alerts: string[] }>([
  { what: 'has expired, is renewed', screen: 'Main.MarketMain again', alerts: [] },
  {
    what: 'has expired, as the services have told a moment before, is renewed',
    first: () => {
      Global.pubsub.publish('SESEXPRES', 'true');
      // the message of a connection takes the mark back before anybody has read either
      Global.isSessionExpired = false;
    },
    screen: 'Main.MarketMain again',
    alerts: [],
  },
  {
    what: 'has expired, is renewed, also where a phone that wakes changes its network once more',
    behaviour: { answer: 'cut', times: 4 },
    screen: 'Main.MarketMain again',
    alerts: [],
  },
  {
    what: 'the services still know, ends',
    screen: 'Main.Login',
    alerts: ['User is not logged In.'],
  },
  {
    what: 'nobody tells anything of, ends',
    behaviour: { answer: 'error' },
    screen: 'Main.Login',
    alerts: ['User is not logged In.'],
  },
])('A session that a connection does not know, and that $what', async (given) => {
  const { first, behaviour, screen, alerts } = given;
  const { world } = desk.broker;
  // whatever the login still asks for would hear of an expired one, too
  if (alerts.length === 0) for (const session of world.sessions) world.endSession(session);
  if (behaviour) desk.broker.behave('CheckSession', behaviour);
  first?.();
  isNotLoggedIn();
  isNotLoggedIn();
  await until(screen);
  await new Promise((next) => setTimeout(next, 200));
  expect([desk.screen, desk.alerts]).toEqual([screen, alerts]);
  expect(desk.broker.received('Login')).toHaveLength(alerts.length > 0 ? 0 : 1);
});

describe('A page that nobody looks at', () => {
  let page: FakeDevice;
  beforeEach(() => {
    page = new FakeDevice();
    page.isHidden = true;
    useDevice(page);
  });
  const look = () => {
    page.isHidden = false;
    for (const seen of page.moments.resume) seen();
  };

  test.each([
    ['renews no session', expires],
    ['logs nobody in when it starts', loginAutomatically],
  ])('%s before its client is back', async (_, begin) => {
    void begin();
    await new Promise((next) => setTimeout(next, 200));
    expect(desk.broker.received('Login')).toEqual([]);
    look();
    await vi.waitFor(() => expect(desk.broker.received('Login')).toHaveLength(1));
    await vi.waitFor(() => expect([Global.isSessionExpired, desk.isLoading]).toEqual([false, false]));
  });

  test('renews the session of who stands at his bank or depository', async () => {
    openOutsidePage('https://depository.example', { read: () => undefined });
    expires();
    await until('Main.MarketMain again');
    page.windows[0]!.close();
  });

  test('knows of a log-out elsewhere when he is back', async () => {
    expires();
    await new Promise((next) => setTimeout(next, 50));
    logsOutElsewhere();
    look();
    await until('Main.Login');
    expect(desk.broker.received('Login')).toEqual([]);
  });
});

test('A notice that is answered when the session has ended says so, and that it comes again', async () => {
  Global.AutoLoginFlag = false;
  const notices = new fn_AddendumNoticeDisplayModel(ScenaGlobal.RootScope, (() => '') as never);
  ScenaGlobal.RootScope['AddendumNotice'] = notices;
  notices.notices = [{ id: '11', title: 'Hours', text: '', logsOff: false, logOffMessage: '' }];
  desk.broker.behave('SaveNoticeStatusDetails', { answer: 'expired' });
  notices.btnAccept_Click();
  await until('Main.Login');
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect(desk.alerts).toEqual([NOTICE_NOT_SAVED]);
});

test('Who is logged off because he rejects a notice needs his password at the next start', async () => {
  new fn_AddendumNoticeDisplayModel(ScenaGlobal.RootScope, (() => '') as never).btnYesClick();
  await until('Main.Login');
  expect(isLoggedOff()).toBe(true);
});

test('An idle session goes on as a new one, also when the second socket tells of its end a moment later', async () => {
  const idle = { MsgCode: '109', MsgData: '2' };
  const second = Global.pubsub.subscribe('OLRES', () => {
    Global.pubsub.unsubscribe(second);
    queueMicrotask(() => {
      Global.isSessionExpired = false;
      Global.pubsub.publish('OLRES', idle);
    });
  });
  Global.pubsub.publish('OLRES', idle);
  await until('Main.MarketMain again');
  expect(desk.broker.received('Login')).toHaveLength(1);
});

/** Gives what lets so many seconds pass, in which services answer as usual. */
function controlTime(): (seconds: number) => Promise<void> {
  const { setTimeout: wait } = globalThis;
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  return async (seconds) => {
    for (let step = 0; step < seconds * 10; step++) {
      await vi.advanceTimersByTimeAsync(100);
      await new Promise((done) => wait(done, 2));
    }
  };
}

test('A broker that ends each new session gets five more logins, with pauses between them, and the client reads why it ends', async () => {
  const passes = controlTime();
  const logins = () => desk.broker.received('Login').length;
  const endSession = () => Global.pubsub.publish('OLRES', { MsgCode: '109', MsgData: '2' });
  for (const [before, pause] of [0, 4, 8, 8, 8].entries()) {
    endSession();
    if (pause > 0) await passes(pause - 1);
    expect(logins()).toBe(before);
    await vi.waitFor(() => expect([logins(), Global.User.QCToken !== '']).toEqual([before + 1, true]));
    await passes(1);
  }
  endSession();
  await until('Main.Login');
  await passes(1);
  expect([logins(), desk.alerts]).toEqual([
    5,
    [expect.stringContaining('ended your session again and again')],
  ]);
});

test('Who tries again and again is in, also where each answer takes 12 seconds', async () => {
  const passes = controlTime();
  desk.broker.behave('*', { delay: 12_000 });
  expires();
  await passes(75);
  expect([desk.screen, desk.broker.received('Login').length]).toEqual(['Main.MarketMain again', 3]);

  desk.broker.forget();
  desk.broker.behave('Login', { answer: 'none', times: 1 });
  expires();
  // once in, the first "Yes" gives five seconds again; four more pass before each further renewal
  await passes(14 + 5 + 4 + 2);
  expect(desk.broker.received('Login')).toHaveLength(2);
});

test.each<{ why: string; platform: Device['platform']; method: string; answer: 'error' | 'expired' }>([
  { why: 'has given up a login', platform: 'browser', method: 'Login', answer: 'error' },
  { why: 'was logged out at once', platform: 'browser', method: 'GetDynamicDateTime', answer: 'expired' },
  { why: 'has given up a login', platform: 'Android', method: 'Login', answer: 'error' },
])(
  'Who $why stands on the login screen, and needs his password at the next start unless the device is his own: $platform',
  async ({ platform, method, answer }) => {
    useDevice(Object.assign(new FakeDevice(), { platform }));
    desk.saysYes = false;
    desk.broker.behave(method, { answer });
    expires();
    await until('Main.Login');
    desk.broker.behaveWell();
    desk.broker.forget();
    await loginAutomatically();
    expect(desk.broker.received('Login')).toHaveLength(platform === 'browser' ? 0 : 1);
  },
);

test('Who closes the page as soon as he stands on the login screen needs his password, also where the disk is slow', async () => {
  useDevice(Object.assign(new FakeDevice(), { platform: 'browser' }));
  desk.saysYes = false;
  desk.broker.behave('Login', { answer: 'error' });
  const { change } = ScenaGlobal.DiskStorage;
  ScenaGlobal.DiskStorage.change = async (key, by) => {
    await new Promise((written) => setTimeout(written, 100));
    return change(key, by);
  };
  expires();
  await until('Main.Login');
  expect(record().needsPassword).toBe(true);
});

test('The answer to a renewal that comes after the next one has let the client in changes nothing', async () => {
  const passes = controlTime();
  const answer: ServiceMethod = async (call) => {
    const reply = await methods['TessvalJSONWCF.svc/Login']!(call);
    await new Promise((late) => setTimeout(late, 22_000));
    return reply;
  };
  desk.broker.behave('Login', { answer, times: 1 });
  expires();
  await passes(20);
  const { QCToken } = Global.User;
  expect([desk.broker.received('Login').length, desk.screen]).toEqual([2, 'Main.MarketMain again']);
  await passes(5);
  expect([Global.User.QCToken, desk.broker.received('LogOff')]).toEqual([QCToken, []]);
  expect(desk.broker.world.session(QCToken)).toBeDefined();
});

const logsOutElsewhere = () => change({ login: 'other', isLoggedOff: true });

test.each<{ where: string; logOut: () => void; isLate: boolean }>([
  { where: 'here', logOut: Logout, isLate: false },
  { where: 'here, and is answered later than that one,', logOut: Logout, isLate: true },
  { where: 'in another window', logOut: logsOutElsewhere, isLate: false },
])(
  'Who logs out $where while a new login takes the place of an expired session stays logged out',
  async ({ logOut, isLate }) => {
    const { broker } = desk;
    const letIn = broker.hold('Login');
    const letOut = isLate ? broker.hold('LogOff') : () => {};
    expires();
    await broker.receives('Login');
    logOut();
    if (isLate) await broker.receives('LogOff');
    letIn();
    await until('Main.Login');
    letOut();
    await broker.receives('LogOff', ({ fields }) => fields['4'] !== '');
    // nothing that is still under way lets him in again
    await new Promise((passed) => setTimeout(passed, 300));
    expect([...broker.world.sessions]).toEqual([]);
    expect([Global.User.QCToken, Global.IsGuestUser, isLoggedOff()]).toEqual(['', true, true]);
  },
);

test('Who logs out between the two answers of a new login leaves no session behind', async () => {
  const { broker } = desk;
  const [letIn, letOut, tellTime] = ['Login', 'LogOff', 'GetDynamicDateTime'].map((each) =>
    broker.hold(each),
  );
  expires();
  await broker.receives('Login');
  Logout();
  await broker.receives('LogOff');
  letIn!();
  await broker.receives('GetDynamicDateTime');
  letOut!();
  await until('Main.Login');
  tellTime!();
  await broker.receives('LogOff', ({ fields }) => fields['4'] !== '');
  await vi.waitFor(() => expect([...broker.world.sessions]).toEqual([]));
  expect([Global.User.QCToken, Global.IsGuestUser, isLoggedOff()]).toEqual(['', true, true]);
});

test.each<{ how: string; behaviour: Behaviour; screen: string; alerts: string[] }>([
  {
    how: 'is refused',
    behaviour: { answer: reply('70=10003|19=Locked|') },
    screen: 'Main.MarketMain again',
    alerts: ['Locked'],
  },
  {
    how: 'meets an expired password',
    behaviour: { answer: reply('70=10007|19=Expired|') },
    screen: 'Main.Login',
    alerts: ['Expired'],
  },
  {
    how: 'gets no answer',
    behaviour: { answer: 'error' },
    screen: 'Main.Login',
    alerts: ['No answer from the server: you are not logged in. Try again?'],
  },
  {
    how: 'is not admitted',
    behaviour: { answer: reply('70=10000|4=half|5018=False|') },
    screen: 'Main.QuickTour',
    alerts: ['You could not be logged in.'],
  },
  {
    how: 'breaks',
    behaviour: { answer: refusal() },
    screen: 'Main.MarketMain again',
    alerts: ['The login is not possible at the moment.'],
  },
])(
  'A new login after an expired session that $how leaves a guest',
  async ({ how, behaviour, screen, alerts }) => {
    desk.saysYes = false;
    desk.broker.behave('Login', behaviour);
    Global.pubsub.publish('OLRES', { MsgCode: '109', MsgData: '2' });
    await until(screen);
    ended.shift();
    // the log-off of a session that the server has already dropped marks him for a moment
    await vi.waitFor(isGuest);
    expect([desk.alerts, desk.isLoading]).toEqual([alerts, false]);
    expect(Global.AutoLoginChangePwdFlag).toBe(how === 'meets an expired password');
  },
);

test('Whatever breaks in an automatic login, nobody stays behind the closed screen', async () => {
  desk.saysYes = false;
  vi.spyOn(ScenaGlobal, 'Timeout').mockImplementationOnce(() => {
    throw new Error('No timer');
  });
  await loginAutomatically();
  expect([desk.screen, desk.isLoading]).toEqual(['Main.Login', false]);
  expect(takeFailures()).toHaveLength(1);
});

test('The start logs in the client of the same day only, and nobody who logged off', async () => {
  const stored = record();
  const cases: [Partial<AutoLoginDetails> | null, string][] = [
    [{ lastUpdateTime: '10/03/2026' }, 'Main.MarketMain'],
    [{ lastUpdateTime: '9-3-2026' }, 'Main.QuickTour'],
    [{ isLoggedOff: true }, 'Main.QuickTour'],
    [{ lastUpdateTime: 'yesterday' }, 'Main.QuickTour'],
    [null, 'Main.QuickTour'],
  ];
  for (const [change, screen] of cases) {
    desk.screens = [];
    desk.stored.delete('Walkthrough');
    Global.QuickTourInfo = '0';
    desk.disk.set(KEY, change ? { ...stored, ...change } : undefined);
    await loginAutomatically();
    await until(screen);
  }
});

test('A session that ends on a later day is not renewed without the password', async () => {
  vi.setSystemTime(Date.now() + 24 * 60 * 60 * 1000);
  Global.pubsub.publish('OLRES', { MsgCode: '109', MsgData: '2' });
  await until('Main.QuickTour');
  expect(desk.broker.received('Login')).toEqual([]);
  expect(Global.User.QCToken).toBe('');
});

test('A server that could tell its date only days after the start is taken at its word', async () => {
  vi.setSystemTime(Date.now() + 2 * 24 * 60 * 60 * 1000);
  Global.IBTServerTime = undefined;
  const today = formatDate(inIndia(new Date(desk.broker.world.now())), 'dd-mm-yyyy');
  change({ lastUpdateTime: today });
  await loginAutomatically();
  expect(Global.IBTServerTime).toContain(today);
  await until('Main.MarketMain');
});

test('What a guest’s late call brings ends no session', async () => {
  Logout();
  await until('Main.Login');
  desk.screens = [];
  await callService(Global.URL_TESSVALWCF, 'CheckSession', '/gone');
  await vi.waitFor(() => expect(Global.isSessionExpired).toBe(false));
  expect(desk.screens).toEqual([]);
});

test('Who logs out in another window while his session here waits for its renewal is asked nothing more', async () => {
  const passes = controlTime();
  let hear = () => {};
  ScenaGlobal.LocalStorage.onChange = (_key, task) => {
    hear = task;
  };
  stopWatching();
  stopWatching = watchSession();
  desk.broker.behave('Login', { answer: 'none' });
  expires();
  await passes(2);
  const { UserId: userId, GroupId: groupId } = Global.User;
  ScenaGlobal.LocalStorage.setObject('AreOut', [{ userId, groupId }]);
  hear();
  await passes(15);
  expect([desk.screen, desk.alerts]).toEqual([
    'Main.Login',
    [expect.stringContaining('logged out in another window')],
  ]);
});
