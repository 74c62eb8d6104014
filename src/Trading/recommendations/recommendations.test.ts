// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { termsOf } from './history';
import { adviceOf, readRecommendation } from './recommendations';
import { checkTerms } from './terms';

const recommended = (sRecoDetails: string, nMarketSegmentId: unknown = 8) =>
  readRecommendation({ sRecoId: 7, sScripDesc: 'ABC', nToken: 500325, nMarketSegmentId, sRecoDetails });

test('Legs are found at any depth, whatever the case of their names, also with a plain "&" in an address', () => {
  const { isLong, recoChild } = recommended(
    '<R><x><RecoChild sRecoId="71" SURL="https://a.example/?x=1&y=2&amp;z" nBuySell="1" SLONGSHORT="L"/></x>' +
      '<recochild srecoid="72" enteredprice="250.5" nbuysell="2"/></R>',
  );
  expect(isLong).toBe(true);
  expect(recoChild).toMatchObject([
    { sRCId: '71', sURL: 'https://a.example/?x=1&y=2&z', sBuySell: '1' },
    { sRCId: '72', sPrice: '250.5', sBuySell: '2' },
  ]);
  expect(() => recommended('<r/>')).toThrow('no legs');
});

test.each([
  { leg: 'nbuysell="1" enteredprice="2,960"', side: 'BUY', price: '2,960' },
  { leg: 'nbuysell="2" enteredprice="none"', side: 'SELL', price: undefined },
  { leg: 'enteredprice="10"', side: undefined },
])('A leg with $leg advises $side', ({ leg, side, price }) => {
  const row = recommended(`<r><recochild srecoid="71" ${leg}/></r>`, '8');
  const advice = adviceOf(row, row.recoChild[0]!);
  expect(advice && [advice.side, advice.segment, advice.price]).toEqual(side && [side, '3', price]);
});

test('What would add a field to an order opens none', () => {
  const advice = { side: 'BUY', segment: '1', token: '22', id: '7', price: '10' };
  expect(checkTerms(advice)).toBe(advice);
  for (const wrong of [{ id: '7|12=500' }, { price: '10|12=5' }, { token: '' }, { side: 'HOLD' }])
    expect(() => checkTerms({ ...advice, ...wrong })).toThrow(/recommendation/);
});

const { C_S_PRODUCTTYPE_BRACKET_ORDER_TXT: BRACKET, C_S_PRODUCTTYPE_MP_TEXT: MARGIN_PLUS } = Constants;

test.each([
  ['a plain kind', '101', [250.5, 245, 260], BRACKET, ['250.5', 0, 0]],
  ['a bracket order', '103', [250.5, 245, 260], BRACKET, ['250.5', 245, 260]],
  ['no bracket order', '103', [250.5, 245, 260], MARGIN_PLUS, ['250.5', 0, 0]],
  ['no price, margin plus', '103', [0, 245, 260], MARGIN_PLUS, ['0', 245, 0]],
  ['no price and target', '103', [0, 245, 0], `${BRACKET}$${MARGIN_PLUS}`, ['0', 245, 0]],
  ['no such product', '103', [0, 245, 260], 'DELIVERY', ['0', 0, 0]],
] as const)(
  'Stop loss and target go along as the segment takes them: %s',
  (_, sSubTypeId, prices, products, terms) => {
    Global.dConfigMaster['RECO_PRICE_POPULATION'] = 'ON';
    Global.ExchManager = { ProductTypeMaster: { getItem: () => products } } as never;
    const [sPrice, sSLPrice, sSQPrice] = prices.map(String);
    const { price, stopLoss, target } = termsOf({ sSubTypeId, sPrice, sSLPrice, sSQPrice }, '1');
    expect([price, stopLoss, target]).toEqual(terms);
  },
);
