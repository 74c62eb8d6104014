/*
 * Drives WebKit through orders and payments at the practice broker and compares what the screen
 * says with what the broker received or booked. The preparation of a case may touch the broker's
 * world directly, while the steps under test are taps on the page. The result is then awaited as
 * readable text, and after that the requests or the books are counted. The tests share one road
 * and one WebKit, so the order service is reset after each test, and also before each way of the
 * looping one.
 */
import { afterEach, describe, expect, test } from 'vitest';
import { clients } from '../../practice/clients';
import { orders } from '../../practice/services/orders';
import type { Scrip } from '../../practice/types';
import { hasWebKit } from '../../tools/webkit.mjs';
import { openRoad } from '../harness';
import { findScrip, orderText, placeOrder } from '../orders';
import { isMove } from '../walk/confirmed';
import { until, WebKitRoad } from '../webkit';

/** Runs in the page. A screen that he leaves is still there for a moment. */
function isTold(words: string): boolean {
  // This function is handed over to the page, so it can use its argument and the page's own
  // globals but nothing from this module. Texts are joined without a separator and white space is
  // collapsed afterwards, so words that are split over several elements are still found as one
  // phrase.
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  let told = '';
  while (texts.nextNode())
    if (!texts.currentNode.parentElement?.closest('[inert]')) told += texts.currentNode.nodeValue;
  return told.replace(/\s+/g, ' ').includes(words);
}

type Button = readonly [selector: string, name: string];

