import { expect, test } from 'vitest';
import { fixed } from '../../Common/numbers';
import { openOrderDesk } from './fixture';
import type { fn_OrderEntryViewModel } from './model';
import { passedEnd, priceBandOf } from './priceBand';

const orders = openOrderDesk();
const SHARE = { segment: 1, symbol: 'ABCIND' };

function type(form: fn_OrderEntryViewModel, price: string): void {
  form.SelPrice = price;
  form.OnPriceChange();
}

function enter(form: fn_OrderEntryViewModel, price: string): void {
  type(form, price);
  form.SelPriceOnLostFocus();
}

function isAccepted(form: fn_OrderEntryViewModel): boolean {
  form.ValidateOrder(form.SelExchange);
  return form.isChecked;
}

test('A bid goes by the floor and the cap of its issue alone, and is accepted at both', async () => {
  const form = await orders.open(orders.scrip({ segment: 33 }));
  await expect.poll(() => form.FloorPrice, { interval: 2 }).toBeGreaterThan(0);
  const band = priceBandOf(form);
  expect(band).toEqual([form.FloorPrice, form.CapPrice]);
  for (const end of band) {
    enter(form, fixed(end, 2));
    expect([passedEnd(form), isAccepted(form)]).toEqual([undefined, true]);
  }
  form.FloorPrice = 0;
  enter(form, '0.05');
  expect([priceBandOf(form), passedEnd(form)]).toEqual([[0, form.CapPrice], undefined]);
  enter(form, fixed(form.CapPrice + 1, 2));
  expect(passedEnd(form)).toEqual([0, form.CapPrice]);
  // then the check has said it
  expect([isAccepted(form), passedEnd(form)]).toEqual([false, undefined]);
});

test('Who leaves a price outside the band of the day is told so, until it is mended or the band widens', async () => {
  const form = await orders.open(orders.scrip(SHARE));
  const [low, high] = priceBandOf(form);
  expect(passedEnd(form)).toBeUndefined();
  type(form, '9000');
  expect(passedEnd(form)).toBeUndefined();
  form.SelPriceOnLostFocus();
  expect(passedEnd(form)).toEqual([0, high]);
  expect(isAccepted(form)).toBe(true);

  for (const price of ['', fixed(low, 2), fixed(high, 2)]) {
    enter(form, price);
    expect([price, passedEnd(form)]).toEqual([price, undefined]);
  }
  form.AddSubPrice('SelPrice', 1);
  expect(passedEnd(form)).toEqual([0, high]);
  form.MPHighPr = high + 100;
  expect(passedEnd(form)).toBeUndefined();

  enter(form, '1');
  expect(passedEnd(form)).toEqual([low, 0]);
  form.SelOrderTypeMod = 'MARKET';
  expect(passedEnd(form)).toBeUndefined();
  form.SelOrderTypeMod = 'LIMIT';
  form.OnOperationChange('SELL');
  expect(passedEnd(form)).toBeUndefined();
});
