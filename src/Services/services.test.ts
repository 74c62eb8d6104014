import { beforeEach, expect, test, vi } from 'vitest';
import { storeIn } from '../Common/fixture';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { useDevice } from '../device';
import { FakeDevice } from '../device/fake';
import type { OpenPopup } from '../framework/types';
import { AdvertiseService } from './AdvertiseService';
import { ConnectivityMonitor } from './ConnectivityMonitor';
import { menuItemService } from './menuItemService';
import { SocialSharingService } from './SocialSharingService';

let phone: FakeDevice;

beforeEach(() => {
  phone = new FakeDevice();
  useDevice(phone);
});

test('a lost network is told once, and the notice goes when the network is back', async () => {
  const notices: OpenPopup[] = [];
  const monitor = new ConnectivityMonitor(() => {
    let close = () => {};
    const closed = new Promise<void>((resolve) => {
      close = resolve;
    });
    notices.push({ closed, close, tapOutsideCloses: true });
    return notices.at(-1)!;
  });
  const told: boolean[] = [];
  const token = Global.pubsub.subscribe('NW:SWITCH', (_topic, online) => told.push(online));
  monitor.startWatching();
  phone.network.set(false);
  phone.network.set(false);
  expect([ScenaGlobal.isNetworkAvailable, notices.length]).toEqual([false, 1]);
  phone.network.set(true);
  await notices[0]!.closed;
  phone.network.set(false);
  expect(notices).toHaveLength(2);
  phone.network.set(true);
  await vi.waitFor(() => expect(told).toEqual([false, false, true, false, true]));
  expect(ScenaGlobal.isNetworkAvailable).toBe(true);
  Global.pubsub.unsubscribe(token);
});

test('what is shared says where the application can be found, on phones', async () => {
  Object.assign(Global.dConfigMaster, {
    CLRA_PRODUCT_NAME: 'Trade & Co',
    MARKET_URL: 'https://store/',
    APP_STORE_LINK: 'ios',
  });
  SocialSharingService.share('sh', 'Title', 'Body');
  ScenaGlobal.ApplicationPackageName = 'app.test';
  SocialSharingService.share('gm', 'A & B', 'Body');
  SocialSharingService.share('tw', 'Title', 'Body');
  expect(phone.shared).toEqual([{ title: 'Title', text: 'TitleBody' }]);
  const [mail, tweet] = phone.outside.map((address) => decodeURIComponent(address));
  expect(phone.outside[0]).toContain('subject=A%20%26%20B&body=');
  expect(mail).toContain(
    "Body\n\nShared via - Trade & Co. 'A complete market app'.Download for free Google App Store : " +
      "https://store/app.test&utm_source=android Apple App Store : 'ios' ",
  );
  expect(tweet).toBe('https://twitter.com/intent/tweet?text=Title\n\nShared via - Trade & Co');

  phone.share = async () => {
    throw new Error('No sheet');
  };
  const showAlert = vi.fn();
  Global.Popup = { showAlert } as never;
  SocialSharingService.share('ig', 'Title', 'Body');
  await vi.waitFor(() => expect(showAlert).toHaveBeenCalledWith('App Error', 'No sheet'));
});

test('advertisements end with their share of the day', () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 23, 50) });
  storeIn(new Map());
  const opened = vi.fn();
  const pages: string[] = [];
  Object.assign(Global.dConfigMaster, {
    ZORVA_ADVERTISE_TIMES: '2',
    ZORVA_ADVERTISE_DELAY: '5',
    ZORVA_ADVERTISE_PAGES: '2=Second.html',
  });
  Object.assign(ScenaGlobal, {
    RootScope: {},
    ModalDialog: { create: () => ({ show: opened }) },
    Timeout: setTimeout,
  });
  const service = new AdvertiseService(() => '' as never);
  vi.spyOn(service, 'getAdvertise').mockImplementation((page) => void pages.push(page));
  for (let display = 0; display < 3; display++) service.displayAdvertise();
  vi.setSystemTime(new Date(2026, 2, 11, 0, 10));
  service.displayAdvertise();
  vi.runAllTimers();
  expect(pages).toEqual(['Ad1.html', 'Second.html', 'Ad1.html']);
  expect(opened).toHaveBeenCalledTimes(3);
  vi.useRealTimers();
});

test('a newer menu is asked for as nobody, also when a client has logged in meanwhile', async () => {
  const kept = new Map([
    ['MENUINFO', '[{"sMenuName":"Main"},{"sMenuName":"Main.MarketMain"}]'],
    ['MENUINFOVER', '1'],
  ]);
  storeIn(kept);
  const asked: string[] = [];
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    if (address.endsWith('GetAppsMenu')) asked.push(JSON.parse(body).strRequest);
    return Response.json({ ResponseStatus: true, ResponseDictionary: [{ Key: 'MENUINFO', Value: '2' }] });
  });
  await menuItemService.loadMenus();
  Object.assign(Global.User, { UserId: 'ASHA01', GroupId: 'HO', QCToken: 'token', UserCode: '7' });
  await vi.waitFor(() => expect(asked).toEqual(['67=|396=|4=|397=|5031=1|']));
});
