/*
 * Types, taps and pastes as a client would, and checks that the fields, the buttons and the focus
 * follow at once. The first group runs in WebKit, where timers or frames are held up to tell what
 * happens immediately from what happens later. The two tests at the end use a Chromium page, for
 * keyboard composition and the clipboard, and run even where there is no WebKit. All of them share
 * one road, whose orders are reset after each test.
 */
import type { CDPSession } from 'playwright-core';
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { orders } from '../../practice/services/orders';
import { hasWebKit } from '../../tools/webkit.mjs';
import { openRoad } from '../harness';
import { findScrip, orderText } from '../orders';
import { idOf, WebKitRoad } from '../webkit';

/** What the client types and chooses is what stands there, what he confirms and what leaves. */
const road = openRoad();

afterEach(() => orders(road.broker.world).reset());

describe.skipIf(!hasWebKit())('WebKit', () => {
  const webkit = new WebKitRoad(road);

  test('With the choice of another contract the one before can no longer be ordered', async () => {
    await webkit.logIn();
    await webkit.openScreen('Main.OrderEntry');
    // The label is matched by its beginning because the current choice stands behind the colon and
    // changes.
    const choose = async (label: string, name: string) => {
      await webkit.tap(`.dropdown[aria-label^="${label}:"]`);
      await webkit.tap('[role=option]', name);
    };
    await choose('Exchange', 'NSE');
    await choose('Instrument', 'Index options');
    // The last character is WebDriver's code for the Enter key, which takes over the symbol.
    await webkit.fill('input', 'Symbol', 'NIFTY\uE007');
    // The button has to be there first, or its absence at the end would prove nothing.
    await webkit.find('.order-submit button', 'Buy 75 NIFTY');
    // The details of the new contract never arrive, so the button cannot go or change on their
    // account.
    road.broker.behave('LoadScripDetailsForOptions', { answer: 'none' });
    // Timers are put off by 3000 ms and the poll below gives up after 2000 ms, so a button that is
    // taken away by a timer fails the test.
    await webkit.delayTimers(3000);
    await choose('Option type', 'PE');
    const canBeOrdered = () => document.querySelector('.order-submit .main') !== null;
    // with the next frame, which a busy machine draws late, and long before any timer
    await expect.poll(() => webkit.run(canBeOrdered), { timeout: 2000 }).toBe(false);
  });

  // Leaves a plan with a chosen scrip and nothing else filled in, which is where two of the tests
  // begin.
  async function plan(): Promise<void> {
    await webkit.logIn();
    await webkit.openScreen('Main.SystematicOrderEntry');
    await webkit.fill('input', 'Scrip', 'ABC');
    await webkit.tap('[role=option]');
  }

  test('With another exchange a plan has no scrip any more', async () => {
    await plan();
    // The field's label and the hint beneath it are read as one text without a space, hence the
    // joined name. The quantity is filled so that the scrip is what is found missing.
    await webkit.fill('input', 'QuantityEach time', '3');
    await webkit.delayTimers(3000);
    await webkit.tap('.dropdown[aria-label^="Exchange:"]');
    await webkit.tap('[role=option]', 'BSE');
    await webkit.tap('button', 'Next');
    await webkit.find('.wrong', 'Enter Scrip name');
  });

  test('Nobody is led to what is wrong while he types elsewhere', async () => {
    await plan();
    // While frames are held, the step that would lead to the wrong field has to wait. The tap on
    // another field thus comes between the check and that step, and the returned function lets the
    // frames go on.
    const drawOn = await webkit.holdFrames();
    await webkit.tap('button', 'Next');
    await webkit.tap('input', 'Cap priceSkipped above it');
    await drawOn();
    const typesOn = () => document.activeElement?.closest('.entry')?.textContent?.includes('Cap price');
    await webkit.find('.wrong', 'Enter Quantity');
    // Five more frames pass before the focus is looked at, so that a late jump to the wrong field
    // would be caught.
    await webkit.run(async () => {
      for (let frame = 0; frame < 5; frame++) await new Promise(requestAnimationFrame);
    });
    expect(await webkit.run(typesOn)).toBe(true);
  });

  test('Whoever goes on to the next field of a dialog sees it above the buttons', async () => {
    await webkit.logIn();
    await webkit.openScreen('Main.WatchList');
    await webkit.tap('.screen:not([inert]) .scrip-tap');
    await webkit.tap('.screen:not([inert]) button', 'Set an alert');
    const resize = (height: number) => webkit.ask('POST', '/window/rect', { x: 0, y: 0, width: 390, height });
    // Registered before the window shrinks, so its height comes back even if the test fails
    // halfway.
    onTestFinished(() => resize(844) as Promise<void>);
    // what a keyboard leaves
    await resize(450);
    // The last character is WebDriver's Tab key, which moves on to the next field.
    await webkit.fill('.popup input', 'Value', '9999\uE004');
    const isSeen = () => {
      // Looks 4 pixels above the lower edge, in the middle of the field. With left 20, width 200
      // and bottom 300 that is the point 120, 296. If a button covers it, another element is found
      // there, and outside the window there is none.
      const field = document.activeElement!;
      const { left, width, bottom } = field.getBoundingClientRect();
      return field.id === 'txtRemark' && field === document.elementFromPoint(left + width / 2, bottom - 4);
    };
    await expect.poll(() => webkit.run(isSeen)).toBe(true);
  });

  test('Whoever takes a notice away while he types has his keyboard still', async () => {
    await webkit.logIn();
    await webkit.openScreen('Main.SymbolLookUp');
    await webkit.fill('.screen:not([inert]) input', 'Symbol or company', 'ABC');
    road.broker.push(`64=907|325=Margins|19=${'Your account is short. '.repeat(30)}The end`);
    await webkit.find('.toast');
    // a finger that comes sooner was on its way to the list below
    await new Promise((read) => setTimeout(read, 500));
    await webkit.tap('.toast');
    await expect.poll(() => webkit.run(() => document.querySelector('.toast') === null)).toBe(true);
    // The keyboard of a phone stays for as long as an input has the focus, so the tap on the
    // notice must not have taken it.
    expect(await webkit.run(() => document.activeElement?.tagName)).toBe('INPUT');
  });

  test('A tap of a road that comes down on something else does nothing, and is made again', async () => {
    await webkit.open('about:blank');
    const other = await webkit.run(() => {
      document.body.innerHTML = '<button>Meant</button><button>Other</button>';
      // Every click adds the name of what it hit to the title. 'Meant' at the end therefore says
      // that one click arrived, and on the right button.
      document.addEventListener('click', ({ target }) => {
        document.title += (target as Element).textContent;
      });
      return document.body.lastElementChild!;
    });
    // as where the page moves in the few milliseconds between the driver's look and his click
    const ask = webkit.ask.bind(webkit);
    const driver = vi.spyOn(webkit, 'ask').mockImplementation((method, path, body) => {
      if (!path.endsWith('/click')) return ask(method, path, body);
      // The spy removes itself at the first click, so one click is led astray and the repeated one
      // goes where it should.
      driver.mockRestore();
      return ask(method, `/element/${idOf(other)}/click`, body);
    });
    await webkit.tap('button', 'Meant');
    expect(await webkit.run(() => document.title)).toBe('Meant');
  });
});

