/*
 * Plays log-ins and log-outs in one or two Chromium pages of the same browser context and checks
 * who is logged in where. The common cases come from a shared list; the others add broken
 * log-outs, refused streams and a window that sleeps. Broker requests are forgotten just before
 * the part that counts. Changes to the shared broker that would disturb other tests, such as
 * refused connections, are undone when a test finishes.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { openRoad } from '../harness';
import { APPLICATION, CASES, clientIn, ELSEWHERE, NAME, OTHER, OWN, pause, shows, Windows } from '../windows';

const road = openRoad();
const windows = new Windows(road);

test.each(CASES)(NAME, async (given) => {
  const page = await road.open({ path: ELSEWHERE, stored: { GuestRegister: '1', Walkthrough: '1' } });
  // The second page belongs to the same context, so both share one storage as two windows of a
  // browser do.
  const pages = given.beside === 'nobody' ? [page] : [page, await page.context().newPage()];
  await windows.play(
    pages.map((each) => windows.tabOfChromium(each)),
    given,
  );
});

test.each([
  { what: 'has not arrived', answer: 'error', streams: true },
  { what: 'has not arrived', answer: 'error', streams: false },
  { what: 'has lost its answer', answer: 'lost', streams: true },
  { what: 'has lost its answer', answer: 'lost', streams: false },
] as const)(
  'Who logs out again where his log-out $what is logged in by no start; streaming: $streams',
  async ({ answer, streams }) => {
    const { broker } = road;
    broker.world.configuration['AUTO_LOGIN_FLAG'] = 'ON';
    // Both connections are refused in the cases without streaming, so the page can hear of an
    // ended session through its ordinary calls alone.
    broker.interactive.refusing = broker.broadcast.refusing = !streams;
    // The broker is shared with the other tests, which would otherwise start without streams.
    onTestFinished(() => {
      broker.interactive.refusing = broker.broadcast.refusing = false;
    });
    const page = await road.open({ path: APPLICATION, stored: { GuestRegister: '1', Walkthrough: '1' } });
    const tab = windows.tabOfChromium(page);
    await windows.logIn(tab, OWN);
    // Just the first log-out goes wrong, so a second attempt is answered as usual.
    broker.behave('LogOff', { answer, times: 1 });
    await windows.logOut(tab);
    // what the page asks for beside it may tell that his session has ended
    const told = await page.getByText(/^(No answer from|You have successfully)/).innerText();
    // A second log-out is needed only where the first went unanswered. Where the page was told of
    // the end already, there is nothing left to say.
    if (told.startsWith('No')) await windows.sayLogOut(tab);
    await shows(tab, '');
    // until the first one would have been taken back
    await pause(4000);
    // What came before is forgotten, so that a login found below can stem from the new start
    // alone.
    broker.forget();
    await tab.open(APPLICATION);
    // The start screen must stand first. Checked sooner, the absence of a login would mean little.
    await page.locator('[data-screen="Main.MarketMain"]').waitFor();
    expect([await clientIn(tab), broker.received('Login')]).toEqual(['', []]);
  },
);

// Here next is who logs in at the first window afterwards, and client is who must then be found in
// the second. Where the second ends logged out, the broker gets two log-outs, one for each
// session; where its client stays in, he gets one.
test.each([
  { how: 'and looks at another one, he is out there', sleeps: false, next: '', client: '' },
  { how: 'and in again while another one slept, he stays in', sleeps: true, next: OWN, client: OWN },
  { how: 'and somebody else in while another one slept, he is out', sleeps: true, next: OTHER, client: '' },
])('Where he logs out of a window that has not heard of its end $how', async ({ sleeps, next, client }) => {
  const { broker } = road;
  broker.world.configuration['AUTO_LOGIN_FLAG'] = 'ON';
  const page = await road.open({ path: APPLICATION, stored: { GuestRegister: '1', Walkthrough: '1' } });
  const [first, second] = [page, await page.context().newPage()].map((each) => windows.tabOfChromium(each));
  // The second window opens before anybody logs in, so it has a login and a session of its own.
  await second!.open(APPLICATION);
  await windows.logIn(first!, OWN);
  // neither login ends the session of the other window
  const lasting = vi.spyOn(broker.world, 'endSession').mockImplementation(() => {});
  onTestFinished(() => lasting.mockRestore());
  await windows.logIn(second!, OWN);
  broker.forget();
  // A window that is awake first sees a log-out fail, which must leave both windows logged in.
  if (!sleeps) {
    // without an answer he stays logged in, also there
    broker.behave('LogOff', { answer: 'error', times: 1 });
    await windows.logOut(first!);
    await page.getByText('No answer from the server').waitFor();
    await pause(500);
    expect([await clientIn(first!), await clientIn(second!)]).toEqual([OWN, OWN]);
    broker.forget();
  }
  // Ends at the log-out if nobody comes next; otherwise the first window is opened anew and the
  // next one logs in there.
  const leave = async () => {
    await windows.logOut(first!);
    await shows(first!, '');
    if (next === '') return;
    await first!.open(APPLICATION);
    await windows.logIn(first!, next);
  };
  // A sleeping window misses all of this and finds the result when it wakes; one that is awake
  // meets it as it happens.
  await (sleeps ? second!.sleep(leave) : leave());
  await pause(1500);
  await shows(first!, next);
  await shows(second!, client);
  // his other session ends at the broker, too
  await expect.poll(() => broker.received('LogOff').length).toBe(client === '' ? 2 : 1);
});
