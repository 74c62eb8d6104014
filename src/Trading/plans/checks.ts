import { readNumber } from '../../Common/numbers';
import { earliestStart } from './days';
import type { fn_EQSipOrderEntryViewModel } from './form';

export type PlanField =
  | 'type'
  | 'exchange'
  | 'scrip'
  | 'quantity'
  | 'capPrice'
  | 'frequency'
  | 'days'
  | 'installments'
  | 'startDate';
/** What is wrong, at the field that it is about. */
export type PlanFaults = Partial<Record<PlanField, string>>;

/** "1,500" is whole as well. */
const isWhole = (text: string) => !text.includes('.');

function faultOfAmount(form: fn_EQSipOrderEntryViewModel): string | undefined {
  const text = form.SelQuantity.trim();
  const isValue = form.SelInvestedBy === '2';
  const name = isValue ? 'Value' : 'Quantity';
  if (text === '') return `Enter ${name}`;
  const amount = readNumber(text);
  if (amount === undefined) return `${name} must be a number`;
  const least = form.settings?.leastValue;
  if (isValue && least !== undefined && amount < least) return `Value should not be less than ${least}`;
  if (!isWhole(text)) return `${name} should not contain decimal`;
  if (isValue) return amount < 0 || amount > 9_999_999 ? 'Value must be between 0 and 9999999' : undefined;
  return amount < 1 || amount > 99_999 ? 'Quantity must be between 1 and  99999' : undefined;
}

function faultOfCap(text: string): string | undefined {
  if (text === '') return undefined;
  const price = readNumber(text);
  if (price === undefined) return 'Cap Price must be a number';
  if (price < 0) return 'Cap Price should not be less than 0';
  if (!isWhole(text)) return 'Cap Price should not contain decimal';
  return price > 999_999 ? 'Cap Price should be less than 999999' : undefined;
}

function faultOfInstallments(form: fn_EQSipOrderEntryViewModel): string | undefined {
  const text = form.NoOfInstallments.trim();
  if (text === '') return 'Enter No. of Installments';
  const count = readNumber(text);
  if (count === undefined) return 'Installment must be a number';
  if (!isWhole(text)) return 'Installment should not contain decimal';
  const limits = form.settings?.frequencies.find(({ Value }) => Value === form.SelectedFrequency);
  if (!limits || (count >= limits.Min && count <= limits.Max)) return undefined;
  return `No. of Installments must be between ${limits.Min} and ${limits.Max}`;
}

export function faultsOf(form: fn_EQSipOrderEntryViewModel, step: 'general' | 'frequency'): PlanFaults {
  const types = form.settings?.types ?? [];
  const faults: Record<string, string | undefined> = {
    type: types.some(({ isAllowed }) => isAllowed)
      ? undefined
      : `${types.map(({ Name }) => Name).join(' and ')} is not allowed. Kindly contact administrator`,
  };
  if (step === 'general') {
    if (!form.settings?.exchanges.length)
      faults['exchange'] = 'Exchange is not loaded. Kindly contact administrator';
    faults['scrip'] = form.SelScrip ? undefined : 'Enter Scrip name';
    faults['quantity'] = faultOfAmount(form);
    faults['capPrice'] = faultOfCap(form.SelCapPrice.trim());
  } else {
    const { shown, needsDays } = form;
    if (!form.settings?.frequencies.length)
      faults['frequency'] = 'Frequency setting is not available.Kindly contact administrator';
    else if (needsDays && form.daysState === 'loading') faults['frequency'] = 'The days are still loading.';
    else if (needsDays && form.daysState === 'failed')
      faults['frequency'] = 'The days could not be loaded. Choose the frequency again.';
    if (shown.monthlyOptions && !form.SelectedFrequencySpecific)
      faults['days'] = 'Choose on which days the plan is to run.';
    const isOpen =
      (shown.days && !form.SelectedFrequencyDay) ||
      (shown.weeks && !form.SelectedFrequencyEvery) ||
      (shown.dates && !form.SelectedFrequencyDate);
    if (isOpen) faults['frequency'] ??= 'The days could not be loaded. Choose the frequency again.';
    faults['installments'] = faultOfInstallments(form);
    if (form.StartDate && form.StartDate < earliestStart())
      faults['startDate'] = 'Start Date should not be less than current date.';
  }
  return Object.fromEntries(Object.entries(faults).filter(([, text]) => text !== undefined));
}
