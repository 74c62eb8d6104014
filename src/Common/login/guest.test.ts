import { expect, test, vi } from 'vitest';
import { type Reply, refusal, reply } from '../../../practice/types';
import { takeFailures } from '../../../tests/setup';
import { ScenaGlobal } from '../ScenaGlobal';
import { dialog, openDesk } from './fixture';
import { fn_GuestLogin, OPEN_ACCOUNT, SIGN_IN, SIGN_UP } from './GuestLogin';

const desk = openDesk();

function guest(form: Partial<fn_GuestLogin['UserData']> = {}): fn_GuestLogin {
  const model = new fn_GuestLogin(ScenaGlobal.RootScope, () => dialog(desk));
  Object.assign(model.UserData, { mobile: '9812345678' }, form);
  return model;
}

test('Who goes elsewhere is not signed in as a guest by a late answer', async () => {
  desk.broker.behave('GuestValidation', { answer: reply('0|1'), delay: 30 });
  const model = guest();
  const signIn = model.ValidateData(SIGN_IN);
  await desk.broker.receives('GuestValidation');
  model.leave();
  await signIn;
  expect([desk.screens, ScenaGlobal.RootScope['IsGuestLoggedIn']]).toEqual([['Main.Login'], undefined]);
});

test.each<{ request: Parameters<fn_GuestLogin['ValidateData']>[0]; answer: Reply; told: string }>([
  { request: SIGN_UP, answer: refusal('This number is blocked.'), told: 'This number is blocked.' },
  { request: SIGN_UP, answer: reply('5|0'), told: 'Error in retriving OTP, Kindly contact administrator.' },
  { request: SIGN_IN, answer: refusal(), told: 'The server did not accept your request.' },
  { request: OPEN_ACCOUNT, answer: refusal('Closed today.'), told: 'Closed today.' },
])('A guest whom the server refuses reads why, and may try again: $told', async (refused) => {
  desk.broker.behave('GuestValidation', { answer: refused.answer, times: 1 });
  const model = guest();
  await model.ValidateData(refused.request);
  expect([desk.alerts, model.isSending]).toEqual([[refused.told], false]);
  takeFailures();
});

test.each([
  { answer: refusal('No message can be sent now.'), told: 'No message can be sent now.' },
  { answer: reply('1|The number gets no messages'), told: 'The number gets no messages' },
  { answer: 'error' as const, told: 'The code may not have been sent. Ask for it again.' },
])('A code that was not sent does not read as sent: $told', async ({ answer, told }) => {
  desk.broker.behave('OTPValidate', { answer, times: 1 });
  const model = guest();
  await model.ValidateData(SIGN_UP);
  expect([model.lblOTPMessage, model.TimerValue]).toEqual([told, 0]);
  await model.ResendOTP();
  expect(model.TimerValue).toBe(30);
  expect(model.lblOTPMessage).toBe('Enter OTP sent to your mobile');
  model.leave();
});

test.each(['0', '0|', '0|Sent', '0|Sent||0'])(
  'A code counts as sent when the server says %s',
  async (answer) => {
    desk.broker.behave('OTPValidate', { answer: reply(answer), times: 1 });
    const model = guest();
    await model.ValidateData(SIGN_UP);
    expect([model.lblOTPMessage, model.TimerValue]).toEqual(['Enter OTP sent to your mobile', 30]);
    model.leave();
  },
);

test('A form can be sent anew from the code dialog, unless the guest has left', async () => {
  const model = guest();
  await model.ValidateData(SIGN_UP);
  desk.broker.forget();
  model.RegenerateOTP();
  expect(desk.dialogs.at(-1)!.isShown).toBe(false);
  await desk.broker.receives('OTPValidate');
  expect(desk.broker.received('GuestValidation')).toHaveLength(1);
  model.RegenerateOTP();
  model.leave();
  await new Promise((later) => setTimeout(later, 600));
  expect(desk.broker.received('GuestValidation')).toHaveLength(1);
});

test('A code that is there before the answer to its request counts', async () => {
  desk.broker.behave('OTPValidate', { answer: 'none', times: 1 });
  const model = guest();
  void model.ValidateData(SIGN_UP);
  await desk.broker.receives('OTPValidate');
  model.OTPToken = '123456';
  await model.ValidateOTP();
  expect(desk.broker.received('GuestLogin')).toHaveLength(1);
  model.leave();
});

test('A code is not checked for a guest who has left the dialog by the back key', async () => {
  const model = guest();
  await model.ValidateData(SIGN_UP);
  model.OTPToken = '123456';
  const check = model.ValidateOTP();
  desk.dialogs.at(-1)!.isShown = false;
  await check;
  expect(desk.broker.received('GuestLogin')).toEqual([]);
});

test.each([
  ['98123', '1', false],
  ['+919812345678', '1', true],
  ['+447911123456', '1', true],
  ['447911123456', '0', true],
  ['4479', '0', false],
])('The number %s of country %s: %s', async (mobile, country, isSent) => {
  const model = guest();
  model.chooseCountry(country);
  model.UserData.mobile = mobile;
  expect(model.wrongFields).toEqual(isSent ? [] : ['mobile']);
  await model.ValidateData(OPEN_ACCOUNT);
  await vi.waitFor(() => expect(desk.alerts).toHaveLength(1));
  expect(desk.broker.received('GuestValidation').map(({ fields }) => fields['668'])).toEqual(
    isSent ? [`+${mobile.replace('+', '')}`] : [],
  );
});
