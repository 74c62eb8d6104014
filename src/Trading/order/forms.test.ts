import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { Order } from '../../../practice/orders/order';
import { scripDetails } from '../../../practice/records';
import { setMarketState } from '../../../practice/services/market';
import { bannedSymbols, stopLosses } from '../../../practice/services/orderEntry';
import { reply } from '../../../practice/types';
import { Constants } from '../../Common/constants';
import { inIndia, learnTime } from '../../Common/dates';
import { Global } from '../../Common/Global';
import { fn_UpdateProductType } from '../../Common/login/loginTerms';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { fn_MultiTouchLineResponse } from '../../communicator/records';
import type { DatePickerOptions } from '../../framework/types';
import { closedBy } from '../positions/closing';
import { openOrderDesk, untilQuoted } from './fixture';
import type { fn_OrderEntryViewModel } from './model';
import { renewLot } from './renewal';

const orders = openOrderDesk();
const SHARE = { segment: 1, symbol: 'ABCIND' };

async function send(form: fn_OrderEntryViewModel) {
  const before = orders.sent.length;
  form.SubmitOrder();
  form.ConfirmOrder();
  expect(orders.desk.alerts).toEqual([]);
  await expect.poll(() => orders.sent.length, { interval: 2 }).toBe(before + 1);
  return orders.sent.at(-1)!;
}

describe('A contract chosen by hand', () => {
  test.each([
    ['a share', 'NSE', 'EQUITIES', 'abcind', { 1: '1', 32: 'EQ', 12: '1' }],
    ['a future', 'NSE', 'FUTSTK', 'ABCIND', { 1: '2', 43: 'FUTSTK', 12: '250' }],
    ['an option', 'NSE', 'OPTIDX', 'NIFTY', { 1: '2', 35: 'CE', 12: '75' }],
    ['a commodity', 'MCX', 'FUTCOM', 'GOLD', { 1: '5', 12: '1' }],
    ['a commodity option', 'MCX', 'OPTCOM', 'GOLD', { 1: '5', 43: 'OPTCOM', 35: 'CE' }],
    ['an index of commodities', 'MCX', 'FUTIDX', 'METALIDX', { 1: '5', 43: 'FUTIDX' }],
    ['an option on a future', 'NCDEX', 'OPTFUT', 'GUARSEED', { 1: '7', 43: 'OPTFUT', 35: 'CE' }],
    ['an index of crops', 'NCDEX', 'FUTIDX', 'AGRIIDX', { 1: '7', 43: 'FUTIDX' }],
    ['a currency', 'NSECDS', 'FUTCUR', 'USDINR', { 1: '13', 12: '1' }],
  ])('%s', async (_kind, exchange, instrument, symbol, message) => {
    const form = orders.blank();
    form.PopulateOE(null);
    expect([form.SelOperation, form.SelExchange, form.SelInstrument]).toEqual(['BUY', 'NSE', 'EQUITIES']);
    form.SelExchange = exchange;
    form.OnExchangeChange();
    form.SelInstrument = instrument;
    form.OnInstrumentChange();
    form.SelSymbol = symbol.toUpperCase();
    form.OnSelSymbolChange();
    await untilQuoted(form);
    expect(Number(form.SelPrice)).toBe(form.SellPrice);
    expect(await send(form)).toMatchObject({ 7: form.SelToken, 31: symbol.toUpperCase(), ...message });
    await expect.poll(() => orders.books.orders.at(-1)?.exchangeNumber).toMatch(/\d/);
  });

  test('Whatever instrument is offered, its symbol brings something to choose from', () => {
    const form = orders.blank();
    form.PopulateOE(null);
    const silent: string[] = [];
    for (const exchange of form.ArrExchange) {
      form.SelExchange = exchange;
      form.OnExchangeChange();
      for (const instrument of form.ArrInstruments) {
        form.SelInstrument = instrument;
        form.OnInstrumentChange();
        const { hasSeries, hasExpire } = form.dcEnableDisableFields.items;
        const isSpot = Global.ExchManager!.IsSpotSegment(form.MarketSegmentId, instrument);
        if (!hasSeries && !hasExpire && !isSpot) silent.push(`${exchange} ${instrument}`);
      }
    }
    expect(silent).toEqual([]);
  });

  test.each([
    ['MARKET', '2'],
    ['SL MKT', '4'],
  ])('A spread at market names no price: %s', async (type, code) => {
    // the sixteenth field of a contract marks a spread
    const future = orders.scrip({ segment: 2, instrument: 'FUTSTK', symbol: 'ABCIND' });
    const record = scripDetails(future).split('|');
    record[15] = '1';
    orders.broker.behave('LoadScripDetailsForFutures', { answer: reply(record.join('|')) });
    const form = orders.blank();
    form.PopulateOE(null);
    form.SelInstrument = 'FUTSTK';
    form.OnInstrumentChange();
    form.SelSymbol = 'ABCIND';
    form.OnSelSymbolChange();
    await untilQuoted(form);
    form.SelOrderTypeMod = type;
    form.OnOrderTypesChange();
    if (form.hasTriggerPrice) form.SelTriggerPrice = '2500.00';
    expect(await send(form)).toMatchObject({ 72: code, 14: '0' });
  });

  test('An answer to an earlier choice is dropped, and nothing is sent until the contract is known', async () => {
    const form = orders.blank();
    form.PopulateOE(null);
    orders.broker.behave('LoadScripSeries', { delay: 40, times: 1 });
    form.SelSymbol = 'ABCIND';
    form.OnSelSymbolChange();
    form.SelSymbol = 'DELTACO';
    form.OnSelSymbolChange();
    expect(form.SubmitOrder()).toBe(false);
    expect(orders.desk.alerts.splice(0)).toEqual([expect.stringContaining('Choose a contract first')]);
    await expect.poll(() => form.SelToken, { interval: 2 }).toBeTruthy();
    await new Promise((resolve) => setTimeout(resolve, 60));
    expect(form.SelToken).toBe(orders.scrip({ segment: 1, symbol: 'DELTACO' }).token);
  });

  test.each([
    ['NOSUCH', 'none', 'No such contract'],
    ['ABCIND', 'cut', 'No answer'],
  ] as const)('%s, answer %s: the form says why it has no contract', async (symbol, answer, note) => {
    const form = orders.blank();
    form.PopulateOE(null);
    if (answer === 'cut') orders.broker.behave('LoadScripSeries', { answer });
    form.SelSymbol = symbol;
    form.OnSelSymbolChange();
    await expect.poll(() => form.lookUpNote, { interval: 2 }).toContain(note);
  });
});

