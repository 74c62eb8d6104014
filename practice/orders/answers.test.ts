/*
 * Runs one practice broker for all tests, asks its services over HTTP and compares the replies
 * with the books behind them. A test mostly puts shares, positions or money straight into `books`,
 * calls a method through `ask` and cuts the reply into rows with `rowsOf`. Orders and books start
 * afresh before each test, but the clock does not, so a test that moves it also sets it back.
 * Ledger amounts are whole hundredths: 5_000_00 stands for 5000.00 in a request or reply.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type PracticeBroker, startBroker } from '../broker';
import { counterparts } from '../combined';
import { orders } from '../services/orders';
import type { Reply, Session } from '../types';
import type { Books } from './books';

let broker: PracticeBroker;
let keyFolder: string;
let session: Session;
let books: Books;

beforeAll(async () => {
  // A folder of its own makes the broker create a new key pair, and nothing is left behind after
  // the run.
  keyFolder = mkdtempSync(join(tmpdir(), 'practice-'));
  broker = await startBroker({ now: '2026-03-10T10:00:00+05:30', keyFolder });
  session = broker.world.startSession(broker.world.accounts[0]!);
});
beforeEach(() => {
  orders(broker.world).reset();
  books = orders(broker.world).books(session.account);
  books.clear();
});
afterAll(async () => {
  await broker.stop();
  rmSync(keyFolder, { recursive: true });
});

async function ask(method: string, fields: string, service = 'TradingJSONWCF.svc'): Promise<Reply> {
  // Each request carries the session's token as its last field, tag 4, so the tests pass only what
  // is particular to them.
  const body = JSON.stringify({ strRequest: `${fields}|4=${session.token}` });
  const answer = await fetch(`${broker.address}/${service}/${method}`, { method: 'POST', body });
  return (await answer.json()) as Reply;
}

/**
 * Splitting an empty string would still give one row, and an empty page would count as 1 instead
 * of 0.
 */
const rowsOf = ({ ResponseString: text }: Reply) =>
  text === '' ? [] : text.split('$').map((row) => row.split('|'));

test('A position on two exchanges is one row for both before its own; what closes it is never more than it is', async () => {
  const { world } = broker;
  const [nse, bse] = counterparts(world, world.scrip(1, 1001)!);
  books.positions.of(nse!, 'D').book('B', 100, 245_000);
  books.positions.of(bse!, 'D').book('S', 40, 246_000);
  books.positions.of(nse!, 'M').book('B', 7, 245_000);
  // Column 15 is the segment, with 521 for the row of both exchanges, column 1 the net quantity
  // and column 25 what may be closed. 100 bought and 40 sold make 60 together; the 7 under "M" are
  // not mixed with those under "D".
  const summary = (rows: string[][]) => rows.map((row) => [row[15], row[1], row[25], row[26]]);
  expect(summary(rowsOf(await ask('GetNetPositionCalyrApp', '5023=0|368=A|1=1')))).toEqual([
    ['521', '60', '60', '1'],
    ['1', '100', '100', '1'],
    ['8', '-40', '-40', '1'],
    ['521', '7', '7', '1'],
    ['1', '7', '7', '1'],
  ]);
  // With 1=0 the combined rows are gone, which leaves the three positions, and the rows end before
  // columns 25 and 26.
  expect(rowsOf(await ask('GetNetPositionCalyrApp', '5023=0|368=A|1=0')).map((row) => row.length)).toEqual([
    25, 25, 25,
  ]);
  const parts = rowsOf(await ask('GetBulkOrderEntryScripCalyrApp', '5023=0|368=D|1=521|7=1001|-1=1001'));
  // Asked for by the combined row, the parts may close no more than its 60: of the 100 bought only
  // 60, of the 40 sold none.
  expect(summary(parts)).toEqual([
    ['1', '100', '60', '1'],
    ['8', '-40', '0', '1'],
  ]);
});

