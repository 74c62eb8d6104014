// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BackButton, HISTORY_BACK } from './backButton';
import { ShowLoading } from './loader';
import { LostCode } from './lostCode';
import { cleanMarkup } from './markup';
import { DiskStorage, LocalStorage, SafeStorage } from './storage';
import { ToastMessage } from './toast';
import type { ScreenScope, ToastService } from './types';

/** Nothing has a size here. */
class NoSizes {
  observe() {}
  disconnect() {}
}
// jsdom computes no layout and has no ResizeObserver of its own, so code that creates one would
// throw here. The stub accepts the calls and reports no size.
vi.stubGlobal('ResizeObserver', NoSizes);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// What happens to the text inside depends on the element: a script goes together with its content,
// while a link is taken away around its words and "link" remains. The last two rows tell a missing
// value from a falsy one: undefined becomes an empty text, the number 0 becomes "0".
test.each([
  ['Price < 100 & quantity > 5', 'Price &lt; 100 &amp; quantity &gt; 5'],
  ['One<br>two</br>three', 'One<br>two<br>three'],
  ['<b class="x" onclick="go()">Bold</b> <ul><li>item</li></ul>', '<b>Bold</b> <ul><li>item</li></ul>'],
  ['<script>go()</script><img src=x onerror=go()>text', 'text'],
  ['<a href="javascript:go()">link</a><svg onload=go()>', 'link'],
  ['<p style="position:fixed" id="x" data-a="1" aria-label="1">over</p>', '<p>over</p>'],
  [undefined, ''],
  [0, '0'],
])('Markup from outside: %s', (text, clean) => {
  expect(cleanMarkup(text)).toBe(clean);
});

test('The loader hides itself 50 seconds after it was last shown; one hide ends it', () => {
  const place = document.createElement('div');
  const autoLogin = { isSet: vi.fn(() => false), clear: vi.fn() };
  const back = new BackButton();
  const goBack = vi.fn();
  back.register(HISTORY_BACK, goBack);
  const loader = new ShowLoading(place, autoLogin, back, document.createElement('div'));
  // Gives the loader's words if it has some, otherwise whether there is a loader at all. True
  // therefore means a loader without words, and false means none.
  const shown = () => place.textContent?.trim() || place.querySelector('.loader') !== null;
  loader.showLoader(2000);
  vi.advanceTimersByTime(40000);
  loader.showLoader(2000);
  // Now 80 seconds have passed since the first call but 40 since the second, so the loader still
  // stands; the next 10 seconds complete the 50. The 2000 that was passed does not end it earlier.
  vi.advanceTimersByTime(40000);
  expect(shown()).toBe(true);
  vi.advanceTimersByTime(10000);
  expect(shown()).toBe(false);

  loader.showLoader();
  // Calls are not counted: two shows need a single hide. A caller that hides the loader ends it
  // for the others as well.
  loader.showLoader();
  loader.hideLoader();
  expect(shown()).toBe(false);

  // The first loader during an automatic login says so, and stays.
  autoLogin.isSet.mockReturnValueOnce(true);
  loader.showLoader();
  // Far beyond the 50 seconds after which an ordinary loader would have gone. The mock answers
  // true a single time, so the loader shown further down is an ordinary one again.
  vi.advanceTimersByTime(90000);
  expect(shown()).toBe('Connecting... Please wait.');
  expect(autoLogin.clear).toHaveBeenCalledOnce();
  // What lies behind it is not there for the back key either.
  back.press();
  expect(goBack).not.toHaveBeenCalled();
  loader.showLoader();
  expect(shown()).toBe(true);
  // An ordinary loader does not hold the back key: the same handler that was kept from running
  // during the automatic login is now reached.
  back.press();
  expect(goBack).toHaveBeenCalledOnce();
});