describe('What was chosen for one contract', () => {
  async function chooseByHand(form: fn_OrderEntryViewModel, symbol: string) {
    form.SelSymbol = symbol;
    form.OnSymbolTyped();
    form.OnSelSymbolChange();
    await expect.poll(() => form.SelToken, { interval: 2 }).toBeTruthy();
  }

  test('is no order till a date on the next instrument', async () => {
    const form = orders.blank();
    form.PopulateOE(null);
    await chooseByHand(form, 'ABCIND');
    form.SelValidity = 'GTD1';
    form.OnValidityChange();
    form.OnInstrumentChange();
    await chooseByHand(form, 'DELTACO');
    await expect.poll(() => form.SellPrice, { interval: 2 }).toBeGreaterThan(0);
    expect(await send(form)).toMatchObject({ 64: '121', 16: '1' });
  });

  test('follows the expiry: the last day of an order is that of its contract', async () => {
    const form = orders.blank();
    form.PopulateOE(null);
    form.SelExchange = 'MCX';
    form.OnExchangeChange();
    await chooseByHand(form, 'GOLD');
    form.SelValidity = 'GTD';
    form.OnValidityChange();
    const first = form.SelDate;
    form.SelExpire = form.ArrExpire[1]!;
    form.OnExpireChange();
    await expect.poll(() => form.SelDate?.getTime(), { interval: 2 }).toBeGreaterThan(first!.getTime());
    expect(form.datePickerObj?.to).toEqual(form.SelDate);
  });

  test('is no price for the next strike', async () => {
    const form = orders.blank();
    form.PopulateOE(null);
    form.SelInstrument = 'OPTIDX';
    form.OnInstrumentChange();
    await chooseByHand(form, 'NIFTY');
    await expect.poll(() => Number(form.SelPrice), { interval: 2 }).toBeGreaterThan(0);
    orders.broker.behave('ProcessCommRequest', { delay: 100 });
    const [strike, token] = [form.ArrStrikePrice.at(-1)!, form.SelToken];
    form.SelStrikePrice = strike;
    form.OnOptionChange();
    await expect.poll(() => form.SelToken, { interval: 2 }).toBeTruthy();
    expect(form.SelToken).not.toBe(token);
    expect([form.SelPrice, form.BuyPrice, form.LTPVal, form.SubmitOrder()]).toEqual(['', 0, '', false]);
    expect(orders.desk.alerts).toEqual([expect.stringContaining('Please enter Limit Price.')]);
    await expect.poll(() => Number(form.SelPrice), { interval: 2 }).toBeGreaterThan(0);
    expect(Number(form.SelPrice)).toBe(form.SellPrice);
  });
});

