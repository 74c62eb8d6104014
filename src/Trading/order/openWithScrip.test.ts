import { beforeEach, expect, test, vi } from 'vitest';
import { readFields } from '../../../practice/fields';
import { Global } from '../../Common/Global';
import { fn_HashTable } from '../../Common/HashTable';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { fn_User } from '../../Common/User';
import { fn_Scrip, scripKey } from '../scrips/scrip';
import { type ListedScrip, openWithScrip } from './openWithScrip';

const openScreen = vi.fn(async (_name: string, _parameter: unknown) => true);
const login = vi.fn();
const alert = vi.fn();

const row = (symbol: string, segment = 1) => ({
  ScripDetail: Object.assign(new fn_Scrip(), { Symbol: symbol, ScripDet: scripKey(segment, '22') }),
  LTP: '101.00',
  ClosePrice: '100.00',
});

beforeEach(() => {
  openScreen.mockClear();
  ScenaGlobal.State = { openWith: openScreen } as never;
  Global.Popup = { showConfirmAction: login, showAlert: alert } as never;
  Global.User = Object.assign(new fn_User(), { QCToken: 'TOKEN' });
  const LoginAllowed = new fn_HashTable<string>();
  LoginAllowed.Add(1, 'ON');
  Object.assign(Global, { ExchManager: { LoginAllowed } });
});

test('An order starts from the offers of its row, or else from the last price', async () => {
  await openWithScrip('BUY', { ...row('ABCIND'), BuyPrice: '100.95', SellPrice: '101.05' });
  await openWithScrip('SELL', row('ABCIND'));
  await openWithScrip('BUY', { ...row('ABCIND'), BuyPrice: '0', SellPrice: '' });
  const [first, second, third] = openScreen.mock.calls.map(([, text]) => readFields(text as string));
  expect(openScreen.mock.calls[0]![0]).toBe('Main.OrderEntry');
  expect(first).toMatchObject({ 11: 'BUY', 31: 'ABCIND', 6: '101.05', 3: '100.95', 9999: '1', 12: '' });
  expect(second).toMatchObject({ 11: 'SELL', 6: '101.00', 3: '101.00' });
  expect(third).toMatchObject({ 6: '101.00', 3: '101.00' });
});

test('No order without a login or in a segment that the client may not trade', async () => {
  expect(await openWithScrip('BUY', row('GOLDM', 5))).toBe(false);
  expect(alert.mock.calls[0]![1]).toBe('You are currently not allowed to place order in this segment');
  Global.User.QCToken = '';
  expect(await openWithScrip('BUY', row('ABCIND'))).toBe(false);
  expect(login).toHaveBeenCalledOnce();
  expect(openScreen).not.toHaveBeenCalled();
});

test('A quote takes its list along, and leaves the rows as they were', async () => {
  const rows = [row('A'), row('B'), row('C')];
  await openWithScrip('quote', rows[2]!, rows);
  const scrip = openScreen.mock.calls[0]![1] as ListedScrip;
  expect(scrip).toMatchObject({ Symbol: 'C', isMultiScrip: true, SelectedIndex: 2 });
  expect(scrip.MultiScrip!.map((one) => one.Symbol)).toEqual(['A', 'B', 'C']);
  expect(scrip.MultiScrip!.indexOf(scrip)).toBe(2);
  expect(rows[2]!.ScripDetail).not.toHaveProperty('MultiScrip');
});
