import { rupees } from '../records';
import { type Call, refusal, reply, type ServiceMethods, worldPart } from '../types';

const TRADING = 'TradingJSONWCF.svc';

/** Symbols whose derivatives take no new positions today. */
export const bannedSymbols = worldPart(() => new Set(['ORBITFIN']));

/** Whether a stop loss may go without a limit. */
export const stopLosses = worldPart(() => ({ takeMarket: false }));

/** How the legs of margin-plus and bracket orders lie, as fractions of the price. */
const DISTANCES = { lastToTrigger: 0.05, triggerToLimit: 0.01, lastToLimit: 0.005, profit: 0.03 };
const DAY_BAND = 0.2;
const BY_CLOSE = 0;
const [ANY_PRICE, LIMIT_PRICE] = [0, 1];
const PRODUCT_MASKS: Record<string, number | undefined> = { MP: 4, B: 8192 };

function marginPlus({ fields, world }: Call) {
  const scrip = world.scrip(fields['1'], fields['7']);
  const mask = PRODUCT_MASKS[fields['368'] ?? ''];
  // shares that must be delivered cannot be closed by a second leg
  if (!scrip || mask === undefined || scrip.series === 'BE') return reply('0|');
  if (scrip.optionType && !fields['5053'])
    return reply('0|Order Not allowed as underlying LTP not available');
  const quote = world.quote(scrip);
  const price = (value: number) => rupees(scrip, value);
  return reply(
    [
      1,
      price(quote.upperCircuit),
      price(quote.lowerCircuit),
      scrip.locator,
      DISTANCES.lastToTrigger,
      DISTANCES.triggerToLimit,
      BY_CLOSE,
      DAY_BAND,
      price(quote.last),
      price(quote.close),
      price(scrip.tick),
      price(quote.close),
      scrip.expiry,
      scrip.strike || '',
      stopLosses(world).takeMarket ? ANY_PRICE : LIMIT_PRICE,
      DISTANCES.lastToLimit,
      mask,
      DISTANCES.profit,
    ].join('|'),
  );
}

/** Segment and token of what lies under an option, and the strikes of its expiry. */
function underlying({ fields, world }: Call) {
  const option = world.scrip(fields['1'], fields['7']);
  if (!option?.assetToken) return refusal();
  const asset = [1, 3, 6, 8, 10, 15].find((segment) => world.scrip(segment, option.assetToken));
  const strikes = world.scrips
    .filter(
      ({ segment, symbol, expiry, optionType }) =>
        segment === option.segment && symbol === option.symbol && expiry === option.expiry && optionType,
    )
    .map((scrip) => rupees(scrip, scrip.strike));
  return reply(`1=${asset}|7=${option.assetToken}|34=${[...new Set(strikes)].join('#')}`);
}

/** Cap, floor and set price, then whether the last close counts, bids at the cut-off pass, and a price is set. */
function offer({ fields, world }: Call) {
  const scrip = world.scrip(fields['1'], fields['7']);
  if (!scrip) return refusal();
  const { close } = world.quote(scrip);
  return reply([rupees(scrip, close * 1.05), rupees(scrip, close * 0.95), 0, 0, 1, 0].join('|'));
}

export const methods: ServiceMethods = {
  [`${TRADING}/FetchMarginPlusParams`]: marginPlus,
  [`${TRADING}/GetMarginPlusParamForOptions`]: underlying,
  [`${TRADING}/LoadOTSCutOffParams`]: offer,
  [`${TRADING}/GetBannedScriptsStatus`]: ({ fields, world }) => {
    const scrip = world.scrip(fields['1'], fields['7']);
    return reply(scrip && bannedSymbols(world).has(scrip.symbol) ? '1' : '0');
  },
  [`${TRADING}/LoadScripDetailsForEstimatedCost`]: ({ fields, world }) => {
    const scrip = world.scrip(fields['1'], fields['7']);
    return scrip ? reply(['', '', ...scrip.factors].join('|')) : refusal();
  },
  [`${TRADING}/InsertEDISReqResponse`]: ({ session }) => (session ? reply('') : refusal()),
};
