import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { type PracticeBroker, startBroker } from '../../practice/broker';
import { counterparts } from '../../practice/combined';
import { orders } from '../../practice/services/orders';
import { reply } from '../../practice/types';
import { takeFailures } from '../../tests/setup';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import type { ServiceResponse } from '../Common/service';
import { settings } from '../Common/settings';
import { fn_User } from '../Common/User';
import type { DepositoryAccount } from '../DPGateway/edis';
import { TradingGlobal } from './tradingMethods';

/** Their own requests, against the practice broker. */
const t = TradingGlobal.TradingMethods;
let broker: PracticeBroker;
let keyFolder: string;
let toasts: string[];
let loader: string[];

beforeAll(async () => {
  keyFolder = mkdtempSync(join(tmpdir(), 'practice-'));
  broker = await startBroker({ keyFolder, now: '2026-03-10T10:00:00+05:30' });
  Object.assign(settings, { rsaPublicKey: broker.publicKey });
  Global.URL_TRADINGWCF = `${broker.address}/TradingJSONWCF.svc/`;
  Global.URL_PGDPWCF = `${broker.address}/PGDPJSONWCF.svc/`;
});

function logIn(): void {
  const session = broker.world.startSession(broker.world.accounts[0]!);
  Global.User = Object.assign(new fn_User(), {
    ...{ UserId: 'ASHA01', GroupId: 'HO', UserCode: '1001', GroupCode: '11', ManagerVersion: '10.0.0.5' },
    QCToken: session.token,
    EncryptedQCToken: Global.CommonMethods.EncryptQCToken(session.token),
  });
}

beforeEach(() => {
  logIn();
  toasts = [];
  loader = [];
  Global.isSessionExpired = false;
  Global.IntropSettingDetails = null;
  Global.boolInteropOnOffFlag = undefined;
  Global.ToastMessage = { showToastMessage: (text) => toasts.push(text) };
  ScenaGlobal.Progress = {
    ...ScenaGlobal.Progress,
    showLoader: () => loader.push('shown'),
    hideLoader: () => loader.push('hidden'),
  };
});
afterEach(() => {
  Object.assign(ScenaGlobal, { DevicePlatform: null, isNetworkAvailable: true });
  broker.behaveWell();
  broker.forget();
});
afterAll(async () => {
  Global.User = new fn_User();
  await broker.stop();
  rmSync(keyFolder, { recursive: true });
});

const FAILURES = ['cut', 'error', 'expired', 'offline'] as const;

/** The ways in which no reply comes. */
function breakDown(how: (typeof FAILURES)[number]): void {
  if (how === 'offline') Object.assign(ScenaGlobal, { DevicePlatform: 'Android', isNetworkAvailable: false });
  else broker.behave('*', { answer: how });
}

/** Waits for the one handler that runs. */
function outcome(send: (replied: (reply: ServiceResponse) => void, failed: (why: string) => void) => void) {
  return new Promise<ServiceResponse | string>((resolve) => send(resolve, resolve));
}

test('interoperability settings are loaded once for all who ask, and kept', async () => {
  await Promise.all([t.GetInteropSettings(), t.GetInteropSettings()]);
  expect(Global.boolInteropOnOffFlag).toBe(true);
  await t.GetInteropSettings();
  expect(broker.received('LoadInteropConfiguration').map(({ text }) => text)).toEqual([
    '67=ASHA01|396=HO|5015=HTML5',
  ]);
  expect(toasts).toEqual([]);
});

test('no preferred exchange switches interoperability off without a word', async () => {
  const Table = [{ nInteropPreferredCCL: '-1' }, { nInteropPreferredCCL: -1 }];
  broker.behave('LoadInteropConfiguration', { answer: reply(JSON.stringify({ Table })) });
  await t.GetInteropSettings();
  expect([Global.boolInteropOnOffFlag, toasts, Global.IntropSettingDetails]).toEqual([false, [], Table]);
});

test.each(FAILURES)('settings that do not arrive (%s) let every caller go on without them', async (how) => {
  breakDown(how);
  await Promise.all([t.GetInteropSettings(), t.GetInteropSettings()]);
  expect([Global.boolInteropOnOffFlag, Global.IntropSettingDetails, toasts]).toEqual([false, null, []]);

  broker.behaveWell();
  Object.assign(ScenaGlobal, { DevicePlatform: null });
  await t.GetInteropSettings();
  expect(Global.boolInteropOnOffFlag).toBe(true);
});

