import { clientOf } from '../clients';
import { COMBINED } from '../combined';
import { type Call, reply, type ServiceMethods } from '../types';
import { contracts, strikeText } from './exchange';

const TRADING = 'TradingJSONWCF.svc';

const unique = (values: readonly string[]) => [...new Set(values)];

const settings = (call: Call) =>
  COMBINED.map(({ id, name }) => ({
    nInteropPreferredCCL: name === 'CASH' ? (clientOf(call)?.preferredCash ?? -1) : -1,
    nCombinedSegmentId: id,
    sSegment: name,
  }));

export const methods: ServiceMethods = {
  [`${TRADING}/LoadInteropConfiguration`]: (call) => reply(JSON.stringify({ Table: settings(call) })),
  [`${TRADING}/LoadScripExpDateNOptionTypeForApp`]: (call) =>
    reply(
      unique(contracts(call).map(({ expiry, optionType }) => `${expiry}|${optionType || 'XX'}`)).join('#'),
    ),
  [`${TRADING}/LoadScripStrikePriceForApp`]: (call) =>
    reply(unique(contracts(call).map(strikeText)).join('#')),
};
