import { beforeEach, expect, test, vi } from 'vitest';
import type { StorageService } from '../framework/types';
import { Global } from './Global';
import { LoadApplicationConfiguration, LoadMessageMaster } from './masters';
import { ScenaGlobal } from './ScenaGlobal';

const kept = new Map<string, string>();
let replies: Record<string, object>;

beforeEach(() => {
  kept.clear();
  ScenaGlobal.LocalStorage = {
    get: (key, fallback = '') => kept.get(key) ?? fallback,
    getObject: (key, fallback) => (kept.has(key) ? JSON.parse(kept.get(key)!) : fallback),
    set: (key, value) => void kept.set(key, value),
    setObject: (key, value) => void kept.set(key, JSON.stringify(value)),
    remove: (key) => void kept.delete(key),
  } satisfies StorageService;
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
  expect([Global.dMsgMaster, kept.get('MSGINFOVER')]).toEqual([{}, '']);
  replies['LoadMessageMasterForApps'] = { ResponseStatus: true, ResponseString: 'A=first|B=second$A=True' };
  expect(await LoadMessageMaster()).toBe(true);
  expect(Global.dMsgMaster).toEqual({ A: 'first', B: 'second' });
  expect(Global.dMsgMasterDisplay).toEqual({ A: 'True' });
});