test.each([
  ['{"Table":[]}', 0],
  ['{}', 0],
  ['{"Table":{}}', 0],
  ['no JSON', 1],
])('settings that read %s count as none', async (text, failures) => {
  broker.behave('LoadInteropConfiguration', { answer: reply(text) });
  await t.GetInteropSettings();
  expect([Global.boolInteropOnOffFlag, takeFailures().length]).toEqual([false, failures]);
  expect(toasts).toEqual(['Interoperability configuration details not found.']);
});

test('settings of a session that has ended are not handed to the next client', async () => {
  broker.behave('LoadInteropConfiguration', { delay: 50, times: 1 });
  void t.GetInteropSettings();
  await broker.receives('LoadInteropConfiguration');
  Global.User = new fn_User();
  await new Promise((answered) => setTimeout(answered, 100));
  expect([Global.IntropSettingDetails, Global.boolInteropOnOffFlag]).toEqual([null, undefined]);
});

test('a combined position is split into the scrips of its exchanges', async () => {
  const { world } = broker;
  const { positions } = orders(world).books(world.accounts[0]!);
  const [nse, bse] = counterparts(world, world.scrip(1, 1001)!);
  positions.of(nse!, 'D').book('B', 10, 245_000);
  positions.of(bse!, 'D').book('B', 5, 245_000);
  const result = await outcome((replied, failed) =>
    t.GetCombineTokenDetails('0', 521, '1001', '1001', 'D', replied, failed),
  );
  const rows = (result as ServiceResponse).ResponseString.split('$').map((row) => row.split('|'));
  expect(rows.map((row) => [row.length, row[15], row[23]?.split(',')[0]])).toEqual([
    [28, '1', 'NSE'],
    [28, '8', 'BSE'],
  ]);
  expect(broker.received('GetBulkOrderEntryScripCalyrApp')[0]?.text).toBe(
    '64=BulkOrderEntry|5023=0|368=D|67=ASHA01|396=HO|397=1001|5004=11|1=521|7=1001|-1=1001|5016=10.0.0.5|465=6|5015=HTML5',
  );
});

