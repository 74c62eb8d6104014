import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { orders } from '../../../practice/services/orders';
import { methods, watchLists } from '../../../practice/services/watchlist';
import { reply, type Scrip, type ServiceMethod } from '../../../practice/types';
import { takeFailures } from '../../../tests/setup';
import { forgetSession } from '../../Common/atSessionEnd';
import { encryptSessionToken } from '../../Common/encryption';
import { Global } from '../../Common/Global';
import { fn_HashTable } from '../../Common/HashTable';
import { openDesk } from '../../Common/login/fixture';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { fn_User, type ProfileEntry } from '../../Common/User';
import { fn_Scrip, scripKey } from '../scrips/scrip';
import { addToDeviceList, readDeviceList, writeDeviceList } from './deviceList';
import { addToList, saveList } from './listChanges';
import { listOf } from './lists';
import { fn_MarketWatchModel } from './marketWatch';
import { fn_MWData } from './priceRows';
import { forgetLists } from './scripCache';
import { keepArranged, keepSort, type SortColumn, type SortOrder, sorted } from './sorting';

const desk = openDesk();
let model: fn_MarketWatchModel;
const slides: number[] = [];

beforeEach(() => {
  // the client of each test is another one
  forgetSession();
  watchLists(desk.broker.world).set('ASHA01', [
    { id: '1', name: 'ENERGY', scrips: scrips('XYZPOWER', 'SURYAENRG', 'ABCIND') },
    { id: '2', name: 'METALS', scrips: scrips('KAVERISTL', 'PRITHVIMN') },
  ]);
  logIn();
  slides.length = 0;
  model = new fn_MarketWatchModel(ScenaGlobal.RootScope, {
    newSlide: (index) => slides.push(index),
    toTop() {},
    toBottom() {},
  });
});

function scrips(...symbols: string[]): Scrip[] {
  return symbols.map(
    (symbol) => desk.broker.world.scrips.find((scrip) => scrip.segment === 1 && scrip.symbol === symbol)!,
  );
}

const gold = () => desk.broker.world.scrips.find((scrip) => scrip.segment === 5 && scrip.symbol === 'GOLD')!;

/** A client who sees shares, and no commodities. */
function logIn(): void {
  const { token, account } = desk.broker.world.startSession(desk.broker.world.accounts[0]!);
  const ExchangeAllowed = new fn_HashTable<string>();
  for (const segment of [1, 2, 3, 4]) ExchangeAllowed.Add(segment, 'ON');
  Global.ExchManager = { ExchangeAllowed } as never;
  Object.assign(Global.User, {
    UserId: account.userId,
    UserCode: account.userCode,
    QCToken: token,
    EncryptedQCToken: encryptSessionToken(token),
    ExchangeAllowedVal: '1$2$3',
    MarketWatchPerfDetails: [{ nDefaultProfileId: 1 }],
  });
}

const serverList = (id: string) =>
  watchLists(desk.broker.world)
    .get('ASHA01')!
    .find((list) => list.id === id)!;
const symbolsOf = (list: readonly Scrip[]) => list.map(({ symbol }) => symbol);
const shown = () => model.MWScripList.map(({ ScripDetail }) => ScripDetail.Symbol);
const rowOf = (symbol: string) => model.MWScripList.find(({ ScripDetail }) => ScripDetail.Symbol === symbol)!;
const choose = (id: string) => model.LoadSelectedProfile(listOf(id)!);
const names = () => Global.User.ProfileList.map(({ ProfileName }) => ProfileName);
const settled = (check: () => void) => vi.waitFor(check);

test.each([
  { wanted: undefined, preferred: 1, opens: 'ENERGY' },
  { wanted: 300, preferred: 1, opens: 'MY STOCK' },
  { wanted: undefined, preferred: 77, opens: 'NIFTY 50' },
  { wanted: undefined, preferred: undefined, opens: 'NIFTY 50' },
])(
  'The first list is the one asked for, else the preferred one, else the system’s: $opens',
  async (start) => {
    Global.User.MarketWatchPerfDetails = start.preferred
      ? [{ nDefaultProfileId: start.preferred }]
      : undefined;
    await model.Activate(start.wanted);
    expect(model.SelectedProfile?.ProfileName).toBe(start.opens);
    expect(model.MWScripList.length).toBeGreaterThan(0);
    expect(names()).toEqual(['MY STOCK', 'NIFTY 50', 'ENERGY', 'METALS']);
  },
);

