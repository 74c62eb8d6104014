/*
 * Tests the screen framework on a demo page, mostly through the window.demo object that the page
 * offers: moves between screens, popups and other layers, the back key, lists, fields and slides.
 * The shared page is opened anew before each test, and what it recorded as failures is checked
 * after each one. Code given to page.evaluate runs in the browser and sees none of the variables
 * here, so values go in as arguments and come back as results, while records wait on window.demo
 * or window.answers until they are read.
 */
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openRoad } from '../harness';

/** Two screens in a frame: the list is kept, the form is built at every visit. */
const road = openRoad();
let page: Page;

beforeEach(async () => {
  page = await road.open({ path: '/tests/pages/framework.html' });
  // The text also matches SCRIP10 and the like, hence first. Once a row stands, the list has been
  // entered and the test can begin.
  await page.locator('text=SCRIP1').first().waitFor();
});

// A test also fails for an error that the page noted on the side, even if all its own expectations
// held.
afterEach(async () => {
  expect(await page.evaluate(() => window.demo.failures)).toEqual([]);
});

/**
 * Empties the record while reading it, so each call returns just the events since the call before.
 */
const told = () => page.evaluate(() => window.demo.told.splice(0));
/**
 * evaluate waits for the promise of State.go, so the move is decided when this resolves.
 */
const go = (name: string) => page.evaluate((to) => window.demo.State.go(to), name);
const current = () => page.evaluate(() => window.demo.State.current.name);

test('A kept screen is loaded once, another one at every visit; the frame hears of both', async () => {
  expect(await told()).toEqual(['List Loaded', 'List BeforeEnter', 'List Enter', 'List AfterEnter']);

  const toForm = [
    'List ChangeStart',
    'List BeforeLeave',
    'Form Loaded',
    'Form BeforeEnter',
    'Form Enter',
    'List Leave',
    'Form AfterEnter',
  ];
  // No 'List Loaded' here, as the list was kept, while the form ends with 'Form Unloaded'. That is
  // why the second visit to the form must give the whole of toForm again, 'Form Loaded' included.
  const toList = [
    'Form ChangeStart',
    'Form BeforeLeave',
    'List BeforeEnter',
    'List Enter',
    'Form Leave',
    'List AfterEnter',
    'Form Unloaded',
  ];
  await go('Main.Form');
  expect(await told()).toEqual(toForm);
  await go('Main.List');
  expect(await told()).toEqual(toList);
  await go('Main.Form');
  expect(await told()).toEqual(toForm);

  // The form is the current screen and stays; only the list that waits in the cache is unloaded.
  await page.evaluate(() => window.demo.scenaHistory.clearCache());
  expect(await told()).toEqual(['List Unloaded']);
  // The list was entered twice but loaded once, the form entered twice and loaded twice: seven
  // entries in all.
  expect(await page.evaluate(() => window.demo.scopes.shell!.heard)).toEqual([
    'Main.List Loaded',
    'Main.List Enter',
    'Main.Form Loaded',
    'Main.Form Enter',
    'Main.List Enter',
    'Main.Form Loaded',
    'Main.Form Enter',
  ]);
});

test('A screen refuses a move and sends the client elsewhere; the last of two wishes counts', async () => {
  const moved = await page.evaluate(async () => {
    const { State, RootScope } = window.demo;
    // The handler starts a move of its own while the first is still being decided. It is called
    // again for 'Main.Form', where the condition is false, so it does not run in circles.
    const stop = RootScope.on('ScreenChangeStart', (move) => {
      if (move.to === 'Main.Other') {
        move.cancel();
        void State.go('Main.Form');
      }
    });
    const refused = await State.go('Main.Other');
    stop();
    return refused;
  });
  expect(moved).toBe(false);
  await page.locator('text=Quantity').waitFor();
  expect(await current()).toBe('Main.Form');
  // The list and the form: the refused move to 'Main.Other' has left no entry.
  expect(await page.evaluate(() => window.demo.scenaHistory.length)).toBe(2);

  // Throws away the events so far, so that the check below sees only those of the two moves.
  await told();
  const both = await page.evaluate(() => {
    const { State } = window.demo;
    // Both moves start in the same turn. The first resolves to false because the second overtakes
    // it, and its screen must not be entered even briefly.
    return Promise.all([State.go('Main.List'), State.go('Main.Other')]);
  });
  expect(both).toEqual([false, true]);
  expect(await told()).not.toContain('List Enter');
});