describe('A pending order that is changed', () => {
  const PRODUCTS: Record<string, string | undefined> = {
    D: 'DELIVERY',
    MP: 'MARGINPLUS',
    B: 'BRACKET ORDER',
  };

  /** As the order book hands it over. */
  function bookText(order: Order, more: object = {}) {
    const { scrip, cover } = order;
    const rupees = (price: number) => (price / scrip.locator).toFixed(2);
    return orders.textOf(scrip, {
      BuySell: order.side === 'B' ? 'BUY' : 'SELL',
      PageSource: Constants.C_V_ORDERBOOK_PAGENO,
      Qty: order.quantity,
      ProductType: PRODUCTS[order.product],
      SellPrice: rupees(order.price),
      BuyPrice: rupees(order.price),
      DiscQty: order.disclosed,
      TriggerPrice: rupees(order.trigger),
      OrderType: order.type > 2 ? 'SL' : 'RL',
      Validity: 'DAY',
      ExchangeOrderNo: order.exchangeNumber,
      GatewayOrderNo: order.gatewayNumber,
      ClientOrderNumber: order.clientNumber,
      OrderTime: order.orderTime,
      ...(cover && {
        SLOrderPrice: rupees(cover.price),
        SLTriggerPrice: rupees(cover.trigger),
        ProfitOrderPrice: rupees(cover.profitPrice),
        SLJumpPrice: 0,
        LTPJumpPrice: 0,
        BracketOrderId: cover.id,
        LegIndicator: order.leg,
        BracketOrderModifyBit: 7,
        SLOrderType: cover.type,
      }),
      ...more,
    });
  }

  const pending = () => expect.poll(() => orders.books.orders.at(-1)?.status, { interval: 5 });

  test('keeps its contract, side and numbers, and its price whatever the market does', async () => {
    orders.books.treat({ fill: 0 });
    const scrip = orders.scrip(SHARE);
    const first = await orders.open(scrip);
    first.SelPrice = '2400.00';
    await send(first);
    await pending().toBe('PENDING');
    const order = orders.books.orders.at(-1)!;

    const form = orders.blank();
    form.PopulateOE(bookText(order));
    await untilQuoted(form);
    expect([form.SelPrice, form.SelQty, form.hasBuySell, form.hasProductType]).toEqual([
      '2400.00',
      '1',
      false,
      false,
    ]);
    form.SelQty = '7';
    expect(await send(form)).toMatchObject({ 22: '2', 18: order.exchangeNumber, 28: order.gatewayNumber });
    await expect.poll(() => order.quantity, { interval: 5 }).toBe(7);
  });

  test.each([
    ['shows all of its lots', 20, '15'],
    ['shows a part of them', 5, '5'],
  ])('can be made smaller where it %s', async (_case, disclosed, sent) => {
    const scrip = orders.scrip({ segment: 5, instrument: 'FUTCOM' });
    const price = orders.broker.world.quote(scrip).last;
    const order = { scrip, side: 'B', quantity: 20, disclosed, price, trigger: 0, type: 1 } as Order;
    const form = orders.blank();
    form.PopulateOE(bookText(order, { ProductType: 'CARRYFORWARD', GatewayOrderNo: 5 }));
    await untilQuoted(form);
    form.SelQty = '15';
    form.OnQtyChange();
    expect(await send(form)).toMatchObject({ 12: '15', 13: sent });
  });

  test.each([
    ['RL', 0, 'MARKET', '2'],
    ['RL MKT', 250000, 'MARKET', '2'],
    ['SL', 0, 'SL MKT', '4'],
    ['SL MKT', 250000, 'SL MKT', '4'],
  ])('stays at market: %s at %d', async (OrderType, price, shown, code) => {
    const scrip = orders.scrip(SHARE);
    const form = orders.blank();
    const order = { scrip, side: 'B', quantity: 3, product: 'D', price, trigger: 250000 } as Order;
    form.PopulateOE(bookText(order, { OrderType, GatewayOrderNo: 5 }));
    await untilQuoted(form);
    expect([form.SelOrderTypeMod, form.hasPrice]).toEqual([shown, false]);
    expect(await send(form)).toMatchObject({ 22: '2', 28: '5', 72: code });
  });

  test('is the stop loss of a margin-plus order: its prices keep their distance from the first leg', async () => {
    const first = await orders.open(orders.scrip(SHARE));
    first.SelProduct = 'MARGINPLUS';
    first.OnProductTypeChange();
    await expect.poll(() => first.MPSuccessFailure, { interval: 2 }).toBe(true);
    first.SelMPTriggerPrice = first.MPTriggerPriceLowRange;
    first.SelMPPrice = first.MPLimitPriceLowRange;
    orders.books.treat({ fill: 'all' });
    await send(first);
    await expect.poll(() => orders.books.orders[1]?.status, { interval: 5 }).toBe('PENDING');
    const stopLoss = orders.books.orders[1]!;

    const form = orders.blank();
    form.PopulateOE(bookText(stopLoss));
    await expect.poll(() => form.MPSuccessFailure, { interval: 2 }).toBe(true);
    expect(form.SelMPTriggerPrice).toBe(first.SelMPTriggerPrice);
    form.AddSubPrice('SelMPTriggerPrice', 1);
    const trigger = stopLoss.trigger + 5;
    expect(await send(form)).toMatchObject({ 11: '2', 15: String(trigger), 22: '2' });
    await expect.poll(() => stopLoss.trigger, { interval: 5 }).toBe(trigger);
  });

  test('is a margin-plus stop loss at market: it stays so, and sells at the low end of the day', async () => {
    const rules = stopLosses(orders.broker.world);
    rules.takeMarket = true;
    const first = await orders.open(orders.scrip(SHARE));
    first.SelProduct = 'MARGINPLUS';
    first.OnProductTypeChange();
    await expect.poll(() => first.MPSuccessFailure, { interval: 2 }).toBe(true);
    first.SelMPOrderTypeMod = 'SL MKT';
    first.OnMPOrderType();
    first.SelMPTriggerPrice = first.MPTriggerPriceLowRange;
    orders.books.treat({ fill: 'all' });
    const { 14: low } = await send(first);
    await expect.poll(() => orders.books.orders[1]?.status, { interval: 5 }).toBe('PENDING');

    const form = orders.blank();
    form.PopulateOE(bookText(orders.books.orders[1]!, { SellPrice: 0, BuyPrice: 0 }));
    await expect.poll(() => form.MPSuccessFailure, { interval: 2 }).toBe(true);
    form.AddSubPrice('SelMPTriggerPrice', 1);
    expect(await send(form)).toMatchObject({ 11: '2', 72: '4', 14: low, 22: '2' });
    rules.takeMarket = false;
  });

  test('can stay longer than it was meant to, and not end sooner', async () => {
    orders.books.treat({ fill: 0 }, 2);
    const first = await orders.open(orders.scrip(SHARE));
    first.SelValidity = 'GTD1';
    first.OnValidityChange();
    await send(first);
    await pending().toBe('PENDING');
    const order = orders.books.orders.at(-1)!;

    const form = orders.blank();
    const PageSource = Constants.C_V_GTDORDERBOOK_PAGENO;
    form.PopulateOE(bookText(order, { PageSource, Validity: 'GTD1', GTD: order.days }));
    for (const validity of ['DAY', 'GTD1']) {
      form.SelValidity = validity;
      form.OnValidityChange();
    }
    expect(form.datePickerObj?.from).toEqual(form.SelDate);
    const later = new Date(form.SelDate!);
    later.setDate(later.getDate() + 2);
    form.SelDate = later;
    expect(await send(form)).toMatchObject({ 64: '521', 22: '2', 21: String(order.days + 2) });
    await expect.poll(() => order.days, { interval: 5 }).toBe(9);
  });

  test('can have another price on its last day', async () => {
    orders.books.treat({ fill: 0 }, 2);
    const first = await orders.open(orders.scrip(SHARE));
    first.SelValidity = 'GTD1';
    first.OnValidityChange();
    await send(first);
    await pending().toBe('PENDING');
    const order = orders.books.orders.at(-1)!;
    order.days = 0;

    const form = orders.blank();
    const PageSource = Constants.C_V_GTDORDERBOOK_PAGENO;
    form.PopulateOE(bookText(order, { PageSource, Validity: 'GTD1', GTD: 0 }));
    form.AddSubPrice('SelPrice', -1);
    expect(await send(form)).toMatchObject({ 64: '521', 22: '2', 21: '0' });
  });

  test('is a bid: it goes on offering its order type, which a new one does not', async () => {
    const offer = orders.scrip({ segment: 33 });
    expect((await orders.open(offer)).hasOrderType).toBe(false);
    const { last: price } = orders.broker.world.quote(offer);
    const form = orders.blank();
    form.PopulateOE(bookText({ scrip: offer, side: 'B', quantity: offer.lot, price, trigger: 0 } as Order));
    for (const type of ['MARKET', 'LIMIT']) {
      form.SelOrderTypeMod = type;
      form.OnOrderTypesChange();
      expect(form.hasOrderType).toBe(true);
    }
  });

  test.each(['0', '1'])('keeps the margin of an institution’s bid: %s', async (margin) => {
    Global.User.QuarnCategory = 5;
    const offer = orders.scrip({ segment: 33 });
    const terms = { scrip: offer, side: 'B', quantity: offer.lot * 2, product: 'M', price: 0, trigger: 0 };
    const form = orders.blank();
    const { last } = orders.broker.world.quote(offer);
    form.PopulateOE(bookText({ ...terms, price: last } as Order, { OFSMargin: margin }));
    form.AddSubQty('SelQty', 1);
    expect(await send(form)).toMatchObject({ 22: '2', 503: margin });
  });

  test('keeps the price that is typed into a bid at the cut-off, also when the broker says later that it needs none', async () => {
    const scrip = orders.scrip({ segment: 33, symbol: 'GOPALFERT' });
    const form = orders.blank();
    form.PopulateOE(bookText({ scrip, side: 'B', quantity: scrip.lot, price: 0, trigger: 0 } as Order));
    form.SelPrice = '128.70';
    form.OnPriceChange();
    await expect.poll(() => form.hasCutOff, { interval: 2 }).toBe(true);
    expect([form.hasPrice, form.SelPrice]).toEqual([true, '128.70']);
  });

  test('of a bracket tells which of its legs are meant', async () => {
    orders.books.treat({ fill: 0 });
    const first = await orders.open(orders.scrip(SHARE));
    first.SelProduct = Constants.C_S_PRODUCTTYPE_BRACKET_ORDER_TXT;
    first.OnProductTypeChange();
    await expect.poll(() => first.MPSuccessFailure, { interval: 2 }).toBe(true);
    first.SelMPPrice = first.MPLimitPriceHighRange;
    await send(first);
    await pending().toBe('PENDING');
    const order = orders.books.orders.at(-1)!;

    const form = orders.blank();
    form.PopulateOE(bookText(order));
    await expect.poll(() => form.MPSuccessFailure, { interval: 2 }).toBe(true);
    expect([form.SelMPPrice, form.SelProfitOrderPrice, form.hasQty, form.hasMPPrice]).toEqual([
      first.SelMPPrice,
      first.SelProfitOrderPrice,
      true,
      true,
    ]);
    form.SelQty = '5';
    expect(await send(form)).toMatchObject({ 64: '421', 22: '2', 471: '9', 497: '10' });
    await expect.poll(() => order.quantity, { interval: 5 }).toBe(5);
  });

  test('leaves nothing behind on a form that is filled with the next one', async () => {
    const scrip = orders.scrip(SHARE);
    const plain = { scrip, side: 'B', quantity: 3, product: 'D', price: 240000, trigger: 0 } as Order;
    const form = await orders.open(scrip);
    form.PopulateOE(bookText({ ...plain, product: 'B' }, { SLOrderPrice: 2300, SLOrderType: 3 }));
    expect([form.SelMPPrice, form.hasQty]).toEqual(['2300.00', false]);
    form.PopulateOE(bookText(plain));
    const next = orders.blank();
    next.PopulateOE(bookText(plain));
    for (const field of ['SelMPPrice', 'hasQty', 'hasPrice', 'LegIndicator', 'SelPrice', 'SelQty'] as const)
      expect([field, form[field]]).toEqual([field, next[field]]);
  });
});

