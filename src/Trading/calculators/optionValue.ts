import { numberOr, readNumber } from '../../Common/numbers';
import { type FieldCheck, firstWrong, type WrongField } from './fieldCheck';
import { binomial, blackScholes, type OptionTerms, type OptionValues } from './optionFormulas';

export type OptionInput =
  'SpotPrice' | 'StrikePrice' | 'Volatility' | 'IntRate' | 'Dividend' | 'Expiry' | 'Steps';

/** A tree of more steps keeps a phone busy for too long. */
const MOST_STEPS = 20_000;

const price = (name: string) => ({
  invalid: `Please Enter Valid ${name}`,
  to: 99999.9999,
  outside: `Please enter ${name} between 0.0000 and 99999.9999`,
  notZero: true,
});

const CHECKS: readonly FieldCheck<Record<OptionInput, string>>[] = [
  { member: 'SpotPrice', ...price('Spot Price') },
  { member: 'StrikePrice', ...price('Strike Price') },
  {
    member: 'Volatility',
    invalid: 'Please Enter Valid Volatility',
    to: 999.99,
    outside: 'Please enter Volatility between 0.00 and 999.99',
    notZero: true,
  },
  {
    member: 'IntRate',
    invalid: 'Please Enter Valid Interest Rate',
    to: 99.99,
    outside: 'Please enter Interest Rate between 0.00 and 99.99',
    notZero: true,
  },
  {
    member: 'Dividend',
    invalid: 'Please Enter Valid Dividend Yield',
    to: 99.99,
    outside: 'Please enter Dividend Yield between 0.00 and 99.99',
  },
  {
    member: 'Expiry',
    invalid: 'Please Enter Valid Days Until Expiration',
    to: 9999,
    outside: 'Please enter Days Until Expiration between 0 and 9999',
  },
  {
    member: 'Steps',
    invalid: `Between 0 and ${MOST_STEPS}`,
    to: MOST_STEPS,
    outside: `Between 0 and ${MOST_STEPS}`,
  },
];

export interface OptionResult {
  name: string;
  call: string;
  put: string;
}

/** What a European option should cost, and how that changes. */
export class fn_OptionValueModel {
  SpotPrice = '';
  StrikePrice = '';
  Volatility = '';
  IntRate = '';
  Dividend = '';
  Expiry = '';
  /** What the market pays: after a calculation, the value of the chosen type. */
  MarketVal = '';
  /** 0 is two a day. */
  Steps = '0';
  /** The binomial tree, or Black and Scholes alone. */
  rdCalcMethod: 'CRRBM' | 'BASPM' = 'CRRBM';
  rdCallPut: 'Call' | 'Put' = 'Call';
  /** Whether the results stand in the place of the form. */
  show = false;
  results: readonly OptionResult[] = [];
  wrong: WrongField<Record<OptionInput | 'MarketVal', string>> | undefined;

  CalcOptionVal(): void {
    // the formula alone has no steps, and the form hides them
    const checks = CHECKS.filter(({ member }) => member !== 'Steps' || this.rdCalcMethod === 'CRRBM');
    this.wrong = firstWrong(this, checks) ?? wrongMarketValue(this.MarketVal);
    if (!this.wrong) this.CalcOptionValues();
  }

  GoToCalcPanel(): void {
    this.show = false;
  }

  Reset(): void {
    for (const { member } of CHECKS) if (member !== 'Steps') this[member] = '0';
    this.MarketVal = '0';
    this.rdCalcMethod = 'CRRBM';
    this.rdCallPut = 'Call';
    this.wrong = undefined;
  }

  private CalcOptionValues(): void {
    const number = (member: OptionInput) => numberOr(this[member], 0);
    const days = Math.trunc(number('Expiry'));
    const terms: OptionTerms = {
      spot: number('SpotPrice'),
      strike: number('StrikePrice'),
      volatility: number('Volatility'),
      rate: number('IntRate'),
      dividend: number('Dividend'),
      days,
    };
    const values = blackScholes(terms);
    const side = this.rdCallPut === 'Call' ? 'call' : 'put';
    this.MarketVal = (days === 0 ? shortest : worth)(values.value[side]);
    const steps = Math.trunc(number('Steps')) || 2 * days;
    const tree = this.rdCalcMethod === 'CRRBM' && days > 0 ? binomial(terms, steps) : undefined;
    const written = tree ? shortFigure : days === 0 ? shortest : worth;
    this.results = tell({ ...values, value: tree ?? values.value }, written);
    this.show = true;
  }
}

function wrongMarketValue(text: string): WrongField<{ MarketVal: string }> | undefined {
  const value = readNumber(text) ?? 0;
  return value >= 0 && value <= 99999.9999
    ? undefined
    : { member: 'MarketVal', text: 'Please enter Market Value between 0.0000 and 99999.9999' };
}

const figure = (number: number) => (Number.isFinite(number) ? number : 0).toFixed(4);
/** The formula is exact to some decimals only: no option is worth less than nothing. */
const worth = (number: number) => figure(Math.max(0, number));
/** 0.0190 as 0.019, and no "-0". */
const shortest = (number: number) => String(Number(figure(number)) + 0);
/** 13.2500 as 13.25, but 13 as 13.0000. */
const shortFigure = (number: number) => {
  const text = String(Math.round(number * 10_000) / 10_000);
  return text.includes('.') ? text : `${text}.0000`;
};

function tell(
  { value, delta, gamma, theta, vega, rho }: OptionValues,
  written: (number: number) => string,
): OptionResult[] {
  const row = (name: string, { call, put }: typeof value, write: (number: number) => string) => ({
    name,
    call: write(call),
    put: write(put),
  });
  return [
    row('Theoretical value', value, written),
    row('Delta', delta, shortest),
    row('Gamma', gamma, shortest),
    row('Theta', theta, shortest),
    row('Vega', vega, shortest),
    row('Rho', rho, shortest),
  ];
}
