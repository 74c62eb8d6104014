import { expect, test, vi } from 'vitest';
import { clients } from '../../../practice/clients';
import { refusal, reply } from '../../../practice/types';
import { Global } from '../Global';
import { ScenaGlobal } from '../ScenaGlobal';
import { BAR_REFUSED } from '../text';
import { fn_GetProfileListCompleted } from './afterLogin';
import { fn_ChangePasswordModel } from './ChangePassword';
import { fn_ChangePTN } from './ChangePTN';
import { Captcha } from './captcha';
import {
  fn_UserSettings,
  IsValidEmail,
  IsValidMobile,
  IsValidPAN,
  ValidateFields,
} from './ForgottenPassword';
import { fn_FillUser, readLoginReply } from './fillUser';
import { openDesk } from './fixture';
import { fn_LoginModel } from './LoginModel';
import { fn_SetGTDConfigDetails, fn_UpdateProductType, forgetLoginTerms } from './loginTerms';
import { resetSession } from './resetSession';
import { fn_SecondLevelAuthViewModel } from './SecondLevelAuth';

const desk = openDesk();

async function logIn(): Promise<void> {
  const model = new fn_LoginModel();
  Object.assign(model, { UserId: 'ASHA01', UserPassword: 'practice1' });
  await model.Login();
  desk.broker.forget();
  desk.alerts = [];
}

/** Ready to be sent. */
async function recoveryForm(): Promise<fn_UserSettings> {
  desk.broker.behave('ValidateCaptcha', { answer: reply('') });
  const model = new fn_UserSettings(ScenaGlobal.RootScope);
  await vi.waitFor(() => expect(model.form).toBe('ready'));
  model.choose('UnlockAccount');
  await vi.waitFor(() => expect(model.captcha!.picture).not.toBe(''));
  fill(model);
  return model;
}

function fill(model: fn_UserSettings): void {
  Object.assign(model, { UserId: 'ASHA01', SecretAnswer: 'Hill' });
  for (const field of model.identity) field.text = field.type === 'P' ? 'ABCDE1234F' : '9800000001';
  model.captcha!.answer = 'K7M4PX';
}

test('A login reply becomes the session record, each field in its own kind', () => {
  Global.SecurePort.Protocol = 'wss';
  Object.assign(Global.dConfigMaster, { MCXSX_FAO_DQPERC: '12.5', CONST_SECONDLEVEL_AUTH_STATUS: 'OFF' });
  const fill = (text: string) => fn_FillUser(readLoginReply(text));
  Global.User.mobile = '98';
  fill(
    '300= HO |5018=true|5023=True|5009=80|5091=443|5012=81|EA=1$2$3$10$x|5030=3|5054=1|97=5 days|mobile=|5003=A=B|POA=True|lost=1',
  );
  expect(Global.User).toMatchObject({
    GroupId: 'HO',
    LoginThruQuarn: false,
    StreamingAllowed: true,
    QC_INTERACTIVE_PORT: 443,
    QC_BROADCAST_PORT: 81,
    ExchangeAllowedSegment: 11,
    AuthVendorId: '',
    SSOEnabled: true,
    PwdExpiryDays: 5,
    mobile: '98',
    UserName: 'A',
    UserPOA: true,
    QuarnCategory: -1,
    MCXSXFAODQPerc: 12.5,
    QCToken: '',
  });
  fill('486=512:500$16:300|1234=2@MF$3|5080=2026,3,10,9,5,30|BANNED_SCRIP_POPUP=ON|');
  expect(Global.User.MarketProtPercList.getItem(512)).toBe('500');
  expect(Object.keys(Global.User.AllowedProductsList)).toEqual(['2', '3']);
  expect([Global.User.QuarnMgrTime, Global.BannedScriptStatusFlag]).toEqual(['9:5:30', true]);
  Global.SecurePort.Protocol = 'ws';
});

test('Product names and long-term orders are those of the client who is logged in', () => {
  const { Constants: constants } = Global;
  fn_UpdateProductType('MARGIN:Leverage;OTHER:Nothing;OFS');
  fn_SetGTDConfigDetails('30$7$GTC', 'D:1$8,M');
  expect([constants.C_S_PRODUCTTYPE_MARGIN_TEXT, constants.C_S_PRODUCTTYPE_OFS_TXT]).toEqual([
    'Leverage',
    'OFS',
  ]);
  expect([constants.C_S_GTD_MAX_DAYS, constants.C_S_VALUE_EQUITY_GTD]).toEqual(['30', 'GTC']);
  expect(ScenaGlobal.ProductWiseGTDAllowed.items).toEqual({ D: '1$8' });
  forgetLoginTerms();
  expect(ScenaGlobal.ProductWiseGTDAllowed.length).toBe(0);
  expect([constants.C_S_PRODUCTTYPE_MARGIN_TEXT, constants.C_S_VALUE_EQUITY_GTD]).toEqual(['MARGIN', 'GTD1']);
});