test('A client sees the list that he prefers, also when the server tells it after the lists', async () => {
  Global.User.MarketWatchPerfDetails = undefined;
  const told = reply(JSON.stringify({ Table: [{ sExchangeName: '1', sDefaultWatchList: '2' }] }));
  desk.broker.behave('GetUserPreferencesForApp', { delay: 100, answer: told });
  await model.Activate();
  expect(model.SelectedProfile?.ProfileName).toBe('METALS');
});

test('A client without a list of his own sees his holdings when another screen asks for them', async () => {
  watchLists(desk.broker.world).set('ASHA01', []);
  await model.Activate(300);
  expect(names()).toEqual(['NIFTY 50']);
  expect(shown()).toContain('KAVERISTL');
  expect(model.arrProfileData[0]).toBe(model.SelectedProfile);
  await choose('100');
  expect(model.arrProfileData[0]?.ProfileName).toBe('NIFTY 50');
});

test('A list that another program has named with what cuts a request keeps its scrips', async () => {
  const list = { id: '7', name: 'P/E', scrips: scrips('XYZPOWER', 'SURYAENRG', 'ABCIND') };
  watchLists(desk.broker.world).get('ASHA01')!.push(list);
  await model.Activate();
  await choose('7');
  expect(shown()).toEqual(['XYZPOWER', 'SURYAENRG', 'ABCIND']);
  expect(model.isReadOnly).toBe(true);
  const kept = listOf('7')!;
  expect(await saveList(kept, [rowOf('ABCIND').ScripDetail.ScripDet])).toBeUndefined();
  expect(takeFailures()).toMatchObject([{ operation: 'SaveMarketWatchProfile' }]);
  expect(symbolsOf(list.scrips)).toEqual(['XYZPOWER', 'SURYAENRG', 'ABCIND']);
});

test('Only the last chosen list is shown; a late one is there when it is chosen again', async () => {
  await model.Activate();
  desk.broker.behave('GetProfileScripsForApps', { delay: 60, times: 1 });
  const late = choose('2');
  expect([model.isChanging, model.ShownProfile?.ProfileName]).toEqual([true, 'ENERGY']);
  await choose('100');
  await late;
  expect([model.isChanging, desk.isLoading]).toEqual([false, false]);
  expect(shown()).not.toContain('PRITHVIMN');
  desk.broker.forget();
  await choose('2');
  expect(shown()).toEqual(['KAVERISTL', 'PRITHVIMN']);
  expect(desk.asked).toEqual([]);
});

test('A client who waits in vain for a list taps it again', async () => {
  await model.Activate();
  desk.broker.behave('GetProfileScripsForApps', { answer: 'none', times: 1 });
  void choose('2');
  await desk.broker.receives('GetProfileScripsForApps', ({ fields }) => fields['83'] === '2');
  await choose('2');
  expect(shown()).toEqual(['KAVERISTL', 'PRITHVIMN']);
});

test('A list that does not come can be asked for again; one that is shown stays when it does not come anew', async () => {
  await model.Activate();
  desk.broker.behave('GetProfileScripsForApps', { answer: 'error' });
  await choose('2');
  expect([model.state, shown(), desk.isLoading]).toEqual(['failed', [], false]);
  desk.broker.behaveWell();
  const again = model.Activate();
  expect([model.state, desk.isLoading]).toEqual(['loading', true]);
  await again;
  expect([model.state, shown()]).toEqual(['shown', ['KAVERISTL', 'PRITHVIMN']]);

  forgetLists();
  desk.broker.behave('GetProfileScripsForApps', { answer: 'none' });
  model.Deactivate();
  void model.Activate();
  expect(shown()).toEqual(['KAVERISTL', 'PRITHVIMN']);
});

