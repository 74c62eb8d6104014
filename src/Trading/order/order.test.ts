import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { toTick } from '../../../practice/prices';
import type { Scrip } from '../../../practice/types';
import { Global } from '../../Common/Global';
import { resetSession } from '../../Common/login/resetSession';
import { completeNumbers } from '../../communicator/orderNumbers';
import { fn_OnlineResponse } from '../../communicator/records';
import { openOrderDesk } from './fixture';
import type { fn_OrderEntryViewModel } from './model';

const orders = openOrderDesk();

/** What the form offers beside quantity and side. */
function offered(form: fn_OrderEntryViewModel): string {
  const fields = {
    price: form.hasPrice,
    trigger: form.hasTriggerPrice,
    disclosed: form.hasDiscQty,
    protection: form.hasProdPer,
    date: form.hasDay,
    logout: form.hasCOL,
    type: form.hasOrderType,
    product: form.hasProductType,
    validity: form.hasValidity,
    legs: form.hasSecondLeg,
  };
  const shown = Object.entries(fields).filter(([, isShown]) => isShown);
  return shown.map(([name]) => name).join(' ');
}

interface Choice {
  type?: string;
  product?: string;
  validity?: string;
  side?: 'BUY' | 'SELL';
}

/** As the client goes through the form. The trigger price lies one tick beyond the price. */
async function choose(scrip: Scrip, { type, product, validity, side }: Choice) {
  const form = await orders.open(scrip, { BuySell: side ?? 'BUY' });
  if (product) {
    form.SelProduct = product;
    form.OnProductTypeChange();
    if (form.hasSecondLeg) await expect.poll(() => form.MPSuccessFailure, { interval: 2 }).toBe(true);
  }
  if (validity) {
    form.SelValidity = validity;
    form.OnValidityChange();
  }
  if (type) {
    form.SelOrderTypeMod = type;
    form.OnOrderTypesChange();
  }
  if (form.hasTriggerPrice) form.SelTriggerPrice = form.SellPrice.toFixed(form.Precision);
  if (form.hasSecondLeg) {
    const isBuy = form.SelOperation === 'BUY';
    form.SelMPTriggerPrice = isBuy ? form.MPTriggerPriceLowRange : form.MPTriggerPriceHighRange;
    form.SelMPTriggerPriceOnLostFocus();
    form.SelMPPrice = isBuy ? form.MPLimitPriceHighRange : form.MPLimitPriceLowRange;
    form.SelMPTriggerPriceOnLostFocus();
  }
  return form;
}

async function send(form: fn_OrderEntryViewModel) {
  form.SubmitOrder();
  form.ConfirmOrder();
  expect(orders.desk.alerts).toEqual([]);
  await expect.poll(() => orders.sent.length, { interval: 2 }).toBe(1);
  return orders.sent[0]!;
}

const SHARE = { segment: 1, symbol: 'ABCIND' };
const BSE_SHARE = { segment: 3, symbol: 'ABCIND' };
const FUTURE = { segment: 2, instrument: 'FUTSTK', symbol: 'ABCIND' };
const OPTION = { segment: 2, instrument: 'OPTIDX', symbol: 'NIFTY' };
const GOLD = { segment: 5, instrument: 'FUTCOM', symbol: 'GOLD' };
const DOLLAR = { segment: 13, instrument: 'FUTCUR', symbol: 'USDINR' };
const BASIC = 'type product validity';