test('The holdings stand before the lists of a client; a first login has the system’s list alone', () => {
  Global.dConfigMaster['DEFAULT_PROFILE_VALUE'] = 'NIFTY';
  const profiles = (list: string) => {
    fn_GetProfileListCompleted(Global.User, list);
    return Global.User.ProfileList.map((profile) => [
      profile.ProfileId,
      profile['IsEditRenameButtonVisible'],
    ]);
  };
  expect(profiles('5|Banks$broken$100|System')).toEqual([
    ['300', false],
    ['5', true],
    ['100', false],
  ]);
  expect(profiles('-1|')).toEqual([['100', false]]);
  expect(Global.User.DefaultProfileName).toBe('NIFTY');
});

test.each([
  ['1', '1|Wrong', { OTPMsg: 'Wrong' }],
  ['4', '4|10-3-2026|11:00', { OTPMsg: 'No more tries until 10-3-2026, 11:00.' }],
  ['4', '1|Next at |noon|3', { OTPMsg: 'Next at noon' }],
  ['4', '1|Locked|10', { OTPMsg: '', ShowRegenerateCipher: false }],
  ['4', '9|Ask the desk', { OTPMsg: 'Ask the desk', ShowRegenerateCipher: false }],
  ['1', '0', { IsValid: false }],
  ['1', '0|', { IsValid: true }],
])('Vendor %s answers a code with "%s"', async (vendor, answer, expected) => {
  Object.assign(Global.User, { UserId: 'A', AuthVendorId: vendor, IsCipherEnabled: true, CipherValidity: 0 });
  desk.broker.behave('AuthenticateUser', { answer: reply(answer) });
  const model = new fn_SecondLevelAuthViewModel();
  model.OTPToken = 'a/b=';
  model.AuthenticateClick();
  await vi.waitFor(() => expect(model.isChecking).toBe(false));
  expect(model).toMatchObject(expected);
  // What says neither yes nor no is told, and the client may try again.
  expect(desk.alerts).toHaveLength(answer.includes('|') ? 0 : 1);
  expect(desk.broker.received('AuthenticateUser')[0]!.text).toBe(
    '67=A|396=|5031=a::b**|5032=false|5091=false',
  );
});

test.each([
  ['1', 'Wrong. It may have been used when no answer came: go back to the login for a new one.'],
  ['3', 'Wrong'],
])('A code of vendor %s that is refused after its answer was lost reads "%s"', async (vendor, message) => {
  Object.assign(Global.User, { UserId: 'A', AuthVendorId: vendor });
  const model = new fn_SecondLevelAuthViewModel();
  const send = async (code: string) => {
    model.OTPToken = code;
    model.AuthenticateClick();
    await vi.waitFor(() => expect(model.isChecking).toBe(false));
    return model.OTPMsg;
  };
  desk.broker.behave('AuthenticateUser', { answer: 'cut', times: 1 });
  expect(await send('1234')).toBe('');
  desk.broker.behave('AuthenticateUser', { answer: reply('1|Wrong') });
  expect([await send('5678'), await send('1234')]).toEqual(['Wrong', message]);
});

test.each([
  ['0|10-3|11:00|||', 'Regenerated on 10-3 at 11:00'],
  ['0|10-3|11:00|||Sent', 'Sent on 10-3 at 11:00'],
  ['0|Read A5|||x|3', 'Read A5'],
  ['0|10-3|11:00|', 'Regenerated  on 10-3 at 11:00'],
  ['0|10-3|11:00', ''],
])('A new cipher answered with "%s" reads "%s"', async (answer, message) => {
  desk.broker.behave('GenerateNewCipher', { answer: reply(answer) });
  desk.broker.behave('GetCipherCoolingPeriod', { answer: reply('0|30|0') });
  const model = new fn_SecondLevelAuthViewModel();
  await model.RegenerateCipherClick();
  expect([model.ECipherMsg, model.RegenerateEnabled]).toEqual([message, true]);
});

