import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type PracticeBroker, startBroker } from '../../../practice/broker';
import type { ReplyHandler } from '../../Common/CommonMethods';
import { encryptSessionToken } from '../../Common/encryption';
import { Global } from '../../Common/Global';
import type { ServiceResponse } from '../../Common/service';
import { settings } from '../../Common/settings';
import { fn_User } from '../../Common/User';
import { fn_DisplayPreference, fn_FillUserPreference } from './orderPreferences';
import { type QuotedContract, SetPreferences } from './preferredQuantity';
import {
  askExpiries,
  askSeries,
  askStrikes,
  FetchSPOSStatusForMCXSXEQ,
  FillExpDateNOptionType,
  FillSeries,
  FillStrikePrice,
} from './scripLookup';

let broker: PracticeBroker;
let keyFolder: string;
const services = [Global.URL_TRADINGWCF, Global.URL_TESSVALWCF] as const;

beforeAll(async () => {
  keyFolder = mkdtempSync(join(tmpdir(), 'exchange-'));
  broker = await startBroker({ now: '2026-03-10T10:00:00+05:30', keyFolder });
  Global.URL_TRADINGWCF = `${broker.address}/TradingJSONWCF.svc/`;
  Global.URL_TESSVALWCF = `${broker.address}/TessvalJSONWCF.svc/`;
  settings.rsaPublicKey = broker.publicKey;
  const { token } = broker.world.startSession(broker.world.accounts[0]!);
  Global.User = Object.assign(new fn_User(), {
    QCToken: token,
    EncryptedQCToken: encryptSessionToken(token),
  });
});
afterAll(async () => {
  [Global.URL_TRADINGWCF, Global.URL_TESSVALWCF] = services;
  await broker.stop();
  rmSync(keyFolder, { recursive: true });
});

const answer = (ask: (replied: ReplyHandler) => void) => new Promise<ServiceResponse>(ask);
const lastCall = () => broker.received().at(-1);

test('a contract is found field by field', async () => {
  const series = await answer((replied) => askSeries('NSE', 1, 'EQUITIES', 'ABCIND', replied));
  expect(FillSeries(series)).toEqual(['EQ']);
  expect(lastCall()).toMatchObject({
    method: 'LoadScripSeries',
    text: '5015=HTML5|1=1|43=EQUITIES|31=ABCIND',
  });

  const dates = await answer((replied) => askExpiries('NSE', 2, 'OPTSTK', 'ABCIND', replied));
  const { ED: expiries, OT: optionTypes } = FillExpDateNOptionType(dates);
  expect(optionTypes).toEqual(['CE', 'PE']);
  expect(new Set(expiries).size).toBe(2);

  const strikes = await answer((replied) => askStrikes('NSE', 2, 'OPTSTK', 'ABCIND', expiries[0]!, replied));
  expect(FillStrikePrice(strikes)).toHaveLength(9);
  expect(lastCall()?.text).toBe(`5015=HTML5|1=2|43=OPTSTK|31=ABCIND|33=${expiries[0]}`);
});

test('whoever waits hears of a failure too', async () => {
  const takeBack = broker.behave('GetSPOSStatusForMCXSXEQ', { answer: 'error' });
  const outcome = await new Promise((settle) => FetchSPOSStatusForMCXSXEQ(512, '15001', settle, settle));
  takeBack();
  expect(outcome).toBe('failed');
  expect(lastCall()?.text).toBe(`5015=HTML5|4=${Global.User.QCToken}|5026=512|7=15001`);
});

test('the fuller form of the preferences has a table for each kind', () => {
  const tables = { Table: [{ nUseThousandSep: 1 }], Table2: [{ nMktSegmentId: 1, sPrefType: 'USER' }] };
  const reply = { ResponseStatus: false, ResponseString: JSON.stringify(tables) } as ServiceResponse;
  fn_DisplayPreference(reply);
  expect(Global.User.OrderPrefDic).toBeUndefined();
  fn_DisplayPreference({ ...reply, ResponseStatus: true });
  expect(Global.User.GeneralPrefDetails).toEqual(tables.Table);
  expect(Global.User.OrderPrefDic?.getItem('1')).toEqual(tables.Table2[0]);
  Object.assign(Global.User, { GeneralPrefDetails: undefined, OrderPrefDic: undefined });
});

test('preferences arrive by segment, and propose quantities', async () => {
  const contract: QuotedContract = {
    segmentId: 2,
    instrument: 'OPTSTK',
    symbol: 'ABCIND',
    series: '',
    expiry: '',
    strike: '',
    optionType: 'CE',
    marketLot: 250,
    last: '0.00',
    close: '40',
    buyQuantity: '500',
    sellQuantity: '',
  };
  expect(await SetPreferences(contract, 'BUY', 2)).toBe(0);

  fn_FillUserPreference();
  await expect.poll(() => Global.User.OrderPrefDic?.getItem(2)).toMatchObject({ nQtyForOptions: 1 });
  expect(Global.User.MarketWatchPerfDetails).toEqual([{ nDefaultProfileId: '100' }]);

  Object.assign(Global.User.OrderPrefDic!.getItem(2)!, { nQtyForOptions: 3 });
  expect(await SetPreferences(contract, 'BUY', 2)).toBe(750);
  Object.assign(Global.User.OrderPrefDic!.getItem(2)!, { nQtyForOptions: 25_000 });
  expect(await SetPreferences(contract, 'BUY', 3)).toBe(500);
  expect(await SetPreferences(contract, 'SELL', 1)).toBe(500);
  expect(await SetPreferences(contract, 'BUY', 1)).toBe(0);

  Object.assign(Global.User.OrderPrefDic!.getItem(5)!, { nQtyForFutures: 100_000 });
  const gold = {
    ...contract,
    segmentId: '5',
    instrument: 'FUTCOM',
    symbol: 'GOLD',
    marketLot: 10,
    last: 500,
  };
  expect(await SetPreferences(gold, 'BUY', 3)).toBe(20);
});

test('preferences that come late are not those of the next client', async () => {
  const first = Global.User;
  broker.behave('GetUserPreferencesForApp', { delay: 50, times: 1 });
  fn_FillUserPreference();
  await broker.receives('GetUserPreferencesForApp');
  Global.User = new fn_User();
  await new Promise((settle) => setTimeout(settle, 150));
  expect(Global.User.OrderPrefDic).toBeUndefined();
  Global.User = first;
});
