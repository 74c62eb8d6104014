import { beforeEach, expect, test } from 'vitest';
import { Global } from '../../Common/Global';
import { scripKey } from '../scrips/scrip';
import { fn_AlertModel } from './alert';
import { comparisonFaults, entryFaults } from './checks';

beforeEach(() => {
  const codes = ['26', '39', '226', '231', '237', '238', '239', '240', '241', '258'];
  Global.dMsgMaster = Object.fromEntries(codes.map((code) => [`TSVK${code}`, code]));
});

const alert = (segment: number, more: Partial<fn_AlertModel>) =>
  Object.assign(
    new fn_AlertModel(),
    { ScripData: scripKey(segment, '22'), Symbol: 'ABC', UseValue: '100' },
    more,
  );

test.each<[string, number, Partial<fn_AlertModel>, object]>([
  ['a plain one', 1, {}, {}],
  ['no symbol', 1, { Symbol: '' }, { Symbol: '26' }],
  ['nothing to compare with', 1, { UseValue: '' }, { UseValue: 'Please Enter Valid User Value.' }],
  ['no number', 1, { UseValue: '1,2' }, { UseValue: 'Please Enter Valid User Value.' }],
  ['a share with three decimals', 1, { UseValue: '100.555' }, { UseValue: '238' }],
  ['a currency with four', 13, { UseValue: '84.1234' }, {}],
  ['a currency with five', 13, { UseValue: '84.12345' }, { UseValue: '237' }],
  [
    'a future by its locator',
    16,
    { UseValue: '1.234' },
    { UseValue: 'Please enter price with 2 decimal digits' },
  ],
  ['half a share', 1, { SelParam1: 'Volume', UseValue: '12.5' }, { UseValue: '240' }],
  ['thirteen digits', 1, { UseValue: '1234567890123' }, { UseValue: '239' }],
  ['a long remark', 1, { Remark: 'A'.repeat(16) }, { Remark: '226' }],
  [
    'a remark that ends the request',
    1,
    { Remark: 'P/E' },
    { Remark: 'Characters [/ =] not allowed in Remark' },
  ],
])('An alert: %s', (_name, segment, more, faults) => {
  expect(entryFaults(alert(segment, more), false)).toEqual(faults);
});

test('A comparison with yesterday needs a yesterday', () => {
  const volume = alert(1, { SelParam1: 'Volume', SelParam2: 'Previous Volume', UseValue: '' });
  expect(entryFaults(volume, true)).toEqual({ Condition: '258' });
  expect(comparisonFaults(volume, undefined)).toEqual({ Condition: '231' });
  expect(comparisonFaults(volume, { PrevVolume: '1,500' })).toEqual({});
});