test('A cipher that names what to enter stands there until another one is asked for', async () => {
  Object.assign(Global.User, {
    UserId: 'CIPHER04',
    AuthVendorId: '4',
    IsCipherEnabled: true,
    CipherValidity: 0,
  });
  const model = new fn_SecondLevelAuthViewModel();
  await model.GenerateValidCipher();
  for (const code of ['', 'wrong']) {
    model.OTPToken = code;
    model.AuthenticateClick();
    await vi.waitFor(() => expect([model.OTPMsg !== '', model.isChecking]).toEqual([true, false]));
    expect(model.ECipherMsg).toBe('Enter the numbers at A5, C2 and F7');
  }
});

test('What identifies a client must look like it', () => {
  const cases: [(text: string) => boolean, string[], string[]][] = [
    [
      IsValidEmail,
      ['a@bc.in', 'a.b-c@sub.example.com'],
      ['a@b.in', '.a@bc.in', 'a@bc.abcdefghij', 'a b@bc.in'],
    ],
    [IsValidMobile, ['9812345678', '+'], ['+9812345678', '98 123']],
    [IsValidPAN, ['abcde1234f'], ['ABCDE1234', 'ABCDE12345']],
    [(text) => ValidateFields('E,M', text), ['a@bc.in', '98'], ['ABCDE1234F']],
    [(text) => ValidateFields('X', text), ['anything'], []],
  ];
  for (const [fits, right, wrong] of cases) {
    expect(right.filter(fits)).toEqual(right);
    expect(wrong.filter(fits)).toEqual([]);
  }
});

test('A logged-in client changes his password; the old one must be right', async () => {
  await logIn();
  const model = new fn_ChangePasswordModel(ScenaGlobal.RootScope);
  model.ValidateChangePwdReq();
  expect(desk.alerts.splice(0)[0]).toMatch(/^4 error.*1\.New password cannot be same as old password\./);
  const change = (oldPassword: string, newPassword: string) => {
    Object.assign(model, { oldPassword, newPassword, confirmPassword: newPassword });
    model.ValidateChangePwdReq();
  };
  for (const [old, message] of [
    ['practice9', 'The old password is wrong'],
    ['practice1', 'Password changed'],
  ]) {
    change(old!, 'fresh2026');
    await vi.waitFor(() => expect(desk.alerts.splice(0)).toEqual([message]));
    expect(model.newPassword).toBe('');
  }
  const { text } = desk.broker.received('Login')[0]!;
  expect(text).toMatch(
    /^64=271\|67=ASHA01\|68=[^|/=]+\|69=[^|/=]+\|51=4\|395=\|396=HO\|Encrypted Pwd=true\|4=\w{32}\|400=17\|/,
  );
  change('fresh2026', 'practice1');
  await vi.waitFor(() => expect(desk.alerts).toHaveLength(1));
});

test('A logged-in client changes his PTN with a captcha', async () => {
  await logIn();
  const model = new fn_ChangePTN(ScenaGlobal.RootScope);
  model.ValidateChangePtn();
  expect(desk.alerts.splice(0)[0]!.match(/Please enter|cannot be same/g)).toHaveLength(5);
  await vi.waitFor(() => expect(model.captcha!.picture).toMatch(/^data:image\/jpeg;base64,/));
  Object.assign(model, { txtPTN: '123456', txtNewPTN: '1/2=', txtConfirmPTN: '1/2=' });
  model.captcha!.answer = 'k7m4px';
  model.ValidateChangePtn();
  await vi.waitFor(() => expect(model.ResponseMsg).toBe('Your PTN has been changed.'));
  expect([model.txtNewPTN, desk.alerts]).toEqual(['', []]);
  expect(desk.broker.received('GetChangePTNForTrevianApp')[0]!.fields['8001']).toBe('1::2**');
  // whoever goes on reads it wherever he is
  Object.assign(model, { txtPTN: '1/2=', txtNewPTN: '123456', txtConfirmPTN: '123456' });
  model.captcha!.answer = 'k7m4px';
  model.ValidateChangePtn();
  model.leave();
  await vi.waitFor(() => expect(desk.alerts.splice(0)).toEqual(['Your PTN has been changed.']));
  // and whoever is logged off just when it has come
  const late = new fn_ChangePTN(ScenaGlobal.RootScope);
  await vi.waitFor(() => expect(late.captcha!.picture).not.toBe(''));
  desk.broker.behave('ValidateCaptcha', { answer: reply('') });
  Object.assign(late, { txtPTN: '123456', txtNewPTN: '654321', txtConfirmPTN: '654321' });
  late.captcha!.answer = 'k7m4px';
  late.ValidateChangePtn();
  await vi.waitFor(() => expect(late.ResponseMsg).toBe('Your PTN has been changed.'));
  resetSession(false);
  late.leave();
  expect(desk.alerts).toEqual(['Your PTN has been changed.']);
});