/** Tag 72: 1 limit, 2 market, 3 stop loss, 4 stop loss at market. Tag 16: 1 day, 2 till date, 4 IOC. */
describe('What the form offers, and what the broker gets and accepts', () => {
  test.each<[string, Partial<Scrip>, Choice, string, object]>([
    ['NSE share', SHARE, {}, `price disclosed ${BASIC}`, { 64: '121', 72: '1', 16: '1', 368: 'D', 43: '' }],
    ['NSE share', SHARE, { type: 'MARKET', side: 'SELL' }, `disclosed ${BASIC}`, { 72: '2', 11: '2' }],
    ['NSE share', SHARE, { type: 'SL LMT' }, `price trigger ${BASIC}`, { 72: '3', 13: '0' }],
    ['NSE share', SHARE, { type: 'SL MKT' }, `trigger ${BASIC}`, { 72: '4' }],
    ['NSE share', SHARE, { validity: 'IOC' }, `price ${BASIC}`, { 16: '4' }],
    [
      'NSE share',
      SHARE,
      { validity: 'GTD1' },
      `price disclosed date ${BASIC}`,
      { 64: '521', 16: '11', 21: '7' },
    ],
    ['NSE share', SHARE, { product: 'MARGIN' }, `price disclosed ${BASIC}`, { 368: 'M' }],
    [
      'NSE share',
      SHARE,
      { product: 'MARGINPLUS' },
      'product validity legs',
      { 64: '121', 72: '3', 368: 'MP' },
    ],
    [
      'NSE share',
      SHARE,
      { product: 'BRACKET ORDER' },
      'price type product legs',
      { 64: '421', 471: '9', 498: '3' },
    ],
    ['BSE share', BSE_SHARE, {}, `price disclosed ${BASIC}`, { 1: '3', 16: '1' }],
    [
      'BSE share',
      BSE_SHARE,
      { product: 'BRACKET ORDER' },
      'price type product legs',
      { 64: '421', 16: '2', 21: '0' },
    ],
    ['BSE future', { segment: 4 }, { validity: 'GTD' }, `price date ${BASIC}`, { 12: '20', 16: '2' }],
    ['NSE future', FUTURE, {}, `price logout ${BASIC}`, { 12: '250', 43: 'FUTSTK', 57: '1', 368: 'D' }],
    ['NSE future', FUTURE, { validity: 'IOC' }, `price ${BASIC}`, { 16: '4' }],
    ['NSE option', OPTION, { type: 'MARKET' }, `logout ${BASIC}`, { 12: '75', 35: 'CE', 72: '2' }],
    ['NSE option', OPTION, { product: 'MARGINPLUS' }, 'logout product validity legs', { 368: 'MP', 72: '3' }],
    ['MCX future', GOLD, {}, `price disclosed ${BASIC}`, { 12: '1', 13: '1' }],
    ['MCX future', GOLD, { type: 'MARKET' }, `disclosed protection ${BASIC}`, { 72: '2', 486: '500' }],
    [
      'NCDEX future',
      { segment: 7 },
      { type: 'SL LMT' },
      `price trigger disclosed ${BASIC}`,
      { 12: '5', 72: '3' },
    ],
    ['NSE currency', DOLLAR, {}, `price disclosed logout ${BASIC}`, { 12: '1', 48: '25000' }],
    ['MSE currency', { segment: 11 }, { type: 'SL MKT' }, `trigger disclosed ${BASIC}`, { 72: '4' }],
    ['Offer for sale', { segment: 33 }, {}, 'price', { 368: 'M', 72: '1' }],
  ])('%s %o %o', async (_kind, wanted, choice, fields, message) => {
    const scrip = orders.scrip(wanted);
    const form = await choose(scrip, choice);
    expect(offered(form)).toBe(fields);
    expect(await send(form)).toMatchObject({ 1: String(scrip.segment), 7: scrip.token, ...message });
    await expect.poll(() => orders.books.orders.at(-1)?.status, { interval: 5 }).toMatch(/PENDING|EXECUTED/);
  });
});

test('The whole message of a plain order', async () => {
  const scrip = orders.scrip(SHARE);
  const form = await choose(scrip, {});
  await send(form);
  const price = orders.broker.world.quote(scrip).asks[0]!.price;
  expect(orders.broker.received('ProcessCommRequest').at(-1)?.text).toBe(
    `64=121|471=0|1=1|4=${Global.User.QCToken}|7=${scrip.token}|72=1|11=1|12=1|13=0|14=${price}|15=0|16=1|` +
      '59=ASHA01|368=D|22=1|43=|31=ABCIND|32=EQ|33=|34=0|35=|47=1|48=5|254=0|60=|10=1|462=0|486=0|9014=|' +
      '5015=TESSVALINT',
  );
});

