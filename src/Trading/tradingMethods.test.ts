import { expect, test, vi } from 'vitest';

test('the helpers load before masters, session and exchange manager exist', async () => {
  vi.resetModules();
  const { Global } = await import('../Common/Global');
  const missing = { Constants: undefined, dConfigMaster: undefined, dMsgMaster: undefined, User: undefined };
  Object.assign(Global, missing);
  const { TradingMethods } = (await import('./tradingMethods')).TradingGlobal;
  expect(Object.values(TradingMethods).filter((member) => typeof member === 'function')).toHaveLength(112);
  expect(TradingMethods.GetChangeInRs('101.50', '100.00', 2)).toEqual(['1.50', '(1.50%)', 'netpricegreen']);
});
