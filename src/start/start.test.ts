import { beforeEach, expect, test, vi } from 'vitest';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { fn_User } from '../Common/User';
import { useDevice } from '../device';
import { FakeDevice } from '../device/fake';
import { applyConfiguration } from './configuration';
import { SaveUserUDIDKey } from './deviceRegistration';
import { calculateDimensions, classifyDevice, GetDeviceInfo } from './facts';

let phone: FakeDevice;

beforeEach(() => {
  phone = new FakeDevice();
  useDevice(phone);
});

test('a window counts as phone or tablet by both of its sides', () => {
  const kinds = [
    [720, 1300],
    [1300, 720],
    [721, 1000],
    [700, 1301],
  ].map(([width, height]) => {
    classifyDevice(width!, height!);
    return Global.applicationType + Global.DeviceType;
  });
  expect(kinds).toEqual(['MMOBILE', 'MMOBILE', 'TTABLET', 'TTABLET']);
});

test('the scrolling height depends on the platform', () => {
  ScenaGlobal.RootScope = {} as never;
  const height = (platform: FakeDevice['platform'], inner: number) => {
    phone.platform = platform;
    calculateDimensions(360, inner);
    return ScenaGlobal.RootScope['dev_height'];
  };
  expect([height('iOS', 500), height('Android', 500), height('iOS', 1000), height('Android', 599)]).toEqual([
    '400px',
    '300px',
    '900px',
    '407px',
  ]);
});

test('the server learns which device a client uses, and how to send it messages', async () => {
  const sent: string[] = [];
  vi.spyOn(Global.CommonMethods, 'AjaxCall').mockImplementation((_url, method, text) => {
    sent.push(`${method} ${text}`);
  });
  phone.facts = async () => ({ version: '8.1', manufacturer: 'Maker', model: 'Phone 5/64', id: 'PHONE-1' });
  await GetDeviceInfo();
  Global.User = Object.assign(new fn_User(), { UserId: 'ASHA01', GroupId: 'HO' });
  SaveUserUDIDKey('A');
  SaveUserUDIDKey('R');
  const login =
    'SetRegisteredUserLoginInfo 397=ASHA01|5004=HO|672=null|673=null|674=PHONE-1|675=Android|676=8.1.0|677=Maker|678=Phone 5-64|680=null';
  expect(sent).toEqual([login]);

  sent.length = 0;
  ScenaGlobal.UserPushNotificationRegId = 'key';
  SaveUserUDIDKey('A');
  SaveUserUDIDKey('R');
  expect(sent).toEqual([
    'SetMobileRegKeyForApp 397=|5004=|5006=A|31=PHONE-1|32=key|33=1',
    'SetMobileRegKeyForApp 397=ASHA01|5004=HO|5006=R|31=PHONE-1|32=key|33=1',
    login,
  ]);
});

test('What a configuration leaves out keeps its built-in value, and is sent nowhere as "undefined"', () => {
  const LocalStorage = { getObject: () => null, setObject() {} };
  Object.assign(ScenaGlobal, { LocalStorage });
  Global.dConfigMaster = {};
  applyConfiguration();
  const { AppMsgBoxTitle, DefaultSITemplate, User } = Global;
  expect([AppMsgBoxTitle, DefaultSITemplate, User.SITemplateId]).toEqual([
    'RORUZERO',
    'TESSVALINT',
    'TESSVALINT',
  ]);
});
