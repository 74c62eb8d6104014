import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { takeFailures } from '../../tests/setup';
import type { Ending } from '../Common/attempt';
import { storeIn } from '../Common/fixture';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { fn_User } from '../Common/User';
import { useDevice } from '../device';
import { FakeDevice } from '../device/fake';
import { type BankingOption, fn_ToBrokerAccountViewModel, RELEASE } from './toBrokerAccount';

/** One client, one product, one bank with one route. */
interface World {
  product: string;
  bank: string;
  /** Bank id, mapped id, agency and whether only own accounts may pay. */
  route: string;
  accounts: string[];
  settings: Record<number, string>;
  /** Of the other methods. */
  answers: Record<string, { ResponseStatus: boolean; ResponseString: string } | 'lost'>;
}

let world: World;
let phone: FakeDevice;
let asked: [method: string, request: string][];
let endings: Ending[];

const SETTINGS = [
  'ON',
  '15',
  '50',
  'Too little',
  '10.5',
  'ON',
  'https://pay.example/',
  '',
  'ON',
  '',
  'ON',
  'True',
];

function tables(): Record<string, object | string> {
  const { product, bank, route, accounts, settings } = world;
  const sBankId = `${bank}#^#${route}`;
  return {
    GetActiveBanks: 'HDF|HDFC Bank$UPIHDF|UPI#Own accounts only',
    GetToBrokerAccountProductList: {
      Table: [
        { sProductId: 0, sProductName: 'Select Product' },
        { sProductId: 8, sProductName: product },
      ],
      Table1: SETTINGS.map((Value, at) => ({ Value: settings[at] ?? Value })),
      UPIDetails: [{ Name: 'UPI - ATOM', sBankId, sProductId: '8' }],
    },
    GetBankListForSelectedProduct: {
      Table1: [
        { sBankName: 'Select Bank', sMasterBankId: 'Select Bank' },
        { sBankName: 'Omega Bank', sMasterBankId: bank },
      ],
      Table2: [{ PGDefaultBank: `${bank}|2002|7` }],
    },
    GetGatewayListForSelectedProduct: { Table1: [{ sBankName: 'Cards', sBankId }] },
    GetMappedBankListForSelectedBank: { Table1: [{ sBankName: 'Direct', sBankId }] },
    GetBankAccountList: {
      Table1: accounts.map((sAccountNo) => ({
        sAccountNo,
        sAccountNoCustId: `${sAccountNo}#^#C${sAccountNo}`,
      })),
    },
    GetBalanceForSelectedProduct: '0|10|10|0',
    GetBrokerCode: 'MRV01',
  };
}

beforeEach(() => {
  world = {
    product: 'Funds & more',
    bank: 'OMG',
    route: 'OMEGA#^#1-22-3#^#MORVANE SEC LTD#^#1#^#5',
    accounts: ['Select Bank Account', '2001', '2002'],
    settings: {},
    answers: {},
  };
  phone = new FakeDevice();
  useDevice(phone);
  asked = [];
  endings = [];
  Global.User = Object.assign(new fn_User(), {
    UserId: `ASHA${Math.random()}`,
    GroupId: 'HO',
    ManagerIP: '10.1',
  });
  Global.dConfigMaster = {};
  ScenaGlobal.SafeStorage = { getObject: () => null, setObject() {}, remove() {} } as never;
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    const method = address.split('/').pop()!;
    asked.push([method, JSON.parse(body).strRequest]);
    const answer = world.answers[method];
    if (answer === 'lost') throw new Error('No network');
    const known = tables()[method] ?? '';
    const ResponseString = typeof known === 'string' ? known : JSON.stringify(known);
    return Response.json(answer ?? { ResponseStatus: true, ResponseString });
  });
});
afterEach(() => {
  for (const window of phone.windows) window.close();
});

const settled = () => new Promise((done) => setTimeout(done, 20));

async function fill(amount: string, option: BankingOption = 'NB') {
  const form = new fn_ToBrokerAccountViewModel(
    () => {},
    (_payment, ending) => endings.push(ending),
  );
  form.Initialize();
  await settled();
  form.BankingOptionClicked(option);
  await settled();
  form.AmountEntered = amount;
  if (option === 'UP') form.UPIID = 'a&b@bank';
  return form;
}

const page = () => new URL(phone.windows.at(-1)!.address);

