import { expect, test, vi } from 'vitest';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { fn_User } from '../Common/User';
import { notificationCallback } from './pushNotifications';

vi.mock('../Trading/recommendations/recommendedOrder', () => ({ recommendedOrder: async () => 'its order' }));

test('The order of a message that has waited under a question leads a guest to the login, a client to the form', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ ResponseStatus: true, ResponseString: '' }));
  const openWith = vi.fn();
  const showAlert = vi.fn();
  Global.Popup = { showAlert } as never;
  ScenaGlobal.Progress = { showLoader() {}, hideLoader() {} } as never;
  ScenaGlobal.State = { current: { name: 'Main.MarketMain' }, isCovered: true, openWith } as never;
  for (const [QCToken, screen] of [
    ['', 'Main.Login'],
    ['token', 'Main.OrderEntry'],
  ]) {
    Global.User = Object.assign(new fn_User(), { QCToken });
    Global.IsGuestUser = QCToken === '';
    notificationCallback({ action: 'BUY', scrip: '1$22' });
    await expect.poll(() => showAlert.mock.calls.length).toBe(1);
    expect(openWith).not.toHaveBeenCalled();
    showAlert.mock.calls[0]![4].action();
    expect(openWith.mock.calls).toEqual([[screen, 'its order', { reload: true }]]);
    openWith.mockClear();
    showAlert.mockClear();
  }
});