describe('A second leg', () => {
  test('A look at one leaves the plain order free, whatever is still to come of it', async () => {
    const option = orders.scrip({ segment: 2, instrument: 'OPTSTK', symbol: 'ABCIND' });
    const form = await orders.open(option);
    orders.broker.behave('ProcessCommRequest', { delay: 100 });
    form.SelProduct = 'MARGINPLUS';
    form.OnProductTypeChange();
    await expect.poll(() => form.underlying, { interval: 2 }).toBeDefined();
    form.SelProduct = 'CARRYFORWARD';
    form.OnProductTypeChange();
    expect([form.underlying, form.IsComputeMPOptionParams]).toEqual([undefined, false]);
    await new Promise((resolve) => setTimeout(resolve, 400));
    expect(orders.broker.received('FetchMarginPlusParams')).toEqual([]);
    expect([orders.desk.alerts, form.SubmitOrder()]).toEqual([[], true]);
  });

  test('Answers for a product that was left change nothing', async () => {
    const form = await orders.open(orders.scrip({ segment: 1, series: 'BE' }));
    orders.broker.behave('FetchMarginPlusParams', { delay: 30 });
    for (const product of ['MARGINPLUS', 'DELIVERY']) {
      form.SelProduct = product;
      form.OnProductTypeChange();
    }
    await orders.broker.receives('FetchMarginPlusParams');
    await new Promise((resolve) => setTimeout(resolve, 400));
    expect([form.EnbDisSubmit, orders.desk.alerts]).toEqual([true, []]);
  });

  test('A contract that takes none says so, and submits nothing until another product is chosen', async () => {
    const form = await orders.open(orders.scrip({ segment: 1, series: 'BE' }));
    form.SelProduct = 'BRACKET ORDER';
    form.OnProductTypeChange();
    await expect
      .poll(() => orders.desk.alerts)
      .toEqual(['BRACKET ORDER is not available for this contract.<br>']);
    expect([form.EnbDisSubmit, form.SubmitOrder()]).toEqual([false, false]);
    form.SelProduct = 'DELIVERY';
    form.OnProductTypeChange();
    Object.assign(form, { SelValidity: 'GTD1', SelOrderTypeMod: 'MARKET' });
    form.SubmitOrder();
    expect(orders.desk.alerts.at(-1)).toBe('Market orders not allowed for Validity GTD<br>');
    Object.assign(form, { SelValidity: 'DAY', SelOrderTypeMod: 'LIMIT' });
    expect(form.SubmitOrder()).toBe(true);
  });

  test('An option waits for the price of its underlying, and follows it no longer than that', async () => {
    const form = await orders.open(orders.scrip({ segment: 2, instrument: 'OPTSTK', symbol: 'ABCIND' }));
    form.SelProduct = 'MARGINPLUS';
    form.OnProductTypeChange();
    const { fields } = await orders.broker.receives('FetchMarginPlusParams');
    expect(fields['5053']).toMatch(/[1-5]/);
    form.DestroyView();
    const unsubscribed = () =>
      orders.broker.received('ProcessCommRequest').filter((call) => call.fields['230'] === '2').length;
    await expect.poll(unsubscribed).toBe(2);
  });

  test('A price of the underlying that comes late opens the form all the same', async () => {
    const form = await orders.open(orders.scrip({ segment: 2, instrument: 'OPTSTK', symbol: 'ABCIND' }));
    const answer = orders.broker.hold('ProcessCommRequest', { times: 1 });
    form.SelProduct = 'MARGINPLUS';
    form.OnProductTypeChange();
    await expect.poll(() => orders.desk.alerts).toEqual([Global.dMsgMaster['TSVK219'] + '<br>']);
    expect([form.canBeSubmitted, orders.broker.received('FetchMarginPlusParams')]).toEqual([false, []]);
    answer();
    await expect.poll(() => form.MPSuccessFailure).toBe(true);
    expect(form.canBeSubmitted).toBe(true);
  });

  test('A stop price too near its trigger is told at its own field alone', async () => {
    const form = await orders.open(orders.scrip(SHARE));
    form.SelProduct = 'BRACKET ORDER';
    form.OnProductTypeChange();
    await expect.poll(() => form.MPSuccessFailure, { interval: 2 }).toBe(true);
    const trigger = Math.round(form.SellPrice * 0.97);
    for (const price of [trigger + 1, trigger - 1]) {
      Object.assign(form, { SelMPTriggerPrice: trigger.toFixed(2), SelMPPrice: price.toFixed(2) });
      form.SelMPTriggerPriceOnLostFocus();
      form.SubmitOrder();
      expect([form.isChecked, Object.keys(form.faults)]).toEqual([false, ['SelMPPrice']]);
    }
  });

  test('Without the broker’s answer the client can ask again', async () => {
    const form = await orders.open(orders.scrip(SHARE));
    orders.broker.behave('FetchMarginPlusParams', { answer: 'error', times: 1 });
    form.SelProduct = 'BRACKET ORDER';
    form.OnProductTypeChange();
    await expect.poll(() => form.isLegUnanswered, { interval: 2 }).toBe(true);
    form.fn_CheckForMarginPlus();
    await expect.poll(() => form.MPSuccessFailure, { interval: 2 }).toBe(true);
    expect(form.isLegUnanswered).toBe(false);
  });

  test('A recommendation brings its own prices', async () => {
    const text = orders.textOf(orders.scrip(SHARE), { PageSource: Constants.C_V_RECOMMENDATION_PAGE });
    const form = orders.blank();
    form.PopulateOE(`${text}|7001=2440|7002=2290|7003=2500|7004=77`);
    await expect.poll(() => form.MPSuccessFailure, { interval: 2 }).toBe(true);
    expect([form.SelProduct, form.SelPrice, form.SelMPPrice, form.SelProfitOrderPrice]).toEqual([
      'BRACKET ORDER',
      '2440.00',
      '2290.00',
      '2500.00',
    ]);
    expect(await send(form)).toMatchObject({ 14: '244000', 491: '229000', 493: '250000', 495: '77' });
  });

  test('What the client makes of recommended prices stays when the broker’s ranges arrive', async () => {
    const text = orders.textOf(orders.scrip(SHARE), { PageSource: Constants.C_V_RECOMMENDATION_PAGE });
    const form = orders.blank();
    orders.broker.behave('FetchMarginPlusParams', { answer: 'error', times: 1 });
    form.PopulateOE(`${text}|7001=2440|7002=2290|7003=2500|7004=77`);
    await expect.poll(() => form.isLegUnanswered, { interval: 2 }).toBe(true);
    Object.assign(form, { SelMPPrice: '2300.00', SelProfitOrderPrice: '2480.00' });
    form.fn_CheckForMarginPlus();
    await expect.poll(() => form.MPSuccessFailure, { interval: 2 }).toBe(true);
    expect(await send(form)).toMatchObject({ 491: '230000', 493: '248000' });
    for (const product of ['DELIVERY', 'BRACKET ORDER']) {
      form.SelProduct = product;
      form.OnProductTypeChange();
    }
    expect([form.SelMPPrice, form.SelProfitOrderPrice]).toEqual(['2290.00', '2500.00']);
  });
});