describe('An order at market stays one', () => {
  test.each<[string, string, (form: fn_OrderEntryViewModel) => void, string]>([
    ['of the other side', 'MARKET', (form) => form.OnOperationChange('SELL'), '2'],
    ['with a stop loss, of the other side', 'SL MKT', (form) => form.OnOperationChange('SELL'), '4'],
    [
      'of another validity',
      'MARKET',
      (form) => {
        form.SelValidity = 'IOC';
        form.OnValidityChange();
      },
      '2',
    ],
    [
      'of another product',
      'MARKET',
      (form) => {
        form.SelProduct = 'MARGIN';
        form.OnProductTypeChange();
      },
      '2',
    ],
    [
      'after a look at products with a second leg',
      'MARKET',
      (form) => {
        for (const product of ['MARGINPLUS', 'BRACKET ORDER', 'DELIVERY']) {
          form.SelProduct = product;
          form.OnProductTypeChange();
        }
      },
      '2',
    ],
    ['after a price was typed', 'MARKET', (form) => Object.assign(form, { SelPrice: '2000.00' }), '2'],
    ['after the price was left', 'MARKET', (form) => form.SelPriceOnLostFocus(), '2'],
  ])('%s', async (_case, type, change, code) => {
    const scrip = orders.scrip(SHARE);
    const form = await choose(scrip, { type });
    change(form);
    orders.broker.world.trade(scrip, orders.broker.world.quote(scrip).last + 25, 5);
    Global.pubsub.publish('MR');
    const moved = form.MPLTP;
    await expect.poll(() => form.MPLTP, { interval: 2 }).not.toBe(moved);
    if (form.hasTriggerPrice) form.SelTriggerPrice = form.BuyPrice.toFixed(2);
    expect([form.SelPrice, form.hasPrice]).toEqual(['0.00', false]);
    expect(await send(form)).toMatchObject({ 72: code });
  });

  /** Tag 14 is what counts: some exchanges hold the order to it. */
  test.each<[string, 'BUY' | 'SELL', string, number, 'asks' | 'bids']>([
    ['plain', 'BUY', 'DELIVERY', 1.02, 'asks'],
    ['plain', 'SELL', 'MARGIN', 0.98, 'bids'],
    ['of a bracket', 'BUY', 'BRACKET ORDER', 1.002, 'asks'],
    ['of a bracket', 'SELL', 'BRACKET ORDER', 0.998, 'bids'],
  ])(
    'and leaves at the prices of the moment in which the client confirms: %s, %s',
    async (_case, side, product, move, offers) => {
      const scrip = orders.scrip(SHARE);
      const form = await choose(scrip, { side, product, type: 'MARKET' });
      form.SubmitOrder();
      const { world } = orders.broker;
      world.trade(scrip, toTick(world.quote(scrip).last * move, scrip.tick), 25);
      const next = Global.User.ClientOrderNumber;
      expect([form.ConfirmOrder(), orders.desk.alerts]).toEqual([true, []]);
      await expect.poll(() => orders.sent.length, { interval: 2 }).toBe(1);
      const price = String(world.quote(scrip)[offers][0]!.price);
      expect(orders.sent[0]).toMatchObject({ 72: '2', 14: price, 10: String(next) });
      expect(Global.User.ClientOrderNumber).toBe(next);
    },
  );

  test.each([
    ['has slept', 60_000],
    ['has had its clock set back', -60_000],
  ])('and asks for prices when the phone %s since the last ones came', async (_case, passed) => {
    const scrip = orders.scrip(SHARE);
    const form = await choose(scrip, { type: 'MARKET' });
    form.SubmitOrder();
    const { world } = orders.broker;
    world.trade(scrip, toTick(world.quote(scrip).last * 1.02, scrip.tick), 25);
    Object.assign(Global, { interactiveSocketConnected: true, brodcastSocketConnected: true });
    Object.assign(Global.User, { LoginMode: 2, StreamingAllowed: true });
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + passed });
    form.ConfirmOrder();
    await expect.poll(() => orders.sent.length, { interval: 2 }).toBe(1);
    expect(orders.sent[0]!['14']).toBe(String(world.quote(scrip).asks[0]!.price));
    Object.assign(Global, { interactiveSocketConnected: false, brodcastSocketConnected: false });
    vi.useRealTimers();
  });

  test('A limit order chosen again has the price that it had', async () => {
    const form = await choose(orders.scrip(SHARE), {});
    form.SelPrice = '2400.00';
    for (const type of ['MARKET', 'LIMIT']) {
      form.SelOrderTypeMod = type;
      form.OnOrderTypesChange();
    }
    expect([form.SelPrice, form.hasPrice]).toEqual(['2400.00', true]);
  });
});

