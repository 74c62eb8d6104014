import { rupees } from '../records';
import { type Call, refusal, reply, type Scrip, type ServiceMethods, type World } from '../types';
import { contracts, strikeText } from './exchange';
import { orders } from './orders';

const TRADING = 'TradingJSONWCF.svc';
const GATEWAY = 'PGDPJSONWCF.svc';

const unique = (values: readonly string[]) => [...new Set(values)];

/** Segments that clear together: combined id, name, mapped segments. */
const COMBINED = [
  { id: 521, name: 'CASH', shown: 'EQ Combined', members: [1, 8, 512] },
  { id: 4102, name: 'FNO', shown: 'FNO Combined', members: [2, 4, 4096] },
  { id: 268438528, name: 'CDS', shown: 'CDS Combined', members: [1024, 2048, 268435456] },
];

/** Mapped id of the exchange on which each client prefers to trade shares. */
const PREFERRED_CASH = 1;

const settings = COMBINED.map(({ id, name }) => ({
  nInteropPreferredCCL: name === 'CASH' ? PREFERRED_CASH : -1,
  nCombinedSegmentId: id,
  sSegment: name,
}));

/** A scrip by a mapped segment id, which may be a combined one. */
function scripOf(world: World, mappedSegment: string | undefined, token: string | undefined) {
  const combined = COMBINED.find(({ id }) => id === Number(mappedSegment));
  for (const segment of combined?.members ?? [mappedSegment]) {
    const scrip = world.scripOfMapped(segment, token);
    if (scrip) return scrip;
  }
  return undefined;
}

/** The same share or contract on the other exchanges. */
function counterparts(world: World, scrip: Scrip): Scrip[] {
  const members = COMBINED.find((combined) => combined.members.includes(scrip.mappedSegment))?.members ?? [];
  const terms = ({ symbol, expiry, strike, optionType }: Scrip) =>
    [symbol, expiry, strike, optionType].join('|');
  return world.scrips.filter(
    (other) => members.includes(other.mappedSegment) && terms(other) === terms(scrip),
  );
}

/** One exchange's part of a combined position, in the columns of the net position. */
function positionRow(world: World, scrip: Scrip, lots: number, product: string): string {
  const quantity = lots * scrip.lot;
  const price = rupees(scrip, world.quote(scrip).last);
  const value = (quantity * Number(price)).toFixed(2);
  const contract = [
    scrip.exchange,
    scrip.instrument,
    scrip.symbol,
    scrip.series || 'XX',
    scrip.expiry || '01Jan1980',
    scrip.strike || -1,
    scrip.optionType || 'XX',
    product,
    scrip.lot,
    scrip.tick,
    price,
    price,
    scrip.locator,
    scrip.segment,
    scrip.token,
    quantity,
    0,
  ];
  const bought = [value, '0.00', quantity, 0, price, '0.00', value];
  const multipliers = [scrip.lot, 1, 1, 1, 1];
  const identity = [scrip.locator, scrip.mappedSegment, scrip.token, scrip.instrument];
  return [
    ...['', quantity, price, price, '0.00', product, ...bought, ''],
    ...[...identity, ...multipliers, contract.join(','), 0],
    ...[quantity, scrip.mappedSegment, scrip.token],
  ].join('|');
}

const PRODUCTS: Record<string, string | undefined> = { M: 'MARGIN', D: 'DELIVERY', MF: 'MTF', PT: 'PTST' };

function combinedRows({ fields, world }: Call) {
  const scrip = scripOf(world, fields['1'], fields['-1']);
  if (!scrip) return refusal('No combined position');
  const product = PRODUCTS[fields['368'] ?? ''] ?? 'DELIVERY';
  // the position was built up on the preferred exchange; the others offer to close it
  const rows = counterparts(world, scrip).map((part) => positionRow(world, part, 100, product));
  return reply(rows.join('$'));
}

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
  [`${TRADING}/GetBulkOrderEntryScripCalyrApp`]: combinedRows,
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
