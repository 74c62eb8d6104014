import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { type PracticeBroker, startBroker } from '../../../practice/broker';
import { methods } from '../../../practice/services/plans';
import { type Account, refusal, reply, type ServiceMethod } from '../../../practice/types';
import { inIndia } from '../../Common/dates';
import { encryptSessionToken } from '../../Common/encryption';
import { storeIn } from '../../Common/fixture';
import { Global } from '../../Common/Global';
import { fn_HashTable } from '../../Common/HashTable';
import { settings } from '../../Common/settings';
import type { PopupService, ScreenScope } from '../../framework/types';
import { fn_SysOrderBookViewModel, REQUEST_DATE } from './book';
import { fn_EQSipOrderEntryViewModel } from './form';
import { savePlan } from './savePlan';
import { findScrips, labelOf } from './scrips';
import { loadTables } from './service';

let broker: PracticeBroker;
const zone = process.env.TZ;
const scope = { refresh() {}, after() {} } as unknown as ScreenScope;

beforeAll(async () => {
  storeIn(new Map());
  broker = await startBroker();
  // no client saves as quickly as these tests
  broker.copies.treat('taken');
  settings.rsaPublicKey = broker.publicKey;
  Global.URL_EQSIPWCF = `${broker.address}/EQSIPJSONWCF.svc/`;
  Global.URL_TRADINGWCF = `${broker.address}/TradingJSONWCF.svc/`;
  const LoginAllowed = new fn_HashTable<string>();
  LoginAllowed.Add('1', 'ON');
  Global.ExchManager = { LoginAllowed } as never;
  Global.Popup = {
    showAlert: (_title: unknown, text: unknown) => told.push(text),
  } as unknown as PopupService;
});
afterEach(() => {
  process.env.TZ = zone;
  vi.useRealTimers();
});
afterAll(() => broker.stop());
const told: unknown[] = [];

interface Kind {
  frequency: string;
  option?: string;
  choose?(form: fn_EQSipOrderEntryViewModel): void;
  /** What the client reads. */
  review: string;
  buysOn(day: number, weekday: number): boolean;
}

const KINDS: readonly Kind[] = [
  { frequency: '1', review: 'Daily', buysOn: (_, weekday) => weekday > 0 && weekday < 6 },
  {
    frequency: '2',
    choose: (form) => Object.assign(form, { SelectedFrequencyDay: '4' }),
    review: 'Weekly, Thursday',
    buysOn: (_, weekday) => weekday === 4,
  },
  {
    frequency: '3',
    choose: (form) => Object.assign(form, { SelectedFrequencyDate: '14' }),
    review: 'Fortnightly, 14',
    buysOn: (day) => day === 14 || day === 28,
  },
  {
    frequency: '4',
    option: '1',
    choose: (form) => Object.assign(form, { SelectedFrequencyDay: '5', SelectedFrequencyEvery: '4' }),
    review: 'Monthly, Specific days, Fourth Friday',
    buysOn: (day, weekday) => weekday === 5 && Math.ceil(day / 7) === 4,
  },
  {
    frequency: '4',
    option: '2',
    choose: (form) => Object.assign(form, { SelectedFrequencyDate: '1' }),
    review: 'Monthly, Specific date, 1',
    buysOn: (day) => day === 1,
  },
  { frequency: '4', option: '3', review: 'Monthly, All dates', buysOn: () => true },
];

function logIn(): void {
  const { world } = broker;
  const [account] = world.accounts as [Account];
  const { token } = world.startSession(account);
  const EncryptedQCToken = encryptSessionToken(token);
  Object.assign(Global.User, { UserId: account.userId, QCToken: token, EncryptedQCToken });
}

async function fill(form: fn_EQSipOrderEntryViewModel, scrip = 'ABCIND:EQ'): Promise<void> {
  await form.Init();
  form.SelScripName = scrip;
  form.typed();
  await vi.waitFor(() => expect(form.SelScrip && labelOf(form.SelScrip)).toBe(scrip));
  Object.assign(form, { SelQuantity: '1', NoOfInstallments: '60' });
}

