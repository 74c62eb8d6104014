import { expect, test, vi } from 'vitest';
import type { Behaviour } from '../../../practice/types';
import { refusal, reply } from '../../../practice/types';
import { takeFailures } from '../../../tests/setup';
import { Global } from '../Global';
import { ScenaGlobal } from '../ScenaGlobal';
import { settings } from '../settings';
import { openDesk } from './fixture';
import { fn_LoginModel } from './LoginModel';
import { handInSessionParts } from './sessionParts';

const desk = openDesk();

function loginAs(userId: string, password = 'practice1'): fn_LoginModel {
  const model = new fn_LoginModel(ScenaGlobal.RootScope);
  model.UserId = userId.toLowerCase();
  model.UserPassword = password;
  return model;
}

async function enterCode(model: fn_LoginModel, code = '123456'): Promise<void> {
  await vi.waitFor(() => expect(model.Obj2FA).toBeDefined());
  model.Obj2FA!.OTPToken = code;
  model.Obj2FA!.AuthenticateClick();
}

/** Asked at the same time: any of them may come first. */
const START = ['GetClientFacilityTemplateDetailsForApp', 'LoadBlockIndices', 'GetProfileList'];

test.each([
  { road: 'without a second factor', isOn: 'OFF', between: [] },
  { road: 'where others have a second factor', isOn: 'ON', between: ['SetAuthenticationStatus'] },
])('A plain login $road ends on the market', async ({ isOn, between }) => {
  Global.dConfigMaster['CONST_SECONDLEVEL_AUTH_STATUS'] = isOn;
  await loginAs('ASHA01').Login();
  const asked = ['Login', 'GetDynamicDateTime', ...between, ...START].sort();
  await vi.waitFor(() => expect(desk.asked.sort()).toEqual(asked));
  expect([desk.screen, desk.isLoading, desk.alerts]).toEqual(['Main.MarketMain', false, []]);
  expect(Global.User).toMatchObject({
    UserId: 'ASHA01',
    UserName: 'Asha Rao',
    LoginMode: 2,
    ServerDiff: '0',
  });
  expect(Global.User.QCToken).toHaveLength(32);
  expect(ScenaGlobal.RootScope).toMatchObject({ IsLoggedIn: true, UserId: 'ASHA01' });
  const login = desk.broker.received('Login')[0]!.text;
  expect(login.replace(/(68)=[^|]*/, '$1=')).toBe(
    '64=101|67=ASHA01|68=|69=|51=4|395=|396=|Encrypted Pwd=true|400=19|5005=0|5035=0|autologin=false',
  );
});

test.each(['CODE01', 'CODE02', 'PTN03', 'CIPHER04'])('%s gets in with his second factor', async (userId) => {
  const model = loginAs(userId);
  const login = model.Login();
  await enterCode(model, 'wrong1');
  await vi.waitFor(() => expect(model.Obj2FA?.OTPMsg).toBe('The code is wrong.'));
  const go = vi.spyOn(ScenaGlobal.State, 'go').mockImplementation(async () => {
    expect(model.Obj2FA, 'what he sees until the market opens').toBeDefined();
    return true;
  });
  await enterCode(model, userId === 'PTN03' ? '4321' : '123456');
  await login;
  expect([go.mock.calls[0]![0], model.Obj2FA]).toEqual(['Main.MarketMain', undefined]);
});

test('An expired password is changed on the same form, and the new one then holds', async () => {
  const model = loginAs('EXPIRED05');
  await model.Login();
  expect(desk.alerts).toEqual(['Your password has expired.']);
  expect(model).toMatchObject({
    IsChangePwdMandatory: true,
    isNewPasswordVisible: true,
    isLoginEnabled: false,
  });
  const somebodyElse = Object.assign(new fn_LoginModel(), { UserId: 'EXPIRED05' });
  somebodyElse.ChangePwdFieldsforAutoLogin();
  somebodyElse.UserId = 'ASHA01';
  somebodyElse.userChanged();
  expect(somebodyElse.isNewPasswordVisible).toBe(false);

  model.NewPassword = model.ConfirmPassword = 'changed22';
  await model.Login();
  expect(desk.screen).toBe('Main.MarketMain');

  const again = loginAs('EXPIRED05', 'changed22');
  await again.Login();
  expect(Global.User.UserName).toBe('Leela Joshi');
});

