import { expect, test } from 'vitest';
import { bookScrip } from './bookScrip';
import { fn_NetPosition } from './position';

const SPREAD_OVER_EXCHANGES = 268435456 + 2048 + 1024;

test.each([
  ['as a price', 2048, '83.2500', '10000', '83.2500'],
  ['as the exchange counts it', 2048, '832500', '10000', '83.2500'],
  ['where the server names no locator', 2048, '832500000', '0', '83.2500'],
  ['of a position that lies on several exchanges', SPREAD_OVER_EXCHANGES, '832500', '10000', '83.2500'],
])('A currency option keeps its strike price %s', (_, segment, strike, locator, shown) => {
  const contract = ['NSECDS', 'OPTCUR', 'USDINR', 'XX', '27Jan2027', strike, 'CE'];
  const data = [...contract, 'CARRYFORWARD', 1, 25, 0, 0, locator, 13, 501, 2, 0];
  const fields = Array.from({ length: 28 }, () => '0');
  Object.assign(fields, { 1: 2, 5: 'CARRYFORWARD', 15: segment, 16: '501', 23: data, 26: 2048, 27: '501' });
  expect(new fn_NetPosition(fields.join('|')).ScripDetail.StrikePrice).toBe(shown);

  const [exchange, instrument, symbol, series, expiry, strikePrice, optionType] = contract as string[];
  const booked = { token: '501', exchange, instrument, symbol, series, expiry, strikePrice, optionType };
  expect(bookScrip('13', { ...booked, decimalLocator: locator } as never).StrikePrice).toBe(shown);
});
