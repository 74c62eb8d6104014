import { describe, expect, onTestFinished, test } from 'vitest';
import type { Scrip } from '../../../practice/types';
import { Global } from '../../Common/Global';
import { fn_InitializeExchManager } from '../exchange/exchangeStart';
import { openOrderDesk, untilQuoted } from './fixture';
import type { fn_OrderEntryViewModel } from './model';
import type { OrderEntryValues } from './orderEntryText';
import { leaveEntry, renewLot, resumeEntry } from './renewal';

const orders = openOrderDesk();

/** The session is renewed beneath the form, which its screen then builds anew from the same text. */
function renew(form: fn_OrderEntryViewModel, text: string | null): fn_OrderEntryViewModel {
  const entry = leaveEntry(form, false);
  form.DestroyView();
  fn_InitializeExchManager();
  const next = orders.blank();
  next.PopulateOE(text, false);
  resumeEntry(next, entry);
  next.FollowContract();
  return next;
}

/** The order as it would leave. */
function orderOf(form: fn_OrderEntryViewModel): object {
  expect([form.SubmitOrder(), orders.desk.alerts]).toEqual([true, []]);
  return { ...form.attempt!.terms, ClientOrderNumber: 0, Key: 0 };
}

const SHARE = { segment: 1, symbol: 'ABCIND' };

function choose(form: fn_OrderEntryViewModel, { side, product, validity, type }: Record<string, string>) {
  if (side) form.OnOperationChange(side);
  if (product) {
    form.SelProduct = product;
    form.OnProductTypeChange();
  }
  if (type) {
    form.SelOrderTypeMod = type;
    form.OnOrderTypesChange();
  }
  if (validity) {
    form.SelValidity = validity;
    form.OnValidityChange();
  }
}

describe('What the client has entered stays when his session is renewed', () => {
  test.each<[string, Partial<Scrip>, Record<string, string>, Partial<fn_OrderEntryViewModel>]>([
    ['side, quantity and price', SHARE, { side: 'SELL' }, { SelQty: '7', SelPrice: '2500.00' }],
    ['what it discloses', SHARE, {}, { SelQty: '100', SelDiscQty: '20' }],
    ['a stop loss', SHARE, { type: 'SL LMT' }, { SelTriggerPrice: '2455.00', SelPrice: '2460.00' }],
    ['the market', SHARE, { type: 'MARKET', product: 'MARGIN' }, { SelQty: '3' }],
    ['the last day', SHARE, { validity: 'GTD1' }, { SelDate: new Date(Date.now() + 20 * 86_400_000) }],
    ['protection', { segment: 5, instrument: 'FUTCOM' }, { type: 'MARKET' }, { SelProdPer: '3.5' }],
    ['cancelled on logout', { segment: 13, instrument: 'FUTCUR' }, { side: 'SELL' }, { SelCOL: true }],
  ])('%s', async (_case, wanted, choices, values) => {
    const scrip = orders.scrip(wanted);
    const form = await orders.open(scrip);
    choose(form, choices);
    Object.assign(form, values);
    if (values.SelPrice) form.OnPriceChange();
    const before = orderOf(form);
    const next = renew(form, orders.textOf(scrip));
    await untilQuoted(next);
    expect(orderOf(next)).toEqual(before);
  });

  test.each([
    ['BRACKET ORDER', { SelMPPrice: '2250.00' }],
    ['MARGINPLUS', { SelMPPrice: '2300.00', SelMPTriggerPrice: '2400.00' }],
  ])('the legs of a %s', async (product, prices) => {
    const scrip = orders.scrip(SHARE);
    const form = await orders.open(scrip, { BuySell: 'BUY' });
    choose(form, { product });
    await expect.poll(() => form.MPSuccessFailure, { interval: 2 }).toBe(true);
    Object.assign(form, prices, { SelQty: '4' });
    const next = renew(form, orders.textOf(scrip));
    expect(next.canBeSubmitted).toBe(false);
    await expect.poll(() => next.MPSuccessFailure, { interval: 2 }).toBe(true);
    expect(next).toMatchObject({ SelProduct: product, SelQty: '4', ...prices });
    expect(orderOf(next)).toMatchObject({ ProductType: product === 'MARGINPLUS' ? 'MP' : 'B' });
  });

  test('a contract that was chosen by hand, and one that is still looked up', async () => {
    const form = orders.blank();
    form.PopulateOE(null);
    form.SelInstrument = 'FUTSTK';
    form.OnInstrumentChange();
    form.SelSymbol = 'ABCIND';
    form.OnSelSymbolChange();
    const looking = renew(form, null);
    await untilQuoted(looking);
    looking.SelQty = '500';
    const before = orderOf(looking);
    const next = renew(looking, null);
    await untilQuoted(next);
    expect(orderOf(next)).toEqual(before);
  });

  test('how a pending order was to be changed', async () => {
    const pending: Partial<OrderEntryValues> = {
      ...{ PageSource: 3, Qty: 5, ProductType: 'DELIVERY', OrderType: 'RL', Validity: 'DAY' },
      ...{ SellPrice: '2400.00', BuyPrice: '2400.00', GatewayOrderNo: 9, ExchangeOrderNo: 8 },
    };
    const form = await orders.open(orders.scrip(SHARE), pending);
    Object.assign(form, { SelQty: '6', SelPrice: '2410.00' });
    const before = orderOf(form);
    const next = renew(form, orders.textOf(orders.scrip(SHARE), pending));
    expect(orderOf(next)).toEqual(before);
  });
});