test('A client sees on his return what other screens added, and his holdings as they are', async () => {
  await model.Activate();
  model.Deactivate();
  const [nova] = scrips('NOVASOFT');
  expect(await addToList(listOf('1')!, { MktSegId: 1, Token: nova!.token })).toBe(true);
  expect(desk.alerts).toEqual(['New Scrip successfully added to watchlist(ENERGY).']);
  desk.broker.forget();
  await model.Activate();
  expect(shown()).toEqual(['XYZPOWER', 'SURYAENRG', 'ABCIND', 'NOVASOFT']);
  expect(desk.asked).toEqual([]);

  await choose('300');
  expect(desk.broker.received('GetMyHoldingScriptForApps')[0]!.text).toMatch(
    /^83=300\|84=MY STOCK\|ColProfileId=0\|67=ASHA01\|.*\|EA=COMBINED\$NSE\$NSE\$BSE\$\|5015=HTML5$/,
  );
  const books = orders(desk.broker.world).books(desk.broker.world.accounts[0]!);
  books.clear();
  books.hold(scrips('ABCIND')[0]!, 1);
  await model.Activate();
  expect(shown()).toEqual(['ABCIND']);
});

test('A scrip stands once in a list that comes before the answer about it', async () => {
  await model.Activate();
  const method = 'SaveMarketWatchProfileForLookUpApps';
  const answer: ServiceMethod = async (call) => {
    const reply = await methods[`TradingJSONWCF.svc/${method}`]!(call);
    await new Promise((resolve) => setTimeout(resolve, 60));
    return reply;
  };
  desk.broker.behave(method, { answer, times: 1 });
  const [nova] = scrips('NOVASOFT');
  const adding = addToList(listOf('2')!, { MktSegId: 1, Token: nova!.token });
  await settled(() => expect(serverList('2').scrips).toContain(nova));
  await choose('2');
  expect(await adding).toBe(true);
  await model.Activate();
  expect(shown()).toEqual(['KAVERISTL', 'PRITHVIMN', 'NOVASOFT']);
});

test('A scrip that a list has already from another device is then seen in it', async () => {
  await model.Activate();
  const [nova] = scrips('NOVASOFT');
  serverList('1').scrips.push(nova!);
  await choose('2');
  expect(await addToList(listOf('1')!, { MktSegId: 1, Token: nova!.token })).toBe(false);
  expect(desk.alerts).toEqual(['Scrip already exist in watchlist(ENERGY).']);
  await choose('1');
  expect(shown()).toContain('NOVASOFT');
});

test('The members of an index stand among the lists, and cannot be changed', async () => {
  await model.Activate();
  await settled(() => expect(Global.AllIndexData).not.toEqual([]));
  const index = model.arrProfileData.find((list) => list.ProfileName === 'Nifty Bank')!;
  await model.LoadSelectedProfile(index);
  expect(shown()).toContain('OMEGABNK');
  expect(rowOf('OMEGABNK').ScripDetail).toMatchObject({ ScripDet: { MktSegId: 1 }, DisplayExchange: 'NSE' });
  model.deleteItem(rowOf('OMEGABNK'));
  expect(desk.alerts).toEqual(['Cannot remove scrip from system profile.']);
  expect(desk.broker.received('DeleteMarketWatchProfileScrip')).toEqual([]);
});

test('A client who moves rows on the screen alone has them as they are in the next list', async () => {
  await model.Activate(300);
  model.showReorder();
  await choose('1');
  expect(model.shouldShowReorder).toBe(false);
});

test('An index and a list of the client may have the same number', async () => {
  watchLists(desk.broker.world)
    .get('ASHA01')!
    .push({ id: '10001', name: 'OWN', scrips: scrips('NOVASOFT', 'ABCIND') });
  await model.Activate();
  await settled(() => expect(Global.AllIndexData).not.toEqual([]));
  const index = Global.AllIndexData.find(({ ProfileId }) => ProfileId === '10001')!;
  await model.LoadSelectedProfile(index);
  expect(model.SelectedProfile).toBe(index);
  expect(shown()).toContain('OMEGABNK');
  await choose('10001');
  expect(shown()).toEqual(['NOVASOFT', 'ABCIND']);
});