test('A popup outlives a move and reports its end once; its text cannot act', async () => {
  await page.evaluate(() => {
    const { Popup, State } = window.demo;
    window.answers = [];
    // The text mixes harmless markup with an image whose onerror would push 1 into the answers.
    // The exact comparison of answers further down would show it.
    Popup.showAlert('', 'Session ended.</br><b>Log in</b> again.<img src=x onerror="answers.push(1)">', () =>
      window.answers.push('alert closed'),
    );
    Popup.showConfirm(
      '',
      'Send the order?',
      () => window.answers.push('yes'),
      () => window.answers.push('no'),
    );
    void State.go('Main.Form');
  });
  await page.locator('text=Quantity').waitFor();
  await page.getByRole('button', { name: 'Yes' }).tap();
  const alert = page.locator('.popup-body', { hasText: 'Session ended' });
  // The stray closing br has become a proper line break and the bold text is kept. After the last
  // words only comment nodes and white space may follow, so the image must be gone.
  expect(await alert.innerHTML()).toMatch(/Session ended.<br><b>Log in<\/b> again\.(<!--.*?-->)*\s*$/);
  await page.getByRole('button', { name: 'OK' }).tap();
  await alert.waitFor({ state: 'detached' });
  // The question was opened last and is answered first. One entry for each popup shows that
  // neither reported its end twice.
  expect(await page.evaluate(() => [window.answers, window.demo.Popup.open])).toEqual([
    ['yes', 'alert closed'],
    0,
  ]);

  // A popup on a scope of its own lives as long as that scope.
  await page.evaluate(async () => {
    const { Popup, RootScope, html } = window.demo;
    const scope = RootScope.child({ text: 'Choose a contract' });
    const template = () => html`<p>${scope.text}</p>`;
    Popup.show({ scope, template, tapOutsideCloses: true, closed: () => window.answers.push('tapped') });
    await Promise.resolve();
  });
  await page.locator('text=Choose a contract').waitFor();
  // The tap has to meet a popup that has settled, so it waits until no layer carries the class
  // new.
  await expect.poll(() => page.locator('.layer.new').count()).toBe(0);
  await page.touchscreen.tap(20, 20);
  await page.locator('text=Choose a contract').waitFor({ state: 'detached' });
  expect(await page.evaluate(() => window.answers)).toEqual(['yes', 'alert closed', 'tapped']);
});

test('The back key ends what stands on top first, and the newest of equals', async () => {
  await go('Main.Form');
  // Ten entries come out, two for each of the first press, the fourth, the fifth and the sixth,
  // and one each for the second and the third. The first press ends the question, the second the
  // dialog, the third the drawer; after that the two handlers with the equal number 101 take
  // turns, the newer one first.
  const steps = await page.evaluate(() => {
    const { BackButton, Handles, ModalDialog, Popup, RootScope, html } = window.demo;
    const done: string[] = [];
    BackButton.register(101, () => done.push('shell'));
    const screen = BackButton.register(101, () => done.push('screen'));
    Handles.drawer('menu')!.open();
    const dialog = ModalDialog.create({ scope: RootScope, template: () => html`Dialog` });
    const firm = ModalDialog.create({
      scope: RootScope,
      template: () => html`Terms`,
      hardwareBackCloses: false,
    });
    dialog.show();
    Popup.showConfirm('', 'Sure?', undefined, () => done.push('no'));
    // Reads the state directly after the press, in the same turn, so a layer has to count as
    // closed at once and not only when its fading has ended.
    const press = (what: () => unknown) => {
      BackButton.press();
      done.push(String(what()));
    };
    press(() => Popup.open);
    press(() => dialog.isShown);
    firm.show();
    // Terms that have to be answered leave the way out below them open.
    press(() => Handles.drawer('menu')!.isOpen);
    // The drawer is closed by now, so the press reaches the newer handler and adds 'screen'. The
    // firm dialog is still shown, which adds 'true'.
    press(() => firm.isShown);
    firm.remove();
    press(() => '');
    // Calling what register returned takes the handler away, and the next press falls to 'shell'.
    screen();
    press(() => '');
    return done;
  });
  expect(steps).toEqual(['no', '0', 'false', 'false', 'screen', 'true', 'screen', '', 'shell', '']);
});

