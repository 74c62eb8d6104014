import type { BrowserContext, Page } from 'playwright-core';

const SLOWER = 6;
const LONGEST_STALL_MS = 300;
const LONGEST_WAY_MS = 400;

/** As long as it lasts, the page comes to nothing: no tap, no answer, no timer. */
function stall(longest: number): void {
  // a test may stop the clock
  const [now, later] = [performance.now.bind(performance), setTimeout.bind(window)];
  const work = () => {
    const end = now() + Math.random() * longest;
    while (now() < end);
    later(work, 100 + Math.random() * 500);
  };
  work();
}

/** A cheap phone that does much else, on a network that brings calls in another order than they were made. */
export async function makeSlow(context: BrowserContext): Promise<void> {
  await context.addInitScript(stall, LONGEST_STALL_MS);
  await context.route(/\.svc\//, async (route) => {
    await new Promise((arrived) => setTimeout(arrived, Math.random() * LONGEST_WAY_MS));
    // the page may be gone
    await route.continue().catch(() => {});
  });
  context.on('page', async (page: Page) => {
    const processor = await context.newCDPSession(page).catch(() => undefined);
    await processor?.send('Emulation.setCPUThrottlingRate', { rate: SLOWER }).catch(() => {});
  });
}