describe('A scrip is deleted', () => {
  test('here and on the server, each with its own request', async () => {
    await model.Activate();
    model.deleteItem(rowOf('XYZPOWER'));
    model.deleteItem(rowOf('ABCIND'));
    expect(shown()).toEqual(['SURYAENRG']);
    await settled(() => expect(symbolsOf(serverList('1').scrips)).toEqual(['SURYAENRG']));
    expect(desk.broker.received('DeleteMarketWatchProfileScrip')[0]!.text).toMatch(
      /^67=ASHA01\|397=1001\|5015=HTML5\|64=117\|83=1\|84=ENERGY\|1=1\|7=\d+\|509=\|507=$/,
    );
    expect(Global.MWScripList.getItem('1')?.ScripCnt).toBe(1);
    model.deleteItem(rowOf('SURYAENRG'));
    expect(desk.alerts).toEqual(['Atleast one scrip is required.']);
  });

  test('and stays away when the list was being read again', async () => {
    await model.Activate();
    const method = 'GetProfileScripsForApps';
    const answer: ServiceMethod = async (call) => {
      const reply = await methods[`TradingJSONWCF.svc/${method}`]!(call);
      await new Promise((resolve) => setTimeout(resolve, 100));
      return reply;
    };
    desk.broker.behave(method, { answer, times: 1 });
    forgetLists();
    const reading = model.LoadProfileScrips(listOf('1')!);
    await settled(() => expect(desk.broker.received(method)).toHaveLength(2));
    model.deleteItem(rowOf('SURYAENRG'));
    await reading;
    expect(shown()).toEqual(['XYZPOWER', 'ABCIND']);
  });

  test('once, however often the client taps', async () => {
    await model.Activate();
    const row = rowOf('XYZPOWER');
    model.deleteItem(row);
    model.deleteItem(row);
    await settled(() => expect(symbolsOf(serverList('1').scrips)).toEqual(['SURYAENRG', 'ABCIND']));
    expect(desk.broker.received('DeleteMarketWatchProfileScrip')).toHaveLength(1);
    expect(shown()).toEqual(['SURYAENRG', 'ABCIND']);
  });

  test.each([
    ['the server refuses', { ResponseStatus: true, ResponseString: '1', ResponseCode: '' } as const],
    ['nothing can be reached', 'error' as const],
  ])('or comes back when %s', async (_, answer) => {
    await model.Activate();
    desk.broker.behave('DeleteMarketWatchProfileScrip', { answer });
    if (answer === 'error') desk.broker.behave('GetProfileScripsForApps', { answer });
    model.deleteItem(rowOf('SURYAENRG'));
    await settled(() => expect(shown()).toEqual(['XYZPOWER', 'SURYAENRG', 'ABCIND']));
    expect(desk.alerts).toEqual(['Watchlist not updated successfully.']);
  });
});