test('The back key closes a list of choices before the popup that it belongs to', async () => {
  await page.evaluate(() => {
    const { Popup, RootScope, dropdown } = window.demo;
    const scope = RootScope.child({ exchange: 'NSE' });
    const data = ['NSE', 'BSE'].map((Name) => ({ Name, Value: Name }));
    Popup.show({
      scope,
      title: 'Price alert',
      template: () => dropdown(scope, 'exchange', { data, label: 'Exchange' }),
    });
  });
  const popup = page.getByRole('dialog', { name: 'Price alert' });
  await popup.getByRole('button', { name: 'Exchange: NSE' }).tap();
  await page.getByRole('listbox', { name: 'Exchange' }).waitFor();
  const back = () => page.evaluate(() => window.demo.BackButton.press());
  await back();
  // One press, one layer: the options are gone while the popup that holds the dropdown still
  // stands.
  expect([await page.getByRole('option').count(), await popup.count()]).toEqual([0, 1]);
  await back();
  expect(await popup.count()).toBe(0);
});

test('A list of choices that is open takes what comes late, and stays on the screen', async () => {
  await page.evaluate(() => {
    const { Popup, RootScope, dropdown } = window.demo;
    const scope = RootScope.child({ bank: '', banks: [{ Name: 'Select bank', Value: '' }] });
    // Hung on window so that later evaluate calls can reach this scope. The names are the same in
    // each round and the values differ, so a value tells which round it was chosen from.
    window.bringBanks = (round) => {
      scope.banks = ['Asha', 'Bharat', 'Chetan', 'Deccan', 'Eastern'].map((Name) => ({
        Name: `${Name} Bank`,
        Value: `${Name} ${round}`,
      }));
      scope.refresh();
      return scope.bank;
    };
    Popup.show({
      scope,
      title: 'Transfer',
      template: () => dropdown(scope, 'bank', { data: scope.banks, label: 'Bank' }),
    });
  });
  // The low window leaves little room: a list that was placed for one option and then grows to
  // five could run over the lower edge at 420.
  await page.setViewportSize({ width: 390, height: 420 });
  await page.getByRole('button', { name: 'Bank: Select bank' }).tap();
  await page.getByRole('option', { name: 'Select bank' }).waitFor();
  const bring = (round: number) => page.evaluate((each) => window.bringBanks(each), round);
  await bring(1);
  const last = page.getByRole('option', { name: 'Eastern Bank' });
  await last.waitFor();
  const bottom = () => last.evaluate((option) => option.getBoundingClientRect().bottom);
  await expect.poll(bottom).toBeLessThanOrEqual(420);
  await bring(2);
  await last.tap();
  // The tap came after round 2, so it has to write 'Eastern 2' and not the value from the round
  // before. Round 3 brings new data but leaves the choice as it is.
  expect(await bring(3)).toBe('Eastern 2');
});