test('Shares show where they lie and what they cost; those of an unknown price stay out of the gain', async () => {
  const [share, gift] = [broker.world.scrip(1, 1001)!, broker.world.scrip(1, 1002)!];
  // Quotes and positions count in hundredths, the price of a holding does not: hence the division
  // here and the factor 100 for the position below. Taking every price from the quote keeps the
  // expected gain independent of it.
  const last = broker.world.quote(share).last / 100;
  books.hold(share, 40, { price: last - 10 }).blocked = 15;
  books.hold(share, 20, { place: 'POOL', price: last - 10 });
  books.hold(gift, 5);
  books.positions.of(share, 'D').book('B', 10, (last - 20) * 100);
  const [first, second] = rowsOf(await ask('GetStockViewCalyra', ''));
  const price = `5043=${(last - 10).toFixed(2)}`;
  // 40 shares less 15 blocked leave 25 in 5005. The 20 in the pool and the 10 bought today have
  // fields of their own.
  expect(first).toEqual(
    expect.arrayContaining(['5003=40', '5004=15', '5005=25', '5013=10', '5030=20', '5032=20', price]),
  );
  expect(second).toEqual(expect.arrayContaining(['5003=5', '5011=0', '5043=NA']));
  const { PortfolioData } = JSON.parse((await ask('GetMyPortfolio', '')).ResponseString);
  expect(PortfolioData[0].TotalGainLoss).toBe('650.00');
});

test('Money is moved, withdrawn and paid out once, and never more than there is', async () => {
  const gateway = (method: string, ...fields: (string | number)[]) =>
    ask(method, ['ASHA01|HO|false|false|HTML5|10.5|11|1001', ...fields].join('|'), 'PGDPJSONWCF.svc');
  books.post('Payment from HDFC Bank', 5_000_00);
  const move = (amount: string) =>
    gateway('SubmitFundAllocationProductRequest', 1, 'Trading', 7, 'IPO', amount);
  const withdraw = (amount: string) =>
    gateway('SubmitFundWithdrawalRequest', 7, 'IPO', '2,000.00', amount, 'ICI', '000401234567');
  // One hundredth more than the 5000.00 there is. The limit for a withdrawal is what was moved:
  // after 2000 went to IPO, 2000.5 is refused, while 1500.50 and then 400 fit.
  expect(await move('5000.01')).toMatchObject({ ResponseStatus: false });
  expect(await move('2000')).toMatchObject({ ResponseStatus: true });
  expect(await withdraw('2000.5')).toMatchObject({ ResponseStatus: false });
  expect(await withdraw('1500.50')).toMatchObject({ ResponseStatus: true });
  expect(await withdraw('400')).toMatchObject({ ResponseStatus: true });
  const [, second] = books.withdrawals;
  const cancel = () =>
    gateway('SubmitFundWithdrawalCancellationRequest', '400.00', second!.reference, 'IPO', 7);
  // The second call starts only after the first has been answered, so it meets a withdrawal that
  // is already cancelled.
  expect([await cancel(), await cancel()].map((answer) => answer.ResponseStatus)).toEqual([true, false]);
  // A requested withdrawal does not touch the balance yet; only the 2000 set aside are missing
  // from what is available.
  expect([books.available, books.balance]).toEqual([3_000_00, 5_000_00]);

  broker.setTime('2026-03-11T10:00:00+05:30');
  broker.setTime('2026-03-10T10:00:00+05:30');
  // The change of day pays out the 1500.50: the balance falls to 3499.50, and 499.50 of the 2000
  // stay set aside. Setting the clock back does not undo it.
  expect([books.available, books.balance, books.setAside.get('IPO')]).toEqual([3_000_00, 3_499_50, 499_50]);
});

