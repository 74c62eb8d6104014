/*
 * Compares six price functions with the built-in toFixed, each called a million times. The results
 * are ratios, so they depend less on the speed of the machine than milliseconds would. The
 * baseline has to be measured first, since every later figure is divided by it.
 */
import { test } from 'vitest';
import { TradingGlobal } from '../../src/Trading/tradingMethods';
import { medianTime, report } from '../measure';

const MILLION = 1_000_000;

/** Prices as the live records carry them, and as messages do. */
const shares = Array.from({ length: 1000 }, (_, n) => ({
  ltp: (1500 + n * 1.35).toFixed(2),
  close: (1560 + n * 1.2).toFixed(2),
  scaled: String(150_000 + n * 135),
  rupees: 1500 + n * 1.35,
}));
type Share = (typeof shares)[number];

/** What every run adds to, so that no call can be left out. */
let characters = 0;

/**
 * Goes 1000 times through the 1000 shares and returns the median of five such rounds. Turning the
 * result into text and adding its length costs the same kind of work for every function, the
 * baseline included.
 */
function million(call: (share: Share) => string | number): number {
  return medianTime(() => {
    for (let round = 0; round < MILLION / shares.length; round++)
      for (const share of shares) characters += String(call(share)).length;
  }, 5);
}

test('What runs for every live price', (context) => {
  const t = TradingGlobal.TradingMethods;
  const toFixed = million(({ rupees }) => rupees.toFixed(2));
  report(context, { name: 'A million calls of toFixed', value: toFixed, unit: 'ms' });
  // The two GetPriceFormatter calls ignore the share and repeat the same arguments, while the
  // others get a new price each time.
  const calls: Record<string, (share: Share) => string | number> = {
    GetChangeInRs: ({ ltp, close }) => t.GetChangeInRs(ltp, close, 2, true)[0],
    GetPriceFormatter: () => t.GetPriceFormatter('10000000', 13, 'FUTCUR'),
    GetPriceFormatterWithDLAndMksSegID: () => t.GetPriceFormatterWithDLAndMksSegID('10000', 4096),
    ConvertToRe: ({ scaled }) => t.ConvertToRe(scaled, 2048, '10000000'),
    ConvertToReWithPrice: ({ scaled }) => t.ConvertToReWithPrice(scaled),
    FormatNumber: ({ rupees }) => t.FormatNumber(rupees, 2),
  };
  for (const [name, call] of Object.entries(calls))
    report(context, {
      name: `${name}, against toFixed`,
      value: million(call) / toFixed,
      unit: 'times',
      limit: 5,
    });
  // Reading the sum here makes it a result that is used. It stays zero only if every call returned
  // an empty text.
  if (characters === 0) throw new Error('Nothing was measured');
});
