/*
 * Finds a scrip in the world and describes it: its details, the choices of expiry and strike, its
 * security or contract terms, or a headline. Shares and choices are looked up by segment and
 * symbol, futures and options through contracts, and the information calls by mapped segment and
 * token. A lookup that finds nothing ends in a refusal. Nothing is written, so the calls need no
 * order among themselves.
 */
import { codeOf } from '../content/answer';
import { rupees, scripDetails } from '../records';
import { endOfContract, serverSeconds } from '../time';
import { type Call, refusal, reply, type Scrip, type ServiceMethod, type ServiceMethods } from '../types';
import { contracts, strikeText } from './exchange';

const TRADING = 'TradingJSONWCF.svc';

/**
 * A set keeps the order of first appearance, so expiries and strikes come out in the order of the
 * world's scrips; nothing sorts them.
 */
const unique = (texts: readonly string[]) => [...new Set(texts)];

/** The shares of the asked symbol, whatever series they trade in there. */
const share: ServiceMethod = ({ fields, world }) => {
  // Fields arrive as text while a segment is a number, so the segment is turned into text before
  // it is compared.
  const found = world.scrips.find(
    ({ segment, symbol, instrument }) =>
      String(segment) === fields['1'] && symbol === fields['31'] && instrument === 'EQUITIES',
  );
  if (!found) return refusal();
  // A sparing world leaves out this last part together with its separator, so a reader must cope
  // with both lengths.
  const code = world.isSparing ? '' : `|${codeOf(world, found.symbol)}`;
  return reply(scripDetails(found) + code);
};

/**
 * Serves futures and options alike. Only the first match counts, and it is refused once the
 * world's clock has reached the end of the contract.
 */
const contract: ServiceMethod = (call) => {
  const [found] = contracts(call);
  return found && endOfContract(found.expiry) > call.world.now() ? reply(scripDetails(found)) : refusal();
};

/**
 * Any segment that is not listed here falls back to OPTCUR in choices.
 */
const OPTIONS: Readonly<Record<number, string | undefined>> = { 2: 'OPTSTK', 4: 'OPTSTK', 5: 'OPTFUT' };

/** Expiries, then the strikes of each, then the option types of each instrument. */
function choices({ fields, world }: Call) {
  // The test for an expiry drops scrips that have none, so a symbol without dated contracts is
  // refused below.
  const all = world.scrips.filter(
    ({ segment, symbol, expiry }) => String(segment) === fields['1'] && symbol === fields['31'] && expiry,
  );
  if (all.length === 0) return refusal();
  // a contract is asked for by the instrument that belongs to its segment: others could not be opened
  const named = OPTIONS[Number(fields['1'])] ?? 'OPTCUR';
  // Narrower than the list above, which also holds futures. An expiry that has only a future is
  // therefore offered in the first part of the reply but has no strikes in the second.
  const options = all.filter(({ optionType, instrument }) => optionType && instrument === named);
  // Each group is its name followed by its values: strikes 100 and 110 in one expiry and 100 in
  // the next give "first|100|110#second|100". A strike shared by two option types is written once,
  // because the values pass through unique as well.
  const groups = (key: (scrip: Scrip) => string, value: (scrip: Scrip) => string) =>
    unique(options.map(key))
      .map((name) => [name, ...unique(options.filter((each) => key(each) === name).map(value))].join('|'))
      .join('#');
  // Always three parts. When the symbol has futures but no matching options, the last two are
  // blank and both "$" signs remain.
  return reply(
    [
      unique(all.map(({ expiry }) => expiry)).join('|'),
      groups(({ expiry }) => expiry, strikeText),
      groups(
        ({ instrument }) => instrument,
        ({ optionType }) => optionType,
      ),
    ].join('$'),
  );
}

/** Both kinds of information name the mapped segment. */
const described =
  (describe: (scrip: Scrip, call: Call) => object): ServiceMethod =>
  (call) => {
    const { fields, world } = call;
    // Token and mapped segment must both match. Here it is the mapped segment that field 1 holds,
    // unlike in share and choices.
    const scrip = world.scrips.find(
      ({ mappedSegment, token }) => String(mappedSegment) === fields['1'] && token === fields['7'],
    );
    // The describing function runs only for a scrip that was found, so it never has to deal with a
    // missing one.
    return scrip ? reply(JSON.stringify(describe(scrip, call))) : refusal();
  };