describe('An edited list', () => {
  beforeEach(async () => {
    serverList('1').scrips.push(gold());
    await model.Activate();
    expect(shown()).toEqual(['XYZPOWER', 'SURYAENRG', 'ABCIND']);
    model.Editing.TempMWScripListForReordering();
  });

  test('keeps what is hidden here and what another device has changed', async () => {
    const list = serverList('1');
    list.scrips = list.scrips.filter(({ symbol }) => symbol !== 'XYZPOWER').concat(scrips('NOVASOFT'));
    model.Editing.ReorderItemTempMWScripList(2, 0);
    model.Editing.tempDeleteMWScripList(rowOf('SURYAENRG'));
    model.Editing.checkChanges();
    await settled(() => expect(desk.alerts).toContain('Watchlist updated successfully.'));
    expect(symbolsOf(list.scrips)).toEqual(['ABCIND', 'GOLD', 'NOVASOFT']);
    await settled(() => expect(shown()).toEqual(['ABCIND', 'NOVASOFT']));
    expect(slides).toEqual([0]);
  });

  test('stays as it was when the server refuses, and can be saved again when no answer came', async () => {
    desk.broker.behave('SaveMarketWatchProfile', { answer: 'error', times: 1 });
    model.Editing.ReorderItemTempMWScripList(0, 2);
    await model.Editing.SaveUpdatedprofile();
    expect([slides, model.Editing.someChanges]).toEqual([[], true]);
    const refusal = { ResponseStatus: true, ResponseString: '1', ResponseCode: '' };
    desk.broker.behave('SaveMarketWatchProfile', { answer: refusal, times: 1 });
    await model.Editing.SaveUpdatedprofile();
    expect(shown()).toEqual(['XYZPOWER', 'SURYAENRG', 'ABCIND']);
    expect(desk.alerts.at(-1)).toBe('Watchlist not updated successfully.');
    expect([slides, model.Editing.someChanges]).toEqual([[0], false]);
  });

  test('is shown as the server has it after an answer was lost', async () => {
    desk.broker.behave('SaveMarketWatchProfile', { answer: 'error', times: 1 });
    model.Editing.ReorderItemTempMWScripList(0, 2);
    await model.Editing.SaveUpdatedprofile();
    serverList('1').scrips = scrips('ABCIND', 'SURYAENRG', 'XYZPOWER');
    model.Deactivate();
    await model.Activate();
    expect(shown()).toEqual(['ABCIND', 'SURYAENRG', 'XYZPOWER']);
  });

  test('leaves the client alone who has gone to another list before it was saved', async () => {
    desk.broker.behave('SaveMarketWatchProfile', { delay: 60, times: 1 });
    model.Editing.ReorderItemTempMWScripList(0, 2);
    const saving = model.Editing.SaveUpdatedprofile();
    model.Deactivate();
    await model.Activate();
    await choose('2');
    await saving;
    expect(symbolsOf(serverList('1').scrips)).toEqual(['SURYAENRG', 'ABCIND', 'XYZPOWER', 'GOLD']);
    expect([shown(), slides]).toEqual([['KAVERISTL', 'PRITHVIMN'], []]);
    await choose('1');
    expect(shown()).toEqual(['SURYAENRG', 'ABCIND', 'XYZPOWER']);
  });

  test('is saved under its own name, also when the list chosen before comes meanwhile', async () => {
    desk.broker.behave('GetProfileScripsForApps', { delay: 60, times: 1 });
    const coming = choose('2');
    model.Editing.TempMWScripListForReordering();
    model.Editing.ReorderItemTempMWScripList(0, 2);
    await coming;
    await model.Editing.SaveUpdatedprofile();
    expect(symbolsOf(serverList('1').scrips)).toEqual(['SURYAENRG', 'ABCIND', 'XYZPOWER', 'GOLD']);
    expect(symbolsOf(serverList('2').scrips)).toEqual(['KAVERISTL', 'PRITHVIMN']);
    expect([model.ShownProfile?.ProfileName, shown()]).toEqual(['METALS', ['KAVERISTL', 'PRITHVIMN']]);
  });

  test('does not disturb the next one, which begins before it is saved', async () => {
    desk.broker.behave('SaveMarketWatchProfile', { delay: 60, times: 1 });
    model.Editing.ReorderItemTempMWScripList(0, 2);
    const first = model.Editing.SaveUpdatedprofile();
    model.Deactivate();
    await model.Activate();
    model.Editing.TempMWScripListForReordering();
    model.Editing.tempDeleteMWScripList(rowOf('ABCIND'));
    await first;
    expect([model.Editing.someChanges, slides]).toEqual([true, []]);
    await model.Editing.SaveUpdatedprofile();
    expect(symbolsOf(serverList('1').scrips)).toEqual(['XYZPOWER', 'SURYAENRG', 'GOLD']);
  });

  test('keeps a scrip that is added to the list while it is being saved', async () => {
    desk.broker.behave('SaveMarketWatchProfile', { delay: 60, times: 1 });
    model.Editing.ReorderItemTempMWScripList(0, 2);
    const saving = model.Editing.SaveUpdatedprofile();
    await desk.broker.receives('GetProfileScripsForApps');
    const { segment, token } = scrips('NOVASOFT')[0]!;
    await Promise.all([saving, addToList(model.ShownProfile!, scripKey(segment, token))]);
    expect(symbolsOf(serverList('1').scrips)).toEqual([
      'SURYAENRG',
      'ABCIND',
      'XYZPOWER',
      'GOLD',
      'NOVASOFT',
    ]);
  });

  test('asks nothing more while it is being saved', async () => {
    model.Editing.ReorderItemTempMWScripList(0, 2);
    const saving = model.Editing.SaveUpdatedprofile();
    expect(model.Editing.isSaving).toBe(true);
    model.Editing.checkChanges();
    await saving;
    expect(model.Editing.isSaving).toBe(false);
    expect(desk.alerts).toEqual(['Watchlist updated successfully.']);
  });

  test('loses no scrip to a server that says nothing of them', async () => {
    const nothing = { ResponseStatus: true, ResponseString: '', ResponseCode: '' };
    desk.broker.behave('GetProfileScripsForApps', { answer: nothing, times: 1 });
    model.Editing.ReorderItemTempMWScripList(0, 2);
    await model.Editing.SaveUpdatedprofile();
    expect(desk.broker.received('SaveMarketWatchProfile')).toEqual([]);
    expect(model.Editing.someChanges).toBe(true);
  });

  test('never goes into the lists of whoever logs in before it is saved', async () => {
    desk.broker.behave('GetProfileScripsForApps', { delay: 60, times: 1 });
    model.Editing.ReorderItemTempMWScripList(0, 2);
    void model.Editing.SaveUpdatedprofile();
    Global.User = new fn_User();
    logIn();
    await new Promise((answered) => setTimeout(answered, 200));
    expect(desk.broker.received('SaveMarketWatchProfile')).toEqual([]);
  });

  test('is forgotten when the client leaves the screen, and nothing is saved without a change', async () => {
    model.Editing.ReorderItemTempMWScripList(1, 1);
    model.Editing.checkChanges();
    model.Editing.TempMWScripListForReordering();
    model.Editing.ReorderItemTempMWScripList(0, 1);
    model.Deactivate();
    model.Editing.checkChanges();
    expect([desk.alerts, desk.broker.received('SaveMarketWatchProfile')]).toEqual([[], []]);
  });
});

