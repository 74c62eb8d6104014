import { expect, test } from 'vitest';
import { fn_FairValueModel } from './fairValue';
import { normal } from './optionFormulas';
import { fn_OptionValueModel } from './optionValue';

const option = (more: Partial<fn_OptionValueModel>) => {
  const model = Object.assign(
    new fn_OptionValueModel(),
    { SpotPrice: '110', StrikePrice: '100', Volatility: '25', IntRate: '8', Dividend: '0', Expiry: '90' },
    more,
  );
  model.CalcOptionVal();
  return model;
};

test.each([
  [
    { rdCalcMethod: 'BASPM' },
    '13.1845/1.2313 0.8386/-0.1614 0.0179/0.0179 -0.0359/-0.0144 0.1336/0.1336 0.1949/-0.0468',
    '13.1845',
  ],
  [
    { rdCalcMethod: 'BASPM', Dividend: '3', rdCallPut: 'Put' },
    '12.5107/1.3681 0.8175/-0.1825 0.019/0.019 -0.029/-0.0164 0.1394/0.1394 0.1909/-0.0509',
    '1.3681',
  ],
  [{}, '13.1838/1.2306 0.8386/-0.1614', '13.1845'],
  [{ Dividend: '3', Steps: '50' }, '12.5201/1.3775', '12.5107'],
  [{ SpotPrice: '105', Expiry: '0' }, '5/0 1/0 0/0', '5'],
  [{ SpotPrice: '105.3', Expiry: '0' }, '5.3/0 1/0 0/0', '5.3'],
  // far out of the money, and without the steps of the tree
  [
    {
      ...{ SpotPrice: '500', StrikePrice: '350', Volatility: '40', IntRate: '6.5', Expiry: '5' },
      ...{ rdCalcMethod: 'BASPM', rdCallPut: 'Put', Steps: '' },
    },
    '150.3115/0.0000',
    '0.0000',
  ],
  // a tree without a sound probability gives way to the formula
  [{ SpotPrice: '100', Volatility: '0.2' }, '1.9533/0.0000', '1.9533'],
] as [Partial<fn_OptionValueModel>, string, string][])('option %o', (inputs, results, market) => {
  const model = option(inputs);
  expect(model.results.map(({ call, put }) => `${call}/${put}`).join(' ')).toMatch(
    new RegExp(`^${results.replaceAll('.', '\\.')}`),
  );
  expect(model.MarketVal).toBe(market);
});

test('The first field that cannot be used is named, and nothing is calculated', () => {
  for (const [inputs, text] of [
    [{ SpotPrice: '', StrikePrice: '' }, 'Please Enter Valid Spot Price'],
    [{ SpotPrice: '100000' }, 'Please enter Spot Price between 0.0000 and 99999.9999'],
    [{ Dividend: '' }, 'Please Enter Valid Dividend Yield'],
    [{ Expiry: '10000' }, 'Please enter Days Until Expiration between 0 and 9999'],
    [{ MarketVal: '100000' }, 'Please enter Market Value between 0.0000 and 99999.9999'],
  ] as const)
    expect(option(inputs)).toMatchObject({ wrong: { text }, show: false });
});

test('The distribution is symmetric, its tails included', () => {
  for (const x of [0, 0.5, 3, 7, 7.5, 12]) expect(normal(-x) + normal(x)).toBeCloseTo(1, 8);
});

test.each([
  ['10000', '8', '0', '30', '10,065.7681'],
  ['100', '10', '0', '365', '110.4834'],
  ['0', '0', '50', '0', '-50.0000'],
])(
  'fair value of %s at %s %%, dividend %s, %s days',
  (indexprice, indexrate, divident, contractdays, value) => {
    const model = Object.assign(new fn_FairValueModel(), { indexprice, indexrate, divident, contractdays });
    model.CalcFairVal();
    expect(model.FairValue).toBe(value);
  },
);