test('The address of a payment says what the client has chosen, in the order that the page expects', async () => {
  (await fill('1,00,000')).SubmitClick();
  expect(page().origin + page().pathname).toBe('https://pay.example/PaymentGateway/ProcessSendData.aspx');
  expect([...page().searchParams]).toEqual([
    ['BankID', 'OMEGA'],
    ['AgencyID', 'MORVANE,SEC LTD'],
    ['ProductId', '8'],
    ['ProductName', 'Funds & more'],
    ['Amount', '100000'],
    ['BankGroupId', '5'],
    ['UserID', Global.User.UserId],
    ['UserGroupID', 'HO'],
    ['Product', 'MutualFund'],
    ['ManagerId', '10.1'],
    ['BankAcctNo', '2002'],
    ['BlockThirdParty', '1'],
    ['BankBrokerCode', ''],
    ['AccCustid', 'C2002'],
    ['MappedBankId', '22'],
    ['HoldRelease', 'HOLD'],
  ]);
});

const route = (bankId: string, own = '1') => ({ route: `${bankId}#^#M#^#A#^#${own}#^#5` });

test.each<[string, Partial<World>, BankingOption, string, Record<string, string | null>]>([
  ['a charge, in whole paise', route('ATOMPG'), 'NB', '1000.05', { Amount: '1010.55' }],
  [
    'a charge that is no whole number of paise',
    { ...route('ATOMPG'), settings: { 4: '11.805' } },
    'NB',
    '1000',
    { Amount: '1011.81' },
  ],
  [
    'a charge for a card too',
    route('BILL', '0'),
    'DC',
    '100',
    { Amount: '110.5', BankAcctNo: '0', AccCustid: '' },
  ],
  [
    'no charge that the server adds by itself',
    { ...route('ATOMPG'), settings: { 5: 'OFF' } },
    'NB',
    '70',
    { Amount: '70' },
  ],
  [
    'any account, where the bank asks for none',
    route('OMEGA', '0'),
    'NB',
    '5',
    { BankAcctNo: '', AccCustid: '' },
  ],
  [
    'a UPI id that is one value',
    route('UPI', '0'),
    'UP',
    '50',
    { UPIID: 'a&b@bank', BlockThirdParty: '1', BankAcctNo: '2002' },
  ],
  [
    'no sum, where the bank holds what is needed',
    { ...route('CBIHOLD'), bank: 'CBIHOLD' },
    'NB',
    '500',
    { Amount: '0', HoldRelease: 'HOLD' },
  ],
  ['the code of the broker at the bank', route('BOMHOLD'), 'NB', '5', { BankBrokerCode: 'MRV01' }],
])('A payment with %s', async (_, changes, option, amount, expected) => {
  Object.assign(world, changes);
  const form = await fill(amount, option);
  form.SubmitClick();
  expect(form.faults).toEqual({});
  const { searchParams } = page();
  expect(Object.fromEntries(Object.keys(expected).map((name) => [name, searchParams.get(name)]))).toEqual(
    expected,
  );
});

test.each<[string, Partial<World>, BankingOption, object]>([
  ['', {}, 'NB', { amount: 'Please enter valid Amount' }],
  ['1,00', {}, 'NB', { amount: 'Please enter valid Amount' }],
  ['5.005', {}, 'NB', { amount: 'Please enter valid Amount' }],
  ['9999999.99', {}, 'NB', { amount: 'Please enter Amount between 0 to 9999999.99' }],
  ['49.99', {}, 'UP', { amount: 'The minimum amount can be transferred is Rs.50' }],
  ['49.99', route('ATOMPGDC'), 'DC', { amount: 'Too little' }],
  [
    '5',
    { accounts: ['Select Bank Account'] },
    'NB',
    { account: 'Bank account does not exist for selected bank' },
  ],
  ['5', { accounts: ['1', '2'] }, 'NB', { account: 'Please select the Bank Account number' }],
  ['5', route('HDFCS2S', '0'), 'NB', { bank: 'Customer Id for the selected Bank Account is blank' }],
  ['5', { settings: { 6: '' } }, 'NB', { product: 'No payments can be made for this product now' }],
  [
    '5',
    { ...route('BOMHOLD'), answers: { GetBrokerCode: { ResponseStatus: false, ResponseString: '' } } },
    'NB',
    { bank: 'Broker Code is mandatory for Bank of Maharashtra transactions' },
  ],
])('"%s" is not paid: %j %s', async (amount, changes, option, faults) => {
  Object.assign(world, changes);
  const form = await fill(amount, option);
  form.SubmitClick();
  expect([form.faults, phone.windows]).toEqual([faults, []]);
});

test.each([
  [['1', '2'], 'Please select bank account'],
  [['Select Bank Account'], 'Bank account does not exist for selected bank'],
])('Who asks for his balance with the accounts %j reads why there is none', async (accounts, note) => {
  Object.assign(world, route('BOB'), { accounts });
  const form = await fill('5');
  await form.GetBalanceDetails();
  expect([form.Balance.note, asked.filter(([method]) => method === 'GetBalanceForSelectedProduct')]).toEqual([
    note,
    [],
  ]);
});