describe('Until a date', () => {
  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
  });

  test.each(['Asia/Kolkata', 'America/New_York', 'Pacific/Auckland'])(
    'A share is ordered until the chosen day of the exchange, in %s',
    async (place) => {
      vi.stubEnv('TZ', place);
      // in India the 25th has just begun
      vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-24T19:00:00Z') });
      const form = await orders.open(orders.scrip(SHARE));
      form.SelValidity = 'GTD1';
      form.OnValidityChange();
      ScenaGlobal.DatePicker = ({ callback }: DatePickerOptions) => callback(new Date(2027, 0, 14));
      form.OpenDatePicker();
      expect(await send(form)).toMatchObject({ 64: '521', 16: '11', 21: '20' });
    },
  );

  test('A share is ordered until the day that was confirmed, also when midnight has passed; a day that is over is asked about', async () => {
    const at = (day: number, time: string) => vi.setSystemTime(new Date(`2026-12-${day}T${time}+05:30`));
    vi.useFakeTimers({ toFake: ['Date'] });
    at(24, '23:50:00');
    learnTime('24-Dec-2026 23:50:00');
    const form = await orders.open(orders.scrip(SHARE));
    form.SelValidity = 'GTD1';
    form.OnValidityChange();
    form.SelDate = new Date(2026, 11, 26);
    form.SubmitOrder();
    at(27, '00:10:00');
    expect([form.ConfirmOrder(), orders.sent, orders.confirmations]).toEqual([false, [], 2]);
    expect(form.marketTurn).toContain('until 26 Dec 2026, which is over');
    form.SelDate = new Date(2026, 11, 30);
    form.SubmitOrder();
    at(28, '00:10:00');
    form.ConfirmOrder();
    await expect.poll(() => orders.sent, { interval: 2 }).toHaveLength(1);
    expect(orders.sent[0]).toMatchObject({ 64: '521', 21: '2' });
  });

  test('A share of an exchange without terms of its own has the days that the login allows', async () => {
    const form = await orders.open(orders.scrip({ segment: 17 }));
    form.SelValidity = 'GTD';
    form.OnValidityChange();
    const last = inIndia();
    last.setDate(last.getDate() + 45);
    expect(form.datePickerObj?.to?.toDateString()).toBe(last.toDateString());
    expect(await send(form)).toMatchObject({ 1: '17', 16: '2', 21: '45' });
  });

  test('Shares are ordered till date under a name that futures have for another product', async () => {
    fn_UpdateProductType('INTRADAY:DELIVERY');
    const form = await orders.open(orders.scrip(SHARE));
    form.OnProductTypeChange();
    expect([form.SelProduct, form.ArrValidity]).toEqual(['DELIVERY', ['DAY', 'IOC', 'GTD1']]);
  });

  test('A product without it takes the choice away', async () => {
    const form = await orders.open(orders.scrip(SHARE));
    form.SelValidity = 'GTD1';
    form.OnValidityChange();
    form.SelProduct = 'MARGIN';
    form.OnProductTypeChange();
    expect([form.SelValidity, form.IsGTD, form.ArrValidity]).toEqual(['DAY', false, ['DAY', 'IOC']]);
    expect(await send(form)).toMatchObject({ 64: '121', 16: '1' });
  });
});

