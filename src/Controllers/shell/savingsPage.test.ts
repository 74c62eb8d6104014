import { expect, test, vi } from 'vitest';
import { Global } from '../../Common/Global';
import { openDesk } from '../../Common/login/fixture';
import { resetSession } from '../../Common/login/resetSession';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { device } from '../../device';
import { type BigSavingScope, openBigSaving } from './savingsPage';

const desk = openDesk();

test('A broker without a fund partner sends the client’s mobile and e-mail nowhere', async () => {
  Object.assign(Global.User, { mobile: '9800000001', email: 'asha@example.com' });
  const scope = ScenaGlobal.RootScope.child<BigSavingScope>();
  openBigSaving({ child: () => scope } as never);
  await vi.waitFor(() => expect(scope.BigSavingData).toBeTruthy());
  const sent = vi.spyOn(globalThis, 'fetch');
  scope.closeBigSaving();
  await vi.waitFor(() => expect(desk.alerts).toHaveLength(1));
  expect(sent).not.toHaveBeenCalled();
});

test('The partner’s page does not open over the next client’s market', async () => {
  Object.assign(Global.User, { mobile: '9800000001', email: 'asha@example.com', QCToken: '1' });
  Object.assign(Global, {
    MorvaneRelianceMFEncrypt: 'https://a.example/',
    MorvaneRelianceMF: 'https://b.example/',
  });
  const scope = ScenaGlobal.RootScope.child<BigSavingScope>();
  openBigSaving({ child: () => scope } as never);
  await vi.waitFor(() => expect(scope.BigSavingData).toBeTruthy());
  let answer = (_: { status: number; content: unknown }) => {};
  vi.spyOn(device, 'askForm').mockReturnValue(
    new Promise((settle) => {
      answer = settle;
    }),
  );
  const open = vi.spyOn(device.pages, 'open');
  scope.closeBigSaving();
  resetSession();
  Global.User.QCToken = '2';
  ScenaGlobal.Progress.showLoader();
  answer({ status: 200, content: { EncryptResult: Array(7).fill({ value: 'secret' }) } });
  await new Promise((next) => setTimeout(next, 20));
  expect(open).not.toHaveBeenCalled();
  expect([desk.alerts, desk.isLoading]).toEqual([[], true]);
});