test('A double tap does not answer the question that it raises', async () => {
  await page.evaluate(() => {
    const { Popup } = window.demo;
    window.answers = [];
    const cancel = () => window.answers.push('cancelled');
    Popup.showConfirm('', 'Leave the form?', () => Popup.showConfirm('', 'Cancel the order?', cancel));
  });
  const yes = (question: string) =>
    page.getByRole('alertdialog', { name: question }).getByRole('button', { name: 'Yes' });
  // Waits until no question is marked as unread or covered, so that the first tap counts and only
  // the second one is in doubt.
  await expect.poll(() => page.locator('.unread, [data-covered]').count()).toBe(0);
  // The place is measured once, before the first question goes. Both taps fall on the same spot,
  // where the second question may already have its own button.
  const { x, y } = (await yes('Leave the form?').boundingBox())!;
  const tap = () => page.touchscreen.tap(x + 20, y + 20);
  await Promise.all([tap(), tap()]);
  // This deliberate tap must still find the question open. Had the double tap answered it, the
  // button would be gone and the wait would run out.
  await yes('Cancel the order?').tap();
  await expect.poll(() => page.evaluate(() => window.answers)).toEqual(['cancelled']);
});

test('Who hears the page is led to what is new, and back to where he was', async () => {
  // Gives the label of the focused element or else its text, roughly what a screen reader would
  // say there.
  const focused = () =>
    page.evaluate(() => {
      const { ariaLabel, textContent } = document.activeElement!;
      return (ariaLabel || textContent || '').trim();
    });
  await page.getByRole('button', { name: 'Menu' }).tap();
  await expect.poll(focused).toBe('Menu');
  await page.getByRole('dialog', { name: 'Menu' }).press('Escape');
  // For an element inside a shadow root, activeElement names the host, so the button shows up as
  // 'ion-button'.
  await expect.poll(() => page.evaluate(() => document.activeElement!.localName)).toBe('ion-button');
  await go('Main.Form');
  await expect.poll(focused).toBe('Form');

  await page.getByRole('button', { name: /^Product/ }).tap();
  await expect.poll(focused).toBe('Intraday');
  await page.keyboard.press('Escape');
  await expect.poll(focused).toBe('Product: Intraday');

  await page.evaluate(() => {
    const { Popup } = window.demo;
    Popup.showAlert('', 'The order was refused.');
    Popup.showConfirm('', 'Try again?');
  });
  // The lower one ends first: the way back does not lead into it.
  await page.getByRole('alertdialog', { name: 'Try again?' }).waitFor();
  await page.evaluate(() => window.demo.Popup.dropMessages());
  // Read without polling: the focus has to be back when dropMessages has done its work.
  expect(await focused()).toBe('Product: Intraday');
});

test('Who taps something while a page is on its way to its place stays on that page', async () => {
  await go('Main.Form');
  const places = await page.evaluate(async () => {
    const pages = window.demo.Handles.slides('pages')!;
    const strip = document.querySelector('.slides')!;
    const found: number[][] = [];
    for (const index of [1, 0]) {
      // Begins the movement, which the next statement breaks off at a fifth of the way: at 0.2 of
      // the width on the way from page 0 to page 1, at 0.8 on the way back. Choosing the nearest
      // page would lead to the old one both times, so the result shows that the page asked for is
      // kept.
      pages.slide(index);
      // a field that takes the focus breaks the movement off
      strip.scrollTo({ left: (index === 1 ? 0.2 : 0.8) * strip.clientWidth, behavior: 'instant' });
      // Start and end have the same point: a tap, not a swipe.
      const touches = [new Touch({ identifier: 1, target: strip, clientX: 100, clientY: 100 })];
      strip.dispatchEvent(new TouchEvent('touchstart', { touches }));
      strip.dispatchEvent(new TouchEvent('touchend', { changedTouches: touches }));
      await new Promise((done) => setTimeout(done, 1500));
      // Notes both what the handle reports and where the strip really stands, as the two could
      // drift apart.
      found.push([pages.index, Math.round(strip.scrollLeft / strip.clientWidth)]);
    }
    return found;
  });
  expect(places).toEqual([
    [1, 1],
    [0, 0],
  ]);
});

