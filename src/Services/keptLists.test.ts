import { beforeEach, expect, test, vi } from 'vitest';
import { storeIn } from '../Common/fixture';
import { Global } from '../Common/Global';
import { LoadApplicationConfiguration, LoadMessageMaster } from '../Common/masters';
import { marketItemservice } from './marketItemservice';
import { menuItemService } from './menuItemService';

const kept = new Map<string, string>();
let answer: object;

beforeEach(() => {
  kept.clear();
  storeIn(kept);
  vi.stubGlobal('fetch', async (address: string) =>
    Response.json(address.endsWith('GetModuleVersionInfoForApps') ? {} : { ResponseStatus: true, ...answer }),
  );
});

const entry = { Key: 'TITLE', Value: 'Broker' };
const menu = (...names: string[]) => ({ ResponseString: names.map((name) => `${name}$Name$0`).join('|') });
const titled = () => Global.dConfigMaster['TITLE'] === 'Broker';

/** The question for a list, a good answer, what can be told by it, and whether a start needs the list. */
const LISTS = [
  ['APPINFO', LoadApplicationConfiguration, { ResponseDictionary: [entry] }, titled, true],
  [
    'MSGINFO',
    LoadMessageMaster,
    { ResponseDictList: [[entry], []] },
    () => Global.dMsgMaster['TITLE'],
    false,
  ],
  [
    'MENUINFO',
    menuItemService.loadMenus,
    menu('Main', 'Main.MarketMain'),
    () => menuItemService.getMenus()[1],
    true,
  ],
  [
    'EXCHINFO',
    marketItemservice.Init,
    { ResponseString: 'NSE$Cash$1$EQ' },
    () => marketItemservice.getExchanges()[0],
    false,
  ],
] as const;

const BAD = [
  { ResponseString: 'It is not available now' },
  { ResponseString: '' },
  { ResponseDictionary: {}, ResponseDictList: {} },
  { ResponseDictionary: [{}], ResponseDictList: [{}], ResponseString: '$$$' },
  menu('Main', 'Main.WatchList'),
];

test.each(LISTS)(
  'A bad answer never takes the place of what is kept as %s',
  async (key, load, good, known, isNeeded) => {
    for (const bad of BAD) {
      const forget = () => Object.assign(Global, { dConfigMaster: {}, dMsgMaster: {} });
      kept.clear();
      forget();
      answer = bad;
      const goesOn = await load();
      if (isNeeded && bad.ResponseString) expect(goesOn).toBe(false);
      expect([...kept.keys()]).toEqual([]);
      answer = good;
      expect(await load()).toBe(true);
      expect(known()).toBeTruthy();

      // the server is asked again, since it has told no version
      forget();
      const before = kept.get(key);
      answer = bad;
      expect(await load()).toBe(true);
      expect(known()).toBeTruthy();
      expect(kept.get(key)).toBe(before);
    }
  },
);

test('What the device has kept is used only when it is what it should be', async () => {
  for (const [key, load, good, known] of LISTS) {
    for (const damaged of ['[{}]', '[{"Key":1}]', '[[{}],[]]', '[{"sMenuName":"Main"}]']) {
      kept.set(key, damaged).set(`${key}VER`, '1');
      answer = good;
      expect(await load()).toBe(true);
      expect(known()).toBeTruthy();
    }
  }
});
