/*
 * Buys the first row that a list of movers shows for each market and kind of instrument in
 * `MARKETS`, once for each of the two lists. After each purchase the segment and the kind of the
 * contract bought are compared with what was chosen.
 */
import { afterEach, expect, test } from 'vitest';
import { orders } from '../../practice/services/orders';
import { buyFrom, choose } from '../contracts';
import { openRoad } from '../harness';
import { button, shown } from '../ways';

const road = openRoad();

afterEach(() => orders(road.broker.world).reset());

/** As lists of movers call them, with the segment that each is. */
const MARKETS: [market: string, segment: number, ...instruments: string[]][] = [
  ['NSE cash', 1],
  ['BSE cash', 3],
  ['MSEI cash', 15],
  ['NSE derivatives', 2, 'Futures', 'Options'],
  ['BSE derivatives', 4, 'Futures', 'Options'],
  ['MSEI derivatives', 16, 'Futures', 'Options'],
  ['MCX derivatives', 5, 'Commodity futures'],
  ['NCDEX futures', 7],
  ['NMCE futures', 18],
  ['NSECDS', 13, 'Currency futures', 'Currency options'],
  ['BSECDS', 38, 'Currency futures', 'Currency options'],
  ['MSEI currency', 11, 'Currency futures', 'Currency options'],
];

test.each(['Most active', 'Top movers'])('From "%s"', async (list) => {
  const page = await road.logIn();
  const card = shown(page).locator('.movers', { hasText: list });
  for (const [market, segment, ...instruments] of MARKETS)
    for (const instrument of instruments.length > 0 ? instruments : [undefined]) {
      // The purchase of the round before may have led to another screen, so each round starts from
      // the tab again.
      await page.getByRole('tab', { name: 'Market' }).tap();
      await choose(card, 'Market', market);
      if (instrument) await choose(card, 'Instrument', instrument);
      // `isVisible` below does not wait. Without this line it could look before either a row or
      // the note of an empty list is there.
      await card.locator('.scrip, .none').first().waitFor();
      // on some days nothing rises
      if (await card.locator('.none').isVisible())
        await button(card, /^(Gainers|Losers)$/)
          .and(card.locator('[aria-pressed="false"]'))
          .tap();
      const row = card.locator('.scrip').first();
      const bought = await buyFrom(road, page, row, row);
      // `/ptions/` leaves out the first letter to match both "Options" and "Currency options".
      // "Currency options" on segment 13 thus expects `[13, true]`, and a market without a choice
      // of instruments expects `false`.
      expect([bought.segment, bought.optionType !== '']).toEqual([segment, /ptions/.test(instrument ?? '')]);
    }
});