test('A field that the end of the session takes from under the client fails nothing', async () => {
  const form = await choose(orders.scrip(SHARE), {});
  const { ExchManager } = Global;
  Global.ExchManager = null;
  form.SelPriceOnLostFocus();
  Global.ExchManager = ExchManager;
});

describe('Without a quote', () => {
  /** Nobody has followed its prices yet. */
  function unquoted(more: object = {}): fn_OrderEntryViewModel {
    const form = orders.blank();
    form.PopulateOE(orders.textOf(orders.scrip(SHARE), more), false);
    return form;
  }

  test.each([false, true])('an order at market asks for one, closing a position: %s', async (isClosing) => {
    const form = unquoted(isClosing ? { PageSource: 5, Qty: '40', ProductType: 'DELIVERY' } : {});
    if (!isClosing) {
      form.SelOrderTypeMod = 'MARKET';
      form.OnOrderTypesChange();
    }
    const passes = form.SubmitOrder(isClosing);
    expect([form.isUnderWay, form.SubmitOrder(isClosing)]).toEqual([true, false]);
    expect([await passes, form.isUnpriced, form.ConfirmOrder(isClosing)]).toEqual([true, false, true]);
    await expect.poll(() => orders.sent.length, { interval: 2 }).toBe(1);
    const { asks } = orders.broker.world.quote(orders.scrip(SHARE));
    expect(orders.sent[0]).toMatchObject({ 72: '2', 14: String(asks[0]!.price) });
  });

  test('an order at market that has no answer either says so, and leaves it to the client', async () => {
    const form = unquoted();
    form.SelOrderTypeMod = 'MARKET';
    form.OnOrderTypesChange();
    orders.broker.behave('ProcessCommRequest', { answer: 'error', times: 3 });
    expect(await form.SubmitOrder()).toBe(true);
    expect([form.isUnpriced, orders.confirmations, orders.desk.alerts]).toEqual([true, 1, []]);
    expect(form.ConfirmOrder()).toBe(true);
    await expect.poll(() => orders.sent.at(-1), { interval: 2 }).toMatchObject({ 72: '2', 14: '0' });
  });

  test('a form starts at the last price that its opener knew, and shows none where that knew none', () => {
    const none = { SellPrice: '', BuyPrice: '' };
    expect(unquoted({ ...none, LTP: '2450.50' }).SelPrice).toBe('2450.50');
    expect(unquoted({ ...none, LTP: '0.00' }).SelPrice).toBe('');
  });

  test.each([
    ['BUY', 'asks'],
    ['SELL', 'bids'],
  ] as const)('of the other side a limit order to %s keeps the last price', async (side, offers) => {
    const scrip = orders.scrip({ segment: 1, symbol: 'TARAMEDIA' });
    const quote = orders.broker.world.quote(scrip);
    const rows = quote[offers];
    quote[offers] = [];
    const form = await orders.open(scrip, { BuySell: side, SellPrice: '', BuyPrice: '' });
    expect([form.SelPrice, Number(form.SelPrice)]).toEqual([form.LTPVal, quote.last / scrip.locator]);
    form.OnOperationChange(side === 'BUY' ? 'SELL' : 'BUY');
    form.OnOperationChange(side);
    expect(form.SelPrice).toBe(form.LTPVal);
    quote[offers] = rows;
  });
});

