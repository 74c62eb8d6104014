import { expect, test, vi } from 'vitest';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { PopupService } from '../../framework/types';
import { fn_OrderEntryViewModel } from './model';

const PRODUCTS = { 'margin plus': 'MARGINPLUS', bracket: 'BRACKET ORDER' };

/** Close 100 with a band of a fifth, day limits 90 and 110, last price 100. */
function leg(
  product: keyof typeof PRODUCTS,
  side: 'BUY' | 'SELL',
  more: object = {},
): fn_OrderEntryViewModel {
  Global.dMsgMaster = { TSVK215: 'No room', TSVK374: '{0}: no room' };
  ScenaGlobal.Timeout = () => ({ cancel() {} });
  Global.Popup = { showAlert: vi.fn() } as unknown as PopupService;
  const order = new fn_OrderEntryViewModel();
  Object.assign(order, {
    SelProduct: PRODUCTS[product],
    SelBuySell: side,
    SelOrderTypeMod: 'LIMIT',
    MPDPRFlag: '0',
    MPDPRRangePerc: 0.2,
    MPClosePrice: 100,
    MPLTP: 100,
    MPLowPr: 90,
    MPHighPr: 110,
    MPPriceTick: 0.05,
    MPTrigLimitPerc: 0.01,
    MPLimitTrigPerc: 0.05,
    MPLimitTrigPercMin: 0.005,
    ProfitPricePerc: 0.03,
    ...more,
  });
  order.fn_ComputeMPRange();
  return order;
}

/** The market has gone on since this stop loss was placed. */
const leftBehind = (MPLTP: number, SelMPTriggerPrice: string, SelMPPrice: string) => ({
  ModifyFlag: true,
  MPLTP,
  SelMPTriggerPrice,
  SelMPPrice,
  asItStood: { SelMPTriggerPrice, SelMPPrice },
});

/** A new stop loss would have to keep farther from the last price. */
const nearlyReached = (MPLTP: number, SelMPTriggerPrice: string, SelMPPrice: string) => ({
  ...leftBehind(MPLTP, SelMPTriggerPrice, SelMPPrice),
  MPLimitTrigPercMin: 0.03,
  limitPrice: '100.00',
  OEJSONData: { BracketOrderModifyBit: '6' },
});

/** The band ends between two ticks. */
const BETWEEN_TICKS = { MPClosePrice: 50.5, MPLTP: 50.5, MPDPRRangePerc: 0.05, MPLowPr: 0, MPHighPr: 0 };

const ranges = (order: fn_OrderEntryViewModel) =>
  [
    [order.MPLimitPriceLowRange, order.MPLimitPriceHighRange],
    [order.MPTriggerPriceLowRange, order.MPTriggerPriceHighRange],
    [order.ProfitPriceLowRange, order.ProfitPriceHighRange],
  ].map((range) => range.join(' to '));

test.each([
  ['margin plus', 'BUY', {}, ['90.00 to 99.00', '95.00 to 99.95', '100.05 to 103.00']],
  ['margin plus', 'BUY', { SelMPTriggerPrice: '97' }, ['90.00 to 96.00', '95.00 to 99.95']],
  ['margin plus', 'BUY', { SelMPPrice: '96.00' }, ['90.00 to 99.00', '97.00 to 99.95']],
  ['margin plus', 'SELL', {}, ['101.00 to 110.00', '100.05 to 105.00', '97.00 to 99.95']],
  ['margin plus', 'SELL', { SelMPTriggerPrice: 103 }, ['104.00 to 110.00', '100.05 to 105.00']],
  ['bracket', 'BUY', {}, ['90.00 to 94.00', '95.00 to 99.95', '100.05 to 103.00']],
  ['bracket', 'SELL', {}, ['106.00 to 110.00', '100.05 to 105.00', '97.00 to 99.95']],
  ['bracket', 'BUY', { MPLowPr: 0, MPHighPr: 0 }, ['80.00 to 94.00']],
  ['bracket', 'BUY', { MPPriceTick: 0 }, ['90.00 to 94.00', '95.00 to 99.99', '100.01 to 103.00']],
  ['bracket', 'BUY', BETWEEN_TICKS, ['48.00 to 48.00', '48.55 to 50.45']],
  ['margin plus', 'BUY', leftBehind(108, '97', '96'), ['90.00 to 96.00', '97.00 to 107.95']],
  ['margin plus', 'SELL', leftBehind(92, '103', '104'), ['103.95 to 110.00', '92.05 to 103.00']],
  ['margin plus', 'BUY', nearlyReached(98, '97', '96'), ['90.00 to 96.00', '97.00 to 97.95']],
  ['bracket', 'SELL', nearlyReached(102, '103', '104.50'), ['104.00 to 110.00', '102.05 to 103.50']],
] as const)('ranges of a %s order, %s, with %o', (product, side, more, expected) => {
  expect(ranges(leg(product, side, more))).toEqual(expect.arrayContaining([...expected]));
});

test('A new bracket order starts at the ends of its ranges, a changed one keeps its prices', () => {
  const prices = ({ SelMPTriggerPrice, SelProfitOrderPrice }: fn_OrderEntryViewModel) => [
    SelMPTriggerPrice,
    SelProfitOrderPrice,
  ];
  expect(prices(leg('bracket', 'BUY'))).toEqual(['95.00', '103.00']);
  expect(prices(leg('bracket', 'SELL'))).toEqual(['105.00', '97.00']);
  const changed = { ModifyFlag: true, SelMPTriggerPrice: '96.00', SelProfitOrderPrice: '102.00' };
  expect(prices(leg('bracket', 'BUY', changed))).toEqual(['96.00', '102.00']);
});