describe('A client’s lists', () => {
  beforeEach(() => model.Activate());

  const create = async (name: string) => {
    model.Profiles.NewProfileName = name;
    await model.Profiles.AddAndSaveNewProfile();
    return desk.alerts.at(-1);
  };
  const rename = async (list: ProfileEntry, name: string) => {
    list.ProfileNameDisplay = name;
    await model.Profiles.RenameProfile(list, true);
    return desk.alerts.at(-1);
  };

  test.each([
    ['  ', 'Please enter a profile name'],
    ['MY LIST', 'Profile Name contains invalid characters'],
    ['NINELETTR', 'Profile Name contains invalid characters'],
    ['ENERGY', 'Profile is already added'],
    ['metals', 'Profile already exist.'],
  ])('take no list named %j', async (name, refusal) => {
    expect(await create(name)).toBe(refusal);
    expect(desk.broker.received('SaveMarketWatchProfile')).toEqual([]);
  });

  test('are created, renamed and removed', async () => {
    expect(await create('banks')).toBe('Watchlist added successfully.');
    expect(names()).toEqual(['MY STOCK', 'NIFTY 50', 'ENERGY', 'METALS', 'BANKS']);
    expect(shown()).toContain('XYZPOWER');
    expect(await rename(listOf('1')!, 'power')).toBe('Profile renamed successfully');
    expect(desk.broker.received('RenameMarketWatchProfile')[0]!.text).toBe(
      '67=ASHA01|397=1001|5015=HTML5|64=513|84=ENERGY|83=1|480=POWER',
    );
    expect(model.SelectedProfile?.ProfileName).toBe('POWER');

    await create('two');
    expect(await create('toomany')).toBe('Maximum six profiles allow');
    model.Profiles.RemoveProfile(listOf('1')!);
    await settled(() => expect(desk.alerts.at(-1)).toBe('Profile deleted successfully'));
    await settled(() => expect(model.ShownProfile?.ProfileName).toBe('MY STOCK'));
    expect(names()).toEqual(['MY STOCK', 'NIFTY 50', 'METALS', 'BANKS', 'TWO']);
  });

  test('are created and renamed once, however often the client taps', async () => {
    const created = create('banks');
    await model.Profiles.AddAndSaveNewProfile();
    await created;
    await Promise.all([rename(listOf('1')!, 'power'), rename(listOf('1')!, 'power')]);
    expect(desk.alerts).toEqual(['Watchlist added successfully.', 'Profile renamed successfully']);
  });

  test('hold one that the server refused, until it is saved or removed', async () => {
    desk.broker.behave('SaveMarketWatchProfile', { answer: 'error', times: 1 });
    expect(await create('banks')).toBe('Watchlist not added successfully.');
    expect(await create('other')).toBe(Global.dMsgMaster['TSVK122']);
    expect(await rename(listOf('1')!, 'power')).toBe(Global.dMsgMaster['TSVK122']);
    model.deleteItem(rowOf('ABCIND'));
    await settled(() => expect(symbolsOf(serverList('1').scrips)).toEqual(['XYZPOWER', 'SURYAENRG']));
    await model.Profiles.SaveProfile(listOf('-1')!);
    expect(serverList('3').name).toBe('BANKS');
    expect(listOf('-1')).toBeUndefined();
  });
});