/** The keyboards of Android hand over a word that they still compose, again and again. */
async function compose(keyboard: CDPSession, word: string): Promise<void> {
  // Browsers report key code 229 for a key that the input method handles itself, so the page
  // cannot learn the letter from the key event.
  const key = { windowsVirtualKeyCode: 229, key: 'Unidentified' };
  // For 'abcind' six compositions follow one another, from 'a' and 'ab' up to the whole word. Each
  // replaces the one before and leaves the cursor at its end.
  for (let length = 1; length <= word.length; length++) {
    await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
    const part = { text: word.slice(0, length), selectionStart: length, selectionEnd: length };
    await keyboard.send('Input.imeSetComposition', part);
    await keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
  }
}

test('What the keyboard of an Android phone composes is written once', async () => {
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  const keyboard = await page.context().newCDPSession(page);
  await page.evaluate(() => window.openScreen('Main.OrderEntry'));
  const symbol = page.getByLabel('Symbol', { exact: true });
  await symbol.tap();
  await compose(keyboard, 'abcind');
  // This commits the composed word. A field that treats it as new text beside the composition
  // would hold the word twice.
  await keyboard.send('Input.insertText', { text: 'abcind' });
  await expect.poll(() => symbol.inputValue()).toBe('ABCIND');
});

test('A price that is pasted with the words around it is that price', async () => {
  const { world } = road.broker;
  const page = await road.logIn({ path: '/tests/pages/screens.html' });
  const order = orderText(world, findScrip(world, { segment: 1, symbol: 'ABCIND' }));
  await page.evaluate((text) => window.openScreen('Main.OrderEntry', text), order);
  const price = page.getByLabel('Price', { exact: true });
  await price.tap();
  // Chromium lets a page write to the clipboard and read it only with these permissions.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.evaluate(() => navigator.clipboard.writeText('Last price: Rs. 2,441.50'));
  await page.keyboard.press('Control+V');
  // The words, the dot of 'Rs.' and the comma between the thousands are gone, while the decimal
  // point stays.
  await expect.poll(() => price.inputValue()).toBe('2441.50');
});
