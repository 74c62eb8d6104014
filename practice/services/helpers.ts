import { COMBINED } from '../combined';
import { reply, type ServiceMethods } from '../types';
import { contracts, strikeText } from './exchange';

const TRADING = 'TradingJSONWCF.svc';

const unique = (values: readonly string[]) => [...new Set(values)];

/** Mapped id of the exchange on which each client prefers to trade shares. */
const PREFERRED_CASH = 1;

const settings = COMBINED.map(({ id, name }) => ({
  nInteropPreferredCCL: name === 'CASH' ? PREFERRED_CASH : -1,
  nCombinedSegmentId: id,
  sSegment: name,
}));

export const methods: ServiceMethods = {
  [`${TRADING}/LoadInteropConfiguration`]: () => reply(JSON.stringify({ Table: settings })),
  [`${TRADING}/LoadScripExpDateNOptionTypeForApp`]: (call) =>
    reply(
      unique(contracts(call).map(({ expiry, optionType }) => `${expiry}|${optionType || 'XX'}`)).join('#'),
    ),
  [`${TRADING}/LoadScripStrikePriceForApp`]: (call) =>
    reply(unique(contracts(call).map(strikeText)).join('#')),
};