async function save(form: fn_EQSipOrderEntryViewModel, kind: Kind): Promise<string> {
  if (form.SelectedFrequency !== kind.frequency) {
    form.SelectedFrequency = kind.frequency;
    await form.OnFrequencyChange();
  }
  if (kind.option) form.SelectedFrequencySpecific = kind.option;
  kind.choose?.(form);
  form.SubmitOrder();
  expect(form.faults).toEqual({});
  const review = Object.fromEntries(form.review);
  form.Confirm();
  await vi.waitFor(() => expect([form.step, told]).toEqual(['done', []]));
  return ['Frequency', 'Days', 'Every', 'Date'].flatMap((name) => review[name] ?? []).join(', ');
}

/** Days at which months and years turn, also where India is a day ahead. */
const EVENINGS = ['2026-12-31T20:30:00Z', '2027-01-31T12:00:00Z', '2028-02-28T19:00:00Z'];

test.each(
  EVENINGS.flatMap((now) =>
    ['Asia/Kolkata', 'America/New_York', 'Pacific/Auckland'].map((place) => [now, place] as const),
  ),
)(
  'At %s in %s each plan buys on the days of its review, also one that was another kind before',
  async (now, place) => {
    process.env.TZ = place;
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(now) });
    broker.setTime(now);
    logIn();
    const plans = new Map<string, Kind>();
    for (const [at, kind] of KINDS.entries())
      for (const before of [undefined, KINDS[(at + 1) % KINDS.length]!, KINDS[(at + 4) % KINDS.length]!]) {
        const form = new fn_EQSipOrderEntryViewModel(scope);
        await fill(form);
        const earliest = form.StartDate!;
        // only a plan that has not begun can become another one
        if (before)
          form.StartDate = new Date(earliest.getFullYear(), earliest.getMonth(), earliest.getDate() + 2);
        let review = await save(form, before ?? kind);
        const id = /P\d+/.exec(form.told)![0];
        if (before) {
          const change = new fn_EQSipOrderEntryViewModel(scope, id);
          await change.Init();
          review = await save(change, kind);
        }
        expect(review).toBe(kind.review);
        plans.set(id, kind);
      }
    const book = new fn_SysOrderBookViewModel(scope);
    book.showRequested();
    await book.DisplayOrderBook();
    expect(book.List.rows.map(({ sSIPId }) => sSIPId)).toEqual(expect.arrayContaining([...plans.keys()]));

    const today = inIndia();
    const tomorrow = Date.UTC(today.getFullYear(), today.getMonth(), today.getDate() + 1);
    broker.setTime(Date.parse(now) + 65 * 86_400_000);
    for (const [id, kind] of plans) {
      const tables = await loadTables('GetSystematicDetailedOrderBook', [['planId', id]]);
      const bought = tables![1]!.map((row) => row[6]!);
      const expected: string[] = [];
      const start = book.List.rows.find(({ sSIPId }) => sSIPId === id)!.dtFrequencyStartDate;
      const [day = 0, month = 0, year = 0] = start.split('-').map(Number);
      // the practice broker buys at midnight: that of today has passed
      const first = Math.max(Date.UTC(year, month - 1, day), tomorrow);
      for (let at = first; expected.length < bought.length; at += 86_400_000) {
        const date = new Date(at);
        if (kind.buysOn(date.getUTCDate(), date.getUTCDay()))
          expected.push(date.toISOString().slice(0, 10).split('-').reverse().join('-'));
      }
      expect([id, kind.review, bought.length > 0, bought]).toEqual([id, kind.review, true, expected]);
    }
  },
);

test('Who has left his plans before they came finds his new plan among them all the same', async () => {
  logIn();
  const [left, back] = [new fn_SysOrderBookViewModel(scope), new fn_SysOrderBookViewModel(scope)];
  left.showRequested();
  back.showRequested();
  await back.FillDetails(left);
  expect(back.searched.reqDateOrNextDate).toBe(REQUEST_DATE);
});