test('Once the server has taken a new password, the next try is made with it', async () => {
  const model = loginAs('VIKRAM02', 'practice2');
  model.toggleNewPassword();
  model.NewPassword = model.ConfirmPassword = 'fresh2026';
  desk.broker.behave('GetDynamicDateTime', { answer: 'error', times: 1 });
  await model.Login();
  expect([desk.screen, model.isNewPasswordVisible]).toEqual(['Main.Login', false]);
  await model.Login();
  expect(desk.screen).toBe('Main.MarketMain');
});

test('A new password is sent once the second factor is passed, which is not asked for again', async () => {
  const model = loginAs('CODE02');
  Object.assign(model, {
    isNewPasswordVisible: true,
    NewPassword: 'changed22',
    ConfirmPassword: 'changed22',
  });
  const login = model.Login();
  await enterCode(model);
  await login;
  const asked = ['SetAuthenticationStatus', 'AuthenticateUser', 'Login', 'GetDynamicDateTime'];
  await vi.waitFor(() => expect(desk.asked.toSorted()).toEqual([...asked, ...START].sort()));
  expect(Global.User).toMatchObject({ UserName: 'Arjun Nair', AuthCode: '10006' });
});

test('A session elsewhere gives way once where the broker wants it, and otherwise stays', async () => {
  await loginAs('ASHA01').Login();
  desk.broker.forget();
  await loginAs('ASHA01').Login();
  const codes = desk.broker
    .received('Login')
    .map(({ fields }) => [fields['64'], fields['5005'], fields['396']]);
  expect(codes).toEqual([
    ['101', '0', ''],
    ['261', '1', ''],
  ]);

  desk.broker.behave('Login', { answer: reply('70=10008|300=HO|4=elsewhere|19=Elsewhere|') });
  desk.broker.forget();
  await loginAs('ASHA01').Login();
  Global.dConfigMaster['CONST_FORCE_LOGOUT'] = 'OFF';
  await loginAs('ASHA01').Login();
  expect(desk.broker.received('Login').map(({ fields }) => fields['396'])).toEqual(['', 'HO', '']);
  expect(desk.alerts).toEqual(Array(2).fill(Global.dMsgMaster['TSVK251']));
  expect(desk.broker.received('LogOff')).toEqual([]);
});

const succeeds = (more: string) => ({ answer: reply(`70=10000|4=half|5003=Nobody|5015=HIS|${more}`) });

test.each<{ how: string; method: string; behaviour: Behaviour; alerts: string[] }>([
  {
    how: 'breaks',
    method: 'Login',
    behaviour: { answer: 'error' },
    alerts: ['No answer from the server. Try again.'],
  },
  {
    how: 'is refused',
    method: 'Login',
    behaviour: { answer: refusal() },
    alerts: ['The login is not possible at the moment.'],
  },
  {
    how: 'brings no status',
    method: 'Login',
    behaviour: { answer: reply('19=Closed today|') },
    alerts: ['Closed today'],
  },
  {
    how: 'is refused in words alone',
    method: 'Login',
    behaviour: { answer: reply('Your account is blocked.') },
    alerts: ['Your account is blocked.'],
  },
  {
    how: 'is refused without a word',
    method: 'Login',
    behaviour: { answer: reply('') },
    alerts: ['You could not be logged in.'],
  },
  {
    how: 'names another status',
    method: 'Login',
    behaviour: { answer: reply('70=10003|4=half|19=No|') },
    alerts: ['No'],
  },
  {
    how: 'is for another channel',
    method: 'Login',
    behaviour: succeeds('5018=False|'),
    alerts: ['You could not be logged in.'],
  },
  {
    how: 'has no token',
    method: 'Login',
    behaviour: { answer: reply('70=10000|5018=True|') },
    alerts: ['You could not be logged in.'],
  },
  {
    how: 'breaks',
    method: 'SetAuthenticationStatus',
    behaviour: { answer: 'malformed' },
    alerts: ['No answer from the server. Try again.'],
  },
  {
    how: 'is refused',
    method: 'SetAuthenticationStatus',
    behaviour: { answer: refusal() },
    alerts: ['No answer from the server. Try again.'],
  },
  {
    how: 'breaks',
    method: 'GetDynamicDateTime',
    behaviour: { answer: 'cut' },
    alerts: ['No answer from the server. Try again.'],
  },
])('A login of which $method $how leaves a guest and a free form', async ({ method, behaviour, alerts }) => {
  Object.assign(Global.User, { SITemplateId: 'GUEST', PTNType: '1' });
  desk.broker.behave(method, behaviour);
  const model = loginAs('ASHA01');
  await model.Login();
  expect(desk.alerts).toEqual(alerts);
  expect([desk.screens, desk.isLoading, model.isLoginEnabled]).toEqual([['Main.Login'], false, false]);
  expect(Global.User).toMatchObject({ QCToken: '', EncryptedQCToken: '', UserName: '', UserId: '' });
  expect(Global.User).toMatchObject({ SITemplateId: 'GUEST', PTNType: '1' });
});

