/*
 * Answers the questions behind an order form: which series, expiries and strikes a symbol has, the
 * details of the chosen contract, and the client's order preferences. The lists and the details
 * share one filter, contracts, which narrows as more fields are filled in. Preferences are kept
 * for each world and client.
 */
import { rupees, scripDetails } from '../records';
import { segmentIds } from '../scrips';
import {
  type Call,
  refusal,
  reply,
  type Scrip,
  type ServiceMethod,
  type ServiceMethods,
  type Texts,
  type World,
  worldPart,
} from '../types';

const TRADING = 'TradingJSONWCF.svc';

/** What a client chose for the orders of one segment. */
export interface OrderPreference {
  /** The market segment, despite its name. */
  sExchangeName: string;
  sDefaultWatchList: string;
  sProductType: string;
  sPrefType: 'USER' | 'DEFAULT';
  nProtPerc: number;
  nBOProtPerc: number;
  nQtyForOptions: number;
  nQtyForFutures: number;
}

/** Of one client, as he has saved them. */
const preferences = worldPart(() => new Map<string, OrderPreference[]>());
/**
 * The first call stores the defaults, so later calls for this client get the same array and
 * changes made to it last. Calls without a code share the entry under the empty string.
 */
export function orderPreferences(world: World, userCode = ''): OrderPreference[] {
  const known = preferences(world).get(userCode) ?? usual();
  preferences(world).set(userCode, known);
  return known;
}

/**
 * A function, so that each client gets objects of his own and a change for one does not reach
 * another.
 */
const usual = (): OrderPreference[] =>
  segmentIds.map((segment) => ({
    sExchangeName: String(segment),
    sDefaultWatchList: '100',
    sProductType: [1, 3, 15, 17].includes(segment) ? 'DELIVERY' : 'CARRYFORWARD',
    sPrefType: 'USER',
    nProtPerc: 2,
    nBOProtPerc: 5,
    nQtyForOptions: 1,
    nQtyForFutures: 1,
  }));

/** Contracts of the asked symbol that also match what has been chosen of them so far. */
export function contracts({ fields, world }: Call): Scrip[] {
  const {
    1: segment,
    43: instrument,
    31: symbol = '',
    32: series,
    33: expiry,
    34: strike,
    35: type,
  } = fields;
  // A field that was not sent matches everything; one sent empty matches only an empty value.
  const matches = (asked: string | undefined, has: string) => asked === undefined || asked === has;
  return world.scrips.filter(
    (scrip) =>
      String(scrip.segment) === segment &&
      scrip.instrument === instrument &&
      scrip.symbol === symbol.toUpperCase() &&
      matches(series, scrip.series) &&
      matches(expiry, scrip.expiry) &&
      matches(strike, strikeText(scrip)) &&
      matches(type, scrip.optionType),
  );
}

/**
 * Both the strikes offered and the strike asked for go through this text. They are compared as
 * strings, so "100" would not match "100.00".
 */
export const strikeText = (scrip: Scrip): string => rupees(scrip, scrip.strike);

/**
 * Many contracts share an expiry or a series, so repeats are dropped and the order of first
 * appearance stays. No match gives an empty reply, where details refuses.
 */
const list =
  (field: (scrip: Scrip) => string): ServiceMethod =>
  (call) =>
    reply([...new Set(contracts(call).map(field))].join('#'));

const details: ServiceMethod = (call) => {
  // If several contracts still match, the first in world.scrips is taken.
  const [scrip] = contracts(call);
  return scrip ? reply(scripDetails(scrip)) : refusal();
};

export const methods: ServiceMethods = {
  'TessvalJSONWCF.svc/GetUserPreferencesForApp': ({ world, fields }) =>
    reply(JSON.stringify({ Table: orderPreferences(world, fields['397']) })),
  [`${TRADING}/LoadScripSeries`]: list((scrip) => scrip.series),
  [`${TRADING}/LoadScripExpDateNOptionType`]: list(({ expiry, optionType }) =>
    optionType ? `${expiry}|${optionType}` : expiry,
  ),
  [`${TRADING}/LoadScripStrikePrice`]: list(strikeText),
  [`${TRADING}/LoadScripDetailsForEQ`]: details,
  [`${TRADING}/LoadScripDetailsForFutures`]: details,
  [`${TRADING}/LoadScripDetailsForOptions`]: details,
  [`${TRADING}/LoadScripDetailsForSPOT`]: details,
  [`${TRADING}/GetSPOSStatusForMCXSXEQ`]: () => reply('0|0'),
};

export const configuration: Texts = {
  VERSION_IS_SP16B_DECODED: 'ON',
  INTEGRATED_MANAGER_B2: 'OFF',
  MCXSX_OPTCUR_ACTIVE: 'ON',
  MCXSX_FUTINT_ACTIVE: 'OFF',
  MARGINPLUS_PROTPERC: '2',
};
