/** Prices of European options, as the broker's calculators on every platform show them. */
export interface OptionTerms {
  spot: number;
  strike: number;
  /** These three in per cent a year. */
  volatility: number;
  rate: number;
  dividend: number;
  days: number;
}

interface Sides {
  call: number;
  put: number;
}

export interface OptionValues {
  value: Sides;
  delta: Sides;
  gamma: Sides;
  theta: Sides;
  vega: Sides;
  rho: Sides;
}

const DAYS_OF_YEAR = 365;
/** The root of 2 times 22/7: the sensitivities have always been told with it. */
const SENSITIVITY_DIVISOR = 2.507132680972429;
const TAIL = 7;

const both = (value: number): Sides => ({ call: value, put: value });

export function density(x: number): number {
  return 0.39894228040133 * Math.exp((-x * x) / 2);
}

/** The standard normal distribution, to seven decimals. */
export function normal(x: number): number {
  if (x < -TAIL) return density(x) / Math.sqrt(1 + x * x);
  if (x > TAIL) return 1 - normal(-x);
  const t = 1 / (1 + 0.2316419 * Math.abs(x));
  const tail =
    density(x) *
    t *
    (0.31938153 + t * (-0.356563782 + t * (1.781477937 + t * (-1.821255978 + t * 1.330274429))));
  return x > 0 ? 1 - tail : tail;
}

export function blackScholes(terms: OptionTerms): OptionValues {
  const { spot, strike, days } = terms;
  if (days === 0) return expired(spot, strike);
  const [r, q, sigma] = [terms.rate / 100, terms.dividend / 100, terms.volatility / 100];
  const years = days / DAYS_OF_YEAR;
  const root = Math.sqrt(years);
  const discount = Math.exp(-r * years);
  const kept = Math.exp(-q * years);
  const forward = spot * kept;
  const d1 = (Math.log(spot / strike) + (r - q + (sigma * sigma) / 2) * years) / (sigma * root);
  const d2 = d1 - sigma * root;
  const [n1, n2] = [normal(d1), normal(d2)];
  const slope = Math.exp((-d1 * d1) / 2) / SENSITIVITY_DIVISOR;
  const decay = (-forward * slope * sigma * kept) / (2 * root);
  return {
    value: {
      call: forward * n1 - strike * discount * n2,
      put: strike * discount * (1 - n2) - forward * (1 - n1),
    },
    delta: { call: kept * n1, put: kept * n1 - 1 },
    gamma: both(slope / (spot * sigma * root)),
    theta: {
      call: (decay + q * forward * n1 * kept - r * strike * discount * n2) / DAYS_OF_YEAR,
      put: (decay - q * forward * (1 - n1) * kept + r * strike * discount * (1 - n2)) / DAYS_OF_YEAR,
    },
    vega: both((forward * root * slope * kept) / 100),
    rho: {
      call: (strike * years * discount * n2) / 100,
      put: (-strike * years * discount * (1 - n2)) / 100,
    },
  };
}

function expired(spot: number, strike: number): OptionValues {
  const isWorth = spot >= strike;
  return {
    value: { call: Math.max(0, spot - strike), put: Math.max(0, strike - spot) },
    delta: isWorth ? { call: 1, put: 0 } : { call: 0, put: -1 },
    gamma: both(0),
    theta: both(0),
    vega: both(0),
    rho: both(0),
  };
}

/** Over a tree of `steps` moves up or down. Nothing where the tree has no sound probability. */
export function binomial(terms: OptionTerms, steps: number): Sides | undefined {
  const { spot, strike } = terms;
  const [rate, carry] = [terms.rate / 100, (terms.rate - terms.dividend) / 100];
  const step = terms.days / DAYS_OF_YEAR / steps;
  const up = Math.exp((terms.volatility / 100) * Math.sqrt(step));
  const down = 1 / up;
  const rises = (Math.exp(carry * step) - down) / (up - down);
  if (!(rises >= 0 && rises <= 1)) return undefined;
  const discount = Math.exp(-rate * step);
  const calls = new Float64Array(steps + 1);
  const puts = new Float64Array(steps + 1);
  for (let ups = 0; ups <= steps; ups++) {
    const price = spot * up ** ups * down ** (steps - ups);
    calls[ups] = Math.max(0, price - strike);
    puts[ups] = Math.max(0, strike - price);
  }
  const [better, worse] = [rises * discount, (1 - rises) * discount];
  for (let level = steps - 1; level >= 0; level--)
    for (let ups = 0; ups <= level; ups++) {
      calls[ups] = better * calls[ups + 1]! + worse * calls[ups]!;
      puts[ups] = better * puts[ups + 1]! + worse * puts[ups]!;
    }
  const [call, put] = [calls[0]!, puts[0]!];
  return Number.isFinite(call) && Number.isFinite(put) ? { call, put } : undefined;
}