test('Where the client wants no movement, nothing moves', async () => {
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await go('Main.Form');
  const moved = await page.evaluate(async () => {
    const { Handles, Progress } = window.demo;
    Handles.slides('pages')!.slide(1);
    Progress.showLoader();
    // Read directly after slide(1), before any time has passed, so a ratio of 1 means that the
    // strip jumped.
    const { scrollLeft, clientWidth } = document.querySelector('.slides')!;
    await new Promise((done) => setTimeout(done, 250));
    // what takes no time has ended with the next frame
    await new Promise(requestAnimationFrame);
    const running = document.getAnimations().filter(({ playState }) => playState === 'running');
    return [scrollLeft / clientWidth, running.length];
  });
  expect(moved).toEqual([1, 0]);
});

test('A hundred moves leave nothing behind', async () => {
  // The garbage collection and the counters below are reached over the DevTools protocol, which
  // needs a Chromium browser.
  const session = await page.context().newCDPSession(page);
  const move = (times: number) =>
    page.evaluate(async (rounds) => {
      const { State, Popup, scopes, html } = window.demo;
      for (let round = 0; round < rounds; round++) {
        await State.go('Main.Form', {}, { animate: false });
        // The popup is left open on the scope of the form, so leaving the form has to clear it
        // away too.
        Popup.show({ scope: scopes.form!, template: () => html`Filter` });
        await new Promise(requestAnimationFrame);
        // Even rounds ask for a reload of the list and odd ones do not, so both ways back are
        // exercised.
        await State.go('Main.List', {}, { animate: false, reload: round % 2 === 0 });
        await new Promise(requestAnimationFrame);
      }
    }, times);
  const held = async () => {
    // What was just closed still stands for the moment in which it fades.
    await page.waitForTimeout(1_000);
    // Nodes that nobody holds are still counted until they are collected, so this comes before the
    // counters are read.
    for (let round = 0; round < 3; round++) await session.send('HeapProfiler.collectGarbage');
    const { nodes, jsEventListeners } = await session.send('Memory.getDOMCounters');
    return { nodes, jsEventListeners };
  };
  // A few rounds first, so that what is built once and then kept is already part of the baseline.
  await move(4);
  const before = await held();
  await move(50);
  const after = await held();
  // With 1000 nodes before, fewer than 1100 may stand after fifty rounds: two nodes left behind in
  // each round would already fail.
  expect(after.nodes).toBeLessThan(before.nodes * 1.1);
  expect(after.jsEventListeners).toBeLessThan(before.jsEventListeners * 1.1);
});

test('What a screen has open goes with it, also when the screen is kept; messages stay', async () => {
  await page.evaluate(() => {
    const { ModalDialog, Popup, Popover, scopes, html } = window.demo;
    const scope = scopes.list!;
    const template = () => html`<h2>Sort by</h2>`;
    Popover.create({ scope, template }).show(document.querySelector('ion-title')!);
    ModalDialog.create({ scope, template }).show();
    Popup.show({ scope, template });
    Popup.showAlert('', 'Your order was traded.');
  });
  const open = () => page.locator('.layer').count();
  // Popover, dialog, popup and alert. The first three belong to the scope of the list and go with
  // it, although the list itself is kept; the alert has no such scope and remains.
  expect(await open()).toBe(4);
  await go('Main.Form');
  await expect.poll(open).toBe(1);
  await page.getByRole('button', { name: 'OK' }).tap();

  await page.getByRole('button', { name: /^Product/ }).tap();
  await page.getByRole('option', { name: 'Bracket' }).waitFor();
  await go('Main.List');
  await expect.poll(open).toBe(0);
  // Playwright taps only what can receive the tap, so this fails if something unseen still covers
  // the page.
  await page.getByRole('button', { name: 'Menu' }).tap();
});

const shownRows = () => page.locator('ion-content .plain').count();

