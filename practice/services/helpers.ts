import { COMBINED, scripOf } from '../combined';
import { type Call, refusal, reply, type ServiceMethods } from '../types';
import { contracts, strikeText } from './exchange';
import { orders } from './orders';

const TRADING = 'TradingJSONWCF.svc';
const GATEWAY = 'PGDPJSONWCF.svc';

const unique = (values: readonly string[]) => [...new Set(values)];

/** Mapped id of the exchange on which each client prefers to trade shares. */
const PREFERRED_CASH = 1;

const settings = COMBINED.map(({ id, name }) => ({
  nInteropPreferredCCL: name === 'CASH' ? PREFERRED_CASH : -1,
  nCombinedSegmentId: id,
  sSegment: name,
}));

const depositories = [
  { BeneficiaryId: 'IN300476#10234567', sDepository: 'NSDL', sDPBankId: 'HDF', nPriority: 2 },
  { BeneficiaryId: '12088700#00123456', sDepository: 'CDSL', sDPBankId: 'HDF', nPriority: 1 },
];

function authorise({ text, session, world }: Call) {
  if (!session) return refusal('Please log in again');
  const shares = text
    .slice(text.indexOf('#') + 1)
    .split('$')
    .map((record) => record.split('|'));
  if (shares.some(([isin, quantity]) => !isin || !Number(quantity)))
    return refusal('No quantity to authorise');
  const books = orders(world).books(session.account);
  for (const [isin = '', quantity] of shares) books.authorise(isin, Number(quantity));
  return reply('');
}

function holdingToAuthorise({ fields, session, world }: Call) {
  if (!session) return refusal('Please log in again');
  const scrip = scripOf(world, fields['1'], fields['7']);
  if (!scrip?.isin) return refusal('', { Messages: ['This scrip is not held in a depository account.'] });
  return reply(
    JSON.stringify({
      // -1: as many as the order sells
      DPDetails: [{ ISIN: scrip.isin, QuantityToHold: '-1', SecurityDescription: scrip.company }],
      DPQtyTable: [],
      EDISCDSLValidation: [],
    }),
  );
}

export const methods: ServiceMethods = {
  [`${TRADING}/LoadInteropConfiguration`]: () => reply(JSON.stringify({ Table: settings })),
  [`${TRADING}/FetchEDISDetails`]: holdingToAuthorise,
  [`${TRADING}/UpdateEDISDPHolding`]: authorise,
  [`${TRADING}/LoadScripExpDateNOptionTypeForApp`]: (call) =>
    reply(
      unique(contracts(call).map(({ expiry, optionType }) => `${expiry}|${optionType || 'XX'}`)).join('#'),
    ),
  [`${TRADING}/LoadScripStrikePriceForApp`]: (call) =>
    reply(unique(contracts(call).map(strikeText)).join('#')),
  [`${GATEWAY}/getDPDetailsForEDIS`]: ({ text, world }) =>
    world.accounts.some(({ userId }) => userId === text.split('|')[0])
      ? reply(JSON.stringify({ Table1: depositories }))
      : refusal('Unknown client'),
};
