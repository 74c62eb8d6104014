/*
 * Tests positions and holdings as a client sees them: the books are filled directly in memory,
 * then read back over HTTP from a running broker. One broker and one session serve all tests,
 * while the books start anew for each. Answers are rows parted by "$" and cells by "|", checked by
 * position or by "key=value".
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type PracticeBroker, startBroker } from '../broker';
import { counterparts } from '../combined';
import type { Books } from '../orders/books';
import type { Reply, Session } from '../types';
import { orders } from './orders';

let broker: PracticeBroker;
let keyFolder: string;
let session: Session;
let books: Books;

beforeAll(async () => {
  keyFolder = mkdtempSync(join(tmpdir(), 'practice-'));
  broker = await startBroker({ now: '2026-03-10T10:00:00+05:30', keyFolder });
  session = broker.world.startSession(broker.world.accounts[0]!);
});
// The books are fetched again after the reset and then cleared, since the tests expect exact rows
// and sums.
beforeEach(() => {
  orders(broker.world).reset();
  books = orders(broker.world).books(session.account);
  books.clear();
});
// The broker stops before its key folder goes.
afterAll(async () => {
  await broker.stop();
  rmSync(keyFolder, { recursive: true });
});

async function ask(method: string, fields: string, service = 'TradingJSONWCF.svc'): Promise<Reply> {
  const body = JSON.stringify({ strRequest: `${fields}|4=${session.token}` });
  const answer = await fetch(`${broker.address}/${service}/${method}`, { method: 'POST', body });
  return (await answer.json()) as Reply;
}

/**
 * Splitting an empty text would give one row with one empty cell, so it is handled first.
 */
const rowsOf = ({ ResponseString: text }: Reply) =>
  text === '' ? [] : text.split('$').map((row) => row.split('|'));

test('A position on two exchanges is one row for both before its own; what closes it is never more than it is', async () => {
  const { world } = broker;
  const [nse, bse] = counterparts(world, world.scrip(1, 1001)!);
  books.positions.of(nse!, 'D').book('B', 100, 245_000);
  books.positions.of(bse!, 'D').book('S', 40, 246_000);
  books.positions.of(nse!, 'M').book('B', 7, 245_000);
  // Cells 25 and 26 exist only in answers to 1=1; the rows for 1=0 below end after 25 cells.
  const summary = (rows: string[][]) => rows.map((row) => [row[15], row[1], row[25], row[26]]);
  // 521 marks the row for both exchanges: 100 bought less 40 sold leaves 60. The 7 under "M" are
  // not mixed in and get a joint row of their own.
  expect(summary(rowsOf(await ask('GetNetPositionCalyrApp', '5023=0|368=A|1=1')))).toEqual([
    ['521', '60', '60', '1'],
    ['1', '100', '100', '1'],
    ['8', '-40', '-40', '1'],
    ['521', '7', '7', '1'],
    ['1', '7', '7', '1'],
  ]);
  expect(rowsOf(await ask('GetNetPositionCalyrApp', '5023=0|368=A|1=0')).map((row) => row.length)).toEqual([
    25, 25, 25,
  ]);
  const parts = rowsOf(await ask('GetBulkOrderEntryScripCalyrApp', '5023=0|368=D|1=521|7=1001|-1=1001'));
  // Only 60 are open over both exchanges, so the first part may close 60 of its 100 and the second
  // none.
  expect(summary(parts)).toEqual([
    ['1', '100', '60', '1'],
    ['8', '-40', '0', '1'],
  ]);
});

test('Shares show where they lie and what they cost; those of an unknown price stay out of the gain', async () => {
  const [share, gift] = [broker.world.scrip(1, 1001)!, broker.world.scrip(1, 1002)!];
  const last = broker.world.quote(share).last / 100;
  books.hold(share, 40, { price: last - 10 }).blocked = 15;
  books.hold(share, 20, { place: 'POOL', price: last - 10 });
  books.hold(gift, 5);
  books.positions.of(share, 'D').book('B', 10, (last - 20) * 100);
  const [first, second] = rowsOf(await ask('GetStockViewCalyra', ''));
  const price = `5043=${(last - 10).toFixed(2)}`;
  expect(first).toEqual(
    expect.arrayContaining(['5003=40', '5004=15', '5005=25', '5013=10', '5030=20', '5032=20', price]),
  );
  expect(second).toEqual(expect.arrayContaining(['5003=5', '5011=0', '5043=NA']));
  const { PortfolioData } = JSON.parse((await ask('GetMyPortfolio', '')).ResponseString);
  // 60 held shares gained 10 each and the 10 bought today gained 20 each: 600 + 200. The gift has
  // no price and adds nothing.
  expect(PortfolioData[0].TotalGainLoss).toBe('800.00');
});