test.each<[string, BankingOption, boolean]>([
  ['OMEGA', 'NB', true],
  ['SIBHOLD', 'NB', false],
  ['SIBHOLD', 'DC', true],
  ['OMEGA', 'UP', false],
])(
  'With the bank %s, by %s, the client is shown which banks there are: %s',
  async (bank, option, isOffered) => {
    Object.assign(world, route(bank));
    expect((await fill('5', option)).ShowBanksAvailableList).toBe(isOffered);
  },
);

test('A release that was chosen for one bank is none for the next', async () => {
  Object.assign(world, route('UBIHOLD'));
  const form = await fill('5');
  form.ModeOption = RELEASE;
  Object.assign(world, route('OMEGA'));
  form.PGBankList.picked = form.PGBankList.rows[0]!;
  form.SubmitClick();
  expect(phone.windows).toEqual([]);
  await settled();
  form.SubmitClick();
  expect(page().searchParams.get('HoldRelease')).toBe('HOLD');
});

test.each<[string, string, World['answers'], Ending['end'] | undefined, number]>([
  [
    'which the server has refused',
    'INGHOLD',
    { ValidateReleaseTransaction: { ResponseStatus: false, ResponseString: 'No' } },
    'refused',
    0,
  ],
  ['which the server has looked at', 'INGHOLD', {}, 'unknown', 1],
  ['without an answer of the server', 'INDIAN', { ValidateReleaseTransaction: 'lost' }, 'refused', 0],
])('A release %s', async (_, bank, answers, end, opened) => {
  Object.assign(world, route(bank), { answers });
  const form = await fill('5');
  form.ModeOption = RELEASE;
  form.SubmitClick();
  form.SubmitClick();
  await settled();
  expect([endings.map((each) => each.end), phone.outside.length]).toEqual([[end], opened]);
  expect(asked.filter(([method]) => method === 'ValidateReleaseTransaction')).toHaveLength(1);
});

test('Without an answer the broker is asked for the payments since this one left, by the days of India', async () => {
  vi.stubEnv('TZ', 'America/New_York');
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-04-01T23:59:50+05:30') });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
  });
  const showConfirm = (_title: unknown, _text: unknown, yes: () => void) => {
    yes();
    return { closed: Promise.resolve() };
  };
  Global.Popup = { showConfirm } as never;
  Object.assign(world, route('BOB'), { answers: { TBABOBTransaction: 'lost' } });
  (await fill('5')).SubmitClick();
  vi.setSystemTime(new Date('2026-04-02T00:00:35+05:30'));
  await settled();
  const reports = asked.filter(([method]) => method === 'GetFundsReport').map(([, request]) => request);
  expect(reports).toEqual([expect.stringContaining('|04:01:2026|04:02:2026|')]);
});

test.each([
  ['HO ASHA01', 'HO', 1],
  ['HO ASHA01', 'BRANCH', 0],
  // as it was kept before
  ['ASHA01', 'BRANCH', 1],
])(
  'A payment without an answer, kept for %s, asks ASHA01 of %s before the next one',
  async (name, GroupId, asks) => {
    const before = { total: 300_00, source: 'Omega Bank', at: Date.now() };
    storeIn(new Map([[`${name}_UnclearPayment`, JSON.stringify(before)]]));
    Object.assign(Global.User, { UserId: 'ASHA01', GroupId });
    const questions: string[] = [];
    const showConfirm = (_title: unknown, text: string) => {
      questions.push(text);
      return { closed: Promise.resolve() };
    };
    Global.Popup = { showConfirm } as never;
    (await fill('100')).SubmitClick();
    expect(questions).toEqual(Array(asks).fill(expect.stringContaining('₹300.00 from Omega Bank')));
    expect(phone.windows).toHaveLength(1 - asks);
  },
);

test.each([
  ['Your transaction is under process', 1],
  ['The amount is being processed by your bank', 1],
  ['Awaiting confirmation', 1],
  ['Your payment was processed successfully', 0],
  ['Transaction failed', 0],
])('After "%s" of his bank a client is asked %s times before he pays again', async (said, asks) => {
  storeIn(new Map());
  const showConfirm = vi.fn(() => ({ closed: Promise.resolve() }));
  Global.Popup = { showConfirm } as never;
  const form = await fill('100');
  form.SubmitClick();
  phone.windows[0]!.answer = () => said;
  await expect.poll(() => endings).toEqual([{ end: 'done', text: said }]);
  form.AmountEntered = '100';
  form.SubmitClick();
  expect(showConfirm).toHaveBeenCalledTimes(asks);
});

test('An answer that cannot be read tells the log nothing of the accounts in it', async () => {
  world.answers = {
    GetBankAccountList: { ResponseStatus: true, ResponseString: '50100012345678 is no JSON' },
  };
  const form = await fill('5');
  expect(form.BankAccList.state).toBe('failed');
  expect(JSON.stringify(takeFailures())).not.toContain('5010');
});