test('Who leaves before the second factor is a guest at once, also for the server', async () => {
  const model = loginAs('CODE01');
  const login = model.Login();
  await vi.waitFor(() => expect(model.Obj2FA).toBeDefined());
  const token = Global.User.QCToken;
  model.leave();
  expect([Global.User.QCToken, Global.User.UserName, model.UserPassword]).toEqual(['', '', '']);
  await login;
  await desk.broker.receives('LogOff', ({ fields }) => fields['4'] === token);
  expect([...desk.broker.world.sessions]).toEqual([]);
});

test('Who leaves while the server thinks is not logged in by its late answer, on either side', async () => {
  desk.broker.behave('Login', { delay: 30 });
  const model = loginAs('ASHA01');
  const login = model.Login();
  await desk.broker.receives('Login');
  model.leave();
  await login;
  await desk.broker.receives('LogOff');
  expect([Global.User.QCToken, desk.screens]).toEqual(['', ['Main.Login']]);
  expect([...desk.broker.world.sessions]).toEqual([]);
});

test('A login that was given up stays open for nobody, also when another client is in when it is answered', async () => {
  desk.broker.behave('Login', { delay: 400, times: 1 });
  const late = loginAs('ASHA01');
  const login = late.Login();
  await desk.broker.receives('Login');
  late.leave();
  await loginAs('NOTICE07').Login();
  await login;
  await desk.broker.receives('LogOff', ({ fields }) => fields['67'] === 'ASHA01');
  const isOpen = () => [...desk.broker.world.sessions].map(({ account }) => account.userId);
  await vi.waitFor(() => expect(isOpen()).toEqual(['NOTICE07']));
  expect(Global.User.UserId).toBe('NOTICE07');
});

test('The late answer to a login that was given up does not end the next one of the same client', async () => {
  desk.broker.behave('Login', { delay: 200, times: 1 });
  const first = loginAs('ASHA01');
  void first.Login();
  await desk.broker.receives('Login');
  first.leave();
  desk.broker.behave('Login', { delay: 500, times: 1 });
  await loginAs('ASHA01').Login();
  await new Promise((next) => setTimeout(next, 50));
  expect(desk.broker.received('LogOff')).toEqual([]);
  expect(desk.broker.world.session(Global.User.QCToken)).toBeDefined();
});

test('Who goes on before the first screen opens stays where he went', async () => {
  desk.broker.behave('GetClientFacilityTemplateDetailsForApp', { delay: 400 });
  const login = loginAs('ASHA01').Login();
  await desk.broker.receives('GetProfileList');
  desk.screens.push('Main.MOrderBook');
  await login;
  expect(desk.screens).toEqual(['Main.Login', 'Main.MOrderBook']);
});

test('Who goes on to a screen whose code comes later than the first one gets there', async () => {
  ScenaGlobal.State.arrived = async () => {
    await new Promise((next) => setTimeout(next, 100));
    desk.screens.push('Main.FundsView');
  };
  await loginAs('ASHA01').Login();
  expect(desk.screens).toEqual(['Main.Login', 'Main.FundsView']);
});

