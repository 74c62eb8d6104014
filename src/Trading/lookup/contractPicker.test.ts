import { expect, test } from 'vitest';
import type { fn_Scrip } from '../helpers/scrip';
import { ContractPicker } from './contractPicker';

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

test('Contracts that come while the client is choosing are offered too, and his strike stays', () => {
  const near = [option('22000'), option('22050')];
  const picker = new ContractPicker(
    { scripObj: near[0]!, Items: near },
    () => {},
    () => {},
  );
  picker.chooseContract(near[1]!);
  const all = [...near, option('21950'), option('22000', '30APR2026')];
  const group = { scripObj: near[0]!, Items: all };
  expect(picker.isOf(group)).toBe(true);
  picker.offer(group);
  expect(picker.offered.map(({ StrikePrice }) => StrikePrice)).toEqual(['21950', '22000', '22050']);
  expect(picker.expiries).toHaveLength(2);
  expect(picker.contract).toBe(near[1]);
});