test('The back office tells a period of the ledger with its running balance', async () => {
  // One minute before the period, so it only shows in the opening balance. The bill at midnight is
  // the first entry inside, and the commodity bill stays out of this statement although its date
  // fits.
  books.post('Payment', 5_000_00, { at: Date.parse('2026-01-31T23:59:00+05:30') });
  books.post('Bill', -1_000_50, { at: Date.parse('2026-02-01T00:00:00+05:30'), kind: 'BL' });
  books.post('Bill', 2_00, { at: Date.parse('2026-02-02'), kind: 'BL', book: 'commodity' });
  const period = { tdStartdate: '01/02/2026', tdEnddate: '28/02/2026' };
  const body = JSON.stringify({ tcClientcode: 'ASHA01', p_FirmNumber: 'EQ01', ...period });
  const answer = await fetch(`${broker.address}/backoffice/getFinancialstatement`, { method: 'POST', body });
  // The reply is JSON inside JSON: a string that holds an object, whose `result` is again a string
  // to parse.
  const { Status, result } = JSON.parse((await answer.json()) as string);
  expect(Status).toBe('true');
  const rows = JSON.parse(result) as Record<string, string>[];
  expect(rows.map((row) => [row['CDRCR'], row['NDAMOUNT'], row['NRUNNINGBALANCE']])).toEqual([
    ['AO', '0', '5000.00'],
    ['D', '1000.50', '3999.50'],
  ]);
});

test('Pages of order messages and till-date orders end with the last one', async () => {
  orders(broker.world).reset();
  const pages = async (method: string, size: number) => {
    const all: string[][][] = [];
    // Asks beyond the end on purpose: six messages in pages of four give 4 and 2, then empty pages
    // rather than an error or the last page again.
    for (let number = 1; number <= 4; number++)
      all.push(rowsOf(await ask(method, `681=${number}|682=${size}`)));
    return all.map((rows) => rows.length);
  };
  expect(await pages('GetOrderMessagesPagingApps', 4)).toEqual([4, 2, 0, 0]);
  expect(await pages('GetGTDBookCalyrApp', 1)).toEqual([1, 1, 0, 0]);
  const [row] = rowsOf(await ask('GetGTDBookCalyrApp', '681=1|682=5'));
  const data = row!.at(-1)!.split(',');
  // Value 39 is compared with itself; what counts is that value 41 repeats it. Value 45 then
  // serves as the key to the order's days.
  expect([data.length, ...data.slice(38, 43)]).toEqual([47, 'COMPLETED', data[39], '0', data[39], '0']);
  const days = await ask('GetGTDOrderSummary', `ASHA01|${data[45]}|1|5|HTML5|${session.token}`);
  expect(days.ResponseString.split('$').map((day) => day.split('|&|')[13])).toEqual([
    'EXECUTED',
    'CANCELLED',
  ]);
});

test('Shares held for a delivery are no longer available, may still be sold, and are free again tomorrow', async () => {
  const share = broker.world.scrip(1, 1001)!;
  books.hold(share, 50).blocked = 10;
  const change = (way: 'Hold' | 'Release', quantity: number) => {
    const head = 'ASHA01|HO|1001|11|false|false|HTML5|10.5|Asha Rao|HDFC|12088700|00123456';
    const text = encodeURIComponent(`${head}|${share.symbol}$${share.isin}$${quantity}|CALYRA`);
    return ask(`ProcessDP${way}Request`, text, 'PGDPJSONWCF.svc');
  };
  // Of 50 shares 10 are blocked, so 41 is one too many. Holding 30 leaves 10 free, and releasing 5
  // of them makes that 15.
  expect((await change('Hold', 41)).ResponseStatus).toBe(false);
  expect(rowsOf(await change('Hold', 30))[0]!.slice(8, 11)).toEqual(['50', '30', '10']);
  expect(rowsOf(await change('Release', 5))[0]!.slice(8, 11)).toEqual(['50', '25', '15']);
  // 50 less the 10 blocked: the 25 still held for delivery do not reduce what may be sold.
  expect(books.saleable(share)).toBe(40);
  broker.setTime('2026-03-11T10:00:00+05:30');
  const { DPQtyTable } = JSON.parse((await ask('FetchEDISRequestSummary', '')).ResponseString);
  // Overnight the hold lapses but the block stays, which leaves 40 free.
  expect(DPQtyTable[0]).toMatchObject({ ApprovedQuantity: 0, TotalFreeQty: 40 });
  broker.setTime('2026-03-10T10:00:00+05:30');
});
