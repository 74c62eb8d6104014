/*
 * Takes orders, payments and a sale of shares through WebKit against the practice broker, and is
 * skipped where hasWebKit finds none. One WebKitRoad on one shared road drives the browser: fill
 * and tap work on the page, and run carries a function into it, so that function can use only what
 * is passed along. Orders are checked in the broker's world as well as on the page, and they are
 * reset after each test, because waiting for a first order means nothing if an older one is still
 * there.
 */
import { afterEach, describe, expect, test } from 'vitest';
import { clients } from '../../practice/clients';
import { orders } from '../../practice/services/orders';
import { type Message, reply } from '../../practice/types';
import { hasWebKit } from '../../tools/webkit.mjs';
import { RESEARCH, TRADING } from '../access';
import { openRoad } from '../harness';
import { findScrip, orderText } from '../orders';
import { until, WebKitRoad } from '../webkit';

declare global {
  interface Window {
    wrong?: string[];
  }
}

/** What moves money and shares, in the engine of iPhones. */
describe.skipIf(!hasWebKit())('WebKit', () => {
  const road = openRoad();
  const webkit = new WebKitRoad(road);

  afterEach(() => orders(road.broker.world).reset());

  test('Every screen of the menu opens', async () => {
    await webkit.logIn();
    await webkit.run(() => {
      window.wrong = [];
      // a size that is told a frame later is no fault
      const isLate = (message: string) => message.startsWith('ResizeObserver loop');
      // The left side ends the expression for messages that are let pass; the others are pushed
      // and come out in the last comparison.
      addEventListener('error', ({ message }) => isLate(message) || window.wrong!.push(message));
      addEventListener('unhandledrejection', ({ reason }) => window.wrong!.push(String(reason)));
    });
    const missing: string[] = [];
    for (const { names } of [...TRADING, ...RESEARCH])
      missing.push(
        ...(await webkit.run(async (all) => {
          const isMissing = async (name: string) => {
            await window.openScreen(`Main.${name}`);
            // what breaks does so when its content has come
            await new Promise((next) => setTimeout(next, 150));
            return document.querySelector(`[data-screen="Main.${name}"] .screen`) === null;
          };
          const found: string[] = [];
          // One screen after another: opened together, they would replace each other before a
          // failure in their content could show.
          for (const name of all) if (await isMissing(name)) found.push(name);
          return found;
        }, names)),
      );
    // Missing screens and caught errors are joined into one array, so a failure prints them
    // together.
    expect([...missing, ...(await webkit.run(() => window.wrong ?? []))]).toEqual([]);
  });

  test('A number that the client types takes the place of the proposed one', async () => {
    const { world } = road.broker;
    await webkit.logIn();
    await webkit.openScreen(
      'Main.OrderEntry',
      orderText(world, findScrip(world, { segment: 1, symbol: 'ABCIND' })),
    );
    await webkit.delayTimers(500);
    await webkit.fill('input', 'Quantity', '5');
    await webkit.tap('.order-submit .main');
    await webkit.tap('button', 'Confirm buy');
    await until('The order', async () => orders(world).orders.length > 0);
    // Were the 5 merely added to a proposed quantity of, say, 1, the order would be for 15 or 51.
    expect(orders(world).orders).toMatchObject([{ side: 'B', quantity: 5 }]);
  });

  test('Who leaves the page before his order is answered, and comes back, reads that it has left', async () => {
    const { world } = road.broker;
    await webkit.logIn();
    await webkit.openScreen(
      'Main.OrderEntry',
      orderText(world, findScrip(world, { segment: 1, symbol: 'ABCIND' })),
    );
    await webkit.fill('input', 'Quantity', '5');
    await webkit.tap('.order-submit .main');
    road.broker.behave('ProcessCommRequest', {
      message: '121',
      answer: async ({ fields, session }) => {
        // The order is taken at once and the answer held back for five seconds, so the broker has
        // the order while the page still waits. That gap is where the client leaves.
        const answer = orders(world).take({ fields, session } as Message);
        await new Promise((next) => setTimeout(next, 5000));
        return reply(answer ?? '');
      },
      times: 1,
    });
    await webkit.tap('button', 'Confirm buy');
    await until('The order', async () => orders(world).orders.length > 0);
    await webkit.open(`${road.broker.address}/icon.svg`);
    await webkit.ask('POST', '/back', {});
    await webkit.find('.message .popup-body, [data-screen="Main.OrderResult"] h1');
    // True while an enabled main button stands on an order entry that is not inert. It must be
    // false after the return, or one more tap could send the order a second time.
    const canSendAgain = () =>
      document.querySelector('[data-screen="Main.OrderEntry"] .screen:not([inert]) .main:enabled') !== null;
    expect(await webkit.run(canSendAgain)).toBe(false);
    expect(orders(world).orders).toHaveLength(1);
    road.takeErrors();
  });

  /** What a tap opens, and what becomes of it after a tap there. */
  async function answerOutside(tapToOpen: () => Promise<void>, answer: string): Promise<void> {
    // The own window is noted before the tap, as the new one is recognised by not being it.
    // Exactly two are expected, so when this runs several times in a test, the page opened before
    // must have closed by then.
    const [own] = await webkit.windows();
    await tapToOpen();
    const there = await until('The page', async () => (await webkit.windows()).find((each) => each !== own));
    expect(await webkit.windows()).toHaveLength(2);
    await webkit.look(there);
    await webkit.tap('button', answer);
    await webkit.look(own!);
  }

  const add = (amount: string) => webkit.fill('input', 'Amount in rupees', amount);

  test('A payment ends with what the bank has said, by whatever way it was made', async () => {
    await webkit.logIn();
    await webkit.openScreen('Main.FundsView');
    await webkit.tap('button', 'Transfer funds');
    for (const by of ['Net banking', 'Debit card', 'UPI']) {
      await webkit.tap('button', by);
      await add('100');
      if (by === 'UPI') await webkit.fill('input', 'UPI id', 'asha@bank');
      await answerOutside(() => webkit.tap('button', 'Add money'), 'Pay');
      await webkit.find('h1 b', 'Paid');
      await webkit.picture(`webkit-paid-${by}`);
      await webkit.tap('button', 'New transfer');
    }
  });

  test('A page that may open only after an answer opens in another tap', async () => {
    await webkit.logIn();
    await webkit.openScreen('Main.FundsView');
    await webkit.tap('button', 'Transfer funds');
    await webkit.tap('button', 'Bank: HDFC Bank');
    await webkit.tap('[role=option]', 'ING Vysya Bank');
    await webkit.find('button', 'Bank account: •••• 2345');
    await add('100');
    await webkit.tap('button', 'Add money');
    // The question comes between the tap on 'Add money' and the new page, so it is this tap that
    // opens it. Nobody answers on that page here, hence 'Not known yet'.
    await webkit.tap('button', 'Yes');
    await webkit.find('h1, h2', 'Not known yet');
    expect(await webkit.windows()).toHaveLength(2);
  });

  test('Shares are sold when the depository has agreed', async () => {
    const { world } = road.broker;
    const { account } = clients(world).get('CDSL08')!;
    const share = findScrip(world, { segment: 1, symbol: 'ABCIND' });
    // Forty shares are put at the depository of the client's record before he logs in, so that the
    // sale of 5 has a holding to draw on and a depository to ask.
    orders(world)
      .books(account)
      .hold(share, 40, { place: clients(world).get('CDSL08')!.depository });
    await webkit.logIn(account);
    await webkit.openScreen('Main.OrderEntry', orderText(world, share, { BuySell: 'SELL' }));
    await webkit.fill('input', 'Quantity', '5');
    await webkit.tap('.order-submit .main');
    await answerOutside(() => webkit.tap('button', 'Authenticate 8'), 'Authorise');
    await webkit.tap('button', 'Confirm sell');
    await until('The order', async () => orders(world).orders.length > 0);
    expect(orders(world).orders).toMatchObject([{ side: 'S', quantity: 5 }]);
    // the broker's log follows each request
    expect(road.takeErrors()).toEqual([expect.stringContaining('EDIS Req')]);
  });
});