test('A notice that comes again while it stands is there once, for its whole time', () => {
  const place = document.createElement('div');
  const shown = () => [...place.children].map((toast) => toast.textContent);
  const toasts = new ToastMessage(place);
  toasts.showToastMessage('No answer', 2000);
  toasts.showToastMessage('Traded', 4000);
  vi.advanceTimersByTime(1500);
  // The repeated text moves behind "Traded" and its 2000 ms start anew at 1500, so it stands until
  // 3500. That is why both are there at 3000 and neither at 4500, "Traded" having ended at 4000.
  toasts.showToastMessage('No answer', 2000);
  expect(shown()).toEqual(['Traded', 'No answer']);
  vi.advanceTimersByTime(1500);
  expect(shown()).toEqual(['Traded', 'No answer']);
  vi.advanceTimersByTime(1500);
  expect(shown()).toEqual([]);
});

test('Of many notices two stand at a time, each for its whole time, and a tap brings the next', () => {
  const place = document.createElement('div');
  document.body.append(place);
  const shown = () => [...place.children].map((toast) => toast.textContent).join('');
  const toasts = new ToastMessage(place);
  for (const text of 'ABCDEF') toasts.showToastMessage(text, 2000);
  expect(shown()).toBe('AB');
  vi.advanceTimersByTime(1000);
  (place.firstElementChild as HTMLElement).click();
  expect(shown()).toBe('BC');
  vi.advanceTimersByTime(1000);
  expect(shown()).toBe('CD');
  // Time counts from when a notice appears, not from when it was told. C came at 1000 through the
  // tap and leaves at 3000 for E; D came at 2000 and leaves at 4000 for F.
  vi.advanceTimersByTime(2000);
  expect(shown()).toBe('EF');
  toasts.showToastMessage('G');
  // G is still waiting, as E and F fill both places. Forgetting drops what waits, while the two
  // that stand run out in their own time.
  toasts.forget();
  vi.advanceTimersByTime(2000);
  expect(shown()).toBe('');
});

test('What is told while the phone is locked is read afterwards, and so is what has just begun to stand there', () => {
  const place = document.createElement('div');
  const shown = () => [...place.children].map((toast) => toast.textContent).join('');
  const toasts = new ToastMessage(place);
  toasts.showToastMessage('A');
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  // The property and the event are both faked, because a jsdom page does not go to the background
  // by itself.
  document.dispatchEvent(new Event('visibilitychange'));
  for (const text of 'BC') toasts.showToastMessage(text, 2000);
  vi.advanceTimersByTime(60_000);
  hidden.mockRestore();
  document.dispatchEvent(new Event('visibilitychange'));
  expect(shown()).toBe('AB');
  // B gets its full 2000 ms from the moment the page is visible again, although it was told a
  // minute earlier. C then takes its place, while A, told without a duration, still stands.
  vi.advanceTimersByTime(2000);
  expect(shown()).toBe('AC');
});

test('News of many orders become a few lines, and whoever has something else to say is read before them', () => {
  const place = document.createElement('div');
  const shown = () => [...place.children].map((toast) => toast.textContent);
  const toasts = new ToastMessage(place);
  const traded = (count: number) => `${count} more have traded`;
  const cancelled = (count: number) => `${count} more were cancelled`;
  const trade = (order: string, text: string) =>
    toasts.showToastMessage(text, 2000, { about: order, sum: traded });
  // All 24 texts are about the same order, so each replaces the one before in its line and none
  // has to wait for a place.
  for (let lots = 1; lots <= 24; lots++) trade('NIFTY', `${lots} of 24 lots`);
  expect(shown()).toEqual(['24 of 24 lots']);
  for (const order of ['A', 'B', 'C', 'D', 'D', 'E']) trade(order, order);
  expect(shown()).toEqual(['24 of 24 lots', 'A']);
  toasts.showToastMessage('Rejected', 4000);
  // A notice without an order takes a place at once and pushes out the older line of news. What
  // was pushed out is not lost: A returns below, and NIFTY is counted in the sum.
  expect(shown()).toEqual(['A', 'Rejected']);
  toasts.showToastMessage('Stop loss cancelled', 6000);
  expect(shown()).toEqual(['Rejected', 'Stop loss cancelled']);
  toasts.showToastMessage('B was cancelled', 2000, { about: 'B', sum: cancelled });
  vi.advanceTimersByTime(4000);
  expect(shown()).toEqual(['Stop loss cancelled', 'A']);
  vi.advanceTimersByTime(2000);
  // The five are NIFTY, which had been pushed out, and B, C, D and E; D was told twice and counts
  // once. The cancellation of B has a different sum function, so it is not mixed into the line
  // about trades.
  expect(shown()).toEqual(['5 more have traded', 'B was cancelled']);
});

