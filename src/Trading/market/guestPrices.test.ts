import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { fn_User } from '../../Common/User';
import { useDevice } from '../../device';
import { FakeDevice } from '../../device/fake';
import { fn_Scrip, scripKey } from '../scrips/scrip';
import type { FollowedScrip } from '../watchlist/priceRows';
import { followQuotes, stopGuestPrices } from './guestPrices';

const phone = new FakeDevice();
/** What was asked for, and who waits for an answer of the vendors. */
let asked: string[];
let waiting: (() => void)[];
let told: string[];

const PRICE = { response: { data: { getquotedetailslist: { getquotedetails: { Price: '101.5' } } } } };

beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
  waiting = [];
  told = [];
  phone.get = (address) => {
    asked.push(address.split('/')[0]!);
    return new Promise((answer) => waiting.push(() => answer({ status: 200, content: PRICE })));
  };
  useDevice(phone);
  const broker = async () => void asked.push('broker');
  ScenaGlobal.MarketDataService = { sendTouchLineRequest: broker, sendIndexInfoRequest: broker } as never;
  Global.User = new fn_User();
  Global.dConfigMaster['AUTOREFRESH_TIMER_VALUE'] = '5000';
  Object.assign(Global, {
    CMOTApiBaseURL: 'first/',
    CMOTBcastInterval: '5000',
    AccordAllowed: true,
    AccordApiDERVBaseURL: 'second/',
    AccordApiCOMMBaseURL: 'second/',
    AccordApiCompanyBaseURL: 'second/',
  });
  const token = Global.pubsub.subscribe('MTLRES', (_, { Scrip, LTP }) => told.push(`${Scrip?.Token} ${LTP}`));
  return () => Global.pubsub.unsubscribe(token);
});

afterEach(() => {
  stopGuestPrices();
  vi.useRealTimers();
});

const followed = (segment: number, codes: object, about: Partial<fn_Scrip> = {}): FollowedScrip => ({
  ...scripKey(segment, '22'),
  ...codes,
  scrip: Object.assign(new fn_Scrip(), about),
});
const SHARE = followed(1, { CMOTCode: '476' });
const settled = async () => {
  await vi.dynamicImportSettled();
  await vi.advanceTimersByTimeAsync(20);
};

const FUTURE = { InstrumentName: 'FUTCOM', Symbol: 'GOLD', ExpiryDate: '05FEB2027', StrikePrice: 'NA' };

test.each([
  ['a share with a code', SHARE, ['first', 'second']],
  ['a share with the code "0"', followed(1, { CMOTCode: '0' }), ['broker', 'broker']],
  ['a share with a code of the second vendor', followed(1, { FINCode: '9' }), ['second', 'second']],
  ['a share of an exchange that no vendor knows', followed(15, { CMOTCode: '476' }), ['broker', 'broker']],
  ['an index', followed(1, { isIndex: true, CMOTIndexCode: '20' }), ['first', 'broker']],
  ['a commodity', followed(5, {}, FUTURE), ['first', 'second']],
  ['an option on one', followed(5, {}, { ...FUTURE, StrikePrice: '98000' }), ['broker', 'broker']],
  ['a currency', followed(13, {}, { ...FUTURE, InstrumentName: 'FUTCUR' }), ['first', 'broker']],
  ['a future of BSE', followed(4, {}, { ...FUTURE, InstrumentName: 'FUTSTK' }), ['broker', 'broker']],
])('One source has the prices of %s', async (_, scrip, [withBoth, withoutFirst]) => {
  const codes =
    (scrip as { CMOTCode?: string }).CMOTCode === '476' && withBoth === 'first' ? { FINCode: '9' } : {};
  followQuotes(1, [{ ...scrip, ...codes }]);
  await settled();
  expect(asked).toEqual([withBoth]);
  stopGuestPrices();
  Global.CMOTApiBaseURL = '';
  followQuotes(1, [{ ...scrip, ...codes }]);
  await settled();
  expect(asked.slice(1)).toEqual([withoutFirst]);
});

test('A silent vendor is not asked twice, and its price comes under the token of the scrip', async () => {
  followQuotes(1, [SHARE]);
  await settled();
  await vi.advanceTimersByTimeAsync(16_000);
  expect(asked).toEqual(['first']);
  waiting.pop()!();
  await settled();
  expect(told).toEqual(['22 101.50']);
  await vi.advanceTimersByTimeAsync(5000);
  await settled();
  expect(asked).toEqual(['first', 'first']);
});

test('A price that comes after the login is for nobody', async () => {
  followQuotes(1, [SHARE]);
  await settled();
  stopGuestPrices();
  waiting.pop()!();
  await settled();
  expect(told).toEqual([]);
});