describe('Only what the form shows is sent', () => {
  const OPTION_ON_GOLD = { segment: 5, instrument: 'OPTFUT' };

  /** Tag 13: some exchanges write nothing disclosed as 0, others as the whole quantity. */
  test.each<[Partial<Scrip>, string]>([
    [FUTURE, '0'],
    [{ segment: 4 }, '0'],
    [OPTION_ON_GOLD, '1'],
    [{ segment: 18 }, '1'],
    [{ segment: 33 }, '0'],
  ])(
    'Where nothing can be disclosed, the field touched before makes no difference: %o',
    async (wanted, disclosed) => {
      const touches: ((form: fn_OrderEntryViewModel) => void)[] = [
        () => {},
        (form) => form.OnQtyChange(),
        (form) => form.OnOrderTypesChange(),
        (form) => form.OnValidityChange(),
        (form) => form.OnProductTypeChange(),
      ];
      for (const touch of touches) {
        const form = await choose(orders.scrip(wanted), {});
        touch(form);
        form.SubmitOrder();
        form.ConfirmOrder();
        await expect.poll(() => form.isUnderWay, { interval: 2 }).toBe(false);
        form.DestroyView();
      }
      expect(orders.desk.alerts).toEqual([]);
      expect(orders.sent.map((order) => order['13'])).toEqual(touches.map(() => disclosed));
    },
  );

  test.each([
    ['validity', 'type'],
    ['type', 'validity'],
  ] as const)('A stop loss on a BSE future discloses nothing: %s chosen before %s', async (...order) => {
    const form = await orders.open(orders.scrip({ segment: 4, instrument: 'FUTIDX' }));
    const choices = {
      validity: () => {
        form.SelValidity = 'GTD';
        form.OnValidityChange();
      },
      type: () => {
        form.SelOrderTypeMod = 'SL LMT';
        form.OnOrderTypesChange();
      },
    };
    for (const choice of order) choices[choice]();
    form.OnQtyChange();
    form.SelTriggerPrice = form.SellPrice.toFixed(form.Precision);
    expect(form.hasDiscQty).toBe(false);
    expect(await send(form)).toMatchObject({ 72: '3', 13: '0' });
  });

  test('A limit order has no protection, whatever was chosen before', async () => {
    const form = await choose(orders.scrip(GOLD), { type: 'MARKET' });
    form.SelOrderTypeMod = 'LIMIT';
    form.OnOrderTypesChange();
    expect(offered(form)).toBe(`price disclosed ${BASIC}`);
    expect(await send(form)).toMatchObject({ 72: '1', 486: '0' });
  });

  test('What the client enters as protection stays; an order without any goes out with what is proposed', async () => {
    const form = await choose(orders.scrip(GOLD), { type: 'MARKET' });
    expect(form.SelProdPer).toBe(5);
    form.SelProdPer = '3';
    for (const type of ['LIMIT', 'MARKET']) {
      form.SelOrderTypeMod = type;
      form.OnOrderTypesChange();
      form.SelPriceOnLostFocus();
    }
    expect(form.SelProdPer).toBe('3');
    form.SelProdPer = '';
    expect(form.SelProdPer).toBe('');
    expect(await send(form)).toMatchObject({ 72: '2', 486: '500' });
  });

  test('A wrong quantity is told once where none can be disclosed', async () => {
    const form = await choose(orders.scrip(FUTURE), {});
    form.SelQty = '251';
    form.OnQtyChange();
    form.SubmitOrder();
    expect(orders.desk.alerts).toEqual(['The quantity must be a multiple of 250<br>']);
  });

  test('Less than nothing cannot be disclosed', async () => {
    const form = await choose(orders.scrip(SHARE), {});
    form.SelDiscQty = '1';
    for (const _ of [1, 2]) form.AddSubQty('SelDiscQty', -1);
    expect(form.SelDiscQty).toBe('0');
    expect(orders.desk.alerts).toEqual(['Disclosed Quantity cannot be less than 0']);
  });

  test('An order that ends at once is not cancelled on logout', async () => {
    const form = await choose(orders.scrip(DOLLAR), {});
    form.SelCOL = true;
    form.SelValidity = 'IOC';
    form.OnValidityChange();
    form.SubmitOrder();
    expect(form.dcOrderDetails.items.SelCOL).toBe(false);
  });

  test('What a bracket order did not have comes back with another product', async () => {
    const form = await choose(orders.scrip(SHARE), { type: 'SL LMT', validity: 'IOC' });
    for (const product of ['BRACKET ORDER', 'DELIVERY']) {
      form.SelProduct = product;
      form.OnProductTypeChange();
    }
    expect(offered(form)).toBe(`price disclosed ${BASIC}`);
  });

  test('An order of the day discloses its lots again, after a look at one that ends at once', async () => {
    const form = await choose(orders.scrip(GOLD), { validity: 'IOC' });
    form.SelValidity = 'DAY';
    form.OnValidityChange();
    expect(await send(form)).toMatchObject({ 12: '1', 13: '1', 16: '1' });
  });

  test('A stop loss of currencies discloses nothing, whatever its product', async () => {
    const form = await choose(orders.scrip(DOLLAR), { type: 'SL LMT' });
    form.SelProduct = 'INTRADAY';
    form.OnProductTypeChange();
    expect(offered(form)).toBe(`price trigger logout ${BASIC}`);
  });

  test.each([SHARE, BSE_SHARE, FUTURE, OPTION, GOLD, DOLLAR])(
    'A contract chosen by hand offers what it offers from a watch list: %o',
    async (wanted) => {
      const scrip = orders.scrip(wanted);
      const form = await choose(scrip, { type: 'SL LMT' });
      form.SelOrderTypeMod = 'LIMIT';
      form.OnOrderTypesChange();
      const byHand = orders.blank();
      byHand.PopulateOE(null);
      byHand.SelExchange = scrip.exchange;
      byHand.OnExchangeChange();
      byHand.SelInstrument = scrip.instrument;
      byHand.OnInstrumentChange();
      expect(offered(byHand)).toBe(offered(form));
      expect(byHand.ArrValidity).toEqual(form.ArrValidity);
    },
  );
});