test('What the new session does not allow is not chosen for the client, and he reads so', async () => {
  const scrip = orders.scrip(SHARE);
  const form = await orders.open(scrip);
  choose(form, { product: 'MTF', side: 'SELL' });
  form.SelQty = '7';
  Global.User.OEProductString = '1:DELIVERY$MARGIN';
  const next = renew(form, orders.textOf(scrip));
  expect(next).toMatchObject({ SelOperation: 'SELL', SelQty: '7', SelProduct: 'DELIVERY' });
  expect(next.renewalNote).toContain('no longer');
});

test('Another order, or another client, gets nothing of it', async () => {
  const scrip = orders.scrip(SHARE);
  const form = await orders.open(scrip);
  form.SelQty = '7';
  const entry = leaveEntry(form, false);
  Global.User.UserId = 'BINA02';
  const next = orders.blank();
  next.PopulateOE(orders.textOf(scrip), false);
  resumeEntry(next, entry);
  expect([next.SelQty, next.renewalNote]).toEqual(['1', '']);
});

describe('Whoever comes back to a form', () => {
  const last = (form: fn_OrderEntryViewModel) => expect.poll(() => form.MPLTP, { interval: 2 });

  test.each([false, true])('finds the price of now there, or his own: %s', async (isOwn) => {
    const { world } = orders.broker;
    const scrip = orders.scrip(SHARE);
    const text = orders.textOf(scrip);
    const form = await orders.open(scrip);
    if (isOwn) {
      form.SelPrice = '2400.00';
      form.OnPriceChange();
    }
    const before = form.SelPrice;
    world.trade(scrip, world.quote(scrip).last + 200 * scrip.tick, 1);
    const next = renew(form, text);
    expect(next.SelPrice).toBe(isOwn ? before : '');
    await last(next).toBe(world.quote(scrip).last / scrip.locator);
    expect(Number(next.SelPrice) - Number(before)).toBeCloseTo(
      isOwn ? 0 : (200 * scrip.tick) / scrip.locator,
    );
  });

  test('finds no stop loss there that was only the price of the market', async () => {
    const form = await orders.open(orders.scrip(SHARE));
    choose(form, { product: 'MARGINPLUS' });
    expect(Number(form.SelMPPrice)).toBeGreaterThan(0);
    form.SelMPTriggerPrice = '2400.00';
    const next = renew(form, orders.textOf(orders.scrip(SHARE)));
    await expect.poll(() => next.isLegOffered, { interval: 2 }).toBe(true);
    expect([next.SelMPPrice, next.SelMPTriggerPrice, next.SubmitOrder()]).toEqual(['', '2400.00', false]);
    expect(orders.desk.alerts).toHaveLength(1);
  });

  test.each<[string, Partial<OrderEntryValues>]>([
    ['of a watch list', {}],
    ['that sells a holding', { BuySell: 'SELL', Qty: 25, ProductType: 'MARGIN', PageSource: 6 }],
  ])('does not find an order %s ready to be sent again, however often he comes', async (_, opener) => {
    const text = orders.textOf(orders.scrip(SHARE), opener);
    const form = await orders.open(orders.scrip(SHARE), opener);
    Object.assign(form, { SelQty: '25', isQtyEntered: true });
    form.SubmitOrder();
    form.ConfirmOrder();
    const early = renew(form, text);
    const again = renew(early, text);
    expect([again.SelQty, again.leftNote]).toEqual(['25', expect.stringContaining('on its way')]);
    await form.ending;
    expect(again.leftNote).toContain('was sent');
    const late = renew(again, text);
    await last(late).toBeGreaterThan(0);
    expect([late.SelQty, late.leftNote]).toEqual(['1', expect.stringContaining('was sent')]);
    late.SelQty = '7';
    expect(renew(late, text)).toMatchObject({ SelQty: '7', leftNote: late.leftNote });
  });
});

test('Who comes back to a form on the next morning reads that the exchange has changed the lot', async () => {
  const gold = orders.scrip({ segment: 5, instrument: 'FUTCOM', symbol: 'GOLD' });
  const { lot } = gold;
  const form = await orders.open(gold);
  const next = renew(form, orders.textOf(gold));
  await renewLot(next);
  expect([next.SelMarketLot, next.leftNote]).toEqual([String(lot), '']);
  gold.lot = 10 * lot;
  onTestFinished(() => {
    gold.lot = lot;
  });
  await renewLot(next);
  expect([next.SelMarketLot, next.leftNote]).toEqual([
    String(10 * lot),
    `One lot is ${10 * lot} now, and was ${lot}. Check the quantity.`,
  ]);
  // not every book names the lot of an order that stands
  Object.assign(next, { SelMarketLot: '', renewalNote: '' });
  await renewLot(next);
  expect(next.leftNote).toBe('');
});