test('A kept screen comes back where it was, with its history', async () => {
  await expect.poll(shownRows).toBeGreaterThan(25);
  await page.evaluate(() => window.demo.Handles.scroll('rows')!.toBottom(false));
  const scrolled = () =>
    page.evaluate(async () => {
      // ion-content scrolls an element inside its shadow root, which only getScrollElement hands
      // out.
      const content = document.querySelector('ion-content') as HTMLIonContentElement;
      return (await content.getScrollElement()).scrollTop;
    });
  await expect.poll(scrolled).toBeGreaterThan(100);
  const before = await scrolled();
  await go('Main.Form');
  await page.getByRole('button', { name: 'Back' }).tap();
  await page.locator('text=Quantity').waitFor({ state: 'detached' });
  // Compared without polling: the list must already stand at its old place when the form has gone.
  expect(await scrolled()).toBe(before);
  expect(await page.evaluate(() => window.demo.scenaHistory.length)).toBe(1);
});

test('A list fills its screen step by step, and a pull at its top refreshes it', async () => {
  await expect.poll(shownRows).toBeGreaterThan(25);
  // Forty rows exist in all, but the first filling stops short of them; the rest come when the end
  // is reached.
  expect(await shownRows()).toBeLessThan(40);
  await page.evaluate(() => window.demo.Handles.scroll('rows')!.toBottom(false));
  await expect.poll(shownRows).toBe(40);
  // Rows say when they come into view and leave it; the list says when it stands still.
  await page.evaluate(() => window.demo.Handles.scroll('rows')!.toBottom());
  const inView = () => page.evaluate(() => [...window.demo.scopes.list!.inView]);
  await expect.poll(inView).toContain('SCRIP40');
  // The array is searched for the exact name, so SCRIP10 would not be taken for SCRIP1.
  expect(await inView()).not.toContain('SCRIP1');
  await expect.poll(() => page.evaluate(() => window.demo.scopes.list!.stops)).toBeGreaterThan(0);

  await page.evaluate(() => window.demo.Handles.scroll('rows')!.toTop(false));
  await expect.poll(inView).toContain('SCRIP1');
  // it ends so soon that a busy machine looks too late
  const shown = page.getByLabel('Refreshing').waitFor();
  // Pulls down by 180 pixels while the list stands at its top.
  await drag(page, { x: 200, y: 200 }, { x: 200, y: 380 });
  await shown;
  await expect.poll(() => page.evaluate(() => window.demo.scopes.list!.refreshed)).toBe(1);
  await page.getByLabel('Refreshing').waitFor({ state: 'detached' });
});

test('Fields and choices write first and then tell; pages report each move once', async () => {
  await go('Main.Form');
  // The letter is dropped on the way in: the field shows 25, and the label of the button follows
  // the scope.
  await page.locator('#quantity').fill('2x5');
  expect(await page.locator('#quantity').inputValue()).toBe('25');
  await page.getByRole('button', { name: 'Buy 25' }).waitFor();

  await page.getByRole('button', { name: /^Product/ }).tap();
  await page.getByRole('option', { name: 'Bracket' }).tap();
  await page.getByRole('button', { name: 'Product: Bracket' }).waitFor();

  await drag(page, { x: 330, y: 500 }, { x: 60, y: 500 });
  await page.locator('text=No orders today').waitFor();
  const changes = () => page.evaluate(() => window.demo.scopes.form!.changes);
  await expect.poll(changes).toEqual(['quantity 25', 'product BRACKET', 'page 1']);
  await page.getByRole('tab', { name: 'Failed' }).tap();
  // Waits for the report of page 2 before the next move starts, so that the two cannot merge into
  // one.
  await expect.poll(changes).toHaveLength(4);
  await page.evaluate(() => window.demo.Handles.slides('pages')!.slide(0));
  // The way from page 2 to page 0 passes page 1, which must not be reported again.
  await expect.poll(changes).toEqual(['quantity 25', 'product BRACKET', 'page 1', 'page 2', 'page 0']);
});

