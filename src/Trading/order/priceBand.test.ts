import { expect, test } from 'vitest';
import { fixed } from '../../Common/numbers';
import { openOrderDesk } from './fixture';
import { priceBandOf } from './priceBand';

const orders = openOrderDesk();

test('A bid goes by the floor and the cap of its issue alone, and is accepted at both', async () => {
  const form = await orders.open(orders.scrip({ segment: 33 }));
  await expect.poll(() => form.FloorPrice, { interval: 2 }).toBeGreaterThan(0);
  const band = priceBandOf(form);
  expect(band).toEqual([form.FloorPrice, form.CapPrice]);
  for (const end of band) {
    form.SelPrice = fixed(end, 2);
    form.ValidateOrder(form.SelExchange);
    expect(form.isChecked).toBe(true);
  }
  form.FloorPrice = 0;
  expect(priceBandOf(form)).toEqual([0, form.CapPrice]);
});