test('While a dialog is open only what cannot wait is told, and afterwards many news in few lines', () => {
  const place = document.createElement('div');
  const shown = () => [...place.children].map((toast) => toast.textContent);
  const toasts = new ToastMessage(place);
  const sum = (count: number) => `${count} more have traded`;
  const trade = (order: string) => toasts.showToastMessage(order, 2000, { about: order, sum });
  trade('A');
  toasts.showToastMessage('Letter', 20_000, 'letter');
  const layers = document.createElement('div');
  layers.className = 'layers';
  document.body.append(layers);
  layers.innerHTML = '<div></div>';
  // With a plain layer open, news of orders and letters are withdrawn and wait. A notice without a
  // third argument is still shown.
  toasts.giveWay();
  for (const order of 'BCDE') trade(order);
  toasts.showToastMessage('Rejected', 4000);
  expect(shown()).toEqual(['Rejected']);
  // another dialog has taken its place
  layers.innerHTML = '<div></div>';
  toasts.giveWay();
  vi.advanceTimersByTime(4000);
  expect(shown()).toEqual([]);
  // he is asked about an order, and may decide otherwise when another one has traded
  layers.innerHTML = '<div class="modal"><ion-footer></ion-footer></div>';
  toasts.giveWay();
  // A modal with a footer lets news of orders through again, B to E joined into one line, but the
  // letter goes on waiting.
  expect(shown()).toEqual(['A', '4 more have traded']);
  // a list of choices has opened over it
  layers.append(document.createElement('div'));
  toasts.giveWay();
  expect(shown()).toEqual([]);
  // whoever reads an article decides nothing
  layers.innerHTML = '<div class="modal"></div>';
  toasts.giveWay();
  expect(shown()).toEqual(['Letter', 'A']);
  layers.remove();
  // The pause is needed: a tap that comes very soon after a notice has appeared does not put it
  // away. The test of the order that trades each second shows this with 300 ms.
  vi.advanceTimersByTime(400);
  (place.firstElementChild as HTMLElement).click();
  expect(shown()).toEqual(['A', '4 more have traded']);
});

test('Of letters one stands at a time, and it takes the place of nothing', () => {
  const place = document.createElement('div');
  const shown = () => [...place.children].map((toast) => toast.textContent).join('');
  const toasts = new ToastMessage(place);
  const news = { about: 'order', sum: () => 'many' };
  toasts.showToastMessage('a', 2000, news);
  toasts.showToastMessage('b', 2000, { ...news, about: 'another' });
  for (const letter of 'LMN') toasts.showToastMessage(letter, 20_000, 'letter');
  expect(shown()).toBe('ab');
  vi.advanceTimersByTime(2000);
  // Two places are free now, yet M and N go on waiting behind L.
  expect(shown()).toBe('L');
  for (const text of 'CDE') toasts.showToastMessage(text, 4000);
  expect(shown()).toBe('LC');
  vi.advanceTimersByTime(4000);
  expect(shown()).toBe('LD');
  (place.firstElementChild as HTMLElement).click();
  // The tap frees the place of L, but E goes before the waiting M. M gets its turn at the moment
  // when D and E have both run out and no other notice waits.
  expect(shown()).toBe('DE');
  vi.advanceTimersByTime(4000);
  expect(shown()).toBe('M');
  toasts.showToastMessage('F', 4000);
  // the next client must not read them
  toasts.forget();
  // Forgetting removes a letter even while it stands, and N with it from those that wait. An
  // ordinary notice such as F keeps its place.
  expect(shown()).toBe('F');
});

