import { guarded } from '../../Common/failures';
import { numberOr } from '../../Common/numbers';
import { FormatNumber } from '../scrips/prices';
import { type FieldCheck, firstWrong, type WrongField } from './fieldCheck';

/** The broker's formula grows an index by this, not by e. */
const GROWTH = 2.71;
const DAYS_OF_YEAR = 365;

type Input = 'indexprice' | 'indexrate' | 'divident' | 'contractdays';

const CHECKS: readonly FieldCheck<Record<Input, string>>[] = [
  {
    member: 'indexprice',
    invalid: 'Please Enter Valid Index Price',
    to: 99999.99,
    outside: 'Please enter Index Price between 0.00 and  99999.99',
  },
  {
    member: 'indexrate',
    invalid: 'Please Enter Valid Interest Rate',
    to: 99.99,
    outside: 'Please enter Interest Rate between 0.00 and  99.99',
  },
  {
    member: 'divident',
    invalid: 'Please Enter Valid Dividend',
    to: 99.99,
    outside: 'Please enter Dividend between 0.00 and 99.99',
  },
  {
    member: 'contractdays',
    invalid: 'Please Enter Valid Contract Days',
    to: 9999,
    outside: 'Please enter Contract Days between 0 and 9999',
  },
];

/** What an index future should cost. */
export class fn_FairValueModel {
  indexprice = '';
  indexrate = '';
  divident = '';
  contractdays = '';
  /** Empty until the first calculation. */
  FairValue = '';
  wrong: WrongField<Record<Input, string>> | undefined;

  CalcFairVal(): void {
    this.wrong = firstWrong(this, CHECKS);
    if (this.wrong) return;
    const [index, rate, dividend, days] = CHECKS.map(({ member }) => numberOr(this[member], 0));
    this.FairValue = fn_CalculateFairValue(index!, rate!, dividend!, days!);
  }

  Reset(): void {
    for (const { member } of CHECKS) this[member] = '0';
    this.FairValue = '';
    this.wrong = undefined;
  }
}

export function fn_CalculateFairValue(index: number, rate: number, dividend: number, days: number): string {
  return guarded('CalculateFairValue', 'tr_calc_FairValue', '', () => {
    const growth = GROWTH ** ((rate / 100) * (days / DAYS_OF_YEAR));
    return FormatNumber(index * growth - dividend, 4);
  });
}
