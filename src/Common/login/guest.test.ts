import { expect, test, vi } from 'vitest';
import { reply } from '../../../practice/types';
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

test('A code that could not be sent can be asked for again at once', async () => {
  desk.broker.behave('OTPValidate', { answer: 'error', times: 1 });
  const model = guest();
  await model.ValidateData(SIGN_UP);
  expect(model.TimerValue).toBe(0);
  await model.ResendOTP();
  expect(model.TimerValue).toBe(30);
  model.leave();
});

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