describe('One tap, one order', () => {
  test('What was confirmed is sent once, as it was confirmed', async () => {
    const form = await choose(orders.scrip(SHARE), {});
    form.SelQty = '3';
    expect(form.SubmitOrder()).toBe(true);
    form.SelQty = '300';
    expect(Number(form.CheckedCost)).toBeCloseTo(3 * Number(form.SelPrice));
    expect([form.ConfirmOrder(), form.ConfirmOrder()]).toEqual([true, false]);
    expect(form.SubmitOrder()).toBe(false);
    expect(orders.desk.isLoading).toBe(true);
    await expect.poll(() => orders.desk.screen).toBe('Main.OrderResult');
    expect(orders.desk.isLoading).toBe(false);
    expect(orders.sent.map((order) => order['12'])).toEqual(['3']);
  });

  test.each([
    [
      'a lost reply',
      'cut',
      expect.stringMatching(
        /^No answer to your order of \d\d \w{3} \d{4}: buy 1 ABCIND\. Check the order book, the till-date book,/,
      ),
    ],
    ['an ended session', 'expired', 'Your order was not sent.'],
  ] as const)(
    'After %s the client knows how things stand, and may send again',
    async (_case, answer, text) => {
      const form = await choose(orders.scrip(SHARE), {});
      orders.broker.behave('ProcessCommRequest', { answer, times: 1 });
      form.SubmitOrder();
      form.ConfirmOrder();
      await expect.poll(() => orders.desk.alerts).toEqual([text]);
      await expect.poll(() => form.isUnderWay).toBe(false);
      expect([orders.desk.isLoading, orders.sent.length]).toEqual([false, 1]);
      expect(form.SubmitOrder()).toBe(true);
    },
  );

  test.each([
    ['his phone has slept', 90_000],
    ['its clock was set back', -90_000],
  ])(
    'What he has confirmed does not leave when %s meanwhile, and a new "Yes" sends once',
    async (_case, by) => {
      const form = await choose(orders.scrip(SHARE), { type: 'MARKET' });
      form.SubmitOrder();
      form.ConfirmOrder();
      const at = Date.now() + by;
      const clock = vi.spyOn(Date, 'now').mockImplementation(() => at);
      onTestFinished(() => clock.mockRestore());
      await expect
        .poll(() => orders.desk.alerts)
        .toEqual(['Your order was not sent. Too long has passed since you confirmed it.']);
      await expect.poll(() => form.isUnderWay).toBe(false);
      expect([orders.desk.isLoading, orders.sent.length]).toEqual([false, 0]);
      await form.SubmitOrder();
      expect(form.ConfirmOrder()).toBe(true);
      await expect.poll(() => orders.desk.screen).toBe('Main.OrderResult');
      expect(orders.sent.length).toBe(1);
    },
  );

  test('Who leaves the form while his order is sent hears that it is on its way', async () => {
    const form = await choose(orders.scrip(SHARE), {});
    form.SubmitOrder();
    form.ConfirmOrder();
    form.DestroyView();
    form.DestroyView();
    expect(orders.desk.alerts).toEqual([expect.stringContaining('on its way')]);
    expect(orders.desk.isLoading).toBe(false);
    // it would arrive in the next test
    await form.ending;
  });

  test('Who loses his session before his order leaves reads only that it was not sent', async () => {
    const form = await choose(orders.scrip(SHARE), { type: 'MARKET' });
    form.SubmitOrder();
    form.ConfirmOrder();
    resetSession(false);
    form.DestroyView();
    await expect.poll(() => orders.desk.alerts).toEqual(['Your order was not sent.']);
    expect(orders.sent).toEqual([]);
  });

  test.each([
    ['late', 'none'],
    ['lost', 'error'],
  ] as const)(
    'An order of which the exchange tells has arrived, though its answer is %s',
    async (_case, answer) => {
      const form = await choose(orders.scrip(SHARE), {});
      orders.broker.behave('ProcessCommRequest', { answer, times: 1 });
      form.SubmitOrder();
      form.ConfirmOrder();
      await expect.poll(() => orders.sent.length).toBe(1);
      const numbers = { ClientOrderNumber: orders.sent[0]!['10']!, GatewayOrderNo: '7' };
      const pending = Object.assign(new fn_OnlineResponse(), { MsgCode: '122', ...numbers });
      completeNumbers(pending);
      Global.pubsub.publish('OLRES', pending);
      await expect.poll(() => orders.desk.screen).toBe('Main.OrderResult');
      expect([orders.desk.alerts, orders.desk.isLoading]).toEqual([[], false]);
    },
  );

  test('The answer to another order moves no form', async () => {
    const form = await choose(orders.scrip(SHARE), {});
    Global.pubsub.publish('OLRES', { MsgCode: '121', MsgData: 'Cancelled' });
    await new Promise((resolve) => setTimeout(resolve, 5));
    expect(orders.desk.screen).toBe('Main.MarketMain');
    expect(form.isUnderWay).toBe(false);
  });

  test('Closing all positions sends each order at once, without a question', async () => {
    const scrip = orders.scrip(SHARE);
    const form = orders.blank();
    form.PopulateOE(orders.textOf(scrip, { PageSource: 5, Qty: '40', ProductType: 'DELIVERY' }), false);
    expect([await form.SubmitOrder(true), form.ConfirmOrder(true)]).toEqual([true, true]);
    await expect.poll(() => orders.sent.length).toBe(1);
    expect(orders.sent[0]).toMatchObject({ 12: '40', 72: '2' });
    expect([orders.confirmations, orders.desk.screen]).toEqual([0, 'Main.MarketMain']);
  });
});