test('While an order trades each second, a notice that was taken away leaves him five seconds for what lay under it', () => {
  const place = document.createElement('div');
  const shown = () => [...place.children].map((toast) => toast.textContent);
  const toasts = new ToastMessage(place);
  const traded = (count: number) => `${count} more have traded`;
  const cancelled = () => 'many were cancelled';
  const tell = (text: string, about = 'NIFTY', sum: (count: number) => string = traded) =>
    toasts.showToastMessage(text, 2000, { about, sum });
  const tap = () => (place.firstElementChild as HTMLElement).click();
  tell('1 of 24 lots');
  // he has touched what lay there before
  vi.advanceTimersByTime(300);
  // At 300 ms the tap is not yet taken as meant for this notice, so the next text about NIFTY
  // still appears. The second tap, 100 ms later, does count and silences the order.
  tap();
  tell('2 of 24 lots');
  expect(shown()).toEqual(['2 of 24 lots']);
  vi.advanceTimersByTime(100);
  tap();
  for (let lots = 3; lots <= 5; lots++) {
    vi.advanceTimersByTime(1000);
    tell(`${lots} of 24 lots`);
    expect(shown()).toEqual([]);
  }
  // it must not seem to trade on afterwards
  tell('The rest was cancelled', 'NIFTY', cancelled);
  // News of another kind, told by its different sum function, breaks the silence after 3 of the 5
  // seconds. The last text held back is shown before it, so that the two are read in the order in
  // which they happened.
  expect(shown()).toEqual(['5 of 24 lots', 'The rest was cancelled']);
  vi.advanceTimersByTime(2000);
  expect(shown()).toEqual([]);

  // a line about many stands for each of them
  tell('GOLD has traded', 'GOLD');
  vi.advanceTimersByTime(1000);
  for (const order of 'ABCDE') tell(order, order);
  vi.advanceTimersByTime(2000);
  expect(shown()).toEqual(['4 more have traded']);
  // This line stands for B, C, D and E, so tapping it silences those four. GOLD is not among them
  // and appears at once when it trades again.
  (place.lastElementChild as HTMLElement).click();
  vi.advanceTimersByTime(2000);
  for (const order of 'BC') tell(`${order} again`, order);
  tell('GOLD has traded again', 'GOLD');
  expect(shown()).toEqual(['GOLD has traded again']);
  // Together with the 2000 ms before, this makes five seconds since the tap. What was told about B
  // and C meanwhile was kept and is shown now.
  vi.advanceTimersByTime(3000);
  expect(shown()).toEqual(['B again', 'C again']);
});

test('Of many orders that trade in parts each is counted once, also after a dialog', () => {
  const [place, layers] = [document.createElement('div'), document.createElement('div')];
  layers.className = 'layers';
  document.body.append(layers);
  const toasts = new ToastMessage(place);
  const sum = (count: number) => `${count} more have traded`;
  // The first letter serves as the order, so "C" and "C again" are about the same one.
  const tell = (text: string) => toasts.showToastMessage(text, 2000, { about: text[0], sum });
  tell('A');
  vi.advanceTimersByTime(1000);
  for (const order of 'BCDEF') tell(order);
  vi.advanceTimersByTime(1000);
  expect(place.lastElementChild?.textContent).toBe('4 more have traded');
  // C is already one of the four in the line that stands, C to F. Were it counted anew, five would
  // be reported once the dialog has closed.
  tell('C again');
  const dialog = document.createElement('div');
  layers.append(dialog);
  toasts.giveWay();
  expect(place.childElementCount).toBe(0);
  layers.remove();
  toasts.giveWay();
  expect(Array.from(place.children, ({ textContent }) => textContent)).toEqual(['B', '4 more have traded']);
});