test.each([
  ['AUCBI', 'BUY', 'SELL', { 11: '2', 72: '8' }],
  ['AUCSO', 'SELL', 'BUY', { 11: '1', 72: '9' }],
] as const)(
  'Auction %s takes one side, until the end of its session',
  async (InstName, BuySell, side, message) => {
    Global.dConfigMaster['INTEGRATED_MANAGER_B2'] = 'ON';
    const form = await orders.open(orders.scrip({ segment: 5 }), { InstName, BuySell });
    expect([
      form.SelOperation,
      form.hasBuySell,
      form.hasValidity,
      form.hasOrderType,
      form.hasDiscQty,
    ]).toEqual([side, false, false, false, false]);
    expect(await send(form)).toMatchObject({ ...message, 43: InstName, 16: '5', 13: '0' });
  },
);

test('A closed market is asked about before the order is confirmed', async () => {
  setMarketState(orders.broker.world, 1, '5');
  const scrip = orders.scrip(SHARE);
  const form = await orders.open(scrip);
  Global.MarketStatus?.RequestStatus();
  await expect.poll(() => Global.ExchManager?.GetMktStatus(1), { interval: 2 }).toBe('Close');
  form.SubmitOrder();
  expect(orders.desk.alerts).toEqual([Global.dMsgMaster['TSVK247']]);
  expect(orders.confirmations).toBe(1);

  // while he reads that, the exchange's new lot becomes known
  const question = vi.spyOn(Global.Popup, 'showConfirm').mockReturnValue({} as never);
  form.SubmitOrder();
  scrip.lot = 10;
  await renewLot(form);
  question.mock.lastCall![2]!();
  expect(orders.confirmations).toBe(1);
  scrip.lot = 1;
  setMarketState(orders.broker.world, 1, '1');
});