describe('Refused before it leaves', () => {
  test.each<[string, (form: fn_OrderEntryViewModel) => void, string]>([
    ['without a price', (form) => Object.assign(form, { SelPrice: '' }), 'Please enter Limit Price.'],
    ['off the tick', (form) => Object.assign(form, { SelPrice: '2400.03' }), 'multiple of 5 paise'],
    ['off the lot', (form) => Object.assign(form, { SelQty: '251' }), 'multiple of 250'],
    ['with a symbol that would end its field', (form) => Object.assign(form, { SelSymbol: 'A/B' }), '“/”'],
    [
      'where the client may not trade',
      () => Global.ExchManager!.LoginAllowed.Add(2, 'OFF'),
      'You are currently not allowed to place order in this segment',
    ],
  ])('%s', async (_case, change, text) => {
    const form = await choose(orders.scrip(FUTURE), {});
    change(form);
    expect(form.SubmitOrder()).toBe(false);
    expect(form.ConfirmOrder()).toBe(false);
    expect(orders.desk.alerts).toEqual([expect.stringContaining(text)]);
    expect([orders.confirmations, orders.sent.length]).toEqual([0, 0]);
  });

  test('A row of a bulk order gets the text back, and is known as refused whatever is shown', async () => {
    const form = await choose(orders.scrip(SHARE), { type: 'MARKET', validity: 'GTD1' });
    form.isBOE = true;
    expect(form.ValidateOrder('NSE')).toBeUndefined();
    expect([form.isChecked, orders.desk.alerts.length]).toEqual([false, 1]);
    form.SelOrderTypeMod = 'LIMIT';
    form.SelPrice = '';
    expect(form.ValidateOrder('NSE')).toBe('Please enter Limit Price.<br>');
  });

  test('More than the position holds', async () => {
    const form = await orders.open(orders.scrip(SHARE), { PageSource: 5, Qty: '100', BuySell: 'SELL' });
    form.SelQty = '120';
    form.SubmitOrder();
    expect(orders.desk.alerts).toEqual([expect.stringContaining('greater than the original quantity')]);
  });
});
