import { expect, test } from 'vitest';
import type { Order } from '../../../practice/orders/order';
import type { Scrip } from '../../../practice/types';
import { openOrderDesk } from './fixture';
import type { fn_OrderEntryViewModel } from './model';
import { needsPrice } from './orderTypes';

const orders = openOrderDesk();

const SPOT = [6, 8, 10];

/** What the exchanges do not take together, in the words that the client reads. */
const REFUSALS = [
  'Call auction orders must be IOC.',
  'Stop-loss orders cannot be IOC.',
  'Stop-loss orders cannot be fill or kill.',
  'Market orders not allowed for Validity GTD',
  'This product is for day orders only.',
  'This product is not available for this contract.',
  'BRACKET ORDER is not available for this contract.',
];

/** One scrip for each series of each segment. */
function kinds(): Scrip[] {
  const kinds = new Map<string, Scrip>();
  for (const scrip of orders.broker.world.scrips) {
    const kind = `${scrip.segment} ${scrip.series}`;
    if (!kinds.has(kind) && !SPOT.includes(scrip.segment)) kinds.set(kind, scrip);
  }
  return [...kinds.values()];
}

interface Choice {
  product: string;
  validity: string;
  type: string;
}

function choicesOf({ ArrProductTypes, ArrValidity, OrderTypesData }: fn_OrderEntryViewModel): Choice[] {
  return ArrProductTypes.flatMap((product) =>
    ArrValidity.flatMap((validity) => OrderTypesData.map(({ Value: type }) => ({ product, validity, type }))),
  );
}

/** As the client goes through the form; false where it does not offer the choice. */
async function choose(form: fn_OrderEntryViewModel, { product, validity, type }: Choice): Promise<boolean> {
  if (product !== form.SelProduct) {
    form.SelProduct = product;
    form.OnProductTypeChange();
    if (form.hasSecondLeg)
      await expect.poll(() => form.MPSuccessFailure || !form.EnbDisSubmit, { interval: 1 }).toBe(true);
  }
  if (validity !== form.SelValidity) {
    if (!form.hasValidity || !form.ArrValidity.includes(validity)) return false;
    form.SelValidity = validity;
    form.OnValidityChange();
  }
  if (type !== form.SelOrderTypeMod) {
    if (!form.hasOrderType || !form.tempproductype.some(({ Value }) => Value === type)) return false;
    form.SelOrderTypeMod = type;
    form.OnOrderTypesChange();
  }
  return true;
}

/** The stop-loss prices, and no other, are the client's to enter. */
function enterPrices(form: fn_OrderEntryViewModel): void {
  if (form.hasTriggerPrice) form.SelTriggerPrice = form.SellPrice.toFixed(form.Precision);
  if (!form.hasSecondLeg) return;
  if (form.isMarginPlus) form.SelMPTriggerPrice = form.MPTriggerPriceLowRange;
  form.SelMPTriggerPriceOnLostFocus();
  form.SelMPPrice = form.MPLimitPriceHighRange;
  form.SelMPTriggerPriceOnLostFocus();
}

const TYPES: Record<string, number | undefined> = { LIMIT: 1, MARKET: 2, 'SL LMT': 3, 'SL MKT': 4, CA: 11 };

/** How the broker's order differs from the form. The first leg of a margin-plus order has no terms of its own. */
function difference(form: fn_OrderEntryViewModel, { scrip, side, type, quantity, price }: Order): string {
  const isPriced = !form.isMarginPlus && needsPrice(form.SelOrderTypeMod);
  const shown = [
    form.SelToken,
    form.SelOperation,
    form.isMarginPlus ? type : TYPES[form.SelOrderTypeMod],
    Number(form.SelQty),
    isPriced ? Math.round(Number(form.SelPrice) * scrip.locator) : price,
  ];
  const sent = [scrip.token, side === 'B' ? 'BUY' : 'SELL', type, quantity, price];
  return String(shown) === String(sent) ? '' : `shown ${shown}, sent ${sent}`;
}

/** Why it did not go through: the words of the form, or of the broker; empty when he has taken it. */
async function send(form: fn_OrderEntryViewModel): Promise<string> {
  const count = orders.books.orders.length;
  orders.books.treat({ isInstant: true });
  form.SubmitOrder();
  if (form.ConfirmOrder()) {
    await expect.poll(() => form.isUnderWay, { interval: 1 }).toBe(false);
    const order = orders.books.orders[count]!;
    return order.reason || difference(form, order);
  }
  await expect.poll(() => orders.desk.alerts, { interval: 1 }).toHaveLength(1);
  return orders.desk.alerts.pop()!;
}

test('Whatever the form offers on any segment, the broker takes it or the client reads why not', async () => {
  const unexpected: string[] = [];
  let taken = 0;
  for (const scrip of kinds()) {
    const blank = orders.blank();
    blank.PopulateOE(orders.textOf(scrip), false);
    for (const choice of choicesOf(blank)) {
      const form = await orders.open(scrip);
      if (await choose(form, choice)) {
        enterPrices(form);
        const problem = await send(form);
        if (problem === '') taken++;
        else if (!REFUSALS.some((text) => problem.startsWith(text)))
          unexpected.push(`${scrip.segment} ${scrip.symbol}, ${Object.values(choice)}: ${problem}`);
      }
      form.DestroyView();
    }
  }
  expect(unexpected).toEqual([]);
  expect(taken).toBeGreaterThan(400);
});
