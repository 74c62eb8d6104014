import { expect, test, vi } from 'vitest';
import { forgetSession } from '../Common/atSessionEnd';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { fn_User } from '../Common/User';
import { notificationCallback } from './pushNotifications';

const recommendedOrder = vi.hoisted(() => vi.fn(async () => 'its order'));
vi.mock('../Trading/recommendations/recommendedOrder', () => ({ recommendedOrder }));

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

test.each([
  ['Main.MarketMain', true],
  ['Main.OrderEntry', false],
])(
  'Who has logged in again, and reads %s when the order of his message comes, has it open: %s',
  async (name, opens) => {
    vi.stubGlobal('fetch', async () => Response.json({ ResponseStatus: true, ResponseString: '' }));
    const openWith = vi.fn();
    const showAlert = vi.fn();
    Global.Popup = { showAlert } as never;
    ScenaGlobal.Progress = { showLoader() {}, hideLoader() {} } as never;
    // what his login asks stands over it
    const stand = (screen: string) => {
      ScenaGlobal.State = { current: { name: screen }, isCovered: true, openWith } as never;
    };
    const logIn = () => {
      Global.User = Object.assign(new fn_User(), { QCToken: 'token', UserId: 'ASHA01' });
      Global.IsGuestUser = false;
      forgetSession();
    };
    let know = (_order: string) => {};
    const isKnown = new Promise<string>((resolve) => {
      know = resolve;
    });
    recommendedOrder.mockClear().mockReturnValue(isKnown);
    logIn();
    stand('Main.MarketMain');
    notificationCallback({ action: 'BUY', scrip: '1$22' });
    await expect.poll(() => recommendedOrder.mock.calls.length).toBe(1);
    stand('Main.Login');
    logIn();
    stand(name);
    know('its order');
    await expect.poll(() => openWith.mock.calls.length + showAlert.mock.calls.length).toBe(1);
    expect(openWith.mock.calls.length === 1).toBe(opens);
  },
);
