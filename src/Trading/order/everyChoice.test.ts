import { expect, test } from 'vitest';
import type { Order, Treatment } from '../../../practice/orders/order';
import { toTick } from '../../../practice/prices';
import { stopLosses } from '../../../practice/services/orderEntry';
import type { Scrip } from '../../../practice/types';
import { tagValues } from '../../Common/text';
import { modificationText } from '../books/modification';
import { ordersNow } from '../known/ordersNow';
import { isQuoted, openOrderDesk } from './fixture';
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
function enterPrices(form: fn_OrderEntryViewModel, hasStopLimit = true): void {
  if (form.hasTriggerPrice) form.SelTriggerPrice = form.SellPrice.toFixed(form.Precision);
  if (!form.hasSecondLeg) return;
  if (form.isMarginPlus) form.SelMPTriggerPrice = form.MPTriggerPriceLowRange;
  form.SelMPTriggerPriceOnLostFocus();
  if (!hasStopLimit) return;
  form.SelMPPrice = form.MPLimitPriceHighRange;
  form.SelMPTriggerPriceOnLostFocus();
}

/** While the client reads his confirmation the market goes away from him. */
function moveAway(scrip: Scrip): () => void {
  const { world } = orders.broker;
  const { last } = world.quote(scrip);
  world.trade(scrip, toTick(last * 1.02, scrip.tick), scrip.lot);
  return () => world.trade(scrip, last, scrip.lot);
}

/** Some exchanges hold an order at market to the price in its message. */
function waits({ scrip, type, price, product }: Order): boolean {
  const [offer] = orders.broker.world.quote(scrip).asks;
  return type === 2 && product !== 'MP' && price < offer!.price;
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

/** The words with which the form refuses it; empty when it has gone out. */
async function submit(
  form: fn_OrderEntryViewModel,
  treatment?: Treatment,
  read?: () => void,
): Promise<string> {
  form.SubmitOrder();
  if (form.isChecked) read?.();
  if (form.isChecked) orders.books.treat({ isInstant: true, ...treatment });
  if (form.ConfirmOrder()) {
    await expect.poll(() => form.isUnderWay, { interval: 1 }).toBe(false);
    return '';
  }
  await expect.poll(() => orders.desk.alerts, { interval: 1 }).toHaveLength(1);
  return orders.desk.alerts.pop()!;
}

/** Why it did not go through: the words of the form, or of the broker; empty when he has taken it. */
async function send(form: fn_OrderEntryViewModel, treatment?: Treatment, read?: () => void): Promise<string> {
  const count = orders.books.orders.length;
  const refusal = await submit(form, treatment, read);
  if (refusal) return refusal;
  const order = orders.books.orders[count]!;
  return order.reason || (waits(order) ? 'waits, though it is at market' : difference(form, order));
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
        let comeBack = () => {};
        const problem = await send(form, {}, () => {
          if (form.SelOrderTypeMod === 'MARKET') comeBack = moveAway(scrip);
        });
        comeBack();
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

/** What the broker has of an order besides its quantity. */
function termsOf({ side, product, type, price, trigger, validity, days, protection, cover }: Order): string {
  const legs = cover && [cover.type, cover.price, cover.trigger, cover.profitPrice];
  return JSON.stringify({ side, product, type, price, trigger, validity, days, protection, legs });
}

/** What became of it when the client changed its quantity, found in his book; empty when nothing else did. */
async function changeQuantity(order: Order): Promise<string> {
  const [before, quantity] = [termsOf(order), order.quantity];
  const row = (await ordersNow())!.find(({ orderGatewayID }) => orderGatewayID === order.gatewayNumber)!;
  const form = orders.blank();
  form.PopulateOE(modificationText(row));
  await expect.poll(() => isQuoted(form) && form.canBeSubmitted, { interval: 1 }).toBe(true);
  form.AddSubQty('SelQty', 1);
  const refusal = await submit(form);
  form.DestroyView();
  if (refusal) return refusal;
  if (order.quantity === quantity) return `unchanged, ${order.status}`;
  return termsOf(order) === before ? '' : `${before} became ${termsOf(order)}`;
}

test.each([
  ['a protection, stop losses with a limit', '1.5', true],
  ['no protection, stop losses at market', '0', false],
])(
  'Of an order on any segment, a change of its quantity changes nothing else: %s',
  async (_case, protection, hasStopLimit) => {
    stopLosses(orders.broker.world).takeMarket = !hasStopLimit;
    const unexpected: string[] = [];
    let changed = 0;
    const scrips = new Map(kinds().map((scrip) => [scrip.segment, scrip]));
    for (const scrip of scrips.values()) {
      const blank = orders.blank();
      blank.PopulateOE(orders.textOf(scrip), false);
      for (const choice of choicesOf(blank).filter(({ validity }) => validity === blank.ArrValidity[0])) {
        const form = await orders.open(scrip);
        // the first leg of a margin-plus order is never pending
        if ((await choose(form, choice)) && !form.isMarginPlus) {
          enterPrices(form, hasStopLimit);
          if (form.hasProdPer) form.SelProdPer = protection;
          const isTaken = (await send(form, { fill: 0 })) === '';
          const problem = isTaken && (await changeQuantity(orders.books.orders.at(-1)!));
          if (problem)
            unexpected.push(`${scrip.segment} ${scrip.symbol}, ${Object.values(choice)}: ${problem}`);
          else if (isTaken) changed++;
        }
        form.DestroyView();
      }
    }
    expect(unexpected).toEqual([]);
    expect(changed).toBeGreaterThan(100);
    stopLosses(orders.broker.world).takeMarket = false;
  },
);

test('The legs of a bracket order that has traded at market are measured by what was paid', async () => {
  const { world } = orders.broker;
  const scrip = world.scrip(1, 1001)!;
  const { last } = world.quote(scrip);
  const form = await orders.open(scrip);
  await choose(form, { product: 'BRACKET ORDER', validity: form.SelValidity, type: 'MARKET' });
  enterPrices(form);
  const count = orders.books.orders.length;
  expect(await send(form, { fill: 'all' })).toBe('');
  const { gatewayNumber } = orders.books.orders[count]!;
  world.trade(scrip, toTick(last * 1.045, scrip.tick), scrip.lot);
  const row = (await ordersNow())!.find(({ orderGatewayID }) => orderGatewayID === gatewayNumber)!;
  const change = orders.blank();
  change.PopulateOE(`${modificationText(row)}|${tagValues([['paid', last / scrip.locator]])}`);
  await expect.poll(() => change.MPSuccessFailure, { interval: 1 }).toBe(true);
  change.SelMPTriggerPrice = (Number(change.SelMPTriggerPrice) + scrip.tick / scrip.locator).toFixed(2);
  change.SelMPTriggerPriceOnLostFocus();
  expect(await submit(change)).toBe('');
  world.trade(scrip, last, scrip.lot);
});
