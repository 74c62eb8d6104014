/*
 * Checks that the prices on a page keep up with the practice broker's quotes. The rows in sight
 * are read inside the browser and matched to scrips by their text. Each matched scrip then trades
 * at a new price, and the page is read again until it shows that price or the time is up.
 * Separately, it lists what the broker's subscriptions still follow.
 */
import type { Page } from 'playwright-core';
import { subscriptions } from '../../practice/subscriptions';
import type { Scrip, World } from '../../practice/types';

interface ShownPrice {
  symbol: string;
  /** Exchange and contract, as the row names them. */
  detail: string;
  price: string;
}

/** The rows in sight that show a live price, and the quote itself. */
function shownPrices(): ShownPrice[] {
  // The function is sent to the browser as source, so it can use nothing from this module.
  const shown: ShownPrice[] = [];
  const isSeen = (element: Element) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    // Only the centre counts: a row with something else lying over its middle is left out.
    return width > 0 && y > 0 && y < innerHeight && element.contains(document.elementFromPoint(x, y));
  };
  const add = (row: Element, name: Element | null, price: Element | null) => {
    if (!name || !price || !isSeen(row)) return;
    // A copy, so that taking the series out of the symbol leaves the page itself as it was.
    const strong = name.querySelector('strong')?.cloneNode(true) as HTMLElement | undefined;
    const series = strong?.querySelector('sup');
    series?.remove();
    shown.push({
      symbol: strong?.textContent.trim() ?? '',
      detail: `${name.querySelector('small')?.textContent.replace(/\s+/g, ' ').trim()} ${series?.textContent.trim() ?? ''}`,
      price: price.textContent.trim(),
    });
  };
  for (const row of document.querySelectorAll('.scrips .scrip'))
    add(row, row.querySelector('.scrip-name'), row.querySelector('.number strong'));
  for (const quote of document.querySelectorAll('.quote-price')) {
    const screen = quote.closest('.screen') ?? document.body;
    add(quote, screen.querySelector('.scrip-name'), quote.querySelector('strong'));
  }
  return shown;
}

/**
 * Day, month and the last two digits of the year: 26DEC2024 gives 26, DEC and 24, sought in the
 * row as 26 DEC'24.
 */
const MONTHS = /^(\d\d)([A-Z]{3})\d\d(\d\d)$/i;

/** The one that a row names; nothing when more than one could be meant. */
function named(world: World, { symbol, detail }: ShownPrice): Scrip | undefined {
  const words = detail.toUpperCase().split(' ');
  const fits = world.scrips.filter((scrip) => {
    if (scrip.symbol !== symbol) return false;
    const exchange = scrip.exchange.toUpperCase();
    if (!scrip.expiry)
      return words.includes('EQUITY') && words[0] === exchange && words.includes(scrip.series);
    const [, day, month, year] = MONTHS.exec(scrip.expiry) ?? [];
    if (!detail.toUpperCase().includes(`${day} ${month}'${year}`.toUpperCase())) return false;
    if (!scrip.optionType) return !words.includes('CE') && !words.includes('PE');
    // With a locator of 100, a strike of 2500000 has to stand in the row as 25000.
    return words.includes(scrip.optionType) && words.includes(String(scrip.strike / scrip.locator));
  });
  return fits.length === 1 ? fits[0] : undefined;
}

const FIRST_MS = 5000;
const PATIENCE_MS = 45_000;

/** Lets every scrip in sight trade, and waits until its row says so. Gives how many have moved, and those that have not. */
export async function findStillPrices(page: Page, world: World): Promise<{ moved: number; still: string[] }> {
  const wanted = new Map<Scrip, ShownPrice>();
  const first = Date.now() + FIRST_MS;
  // a list that has just been opened has no prices yet, or stands behind what is going away
  while (wanted.size === 0 && Date.now() < first) {
    const rows = await page.evaluate(shownPrices);
    if (rows.length === 0 && !(await page.locator('.scrips .scrip:visible').first().isVisible())) break;
    for (const row of rows) {
      const scrip = named(world, row);
      // A dash is a price that has not come yet; with nothing but dashes the loop reads again.
      if (scrip && row.price !== '–') wanted.set(scrip, row);
    }
    if (wanted.size === 0) await page.waitForTimeout(100);
  }
  const all = wanted.size;
  for (const scrip of wanted.keys()) {
    const { last, lowerCircuit, upperCircuit } = world.quote(scrip);
    const step = 3 * scrip.tick;
    // Three ticks up, or down where that would pass the upper circuit: at 100 with a tick of 5 and
    // a limit of 110, it trades at 85, or at the lower circuit if that is higher.
    world.trade(
      scrip,
      last + step > upperCircuit ? Math.max(lowerCircuit, last - step) : last + step,
      scrip.lot,
    );
  }
  const end = Date.now() + PATIENCE_MS;
  while (wanted.size > 0 && Date.now() < end) {
    await page.waitForTimeout(50);
    const rows = await page.evaluate(shownPrices);
    for (const [scrip, { symbol, detail }] of wanted) {
      const row = rows.find((each) => each.symbol === symbol && each.detail === detail);
      const price = world.quote(scrip).last / scrip.locator;
      // The quote is read afresh in each round, so a later trade moves the goal too. A row that
      // has left the sight is no longer waited for and counts as moved. A dash becomes NaN, which
      // is never near enough, so its scrip stays.
      if (!row || Math.abs(Number(row.price.replaceAll(',', '')) - price) < 0.00005) wanted.delete(scrip);
      else wanted.set(scrip, row);
    }
  }
  const still = [...wanted].map(
    ([scrip, { symbol, detail, price }]) =>
      `${symbol} ${detail} shows ${price} and trades at ${world.quote(scrip).last / scrip.locator}`,
  );
  return { moved: all - still.length, still };
}

/** What the broker sends to anybody. */
export function followedScrips(world: World): string[] {
  const kinds = ['touchline', 'lastPrice', 'depth', 'index'] as const;
  return kinds.flatMap((kind) =>
    subscriptions(world)
      .followed(kind)
      .map(({ exchange, symbol, expiry }) => `${kind} ${exchange} ${symbol} ${expiry}`.trim()),
  );
}
