/*
 * Leaves pages in WebKit at awkward moments, goes back to them, and checks that they pick up their
 * work: a log-out, a screen still loading, writes to the disk, a payment, a trade. One browser and
 * one road serve all the tests. What matters in them is order: the page must have begun something,
 * or the broker must have received it, before the page is left, and what happens meanwhile must be
 * over before the way back. Values that later calls into a page need are kept on its window
 * object.
 */
import { afterEach, describe, expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { hasWebKit } from '../../tools/webkit.mjs';
import { openRoad } from '../harness';
import { findScrip, placeOrder } from '../orders';
import { until, WebKitRoad } from '../webkit';

/**
 * Two calls into the page share no variables, so what one notes for another stands on the window,
 * which also outlasts the way out and back.
 */
declare global {
  interface Window {
    written: number;
    hasReadOfTrade?: boolean;
  }
}

/** Safari breaks off the calls and connections of a page that is left, and shows it again as it was. */
describe.skipIf(!hasWebKit())('WebKit shows a page again', () => {
  const road = openRoad({ pace: 300 });
  const webkit = new WebKitRoad(road);

  afterEach(() => orders(road.broker.world).reset());

  const leave = () => webkit.open(`${road.broker.address}/icon.svg`);
  const comeBack = () => webkit.ask('POST', '/back', {});
  // The page counts as ready once demo stands on its window; before that the calls that use it
  // would throw.
  const openFramework = async () => {
    await webkit.open(`${road.broker.address}/tests/pages/framework.html`);
    await until('The page', () => webkit.run(() => 'demo' in window));
  };

  test('Who has logged out, and left the page before the answer, is logged out and reads nothing else', async () => {
    await webkit.logIn();
    await webkit.run(() => window.logOut());
    // The answer is held back for five seconds, long enough to leave the page without it. The
    // returned function is called once the page has gone.
    const answers = road.broker.behave('LogOff', { delay: 5000 });
    await webkit.tap('button', 'Yes');
    // Leaving earlier could break the request off before the broker has it, and then nobody would
    // have been logged out.
    await road.broker.receives('LogOff');
    await leave();
    answers();
    await comeBack();
    await webkit.find('.message .popup-body', 'You have successfully logout!');
    // Collects the text of every toast and message at once, so that a complaint about the broken
    // call would show up beside the expected sentence and fail the comparison.
    const read = await webkit.run(() =>
      Array.from(document.querySelectorAll('.toast, .message .popup-body'), (each) =>
        each.textContent?.trim(),
      ),
    );
    // a connection may stand again before the answer is there
    expect(read.filter((text) => text !== 'Connected')).toEqual(['You have successfully logout!']);
    road.takeErrors();
  });

  // on the way to a blank page the engine breaks code off without a word, as it does now and then on any other;
  // each has a screen of its own, or its code would be there already
  test.each([
    ['another one', 'Main.FundsView', leave],
    ['a blank one', 'Main.SystematicOrderEntry', () => webkit.open('about:blank')],
  ])('A screen whose code was on its way opens when the page is back from %s', async (_, screen, goAway) => {
    await webkit.logIn();
    road.broker.behave('GetPTNType', { answer: 'none' });
    // The screen's name is passed as an argument because the function runs in the page and cannot
    // see the variables of the test.
    await webkit.run((name) => {
      // as many as the engine sends at a time: the code waits behind them
      for (let call = 0; call < 6; call++)
        fetch('/TessvalJSONWCF.svc/GetPTNType', { method: 'POST', body: '{"strRequest":""}' }).catch(
          () => {},
        );
      // Nobody waits for the screen here: its code is stuck behind the unanswered calls, and
      // waiting would keep the test from leaving in time.
      void window.openScreen(name);
    }, screen);
    await goAway();
    await comeBack();
    await webkit.find(`[data-screen="${screen}"] .screen`);
    // The calls that were broken off may leave errors of their own, so just those that speak of a
    // module count.
    expect(road.takeErrors().filter((error) => error.includes('module'))).toEqual([]);
  });

  test('What a phone was writing when it fell asleep is on its disk when it wakes', async () => {
    await openFramework();
    const kept = await webkit.run(async () => {
      const { DiskStorage, failures } = window.demo;
      // The write is begun but not awaited, and the timer of the next line gives it one turn to
      // get under way before the page stops.
      const writing = DiskStorage.change('record', () => 'kept');
      await new Promise((next) => setTimeout(next));
      // This loop blocks the page's thread for 5.5 seconds. No callback or timer can run
      // meanwhile, much as on a phone that sleeps in the middle of a write.
      for (const end = performance.now() + 5500; performance.now() < end; );
      await writing;
      // The value and the failures come back in one array, so the single entry 'kept' proves both
      // that it was stored and that nothing was reported.
      return [await DiskStorage.read('record'), ...failures];
    });
    expect(kept).toEqual(['kept']);
  });

  test('A page that is left while it writes to the disk keeps no other one from it, and goes on when it is back', async () => {
    await openFramework();
    await webkit.run(() => {
      // Counts the changes that the page itself has seen completed. It may lag one behind the
      // disk, which the bounds at the end allow for.
      window.written = 0;
      const write = async () => {
        while (await window.demo.DiskStorage.change<number>('sum', (sum = 0) => sum + 1)) window.written++;
      };
      // The loop goes on for as long as changes succeed, so it is started without waiting for it.
      void write();
    });
    const [own] = await webkit.windows();
    // The second tab opens the same address and therefore shares the storage with the first.
    const { handle: other } = await webkit.ask<{ handle: string }>('POST', '/window/new', { type: 'tab' });
    await webkit.look(other);
    await openFramework();
    const written = () => webkit.run(() => window.written);
    // In each round the first page is left while it writes, the other tab adds 100, and the first
    // one comes back. Were a lock kept by the page that was left, the change in the other tab
    // would not get through.
    for (let round = 0; round < 3; round++) {
      await webkit.look(own!);
      await leave();
      await webkit.look(other);
      expect(
        await webkit.run(() => window.demo.DiskStorage.change<number>('sum', (sum = 0) => sum + 100)),
      ).toBe(true);
      await webkit.look(own!);
      await comeBack();
      // The count is taken after the return, so that a rise proves a new write and not one from
      // before.
      const before = await written();
      await until('The next one', async () => (await written()) > before);
    }
    // each change was made once, on what stood there by then
    const sum = () => webkit.run(() => window.demo.DiskStorage.read<number>('sum'));
    // The first page goes on writing while the sum is read, so its count is taken before and after
    // to enclose it.
    const [least, now, most] = [await written(), await sum(), await written()];
    expect(now).toBeGreaterThanOrEqual(least + 300);
    // Three rounds add 300, and one more change may be on the disk before the page has counted it.
    // With counts of 50 before and 52 after, a sum from 350 to 353 is right.
    expect(now).toBeLessThanOrEqual(most + 301);
    expect(await webkit.run(() => window.demo.failures)).toEqual([]);
  });

  test('What the bank has said meanwhile is read', async () => {
    await webkit.logIn();
    await webkit.openScreen('Main.FundsView');
    await webkit.tap('button', 'Transfer funds');
    await webkit.fill('input', 'Amount in rupees', '100');
    const [own] = await webkit.windows();
    await webkit.tap('button', 'Add money');
    const bank = await until('The bank', async () => (await webkit.windows()).find((each) => each !== own));
    // The own page is left before the bank is paid, so it cannot hear of the payment as it
    // happens.
    await leave();
    await webkit.look(bank);
    await webkit.tap('button', 'Pay');
    // The way back waits until the bank's word has reached the broker. Otherwise the page could
    // return too early and learn it in the ordinary way.
    await road.broker.receives('POST /pages/PaymentGateway/ProcessSendData.aspx');
    await webkit.look(own!);
    await comeBack();
    await webkit.find('h1 b', 'Paid');
    road.takeErrors();
  });

  test('What has traded meanwhile is told, and prices move again', async () => {
    const { world } = road.broker;
    await webkit.logIn();
    const scrip = findScrip(world, { segment: 1, symbol: 'ABCIND' });
    // Takes 95 percent of the close and rounds down to a whole tick. With a close of 2442 and a
    // tick of 5 that is 2319.9, so 463 ticks, or 2315.
    const below = Math.floor((world.quote(scrip).close * 0.95) / scrip.tick) * scrip.tick;
    const order = await placeOrder(world, scrip, { 14: String(below) });
    // the book is read once after a login: what had traded before is no news
    const hasBook = () =>
      performance.getEntriesByType('resource').some(({ name }) => name.endsWith('/GetOrderBookCalyrApp'));
    await until('The book', () => webkit.run(hasBook));
    // its notice stands for seconds, and may have gone before another price has come
    await webkit.run(() => {
      // Once true the flag stays true, so a notice that has vanished since still counts as read.
      const read = () => {
        window.hasReadOfTrade ||= !!document.querySelector('.toast')?.textContent?.includes('Executed');
      };
      // Text that changes inside an existing notice is watched as well as added elements. The
      // observer is set up before the page is left and goes on when it is shown again.
      new MutationObserver(read).observe(document.body, {
        subtree: true,
        childList: true,
        characterData: true,
      });
    });
    await leave();
    // The trade is made directly in the broker's world while the page is away.
    world.trade(scrip, order.price, order.quantity);
    await comeBack();
    await webkit.openScreen('Main.WatchList');
    const price = () => webkit.run(() => document.querySelector('.screen:not([inert]) .scrip')?.textContent);
    // A price on the screen could be an old one. That a different one follows shows that the
    // stream runs again.
    const before = await until('A price', price);
    await until('Another price', async () => (await price()) !== before);
    await until('The trade', () => webkit.run(() => window.hasReadOfTrade));
    road.takeErrors();
  });
});