describe('What another device did, or the server without an answer,', () => {
  beforeEach(async () => {
    await model.Activate();
    for (const change of ['Save', 'Rename', 'Remove'])
      desk.broker.behave(`${change}MarketWatchProfile`, { answer: 'error' });
  });

  test('counts as done', async () => {
    const lists = watchLists(desk.broker.world).get('ASHA01')!;
    lists.push({ id: '3', name: 'BANKS', scrips: [] });
    model.Profiles.NewProfileName = 'banks';
    await model.Profiles.AddAndSaveNewProfile();
    expect(names()).toEqual(['MY STOCK', 'NIFTY 50', 'ENERGY', 'METALS', 'BANKS']);

    serverList('3').name = 'MONEY';
    listOf('3')!.ProfileNameDisplay = 'money';
    await model.Profiles.RenameProfile(listOf('3')!, true);
    lists.pop();
    model.Profiles.RemoveProfile(listOf('3')!);
    await settled(() => expect(desk.alerts.at(-1)).toBe('Profile deleted successfully'));
    expect(desk.alerts).toContain('Watchlist added successfully.');
    expect(desk.alerts).toContain('Profile renamed successfully');
    expect(names()).toEqual(['MY STOCK', 'NIFTY 50', 'ENERGY', 'METALS']);
  });

  test('takes a list away that the client wants to see', async () => {
    watchLists(desk.broker.world).get('ASHA01')!.pop();
    await choose('2');
    expect(model.state).toBe('failed');
    await model.Activate();
    expect([names(), model.ShownProfile?.ProfileName]).toEqual([
      ['MY STOCK', 'NIFTY 50', 'ENERGY'],
      'ENERGY',
    ]);
  });
});

test('Rows follow the stored sort until the client has an order of his own', async () => {
  keepSort(1, 'DESC');
  await model.Activate();
  expect(shown()).toEqual(['XYZPOWER', 'SURYAENRG', 'ABCIND']);
  model.SortRows(1, 'ASC');
  expect(shown()).toEqual(['ABCIND', 'SURYAENRG', 'XYZPOWER']);
  keepArranged(true);
  await choose('2');
  expect(shown()).toEqual(['KAVERISTL', 'PRITHVIMN']);
});

test('A list that is sorted by price is so also when its prices come late', async () => {
  await model.Activate();
  keepSort(2, 'ASC');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  await model.Activate();
  vi.advanceTimersByTime(5000);
  // one by one
  for (const [place, row] of [...model.MWScripList].entries()) {
    row.LTP = `${9 - place}.00`;
    vi.advanceTimersByTime(1000);
  }
  expect(shown()).toEqual(['ABCIND', 'SURYAENRG', 'XYZPOWER']);
  expect(vi.getTimerCount()).toBe(0);
});