test('Without an answer nobody says that a plan buys on other days now; a daily plan waits for none', async () => {
  broker.setTime(null);
  logIn();
  const form = new fn_EQSipOrderEntryViewModel(scope);
  broker.behave('GetFrequencyDetails', { answer: refusal('No such days'), times: 1 });
  await fill(form);
  expect([form.state, form.SelectedFrequency, form.daysState]).toEqual(['ready', '1', 'ready']);
  form.StartDate = new Date(Date.now() + 3 * 86_400_000);
  await save(form, KINDS[3]!);

  const change = new fn_EQSipOrderEntryViewModel(scope, /P\d+/.exec(form.told)![0]);
  await change.Init();
  change.SelectedFrequencySpecific = '3';
  change.SubmitOrder();
  broker.behave('SaveEQSIPOrderDetails', { answer: 'error', times: 1 });
  change.Confirm();
  await vi.waitFor(() => expect(change.step).toBe('unknown'));
});

test('Who confirms before his other plans have come hears that a lost answer has saved his', async () => {
  logIn();
  const form = new fn_EQSipOrderEntryViewModel(scope);
  await fill(form);
  form.StartDate = new Date(Date.now() + 3 * 86_400_000);
  let comes = () => {};
  const late = new Promise<void>((go) => {
    comes = go;
  });
  const answer: ServiceMethod = async (call) => {
    const others = await methods['EQSIPJSONWCF.svc/GetSystematicOrderBook']!(call);
    await late;
    return others;
  };
  broker.behave('GetSystematicOrderBook', { answer, times: 1 });
  broker.forget();
  form.SubmitOrder();
  await broker.receives('GetSystematicOrderBook');
  broker.behave('SaveEQSIPOrderDetails', { answer: 'lost', times: 1 });
  form.Confirm();
  await broker.receives('SaveEQSIPOrderDetails');
  comes();
  await expect.poll(() => [form.step, form.told]).toEqual(['done', 'Your plan was saved.']);
});

test('A change that has arrived is told as saved, also when its answer was lost and the record keeps fewer days', async () => {
  logIn();
  const form = new fn_EQSipOrderEntryViewModel(scope);
  await fill(form);
  form.StartDate = new Date(Date.now() + 3 * 86_400_000);
  await save(form, KINDS[2]!);
  const change = new fn_EQSipOrderEntryViewModel(scope, /P\d+/.exec(form.told)![0]);
  await change.Init();
  change.SelectedFrequency = '2';
  await change.OnFrequencyChange();
  KINDS[1]!.choose!(change);
  change.SubmitOrder();
  broker.behave('SaveEQSIPOrderDetails', { answer: 'lost', times: 1 });
  change.Confirm();
  await vi.waitFor(() => expect([change.step, change.told]).toEqual(['done', 'Your plan was saved.']));
});

test('A plan for a bond that was saved meanwhile is not the lost one for its share', async () => {
  logIn();
  const share = new fn_EQSipOrderEntryViewModel(scope);
  await fill(share, 'LOTUSPHRM:EQ');
  share.SubmitOrder();
  await vi.waitFor(() => expect(share['before'].plans).toBeDefined());
  broker.forget();
  broker.behave('SaveEQSIPOrderDetails', { answer: 'cut', times: 1 });
  share.Confirm();
  await broker.receives('SaveEQSIPOrderDetails');
  const bond = (await findScrips('1', 'LOTUSPHRM'))!.find(({ Series }) => Series === 'N5')!;
  expect(await savePlan({ ...share.attempt!.terms, scrip: bond }, {})).toMatchObject({ end: 'done' });
  await vi.waitFor(() => expect(share.step).toBe('unknown'), 6000);
});

test('A plan keeps its date when it is changed, also one that is offered no more', async () => {
  logIn();
  const form = new fn_EQSipOrderEntryViewModel(scope);
  await fill(form);
  form.StartDate = new Date(Date.now() + 3 * 86_400_000);
  await save(form, KINDS[4]!);
  const days = ['1|Monday', '1|First', '5,10,15'].map((row) => `header*$*${row}`).join('*#*');
  broker.behave('GetFrequencyDetails', { answer: reply(days), times: 1 });
  const change = new fn_EQSipOrderEntryViewModel(scope, /P\d+/.exec(form.told)![0]);
  await change.Init();
  change.SelQuantity = '2';
  expect(await save(change, { ...KINDS[4]!, choose: () => {} })).toBe('Monthly, Specific date, 1');
});