/**
 * All four prices derive from the close of the quote, which keeps them consistent: a close of 2000
 * gives an open of 1990, a high of 2020 and a low of 1980. Rounding keeps them whole before rupees
 * writes them.
 */
function dayBefore(scrip: Scrip, { world }: Call) {
  const { close } = world.quote(scrip);
  return {
    PrevOpen: rupees(scrip, Math.round(close * 0.995)),
    PrevHigh: rupees(scrip, Math.round(close * 1.01)),
    PrevLow: rupees(scrip, Math.round(close * 0.99)),
    PrevClose: rupees(scrip, close),
  };
}

/**
 * Only the company, token, ISIN, lot, tick and the four prices depend on the scrip; the other
 * values are the same for all.
 */
const security = described((scrip, call) => ({
  sSecurityDesc: scrip.company,
  nToken: scrip.token,
  nInstrumentType: 0,
  sISINCode: scrip.isin,
  nRegularLot: scrip.lot,
  nPriceTick: scrip.tick,
  nIssuedCapital: 412_000_000,
  nFaceValue: 1000,
  nFreezePercent: 2000,
  nMarginMultiplier: 1250,
  nIntrinsicValue: 1,
  nNormal_SecurityStatus: 1,
  SPOS: 0,
  SPOSTYPE: 0,
  nPriceQuotFactor: 1,
  nBookClosureStartDate: 0,
  nBookClosureEndDate: 0,
  nExDate: 0,
  sRemarks: '',
  ...dayBefore(scrip, call),
}));

const terms = described((scrip, call) => {
  // at half past three of its last day
  const ends = serverSeconds(endOfContract(scrip.expiry)) - 8.5 * 3600;
  // In seconds, like the end above. Three of these put the issue 90 days, or 7,776,000 seconds,
  // before the end of the contract.
  const month = 30 * 86_400;
  return {
    sSecurityDesc: `${scrip.symbol} ${scrip.expiry}`,
    nToken: scrip.token,
    sSymbol: scrip.symbol,
    sSeries: scrip.series,
    sInstrumentName: scrip.instrument,
    sOptionType: scrip.optionType,
    sAssetName: scrip.company,
    nAssetToken: scrip.assetToken,
    sISINCode: null,
    nMarketSegmentId: scrip.mappedSegment,
    nRegularLot: scrip.lot,
    nPriceTick: scrip.tick,
    nDecimalLocator: scrip.locator,
    nStrikePrice: scrip.strike,
    nExpiryDate: ends,
    nIssueMaturityDate: ends,
    nIssuePDate: ends - 3 * month,
    nIssueStartDate: ends - 3 * month,
    nExerciseStartDate: 0,
    nExerciseEndDate: 0,
    nNoDeliveryStartDate: 0,
    nNoDeliveryEndDate: 0,
    nPriceQuotFactor: 1,
    sPriceQuotUnit: '',
    nMarginTypeIndicator: 1,
    nMarginMultiplier: 12.5,
    nIntrinsicValue: 10_000,
    nOtherLongMargin: -1,
    nOtherShortMargin: -1,
    nSpecialCashLongMargin: -1,
    nSpecialCashShortMargin: -1,
    nExposureMarginAdditional: 3,
    nPreExpiryMargin: -1,
    nAdditionalLongMargin: -1,
    nAdditionalShortMargin: -1,
    nMaxSingleTransactionQty: scrip.lot * 40,
    nMaxSingleTransactionValue: -1,
    ...dayBefore(scrip, call),
  };
});

/**
 * Goes through the same lookup as the two descriptions above, so news of an unknown scrip is
 * refused too.
 */
const headlines = described(({ company }) => ({
  Table1: [{ Headline: `${company} meets its shareholders on Friday` }],
}));

export const methods: ServiceMethods = {
  [`${TRADING}/LoadAppScripDetailsForEQ`]: share,
  [`${TRADING}/LoadScripExpDateNStrikePriceForApp`]: choices,
  [`${TRADING}/LoadScripDetailsForFuturesForApp`]: contract,
  [`${TRADING}/LoadScripDetailsForOptionsForApp`]: contract,
  [`${TRADING}/GetSecurityInfoForApps`]: security,
  [`${TRADING}/GetContractInfoForApp`]: terms,
  [`${TRADING}/GetNewsData`]: headlines,
};