test('What the client has entered for the legs stays, until they change their sides', () => {
  const order = leg('bracket', 'BUY', { SelMPTriggerPrice: '96.00', SelProfitOrderPrice: '101.00' });
  expect([order.SelMPTriggerPrice, order.SelProfitOrderPrice]).toEqual(['96.00', '101.00']);
  order.OnOperationChange('SELL');
  order.fn_ComputeMPRange();
  expect([order.SelMPTriggerPrice, order.SelProfitOrderPrice]).toEqual(['105.00', '97.00']);
});

test('A price without room for its legs is refused until it is corrected', () => {
  const order = leg('bracket', 'BUY', { SelPrice: '111' });
  expect(ranges(order)).toEqual(['0 to 0', '0 to 0', '0 to 0']);
  expect([order.MPSuccessFailure, order.EnbDisSubmit]).toEqual([false, false]);
  order.SelPrice = '112';
  order.fn_ValidateProfitOrderPrice();
  expect(Global.Popup.showAlert).toHaveBeenCalledWith('Order Error!', 'BRACKET ORDER: no room<br>');
  order.SelPrice = '100';
  order.fn_ValidateProfitOrderPrice();
  expect([order.MPSuccessFailure, order.EnbDisSubmit]).toEqual([true, true]);
});

test.each([{}, BETWEEN_TICKS])(
  'Who enters the end of a range of a margin plus order goes on reading both: %o',
  (band) => {
    for (const side of ['BUY', 'SELL'] as const) {
      const [limits, triggers] = ranges(leg('margin plus', side, band)).map((range) => range.split(' to '));
      const entered = [
        ...limits!.map((SelMPPrice) => ({ SelMPPrice })),
        ...triggers!.map((SelMPTriggerPrice) => ({ SelMPTriggerPrice })),
      ];
      for (const end of entered) {
        const order = leg('margin plus', side, band);
        Object.assign(order, end);
        order.fn_ValidateTrigPrMarginPlus();
        expect([side, end, order.MPSuccessFailure]).toEqual([side, end, true]);
      }
    }
  },
);

test.each([
  ['BUY', '48.55 to 50.45', '48.00 to 48.00'],
  ['SELL', '50.55 to 52.45', '53.00 to 53.00'],
] as const)(
  'The farthest trigger leaves a price for its stop loss also where the band ends between two ticks: %s',
  (side, triggers, limits) => {
    const order = leg('margin plus', side, BETWEEN_TICKS);
    expect(ranges(order)[1]).toBe(triggers);
    order.SelMPTriggerPrice = side === 'BUY' ? order.MPTriggerPriceLowRange : order.MPTriggerPriceHighRange;
    order.fn_ValidateTrigPrMarginPlus();
    expect(ranges(order)[0]).toBe(limits);
  },
);

test.each(['margin plus', 'bracket'] as const)(
  'Where no trigger leaves a price for its stop loss, the form says so at once: %s',
  (product) => {
    const band = { MPClosePrice: 17.35, MPLTP: 17.35, MPDPRRangePerc: 0.013, MPLowPr: 0, MPHighPr: 0 };
    const order = leg(product, 'BUY', band);
    expect([order.MPSuccessFailure, order.EnbDisSubmit]).toEqual([false, false]);
  },
);

test('A stop loss too near the market for any trigger leaves the range of the trigger as it was', () => {
  const order = leg('margin plus', 'BUY', { SelMPPrice: '99.00' });
  expect(ranges(order).slice(0, 2)).toEqual(['90.00 to 99.00', '95.00 to 99.95']);
  order.SelMPPrice = '98.00';
  order.fn_ValidateTrigPrMarginPlus();
  expect(ranges(order)[1]).toBe('99.00 to 99.95');
  expect(order.canBeSubmitted).toBe(true);
});

test('A stop loss that was too near its trigger can be moved away from it', () => {
  const order = leg('bracket', 'BUY', { SelMPTriggerPrice: '97.00' });
  const triggers = ['98.00', '96.00'].map((price) => {
    order.SelMPPrice = price;
    order.fn_ValidateTrigPrMarginPlus();
    return ranges(order)[1];
  });
  expect(triggers).toEqual(['99.00 to 99.95', '97.00 to 99.95']);
  expect(order.SelMPTriggerPrice).toBe('97.00');
});

test('Prices at the ends of both ranges go together, also where half a paisa lies between', () => {
  const order = leg('margin plus', 'BUY', { MPClosePrice: 50.5, MPLTP: 50.5, MPLowPr: 0, MPHighPr: 0 });
  order.SelMPTriggerPrice = '48.00';
  order.fn_ValidateTrigPrMarginPlus();
  expect(ranges(order).slice(0, 2)).toEqual(['40.40 to 47.45', '48.00 to 50.45']);
  order.SelMPPrice = '47.45';
  order.fn_ValidateTrigPrMarginPlus();
  expect(ranges(order)[1]).toBe('48.00 to 50.45');
});

test('Without room between the last price and the band there is no second leg', () => {
  const order = leg('margin plus', 'BUY', { MPLTP: 111 });
  expect([order.isLegOffered, order.EnbDisSubmit]).toEqual([false, false]);
});
