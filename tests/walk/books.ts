/*
 * Holds the rows that a page shows against the books of a `World`, and names those that differ.
 * The rows are read inside the browser and come back as plain text and keys; they are judged out
 * here, where the books are. A row with a key is judged as an order, one without as a position.
 * Reading and judging repeat until nothing differs or the time is up, as the screen may follow the
 * books with a delay.
 */
import type { Page } from 'playwright-core';
import type { Order } from '../../practice/orders/order';
import { orders } from '../../practice/services/orders';
import type { Account, World } from '../../practice/types';
import { contractOf } from './evening';

interface ShownRow {
  /** Of an order, by which the broker knows it. */
  key: string | undefined;
  symbol: string;
  state: string;
  note: string;
}

/** Those far from the screen are drawn when they come near. */
function shownRows(): ShownRow[] {
  const text = (place: Element | null | undefined) => place?.textContent.replace(/\s+/g, ' ').trim() ?? '';
  const rows = document.querySelectorAll<HTMLElement>(
    '.screen:not([hidden], [inert]) .slide:not([inert]) .scrip',
  );
  const isInSight = (row: HTMLElement) => {
    const { top, bottom } = row.getBoundingClientRect();
    return bottom > 0 && top < innerHeight;
  };
  return Array.from(rows)
    .filter(isInSight)
    .map((row) => {
      // A copy, because the `sup` is taken out of it: done on the row itself, this would change
      // the page under test.
      const name = row.querySelector('.scrip-name strong')?.cloneNode(true) as HTMLElement | undefined;
      name?.querySelector('sup')?.remove();
      const figures = row.querySelector('.scrip-line .number');
      return {
        key: row.dataset['key'],
        symbol: text(name),
        state: text(figures?.querySelector('strong')),
        note: text(figures?.querySelector('small')),
      };
    });
}

const WORDS: Partial<Record<Order['status'], string>> = {
  PENDING: 'Pending',
  'AMO SUBMITTED': 'Pending',
  'OMS XMITTED': 'Pending',
  EXECUTED: 'Executed',
  CANCELLED: 'Cancelled',
  'A.CANCEL': 'Cancelled',
  'AMO CANCELLED': 'Cancelled',
  'OMS REJECT': 'Rejected',
  'ORDER ERROR': 'Rejected',
};

function wrongOrder({ key, state }: ShownRow, world: World): string | undefined {
  // A key without an order, like a status without an entry in `WORDS`, gives no verdict, and the
  // row counts as right.
  const order = orders(world).orders.find(({ gatewayNumber }) => gatewayNumber === key);
  if (!order) return undefined;
  const word = WORDS[order.status];
  // With 3 of 10 traded, an order that is still `OMS XMITTED` must read "Part executed", not
  // "Pending".
  const wanted = word === 'Pending' && order.traded > 0 ? 'Part executed' : word;
  return wanted && wanted !== state
    ? `is ${order.status}, ${order.traded} of ${order.quantity} traded`
    : undefined;
}

const HELD = /^(-?[\d,]+)(?: lots?)? · now /;

/** On one exchange or on all of them: the client chooses. */
function wrongPosition({ symbol, note }: ShownRow, world: World, account: Account): string | undefined {
  // "1,200 lots · now 35" gives 1200. A note of another form gives NaN, and the row is not judged.
  const shown = note === 'Closed' ? 0 : Number(HELD.exec(note)?.[1]?.replaceAll(',', ''));
  if (Number.isNaN(shown)) return undefined;
  const own = orders(world)
    .books(account)
    .positions.all.filter(({ scrip }) => scrip.symbol === symbol);
  // Sums the quantities that share a contract and a product. With 10 on one exchange and 5 on
  // another, a row may say 10, 5 or 15.
  const whole = new Map<string, number>();
  for (const { scrip, product, netQuantity } of own) {
    const name = `${contractOf({ account, scrip })} ${product}`;
    whole.set(name, (whole.get(name) ?? 0) + netQuantity);
  }
  const held = [...own.map(({ netQuantity }) => netQuantity), ...whole.values()];
  return held.includes(shown) ? undefined : `are ${held.join(', ')}`;
}

const PATIENCE_MS = 45_000;

/** Waits until the rows in sight say what the broker's books do. Gives how many do, and those that don't. */
export async function findWrongRows(
  page: Page,
  world: World,
  account: Account,
): Promise<{ right: number; wrong: string[] }> {
  const end = Date.now() + PATIENCE_MS;
  for (;;) {
    const rows = await page.evaluate(shownRows);
    const wrong = rows.flatMap((row) => {
      const is = row.key === undefined ? wrongPosition(row, world, account) : wrongOrder(row, world);
      return is ? [`${row.symbol} reads "${row.state}, ${row.note}", and ${is}`] : [];
    });
    // The time is looked at only after a round, so the rows are read at least once. With no row in
    // sight it returns at once, with `right` at 0.
    if (wrong.length === 0 || Date.now() > end) return { right: rows.length - wrong.length, wrong };
    await page.waitForTimeout(200);
  }
}