test('A trade that has just begun to stand there is read when he unlocks his phone, not one half read, nor by the next client', () => {
  const place = document.createElement('div');
  const shown = () => [...place.children].map((toast) => toast.textContent);
  const toasts = new ToastMessage(place);
  const tell = (text: string) => toasts.showToastMessage(text, 2000, { about: text, sum: () => 'many' });
  const sleep = () => {
    const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
    document.dispatchEvent(new Event('visibilitychange'));
    vi.advanceTimersByTime(3 * 3_600_000);
    hidden.mockRestore();
    document.dispatchEvent(new Event('visibilitychange'));
  };
  tell('Bought 10');
  toasts.showToastMessage('Rejected', 4000);
  vi.advanceTimersByTime(1000);
  sleep();
  // The trade had stood for 1000 of its 2000 ms and is not brought back. The rejection had had
  // 1000 of 4000 and is still there after three hours.
  expect(shown()).toEqual(['Rejected']);
  tell('Sold 5');
  sleep();
  // "Sold 5" was told right before the phone was locked, so nobody had time to read it, and it is
  // kept.
  expect(shown()).toEqual(['Rejected', 'Sold 5']);
  // his session ends while they stand
  toasts.forget();
  expect(shown()).toHaveLength(2);
  sleep();
  // After forgetting, what stands may stay for the moment but does not come back once the phone
  // has been locked.
  expect(shown()).toEqual([]);
});

test('A page of the broker keeps what it is made of, and nothing that acts', () => {
  const page =
    '<h2>Fund</h2><table><tbody><tr><th colspan="2">Year</th></tr></tbody></table><img src="https://a.test/x.png" alt="Growth">' +
    '<a href="https://a.test/">More</a>';
  expect(cleanMarkup(page, 'page')).toBe(page);
  const unsafe =
    '<img src="x" onerror="go()"><a href="javascript:go()" style="position:fixed">Go</a><form><input></form><style>*{}</style>' +
    '<iframe src="https://a.test/"></iframe><h3 id="x" class="popup">Head</h3>';
  // Unfit attributes are taken off and their elements stay: the image loses its source "x" and the
  // link its address. Form, style and frame disappear altogether.
  expect(cleanMarkup(unsafe, 'page')).toBe('<img><a>Go</a><h3>Head</h3>');
  expect(cleanMarkup(page)).toBe('FundYearMore');
});

test('What was kept or removed before the application was killed is so at the next start', async () => {
  const copies = new Map<string, unknown>();
  const disk = {
    read: async (key: string) => copies.get(key) as never,
    change: async (key: string, change: (before: never) => unknown) =>
      copies.set(key, change(copies.get(key) as never)).size > 0,
  };
  const start = async () => {
    const storage = new SafeStorage(new LocalStorage(() => {}), disk);
    // The copies are read asynchronously; one step of the clock lets that finish before the
    // storage is used.
    await vi.advanceTimersByTimeAsync(1);
    return storage;
  };
  const before = await start();
  before.setObject('told', 1);
  const early = localStorage.getItem('told')!;
  before.remove('told');
  before.setObject('payment', 2);
  // what the browser had on its disk by then
  localStorage.clear();
  localStorage.setItem('told', early);
  const next = await start();
  // Both answers come from the disk copy. It knows that "told" was removed, which outweighs the
  // older text put back into the browser's storage, and it alone still has the payment.
  expect([next.getObject('told', 0), next.getObject('payment', 0)]).toEqual([0, 2]);
});

test('A disk that never answers keeps nobody waiting for long', async () => {
  // The request that open returns fires no event at all, so nothing but a time limit can settle
  // the change.
  vi.stubGlobal('indexedDB', { open: () => ({}) });
  const failures: string[] = [];
  const disk = new DiskStorage((operation) => failures.push(operation));
  const isKept = disk.change('record', () => 1);
  await vi.advanceTimersByTimeAsync(12_000);
  expect([await isKept, failures]).toEqual([false, ['write "record"', 'remove "record"']]);
  // This also takes away the ResizeObserver stub set at the top. A test added below that needs it
  // has to set it again.
  vi.unstubAllGlobals();
});