test.each([
  [2, 'OPTIDX', 'NIFTY', /^\d+\.00(#\d+\.00)+$/],
  [13, 'OPTCUR', 'USDINR', /^\d+\.\d{4}(#\d+\.\d{4})+$/],
])('expiry dates and strikes on segment %i: %s %s', async (segment, instrument, symbol, prices) => {
  const expiries = await outcome((replied) =>
    t.GetExpiryDatesAndoptionType(segment, instrument, symbol, replied),
  );
  const [expiry = '', type] = (expiries as ServiceResponse).ResponseString.split('#')[0]!.split('|');
  expect([expiry, type]).toEqual([expect.stringMatching(/^\d\d\w{3}2026$/), 'CE']);
  const strikes = await outcome((replied) =>
    t.GetStrikePriceForSymbol(segment, instrument, symbol, expiry, replied),
  );
  expect((strikes as ServiceResponse).ResponseString).toMatch(prices);
});

async function account(): Promise<DepositoryAccount> {
  const result = (await outcome(t.GetDPDetailsForEDIS)) as ServiceResponse;
  const [first] = JSON.parse(result.ResponseString).Table1.filter(
    (row: { nPriority: number }) => row.nPriority === 1,
  );
  return {
    ...{ ClientBenfId: first.BeneficiaryId, Depository: first.sDepository, DPBankId: first.sDPBankId },
    ...{ URL: `${broker.address}/pages/depository`, ISIN: '', QuantityToHold: '', SecurityDescription: '' },
  };
}

test('a delivery is authorised on the page of the depository and recorded with the broker', async () => {
  Object.assign(Global.User, { DPAutoHold: 'ON', isDPMapped: true });
  const cdsl = await account();
  expect(broker.received('getDPDetailsForEDIS')[0]?.text).toBe('ASHA01|HO|false|false|HTML5|10.0.0.5|true');

  const details = await outcome((replied, failed) =>
    t.FetchEDISDetails(25, 1, '1001', 'CDSL', 1, replied, failed),
  );
  const [scrip] = JSON.parse((details as ServiceResponse).ResponseString).DPDetails;
  expect(loader).toEqual(['shown', 'hidden']);

  const holdings = [
    { sISINCode: scrip.ISIN, nEDISQty: 25, sSecurityDesc: 'A & B' },
    { sISINCode: ' INE2 ', nEDISQty: 5, sSecurityDesc: 'C & D & E' },
  ];
  const address = t.GenerateEDISUrl({ DPDetails: [cdsl] }, 'NSE', 'EQUITIES', 1, holdings);
  const page = await (await fetch(address)).text();
  expect(page).toContain(`<li>A &#38; B (${scrip.ISIN}): 25</li><li>C &#38; D &#38; E (INE2): 5</li>`);
  const [logged] = takeFailures();
  expect(logged?.message).toContain("&ScripDetails-[{ISIN-'");
  expect(logged?.message).not.toContain(Global.User.QCToken);

  const authorised = [
    { sISINCode: scrip.ISIN, Quantity: 25 },
    { sISINCode: 'INE2', Quantity: '5' },
  ];
  const update = await outcome((replied, failed) => t.UpdateEDISDPHolding(authorised, replied, failed));
  expect((update as ServiceResponse).ResponseStatus).toBe(true);
  expect(broker.received('UpdateEDISDPHolding')[0]?.text).toBe(
    `67=ASHA01|396=HO|397=1001|5015=HTML5#${scrip.ISIN}|25$INE2|5`,
  );
});

test('a single delivery is named by the account itself', async () => {
  const one = { ...(await account()), ISIN: 'INE1 ', QuantityToHold: 10, SecurityDescription: 'TCS' };
  const address = t.GenerateEDISUrl({ DPDetails: [one] }, 'NSE', 'EQUITIES', 1);
  const query = Buffer.from(address.split('?enct=')[1]!, 'base64').toString();
  expect(query).toBe(
    `userCode=1001&managerIP=&sessionID=${Global.User.QCToken}&channel=MOB&isin=INE1 &isinName=TCS&exchangeCd=NSE&product=1&instrument=Equity&quantity=10&dpId=088700&clientId=1208870000123456&depository=CDSL&productcode=CALYRA Mobile&MarketSegId=1&ScripDetails=[{ISIN:'INE1',Quantity:10,ISINName:'TCS'}]&userId=ASHA01&groupId=HO`,
  );
  expect(takeFailures()).toHaveLength(1);
  expect(t.GenerateEDISUrl({ DPDetails: [] }, 'NSE', 'EQUITIES', 1)).toBe('');
  expect(takeFailures()).toMatchObject([{ message: 'Exception: No depository account' }]);
});

test.each(FAILURES)('whoever waits for the depository learns of a failure: %s', async (how) => {
  breakDown(how);
  const why = how === 'cut' || how === 'error' ? 'failed' : how;
  const holdings = [{ sISINCode: 'INE1', Quantity: 1 }];
  expect(
    await Promise.all([
      outcome((replied, failed) => t.FetchEDISDetails(25, 1, '1001', 'CDSL', 1, replied, failed)),
      outcome(t.GetDPDetailsForEDIS),
      outcome((replied, failed) => t.UpdateEDISDPHolding(holdings, replied, failed)),
      outcome((replied, failed) => t.GetCombineTokenDetails(0, 521, '1', '1', 'D', replied, failed)),
    ]),
  ).toEqual([why, why, why, why]);
  expect(loader).toEqual(['shown', 'hidden']);
});

test.each([
  ['12088700#00123456', 'CDSL', '088700', '1208870000123456'],
  ['1208#00123456', 'CDSL', '001208', '120800123456'],
  ['IN300476#10234567', 'NSDL', 'IN300476', '10234567'],
  ['10234567', 'NSDL', '', '10234567'],
  ['10234567', 'CDSL', '000000', '10234567'],
  [undefined, 'CDSL', 0, 0],
])('account %s at %s', (beneficiary, depository, dpId, clientId) => {
  expect(t.FindDPAndClientID(beneficiary, depository)).toEqual([dpId, clientId]);
});

test.each([
  ['a new delivery sell', {}, [true, 25]],
  ['more shares than before', { modify: true, old: '100', quantity: '150' }, [true, 50]],
  ['fewer shares than before', { modify: true, old: '150', quantity: '100' }, [false, 0]],
  ['the same shares at another price', { modify: true, old: '100', quantity: '100' }, [true, 0]],
  ['a future that is sold under the same name', { segment: 2 }, [false, 0]],
  ['an intraday sell', { product: 'MARGIN' }, [false, 0]],
  ['a buy', { operation: 'BUY' }, [false, 0]],
  ['a power of attorney', { attorney: true }, [false, 0]],
  ['a bank that needs none', { bank: 'SIB' }, [false, 0]],
  ['no depository account', { bank: undefined }, [false, 0]],
] as const)('authorisation for %s', (_, given, needed) => {
  const order = {
    ...{ segment: 1, product: 'DELIVERY', operation: 'SELL', modify: false, old: '', quantity: '25' },
    ...{ attorney: false, bank: 'HDF' as string | undefined, ...given },
  };
  Object.assign(Global.User, { DPDetails: [{ DPBankId: order.bank }], UserPOA: order.attorney });
  expect(
    t.CheckForEDISFlag(
      order.segment,
      order.product,
      order.operation,
      order.modify,
      order.old,
      order.quantity,
    ),
  ).toEqual(needed);
});