test('Where nothing streams, an order waits for the word of its market, however quick the client is', async () => {
  const { world } = orders.broker;
  const form = await orders.open(orders.scrip(SHARE));
  onTestFinished(() => setMarketState(world, 1, '1'));
  setMarketState(world, 1, '2');
  orders.broker.behave('ProcessCommRequest', { message: '110', delay: 50, times: 1 });
  form.SubmitOrder();
  Global.MarketStatus?.RequestStatus();
  form.ConfirmOrder();
  await expect.poll(() => orders.confirmations, { interval: 2 }).toBe(2);
  expect([form.marketTurn, orders.sent]).toEqual(['The market has closed.', []]);
  form.ConfirmOrder();
  await expect.poll(() => orders.sent.length, { interval: 2 }).toBe(1);
});

test.each([
  ['which sessions a share takes part in', reply('0|1'), { SPOS: '0', POS: '1' }],
  ['but may stay silent', 'cut', { SPOS: undefined, POS: undefined }],
] as const)('Before MSE opens, the broker is asked %s', async (_case, answer, types) => {
  setMarketState(orders.broker.world, 15, '0');
  const form = await orders.open(orders.scrip({ segment: 15 }));
  Global.MarketStatus?.RequestStatus();
  await expect.poll(() => Global.ExchManager?.sMCXSXEQStatus, { interval: 2 }).toBe('Pre Open');
  orders.broker.behave('GetSPOSStatusForMCXSXEQ', { answer });
  const passes = form.SubmitOrder();
  expect([form.isUnderWay, form.SubmitOrder()]).toEqual([true, false]);
  expect(await passes).toBe(true);
  expect(form.dcOrderDetails.items).toMatchObject(types);
  expect([form.isUnderWay, orders.confirmations]).toEqual([false, 1]);
  setMarketState(orders.broker.world, 15, '1');
});

test('A bid at the cut-off price names none, whatever the market does', async () => {
  const form = await orders.open(orders.scrip({ segment: 33, symbol: 'GOPALFERT' }));
  await expect.poll(() => form.hasCutOff, { interval: 2 }).toBe(true);
  form.SelCutOff = true;
  form.OnSelCutOffChanges();
  form.IsPopulatePrice = true;
  form.CreateAndSendMultiTouchLineRequest();
  await new Promise((resolve) => setTimeout(resolve, 30));
  expect([form.hasPrice, form.SelPrice]).toEqual([false, '']);
  expect(await send(form)).toMatchObject({ 1: '33', 14: '0' });
});

test('A quote leaves a quantity alone that is being entered', async () => {
  const form = orders.blank();
  form.PopulateOE(orders.textOf(orders.scrip(SHARE)));
  form.SelQty = '';
  form.OnQtyChange();
  await expect.poll(() => form.BuyPrice, { interval: 2 }).toBeGreaterThan(0);
  expect(form.SelQty).toBe('');
});

test('A last price alone is no offer: the form waits for one to fill its price', async () => {
  const scrip = orders.scrip(SHARE);
  const form = orders.blank();
  form.PopulateOE(orders.textOf(scrip, { SellPrice: '', BuyPrice: '' }), false);
  const quote = {
    Scrip: { MktSegId: 1, Token: scrip.token },
    LTP: '2450.00',
    ClosePrice: '2440.00',
    PriceFormat: 2,
  };
  form.HandleMultiTouchResp({ ...new fn_MultiTouchLineResponse(), ...quote, IsLastPrice: true });
  const { SelPrice: before } = form;
  expect(form.LTPVal).toBe('2450.00');
  form.HandleMultiTouchResp({ ...new fn_MultiTouchLineResponse(), ...quote, SellPrice: '2450.50' });
  expect([before, form.SelPrice]).toEqual([
    (orders.broker.world.quote(scrip).last / 100).toFixed(2),
    '2450.50',
  ]);
});

test('A contract that is banned for new positions is asked about first, however quick the client is', async () => {
  Global.BannedScriptStatusFlag = true;
  const scrip = orders.scrip({ segment: 2, instrument: 'FUTSTK' });
  bannedSymbols(orders.broker.world).add(scrip.symbol);
  orders.broker.behave('GetBannedScriptsStatus', { delay: 100 });
  const form = await orders.open(scrip);
  expect([await form.SubmitOrder(), orders.desk.alerts]).toEqual([
    false,
    ['Security is in banned list, do you want to place order?'],
  ]);
  expect(orders.confirmations).toBe(1);
  Global.BannedScriptStatusFlag = false;
});