/** Whoever taps twice on an iPhone has answered nothing that he has not read, sends once, and reads what became of it. */
describe.skipIf(!hasWebKit())('WebKit', () => {
  const road = openRoad();
  const webkit = new WebKitRoad(road);
  const desk = () => orders(road.broker.world);
  const scripOf = (wanted: Partial<Scrip>) => findScrip(road.broker.world, wanted);
  const SHARE = { segment: 1, symbol: 'ABCIND' };
  const FUTURE = { segment: 2, instrument: 'FUTIDX', symbol: 'NIFTY' };
  const SUBMIT: Button = ['.screen:not([inert]) .order-submit .main:enabled', ''];

  afterEach(() => desk().reset());

  // Leaves exactly one position, 150 bought at the last price. Whatever was open before goes, so
  // that closing can concern nothing else.
  function hold(wanted: Partial<Scrip>): void {
    const scrip = scripOf(wanted);
    const { positions } = desk().books(road.broker.world.accounts[0]!);
    // Setting the length empties the array in place, so whoever else holds this array sees it
    // empty too.
    positions.all.length = 0;
    positions.of(scrip, 'M').book('B', 150, road.broker.world.quote(scrip).last);
  }

  // Unfolds a row of the list and hands back its button untapped, so that the caller decides
  // whether it is tapped once or twice.
  async function inRow(screen: string, button: string): Promise<Button> {
    await webkit.openScreen(`Main.${screen}`);
    const row = `[data-screen="Main.${screen}"] .screen:not([inert]) .scrip`;
    await webkit.tap(`${row} .scrip-line`);
    return [`${row} button`, button];
  }

  // Here come prepares the case and returns the button that raises the question, yes names the
  // button that confirms it, and told is the text awaited afterwards. The button that come returns
  // must still be untapped, because the double tap on it belongs to the test.
  const WAYS: readonly { name: string; come: () => Promise<Button>; yes: string; told: string }[] = [
    {
      name: 'an order',
      come: async () => {
        await webkit.openScreen(
          'Main.OrderEntry',
          orderText(road.broker.world, scripOf(SHARE), { Qty: '5' }),
        );
        return SUBMIT;
      },
      yes: 'Confirm buy',
      told: '5 ABCIND bought at',
    },
    {
      name: 'a cancellation',
      come: async () => {
        const scrip = scripOf(SHARE);
        // A buy limit 60 ticks below the last price stays open, so there is something to cancel.
        // The price in the told text below follows from this quote and tick, and changes with
        // them.
        const price = road.broker.world.quote(scrip).last - 60 * scrip.tick;
        await placeOrder(road.broker.world, scrip, { 14: String(price) });
        return inRow('MOrderBook', 'Cancel');
      },
      yes: 'Yes',
      told: 'Buy 10 ABCIND at 2,438.50: Cancelled',
    },
    {
      name: 'a closed position',
      come: async () => {
        hold(FUTURE);
        // Square off is tapped once here because it leads to the order entry. The double tap under
        // test falls on the submit button there.
        await webkit.tap(...(await inRow('NetPosition', 'Square off')));
        return SUBMIT;
      },
      yes: 'Confirm sell',
      told: 'on NSE sold at',
    },
    {
      name: 'all positions',
      come: async () => {
        // the other one is held until the books know of its end
        hold({ segment: 1, symbol: 'XYZPOWER' });
        await webkit.openScreen('Main.MyPortfolio');
        return ['button', 'Close all'];
      },
      yes: 'YES',
      told: 'Sold 150 XYZPOWER',
    },
  ];

  test('Two taps are no answer, and two answers send once', async () => {
    await webkit.logIn();
    // The gap between two taps changes with the way: 400, 500, 600 and 700 ms on the opener, and
    // 700, 600, 500 and 400 ms on the confirmation.
    for (const [at, { name, come, yes, told }] of WAYS.entries()) {
      desk().reset();
      const opener = await come();
      // Forgetting comes after the preparation, so that a request made while getting there is not
      // counted as a move.
      road.broker.forget();
      // The name travels with the count so that a failing comparison says which way it was.
      const moves = () => [name, road.broker.received().filter(isMove).length];
      await webkit.tapTwice(...opener, 400 + 100 * at);
      // The confirmation must still be there to be tapped. Had the second tap of the pair answered
      // it, the count below would be 1 already.
      await webkit.find('button:enabled', yes);
      expect(moves()).toEqual([name, 0]);
      // Now both taps go to the confirmation, and one request is all that may come of them.
      await webkit.tapTwice('button:enabled', yes, 700 - 100 * at);
      await until(told, () => webkit.run(isTold, told));
      expect(moves()).toEqual([name, 1]);
    }
  });

  test('A payment whose connection breaks is not told as refused', async () => {
    const books = desk().books(road.broker.world.accounts[0]!);
    // The balance is compared as a whole at the end, so the books have to start empty.
    books.clear();
    await webkit.logIn();
    await webkit.openScreen('Main.FundsView');
    await webkit.tap('.screen:not([inert]) button', 'Transfer funds');
    await webkit.tap('.slide:not([inert]) button', 'Bank: HDFC Bank');
    await webkit.tap('[role="option"]', 'Bank of Baroda');
    await webkit.find('.slide:not([inert]) button', 'Bank account: •••• 2345');
    await webkit.fill('.slide:not([inert]) input', 'Amount in rupees', '400');
    await webkit.tap('button', 'Add money');
    road.broker.behave('TBABOBTransaction', { answer: 'repeated', times: 1 });
    await webkit.tap('button', 'Yes');
    // The statement lists the payment as a success while the notice still says that its outcome is
    // not known. Both are looked for, and the word of a refusal would fit neither.
    await until('The payment', () => webkit.run(isTold, 'Payment from Bank of Baroda · 400.00 · Success'));
    expect(await webkit.run(isTold, 'Not known yet')).toBe(true);
    // Balances count hundredths of a rupee: the 400 typed above stand here as 40000.
    expect(books.balance).toBe(400_00);
    road.takeErrors();
  });

  test('A depository whose page Safari opens only in a tap is asked in another one', async () => {
    const { account, depository } = clients(road.broker.world).get('NSDL09')!;
    const share = scripOf(SHARE);
    // The 40 shares lie with the client's depository, so the sale of 5 leads through its page
    // first.
    desk().books(account).hold(share, 40, { place: depository });
    await webkit.logIn(account);
    await webkit.openScreen(
      'Main.OrderEntry',
      orderText(road.broker.world, share, { BuySell: 'SELL', Qty: '5' }),
    );
    // The own window is noted before the tap that opens another one, since the new one is
    // recognised by not being this one.
    const [own] = await webkit.windows();
    await webkit.tapTwice(...SUBMIT, 600);
    await webkit.tapTwice('button', 'Yes', 300);
    const there = await until('The page', async () => (await webkit.windows()).find((each) => each !== own));
    // Commands go to the window that was looked at last, so both the way to the depository's page
    // and the way back need a look.
    await webkit.look(there);
    await webkit.tap('button', 'Authorise');
    await webkit.look(own!);
    await webkit.tap('button', 'Confirm sell');
    await until('The order', async () => desk().orders.length > 0);
    // Matching an array compares its length too, so a second order would fail here.
    expect(desk().orders).toMatchObject([{ side: 'S', quantity: 5, reason: '' }]);
    // the broker's log follows each request
    expect(road.takeErrors()).toEqual([expect.stringContaining('EDIS Req')]);
  });
});
