import { beforeEach, expect, test, vi } from 'vitest';
import { storeIn } from './fixture';
import { Global } from './Global';
import { fn_SetWCFURL, LoadApplicationConfiguration, LoadMessageMaster, secretSetting } from './masters';
import { settings } from './settings';

const kept = new Map<string, string>();
let replies: Record<string, object>;

beforeEach(() => {
  kept.clear();
  storeIn(kept);
  replies = {
    GetModuleVersionInfoForApps: {
      ResponseStatus: true,
      ResponseDictionary: [
        { Key: 'APPINFO', Value: '5' },
        { Key: 'MSGINFO', Value: '7' },
      ],
    },
  };
  vi.stubGlobal('fetch', async (address: string) => Response.json(replies[address.split('/').pop()!]));
});

test('a configuration in text form keeps whole values, and comes from the server again next time', async () => {
  const text = 'TITLE=Broker|TOKEN=token=abc=|EMPTY';
  replies['LoadApplicationConfigurationForApps'] = { ResponseStatus: true, ResponseString: text };
  expect(await LoadApplicationConfiguration()).toBe(true);
  expect(Global.dConfigMaster).toEqual({ TITLE: 'Broker', TOKEN: 'token=abc=', EMPTY: '' });
  expect([kept.get('APPINFO'), kept.get('APPINFOVER')]).toEqual(['[]', '5']);
});

test('messages without their display flags let the start go on, but are not kept as current', async () => {
  replies['LoadMessageMasterForApps'] = {
    ResponseStatus: true,
    ResponseDictList: [[{ Key: 'A', Value: 'a' }]],
  };
  expect(await LoadMessageMaster()).toBe(true);
  expect([Global.dMsgMaster, kept.get('MSGINFO')]).toEqual([{}, undefined]);
  replies['LoadMessageMasterForApps'] = { ResponseStatus: true, ResponseString: 'A=first|B=second$A=True' };
  expect(await LoadMessageMaster()).toBe(true);
  expect(Global.dMsgMaster).toEqual({ A: 'first', B: 'second' });
  expect(Global.dMsgMasterDisplay).toEqual({ A: 'True' });
});

test('the services are found where the base address leads, also after it was set once more', () => {
  const { URL_TRADINGWCF } = Global;
  settings.baseUrl = 'https://one.example/app';
  fn_SetWCFURL();
  settings.baseUrl = 'https://two.example';
  fn_SetWCFURL();
  expect(Global.URL_TRADINGWCF).toBe('https://two.example/TradingJSONWCF.svc/');
  Global.URL_TRADINGWCF = URL_TRADINGWCF;
});

test('the password of the fund service stands in no storage of the device', async () => {
  const entries = ['MFINVESTWELL_MEMBER_PASSWORD=hidden', 'TITLE=Broker'].join('|');
  replies['LoadApplicationConfigurationForApps'] = { ResponseStatus: true, ResponseString: entries };
  expect(await LoadApplicationConfiguration()).toBe(true);
  expect(Global.dConfigMaster).toMatchObject({ TITLE: 'Broker' });
  expect(JSON.stringify([Global.dConfigMaster, ...kept])).not.toContain('hidden');
  expect(await secretSetting('MFINVESTWELL_MEMBER_PASSWORD')).toBe('hidden');
});