test('Who changes the contract while it is asked about is asked about the new one, at his next tap', async () => {
  const { broker } = orders;
  Global.BannedScriptStatusFlag = true;
  onTestFinished(() => {
    Global.BannedScriptStatusFlag = false;
  });
  const banned = bannedSymbols(broker.world);
  banned.clear();
  const [first, next] = broker.world.scrips.filter(({ instrument }) => instrument === 'FUTSTK');
  const form = await orders.open(first!);
  await form.banAsked;
  banned.add(next!.symbol);
  broker.behave('GetBannedScriptsStatus', { delay: 100 });
  form.FollowContract();
  const tapped = form.SubmitOrder();
  Object.assign(form, { SelToken: next!.token, SelSymbol: next!.symbol });
  form.FollowContract();
  expect([await tapped, orders.confirmations]).toEqual([false, 0]);
  await form.SubmitOrder();
  expect(orders.desk.alerts).toEqual(['Security is in banned list, do you want to place order?']);
});

test('A tap waits for the lot of today, and is none for another one', async () => {
  const gold = orders.scrip({ segment: 5, instrument: 'FUTCOM', symbol: 'GOLD' });
  const { lot } = gold;
  onTestFinished(() => {
    gold.lot = lot;
  });
  const form = await orders.open(gold);
  gold.lot = 10 * lot;
  orders.broker.behave('GetDeviceWatchListDetails', { delay: 100 });
  void renewLot(form);
  expect([await form.SubmitOrder(), orders.confirmations]).toEqual([false, 0]);
  expect(form.leftNote).toBe(`One lot is ${10 * lot} now, and was ${lot}. Check the quantity.`);
  const cost = Number(form.EstimatedCost);
  expect([await form.SubmitOrder(), Number(form.CheckedCost)]).toEqual([true, cost]);
});

describe('Who need not know the lot is asked at once; of another one he reads on the form, and nothing leaves', () => {
  const GOLD = { segment: 5, symbol: 'GOLD', instrument: 'FUTCOM' };

  test.each([
    ['single shares', SHARE, {}, 0, 1],
    ['a closing', GOLD, { PageSource: 5 }, 0, 1],
    ['a closing beside which orders are looked for', GOLD, { PageSource: 5 }, 200, 0],
  ])('%s', async (_kind, wanted, opener, delay, asked) => {
    const scrip = orders.scrip(wanted);
    const { lot } = scrip;
    onTestFinished(() => {
      scrip.lot = lot;
    });
    const form = await orders.open(scrip, { ...opener, Qty: 1 });
    if (form.closesPosition) form.closes = closedBy('SELL', 1, 'GOLD');
    scrip.lot = 10 * lot;
    orders.broker.behave('GetDeviceWatchListDetails', { delay: 100 });
    orders.broker.behave('GetOrderBookCalyrApp', { delay });
    const told = renewLot(form);
    await form.SubmitOrder();
    expect(orders.confirmations).toBe(asked);
    await told;
    expect([form.ConfirmOrder(), form.leftNote]).toEqual([false, expect.stringContaining('One lot is')]);
  });
});

test('Before the first quote, plus and minus make no price of nothing', async () => {
  const form = orders.blank();
  const position = { PageSource: 5, Qty: '10', BuySell: 'SELL' } as const;
  form.PopulateOE(orders.textOf(orders.scrip(SHARE), position), false);
  form.AddSubPrice('SelPrice', 1);
  form.AddSubPrice('SelPrice', -1);
  expect(form.SelPrice).toBe('');
  form.CreateAndSendMultiTouchLineRequest();
  await expect.poll(() => form.BuyPrice, { interval: 2 }).toBeGreaterThan(0);
  expect(form.SelPrice).toBe(form.BuyPrice.toFixed(2));
});

test('Plus and minus make no price and no quantity of what cannot be read', async () => {
  const form = await orders.open(orders.scrip(SHARE));
  Object.assign(form, { SelPrice: '24,41,5', SelQty: '1,0' });
  form.AddSubPrice('SelPrice', 1);
  form.AddSubQty('SelQty', 1);
  expect([form.SelPrice, form.SelQty]).toEqual(['24,41,5', '1,0']);
});

test.each([
  ['a share', SHARE, { SelPrice: '101.50', SelQty: '10' }, '1015.00'],
  ['a future of units', { segment: 4 }, { SelPrice: '100', SelQty: '20' }, '2000.00'],
  ['a future of lots', { segment: 5 }, { SelPrice: '100', SelQty: '2' }, '20000.00'],
  ['no quantity', SHARE, { SelPrice: '100', SelQty: '' }, '0.00'],
])('Estimated cost of %s', async (_kind, wanted, entered, cost) => {
  const form = await orders.open(orders.scrip(wanted));
  Object.assign(form, entered);
  expect(form.EstimatedCost).toBe(cost);
});

test('What a commodity order is worth is not told before its factors are known', async () => {
  const copper = orders.scrip({ segment: 5, symbol: 'COPPER', instrument: 'FUTCOM' });
  const form = await orders.open(copper);
  Object.assign(form, { SelPrice: '800', SelQty: '1' });
  orders.broker.behave('LoadScripDetailsForEstimatedCost', { answer: 'error', times: 1 });
  form.GetEstimatedCostDetails();
  await form.SubmitOrder();
  expect([form.EstimatedCost, form.CheckedCost]).toEqual(['', '']);
  form.GetEstimatedCostDetails();
  await expect.poll(() => form.CheckedCost, { interval: 2 }).toBe('2000000.00');
  expect(form.EstimatedCost).toBe(form.CheckedCost);
});