test('What is missing, and what breaks the rules for passwords, is told before anything is sent', async () => {
  settings.defaultServerPassword = 'Welcome1';
  const policy = 'Password does not meet the policy requirement or cannot be blank';
  const cases: [Partial<fn_LoginModel>, string][] = [
    [
      { UserId: ' ', UserPassword: '' },
      '2 error(s) as follows:- <br><br>1.Enter your user id.<br>2.Enter your password.',
    ],
    ...['abc12', 'onlyletters', '1234567', 'with space1', 'thirteenchar1', '!!!!!!'].map(
      (password): [Partial<fn_LoginModel>, string] => [
        { UserPassword: password },
        `1 error(s) as follows:- <br><br>1.${policy}.`,
      ],
    ),
    [{ UserId: 'CDSL/08' }, 'The character / cannot be used here.'],
    [
      { NewPassword: '', ConfirmPassword: '' },
      '2 error(s) as follows:- <br><br>1.Enter a new password.<br>2.Repeat the new password.',
    ],
    [
      { NewPassword: 'letters', ConfirmPassword: 'letters1' },
      '1 error(s) as follows:- <br><br>1.New Password  does not meet the policy requirement or cannot be blank.',
    ],
    [{ NewPassword: 'WELCOME1', ConfirmPassword: 'WELCOME1' }, Global.dMsgMaster['TSVK280']!],
    [{ NewPassword: 'Welcome1', ConfirmPassword: 'Welcome1' }, Global.dMsgMaster['TSVK280']!],
    [{ NewPassword: 'WelcomE1', ConfirmPassword: 'Welcome2' }, Global.dMsgMaster['TSVK16']!],
  ];
  for (const [typed, text] of cases) {
    const model = Object.assign(loginAs('ASHA01'), { isNewPasswordVisible: 'NewPassword' in typed }, typed);
    await model.Login();
    expect(desk.alerts.splice(0)).toEqual([text]);
  }
  expect(desk.asked).toEqual([]);
  settings.defaultServerPassword = '';
});

test('The first screen is the order that waits, else the one that the guest had asked for, else the market', async () => {
  const order = '11=1|1=1|7=1001';
  const cases: [Partial<typeof ScenaGlobal>, string][] = [
    [{ SharedObject: order }, 'Main.OrderEntry'],
    [{ SharedObject: { MktSegId: 1 } }, 'Main.MarketMain'],
    [{ RedirectState: 'Main.MOrderBook' }, 'Main.MOrderBook'],
    [{ RedirectState: 'Main.BigSavings' }, 'Main.MarketMain'],
  ];
  for (const [waiting, screen] of cases) {
    Object.assign(ScenaGlobal, { SharedObject: null, RedirectState: '' }, waiting);
    await loginAs('ASHA01').Login();
    expect(desk.screen).toBe(screen);
  }
});

test('A session starts in its order, and neither a broken part nor a lost reply keeps the client out', async () => {
  const started: string[] = [];
  const part = (name: string) => () => void started.push(name);
  handInSessionParts(async () => ({
    stopGuestPrices: part('guest prices'),
    loadAlerts: () => {
      started.push('alerts');
      throw new Error('No alerts');
    },
    startTrading: part(`trading`),
    depositoryAccounts: async () => void started.push('depository'),
  }));
  desk.broker.behave('GetClientFacilityTemplateDetailsForApp', { answer: reply('no table') });
  await loginAs('ASHA01').Login();
  expect(started).toEqual(['guest prices', 'alerts', 'trading', 'depository']);
  expect(desk.screen).toBe('Main.MarketMain');
  expect(Global.User.BlockTemplateId).toBe(104);
  expect(takeFailures().map((line) => line.operation)).toEqual(['InitializeAlertData', 'tableOf']);
});

test('Whatever breaks when trading starts, the client gets to the market', async () => {
  const broken = () => {
    throw new Error('Broken');
  };
  handInSessionParts(async () => ({ depositoryAccounts: broken, startTrading: broken }));
  const goes = vi.spyOn(ScenaGlobal.State, 'go').mockRejectedValueOnce(new Error('No screen'));
  await loginAs('ASHA01').Login();
  expect([desk.screen, desk.isLoading, goes.mock.calls.length]).toEqual(['Main.MarketMain', false, 2]);
  expect(takeFailures()).toHaveLength(3);
});
