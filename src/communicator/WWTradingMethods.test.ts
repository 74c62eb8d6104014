import { expect, test } from 'vitest';
import * as helpers from './WWTradingMethods';

test.each([
  // a market is known by its mapped id as well
  [helpers.GetPreciseValue, ['12.3456', 15, 10_000], '12.3456'],
  [helpers.GetPreciseValue, ['12.3456', 512, 10_000], '12.3456'],
  [helpers.GetPreciseValue, ['12.3456', 4096, 1000], '12.346'],
  [helpers.GetPreciseValue, ['12.3456', 262144, 1000], '12.346'],
  [helpers.GetPreciseValue, ['12.3456', 262145, 10_000], '12.3456'],
  [helpers.GetPreciseValue, ['12.3456', 2048, 10_000], '12.35'],
  // fields of messages are texts
  [helpers.GetExchangeName, ['2'], 'NSE'],
  [helpers.GetExchangeName, [''], ''],
  [helpers.GetOrderType, ['1', 'NSE'], 'RL'],
  [helpers.GetOrderType, ['11', 'MCX'], 'RL'],
  [helpers.GetValdDesc, ['1', '5'], 'EOS'],
  [helpers.GetFillDesc, ['31', '6'], 'FillOrKill'],
] as [(...given: unknown[]) => string, unknown[], string][])('%o of %j gives %j', (helper, given, text) => {
  expect(helper(...given)).toBe(text);
});
