import { expect, test, vi } from 'vitest';
import { Global } from '../../Common/Global';
import { openDesk } from '../../Common/login/fixture';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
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