test('A row that he has opened stays under his finger, also when more prices come', async () => {
  await model.Activate();
  keepSort(2, 'ASC');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  await model.Activate();
  const before = shown();
  model.hideShowButton(model.MWScripList[0]!);
  for (const [place, row] of model.MWScripList.entries()) row.LTP = `${9 - place}.00`;
  vi.advanceTimersByTime(5000);
  expect(shown()).toEqual(before);
  model.hideShowButton(model.MWScripList[0]!);
  vi.advanceTimersByTime(1000);
  expect(shown()).toEqual(before.toReversed());
});

test('Rows without a price stand last, whichever way a list is sorted', () => {
  const rows = ['0.00', '25.00', '', '10.00'].map((LTP) =>
    Object.assign(new fn_MWData(new fn_Scrip()), { LTP, PercNetChangeRaw: String(-Number(LTP)) }),
  );
  const prices = (column: SortColumn, order: SortOrder) => sorted(rows, column, order).map(({ LTP }) => LTP);
  expect(prices(2, 'ASC')).toEqual(['10.00', '25.00', '0.00', '']);
  expect(prices(2, 'DESC')).toEqual(['25.00', '10.00', '0.00', '']);
  expect(prices(3, 'ASC')).toEqual(['25.00', '10.00', '0.00', '']);
});

describe('A guest', () => {
  const keep = (segment: number, token: string) => addToDeviceList({ MktSegId: segment, Token: token });

  beforeEach(async () => {
    Global.User.QCToken = '';
    Global.User.UserId = '';
    const [abc, omega] = scrips('ABCIND', 'OMEGABNK');
    expect([keep(1, abc!.token), keep(1, omega!.token), keep(5, gold().token)]).toEqual([true, true, true]);
    expect(addToDeviceList({ MktSegId: '1', Token: Number(abc!.token) })).toBe(false);
    await model.Activate();
  });

  test('finds the scrips on the device, and changes them there', async () => {
    expect(shown()).toEqual(['ABCIND', 'OMEGABNK', 'GOLD']);
    expect(desk.broker.received('GetDeviceWatchListDetails')[0]!.text).toMatch(
      /^5015=HTML5\|1=1\$7=\d+\|1=1\$7=\d+\|1=16\$7=\d+\|$/,
    );
    model.deleteItem(rowOf('OMEGABNK'));
    model.Editing.TempMWScripListForReordering();
    model.Editing.ReorderItemTempMWScripList(0, 1);
    await model.Editing.SaveUpdatedprofile();
    expect(shown()).toEqual(['GOLD', 'ABCIND']);
    expect(readDeviceList().map(({ MktSegId }) => MktSegId)).toEqual([5, 1]);
    desk.broker.forget();
    await model.Activate();
    expect(desk.asked).toEqual([]);
  });

  test('whose scrips the broker no longer knows has an empty list, and keeps them', async () => {
    writeDeviceList([{ MktSegId: 1, Token: 999_999 }]);
    const next = new fn_MarketWatchModel(ScenaGlobal.RootScope, model.View);
    await next.Activate();
    expect([next.state, next.MWScripList.length, readDeviceList().length]).toEqual(['shown', 0, 1]);
  });

  test('sees what the broker has made of his scrips overnight, and no other company under their tokens', async () => {
    const [abc, omega] = scrips('ABCIND', 'OMEGABNK');
    const before = [{ ...abc! }, { ...omega! }] as const;
    onTestFinished(() => void [Object.assign(abc!, before[0]), Object.assign(omega!, before[1])]);
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 9 * 3_600_000 });
    onTestFinished(() => void vi.useRealTimers());
    abc!.symbol = 'ABCNEW';
    Object.assign(omega!, { symbol: 'OTHERCO', isin: 'INE999X01011' });
    await model.Activate();
    expect(shown()).toEqual(['ABCNEW', 'GOLD']);
    const { token, symbol, isin } = omega!;
    expect(addToDeviceList({ MktSegId: 1, Token: token, Symbol: symbol, ISIN: isin })).toBe(true);
    await model.Activate();
    expect(shown()).toEqual(['ABCNEW', 'GOLD', 'OTHERCO']);
  });

  test('who logs in sees the client’s lists on the same screen', async () => {
    model.Deactivate();
    logIn();
    await model.Activate();
    expect(shown()).toEqual(['XYZPOWER', 'SURYAENRG', 'ABCIND']);
  });
});
