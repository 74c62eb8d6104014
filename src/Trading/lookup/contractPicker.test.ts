import { expect, test } from 'vitest';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ScreenScope } from '../../framework/types';
import type { fn_Scrip } from '../scrips/scrip';
import { ContractPicker } from './contractPicker';
import { fn_LookupViewModel } from './model';

const option = (StrikePrice: string, ExpiryDate = '26MAR2026') =>
  ({
    Symbol: 'NIFTY',
    InstrumentName: 'OPTIDX',
    OptionType: 'CE',
    StrikePrice,
    ExpiryDate,
    AssetToken: '0',
    ScripDet: { MktSegId: 2 },
  }) as unknown as fn_Scrip;

const pickerOf = (...Items: fn_Scrip[]) =>
  new ContractPicker(
    { scripObj: Items[0]!, Items },
    () => {},
    () => {},
  );

test('A strike that an exchange lists twice is offered once, as its first contract', () => {
  const [first, second] = [option('95000'), option('95000')];
  const picker = pickerOf(first, option('94000'), second);
  expect(picker.offered).toHaveLength(2);
  expect(picker.offered[1]).toBe(first);
});

test('A strike nearer to the underlying takes the place of the one that was there before it', async () => {
  const [near, nearer] = [option('140'), option('150')];
  Global.User.QCToken = 'TOKEN';
  near.AssetToken = '26000';
  const picker = pickerOf(near);
  Global.pubsub.publish('MTLRES', { Scrip: { MktSegId: 1, Token: '26000' }, LTP: '155' });
  await new Promise((done) => setTimeout(done, 5));
  picker.offer({ scripObj: near, Items: [near, nearer, option('160')] });
  expect(picker.contract).toBe(nearer);
});

test('Contracts that come while the client is choosing are offered too, and his strike stays', () => {
  const near = [option('22000'), option('22050')];
  const picker = pickerOf(...near);
  picker.chooseContract(near[1]!);
  const all = [...near, option('21950'), option('22000', '30APR2026')];
  const group = { scripObj: near[0]!, Items: all };
  expect(picker.isOf(group)).toBe(true);
  picker.offer(group);
  expect(picker.offered.map(({ StrikePrice }) => StrikePrice)).toEqual(['21950', '22000', '22050']);
  expect(picker.expiries).toHaveLength(2);
  expect(picker.contract).toBe(near[1]);
});

test('Nobody orders an option while nearer strikes are still being read, unless he has chosen one', async () => {
  const row = (token: number, strike: number) =>
    `${token}|NIFTY|CE|${strike}00|26MAR2026|XX|OPTIDX|NIFTY|75|5|100||0${'|0'.repeat(12)}|2`;
  const answer = (id: number) => `${id}$${row(3, 24400)}$${row(1, 21000)}#${row(2, 21100)}`;
  const loadSymbolLookUpData = (take: (text: string) => void, id: number) => take(answer(id));
  ScenaGlobal.MarketDataService = { loadSymbolLookUpData } as never;
  const model = new fn_LookupViewModel({ refresh() {} } as ScreenScope);
  const open = () => {
    model.SelectionChange('EQUITY OPTION');
    model.symbol = 'NIFTY';
    model.GetSymbolForSearchText();
    model.ShowFutOptionDetails(model.search.groups[0]!);
  };
  open();
  expect(model.isSettling).toBe(true);
  await expect.poll(() => model.picker?.offered.length).toBe(3);
  expect(model.isSettling).toBe(false);
  open();
  model.picker!.chooseContract(model.picker!.offered[1]!);
  expect(model.isSettling).toBe(false);
  model.DestroyView();
});