test('A character that would end the field of a secret is refused with a word, before anything is sent', async () => {
  const factor = new fn_SecondLevelAuthViewModel();
  factor.OTPToken = '12|5032=1';
  factor.AuthenticateClick();
  expect([factor.OTPMsg, factor.isChecking]).toEqual([BAR_REFUSED, false]);

  const ptn = new fn_ChangePTN(ScenaGlobal.RootScope);
  Object.assign(ptn, { txtPTN: '123456', txtNewPTN: '1|2', txtConfirmPTN: '1|2' });
  ptn.captcha!.answer = 'K7M4PX';
  ptn.ValidateChangePtn();
  expect(desk.alerts.splice(0)).toEqual([`${BAR_REFUSED}<br>`]);

  const recovery = await recoveryForm();
  recovery.SecretAnswer = 'Hill|1121=2';
  recovery.ValidateForgotPwdReq();
  expect(desk.alerts).toEqual([`${BAR_REFUSED}<br>`]);
  expect(desk.asked).not.toContain('AuthenticateUser');
  expect(desk.asked).not.toContain('ValidateCaptcha');
});

test('The secret question that is shown is the one that is sent, also after the form was emptied', async () => {
  const model = await recoveryForm();
  await vi.waitFor(() => expect(model.Questions.length).toBeGreaterThan(1));
  model.ClearFields();
  fill(model);
  model.ValidateForgotPwdReq();
  const { fields } = await desk.broker.receives('SendForgotpwdRequest');
  expect(fields['1119']).toBe(model.Questions[0]!.Value[0]);
});

test('Whoever is quicker than the answers about his PTN and cipher can still have them reset', async () => {
  for (const method of ['GetForgotPasswordParamList', 'GetCipherType'])
    desk.broker.behave(method, { answer: 'error', times: 1 });
  const model = new fn_UserSettings(ScenaGlobal.RootScope);
  Global.User.PTNType = '1';
  await vi.waitFor(() => expect(model.form).toBe('failed'));
  await model.GetForgotPasswordParam();
  await vi.waitFor(() => expect([model.ShowOption, model.Is2FA]).toEqual([true, true]));
});

test.each([
  ['ValidateCipherForUser', refusal(), 'Error occured while processing request.'],
  ['SendForgotpwdRequest', reply(''), 'Your request has been sent.'],
])('An answer of %s without a text leaves no client in the dark', async (method, answer, message) => {
  Global.dConfigMaster['2FA_RESETPASSWORD'] = 'OFF';
  desk.broker.behave(method, { answer });
  const model = await recoveryForm();
  model.ValidateForgotPwdReq();
  await vi.waitFor(() => expect(model.ResponseMsg).toBe(message));
});

test('An older picture that comes late takes nothing of what a client has copied from the last one', async () => {
  const captcha = new Captcha('A,B,C', () => {});
  desk.broker.behave('GetCaptcha', { delay: 200, times: 1 });
  const older = captcha.renew();
  await desk.broker.receives('GetCaptcha');
  await captcha.renew();
  const { picture } = captcha;
  captcha.answer = 'K7M4PX';
  await older;
  expect(picture).not.toBe('');
  expect([captcha.picture, captcha.answer]).toEqual([picture, 'K7M4PX']);
});

test('A client reads that his account is unlocked once it is', async () => {
  const client = clients(desk.broker.world).get('ASHA01')!;
  client.isLocked = true;
  desk.broker.behave('UnlockAccount', { answer: 'error', times: 1 });
  const model = await recoveryForm();
  model.ValidateForgotPwdReq();
  await vi.waitFor(() => expect(desk.alerts).toHaveLength(1));
  expect([model.ResponseMsg, model.UserId]).toEqual(['', 'ASHA01']);
  await vi.waitFor(() => expect(model.isSending).toBe(false));
  desk.broker.behave('UnlockAccount', { delay: 200 });
  model.ValidateForgotPwdReq();
  await vi.waitFor(() => expect(model.ResponseMsg).toBe('Your account has been unlocked.'));
  expect(client.isLocked).toBe(false);
});
