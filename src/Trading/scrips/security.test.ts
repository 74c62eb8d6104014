import { expect, test, vi } from 'vitest';
import { forgetSession } from '../../Common/atSessionEnd';
import type { SegmentId } from '../../Common/segments';
import { fetchDeviceScrips } from '../watchlist/deviceList';
import { fn_Scrip, scripKey } from './scrip';
import { learnIsins, sameSecurity } from './security';

vi.mock('../watchlist/deviceList', () => ({ fetchDeviceScrips: vi.fn() }));

const scrip = (segment: SegmentId, token: number, details: Partial<fn_Scrip> = {}): fn_Scrip =>
  Object.assign(new fn_Scrip(), { ScripDet: scripKey(segment, token), Symbol: 'A&B', ...details });

const future = (segment: SegmentId, token: number, ExpiryDate: string) =>
  scrip(segment, token, { InstrumentName: 'FUTSTK', ExpiryDate, ISIN: 'INE1' });

const share = scrip(1, 22, { ISIN: 'INE1' });

test.each([
  ['a record that came as texts', share, scrip('1' as unknown as SegmentId, 22), true],
  ['a bond of its symbol', share, scrip(1, 23), false],
  ['another symbol on another exchange', share, scrip(3, 500, { Symbol: 'AB', ISIN: 'INE1' }), true],
  ['another company of its symbol', share, scrip(3, 500, { ISIN: 'INE2' }), false],
  ['its symbol, of which no more is known', share, scrip(3, 500), true],
  ['its future', share, future(2, 900, '26MAR2026'), false],
  ['one future on two exchanges', future(2, 900, '26MAR2026'), future(4, 80, '26MAR2026'), true],
  ['futures of two months', future(2, 900, '26MAR2026'), future(4, 81, '30APR2026'), false],
])('the same security: %s', (_, one, other, isSame) => {
  expect(sameSecurity(one, other)).toBe(isSame);
  expect(sameSecurity(other, one)).toBe(isSame);
});

test('what the broker says of shares without an ISIN counts, and is asked for once', async () => {
  const [known, listed] = [scrip(1, 22), scrip(3, 500, { Symbol: 'AB' })];
  const asked = vi.mocked(fetchDeviceScrips).mockResolvedValueOnce(undefined);
  await learnIsins([known, listed, future(2, 900, '26MAR2026')]);
  expect(sameSecurity(known, listed)).toBe(false);

  asked.mockResolvedValueOnce('1=1$7=22$31=A&B$426=INE1$|1=8$7=500$31=AB$426=INE1$|');
  await learnIsins([known, listed]);
  expect(sameSecurity(known, listed)).toBe(true);
  await learnIsins([known, listed]);
  expect(asked.mock.calls.map(([list]) => list.length)).toEqual([2, 2]);
  forgetSession();
  expect(sameSecurity(known, listed)).toBe(false);
});
