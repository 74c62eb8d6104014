/*
 * Walks a market of sample listings through 3000 steps and checks that a share future and an index
 * future keep the same relative change as their spots.
 */
import { expect, test } from 'vitest';
import { Market } from './prices';
import { seededRandom } from './random';
import { makeIndices, makeListings } from './scrips';

test('Futures follow what they are made of, however long the market walks', () => {
  const market = new Market(1, seededRandom(1), () => 0);
  const listings = makeListings(Date.parse('2026-03-10T10:00:00+05:30'));
  for (const { scrip, price } of listings) market.list(scrip, price);
  const scrips = listings.map(({ scrip }) => scrip);
  for (const { index, price } of makeIndices(scrips)) market.listIndex(index, price);
  const futures = ['ABCIND', 'NIFTY'].map(
    (symbol) => scrips.find((scrip) => scrip.symbol === symbol && scrip.instrument.startsWith('FUT'))!,
  );
  const spots = [market.spotOf(futures[0]!)!, market.spotOf(futures[1]!)!];
  const change = (scrip: (typeof scrips)[number]) => market.quote(scrip).last / market.quote(scrip).close;
  // The walk moves only scrips that have a quote, so the futures need one beforehand; their spots
  // get theirs from the futures' pull.
  for (const scrip of futures) market.quote(scrip);

  let widest = 0;
  for (let step = 0; step < 3000; step++) {
    market.walk();
    // Future and spot open with changes drawn independently, so the pull needs some steps to close
    // the gap.
    if (step < 100) continue;
    for (const [place, future] of futures.entries())
      widest = Math.max(widest, Math.abs(change(future) - change(spots[place]!)));
  }
  expect(spots.map(({ symbol }) => symbol)).toEqual(['ABCIND', 'Nifty 50']);
  expect(widest).toBeLessThan(0.006);
});