test('A notice stays in sight, above the buttons of a screen that comes under it', async () => {
  await page.evaluate(() => window.demo.State.go('Main.List'));
  await page.evaluate(() => window.demo.ToastMessage.showToastMessage('Traded', 60_000));
  await page.evaluate(() => window.demo.State.go('Main.Form'));
  const notice = page.locator('.toast');
  const buttons = page.locator('.screen:not([inert]) > ion-footer');
  const gap = async () => {
    const [over, under] = [await notice.boundingBox(), await buttons.boundingBox()];
    // The distance from the lower edge of the notice to the upper edge of the buttons: a notice at
    // 700 that is 40 high and buttons at 748 give 8.
    return under!.y - over!.y - over!.height;
  };
  await expect.poll(gap).toBe(8);
  await notice.tap();
});

test('What is opened while something is awaited stands over the loader, and the loader over what has begun it', async () => {
  const top = () =>
    page.evaluate(() => {
      const loader = document.querySelector<HTMLElement>('.loader')!;
      // elementFromPoint passes over elements that take no pointer events, so the loader is made
      // to take them for the measurement.
      loader.style.pointerEvents = 'auto';
      const { left, top, width, height } = loader.getBoundingClientRect();
      return document.elementFromPoint(left + width / 2, top + height / 2)!.closest('.loader, .layer')!
        .className;
    });
  await page.evaluate(() => {
    const { Popup, Progress, RootScope, html } = window.demo;
    const ask = (text: string) => Popup.show({ scope: RootScope, template: () => html`<p>${text}</p>` });
    // Opened before the loader and so expected below it, while 'Question' is opened after it and
    // belongs above. The back key then removes the question and uncovers the loader.
    ask('Form');
    Progress.showLoader();
    ask('Question');
  });
  await expect.poll(top).toContain('layer');
  await page.evaluate(() => window.demo.BackButton.press());
  await expect.poll(top).toContain('loader');
});

test('The calendar hands back a day after Set and nothing when it is closed', async () => {
  // Taps the same day in both runs and varies only the last button, so a difference in the answer
  // comes from Set or Close alone.
  const pick = (button: string) => async () => {
    await page.evaluate(() => {
      window.answers = [];
      // Months count from 0, so 2 is March, the month in which the test then taps the 12th.
      window.demo.DatePicker({
        date: new Date(2026, 2, 10),
        callback: (date) => window.answers.push(date ? date.toDateString() : 'nothing'),
      });
    });
    await page.locator('ion-datetime.datetime-ready').waitFor();
    await page.getByRole('button', { name: /Thursday, 12 March/ }).tap();
    await page.getByRole('button', { name: button, exact: true }).tap();
    await page.waitForFunction(() => window.answers.length > 0);
    return page.evaluate(() => window.answers);
  };
  expect(await pick('Set')()).toEqual(['Thu Mar 12 2026']);
  expect(await pick('Close')()).toEqual(['nothing']);
});

/**
 * Sends real touch input through the browser, so native scrolling reacts as it would to a finger.
 * The way is cut into ten even steps: from x 330 to 60 each one is 27 pixels, giving 303, 276 and
 * so on, and the tenth lands exactly on the target.
 */
async function drag(page: Page, from: Point, to: Point): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', point?: Point) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: point ? [point] : [] });
  await touch('touchStart', from);
  for (let step = 1; step <= 10; step++) {
    await touch('touchMove', {
      x: from.x + ((to.x - from.x) * step) / 10,
      y: from.y + ((to.y - from.y) * step) / 10,
    });
  }
  await touch('touchEnd');
}

/**
 * A place in the window, in CSS pixels from its upper left corner.
 */
interface Point {
  x: number;
  y: number;
}

declare global {
  interface Window {
    /**
     * Filled by callbacks inside the page. Each test that uses it sets an empty array first.
     */
    answers: string[];
    /** Gives what was chosen before. */
    bringBanks(round: number): string;
  }
}