test('An older copy takes the place of nothing that was kept later', async () => {
  let copies: unknown;
  let read = () => {};
  const disk = {
    // The read stays open until the test calls the function, and it then delivers the copies as
    // they are at that moment. This allows a write to come before the answer.
    read: () => new Promise<never>((found) => (read = () => found(copies as never))),
    change: async (_: string, change: (before: never) => unknown) => {
      copies = change(copies as never);
      return true;
    },
  };
  const start = () => new SafeStorage(new LocalStorage(() => {}), disk);
  const before = start();
  before.remove('payment');
  before.setObject('yes', 1);
  // a page that is loaded anew at once takes what was on its way to the disk with it
  disk.change = async () => false;
  // The disk refuses changes from here on, so 300 reaches the browser's storage alone and whatever
  // the disk holds is older.
  before.setObject('payment', 300);
  const next = start();
  next.setObject('yes', 2);
  read();
  await vi.advanceTimersByTimeAsync(1);
  expect([next.getObject('payment', 0), next.getObject('yes', 0)]).toEqual([300, 2]);
});

test('What was kept for longer than a day and a half is gone from both places, and nothing later', async () => {
  // The browser's storage is shared by the tests of this file, and the list of keys below must not
  // contain what earlier ones left.
  localStorage.clear();
  let copies: unknown;
  const disk = {
    read: async () => copies as never,
    change: async (_: string, change: (before: never) => unknown) => {
      copies = change(copies as never);
      return true;
    },
  };
  const start = () => new SafeStorage(new LocalStorage(() => {}), disk);
  const before = start();
  before.setObject('old', 'Rs. 500');
  before.setObject('renewed', 'Rs. 600');
  vi.advanceTimersByTime(35 * 3600_000);
  before.setObject('renewed', 'Rs. 700');
  vi.advanceTimersByTime(2 * 3600_000);
  // paid while the clock was a day ahead
  vi.setSystemTime(Date.now() + 24 * 3600_000);
  before.setObject('ahead', 'Rs. 800');
  vi.setSystemTime(Date.now() - 24 * 3600_000);
  // The age is measured at a start, 37 hours after the first two were stored. "old" is past the 36
  // hours, "renewed" was stored again 2 hours ago, and "ahead" bears a time still to come, which
  // does not count as too old.
  start();
  await vi.advanceTimersByTimeAsync(1);
  expect(Object.keys(localStorage).sort()).toEqual(['ahead', 'copies', 'renewed']);
  expect(Object.keys(copies as object).sort()).toEqual(['ahead', 'renewed']);
});

test('A stored value that cannot be read counts as missing; a full storage stops nothing', () => {
  const failures: string[] = [];
  const storage = new LocalStorage((operation) => failures.push(operation));
  expect([storage.get('none', '0'), storage.getObject('none', [1])]).toEqual(['0', [1]]);
  storage.setObject('menu', [{ id: 1 }]);
  expect(storage.getObject('menu', [])).toEqual([{ id: 1 }]);
  storage.set('menu', '{"id":');
  expect(storage.getObject('menu', ['default'])).toEqual(['default']);
  // The method is replaced on the prototype, from which jsdom's localStorage object inherits it.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  storage.set('menu', 'text');
  // The names that were missing at the beginning left no entry. A failure is reported for text
  // that does not parse and for a write that throws.
  expect(failures).toEqual(['read "menu"', 'write "menu"']);
  // no old value passes for the new one
  expect(localStorage.getItem('menu')).toBeNull();
});

test('Who meets lost code again reads it, too, when nothing answers whether a new start would help', async () => {
  vi.stubGlobal('fetch', () => new Promise(() => {}));
  const told: string[] = [];
  const toasts = { showToastMessage: (text: string) => void told.push(text) } as unknown as ToastService;
  const newStart = { isPossible: () => true, warning: () => '' };
  // The method is taken off its object, so it has to work without a receiver.
  const { tell } = new LostCode({ show: vi.fn() }, {} as ScreenScope, toasts, newStart);
  await tell('This screen');
  // Not awaited, because the clock has to move on while this call is still waiting for its answer.
  void tell('This screen');
  await vi.advanceTimersByTimeAsync(5000);
  expect(told).toEqual(Array(2).fill('This screen could not be loaded. Try again.'));
});
