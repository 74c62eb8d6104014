/*
 * Gives one practice account up to 300 holdings and measures the longest task of its portfolio
 * page while quotes keep arriving, first with the page left alone and then while it scrolls. The
 * books are filled before the login, and the quotes start only when at least 300 last prices are
 * followed. Only the figure at rest has a limit.
 */
import { expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { subscriptions } from '../../practice/subscriptions';
import { openRoad } from '../harness';
import { longestTask, report, scroll, tradeSteadily } from '../measure';

const SHARES = 300;
const PER_SECOND = 1000;
/** Of a phone. Reckoned, not played: on a busy machine a slowed processor measures the others. */
const SLOWDOWN = 4;

const road = openRoad();

test('A large portfolio while quotes arrive', async (context) => {
  const { world } = road.broker;
  const scrips = world.scrips.filter(({ segment }) => segment <= 3).slice(0, SHARES);
  const books = orders(world).books(world.accounts[0]!);
  books.clear();
  // The second argument of hold rises with the place, from 10 for the first share to 309 for the
  // 300th, so no two holdings are alike in it.
  scrips.forEach((scrip, place) => {
    // whatever it is, here it is a share of its own
    scrip.isin = `INE${place}`;
    books.hold(scrip, 10 + place, { price: world.quote(scrip).close / scrip.locator });
  });
  const page = await road.logIn();
  await page
    .getByRole('navigation', { name: 'Main screens' })
    .getByRole('button', { name: 'Portfolio' })
    .click();
  await page.locator('[data-screen="Main.MyPortfolio"] .sort-heads').waitFor();
  await expect.poll(() => subscriptions(world).followed('lastPrice').length).toBeGreaterThanOrEqual(SHARES);
  const devtools = await page.context().newCDPSession(page);

  const quotes = tradeSteadily(world, scrips, PER_SECOND);
  const name = `${SHARES} holdings, ${PER_SECOND} quotes a second, processor ${SLOWDOWN} times slower`;
  const still = await longestTask(devtools, () => page.waitForTimeout(2000));
  const scrolled = await longestTask(devtools, () => scroll(devtools, 2));
  quotes.end();
  // The task ran at full speed, so the factor is applied here: 12 ms measured is reported as 48
  // ms, within the limit, and 13 ms as 52 ms, beyond it.
  report(context, { name: `${name}: longest task`, value: still * SLOWDOWN, unit: 'ms', limit: 50 });
  report(context, { name: `${name}: longest task while scrolling`, value: scrolled * SLOWDOWN, unit: 'ms' });
});
