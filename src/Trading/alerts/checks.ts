import { Constants } from '../../Common/constants';
import { enteredNumber, readNumber } from '../../Common/numbers';
import { segmentSet } from '../../Common/segments';
import { told } from '../rules/contracts';
import { GetPriceFormatterFromDecimalLocator } from '../scrips/prices';
import type { fn_AlertModel } from './alert';

/** What is wrong, by the field that it is about. */
export type Faults = Partial<Record<'Symbol' | 'UseValue' | 'Remark' | 'Condition', string>>;

const REMARK_LENGTH = 15;

/** Quantities, volume, open interest and value. */
const WHOLE = new Set([3, 4, 5, 6, 7, 10]);

const FOUR_DECIMALS = segmentSet('NSX_DERIVATIVES', 'NSX_SPOT', 'BSECDX_DERIVATIVES', 'BSECDX_SPOT');
const MSE = segmentSet('MSX_DERIVATIVES', 'MSX_SPOT', 'MSX_CASH', 'MSX_FAO');
const CURRENCIES = ['FUTCUR', 'CUR', 'FUTINT', 'FUTIRF', 'OPTCUR'];

/** What the client has entered. The first fault of a field is told. */
export function entryFaults(alert: fn_AlertModel, isDuplicate: boolean): Faults {
  const { Symbol: symbol, ScripData, Remark, comparesWithValue } = alert;
  const faults: Faults = {};
  if (symbol === '') faults.Symbol = told('TSVK26');
  else if (!/[A-Za-z0-9&*-]/.test(symbol)) faults.Symbol = told('TSVK39');
  else if (!ScripData || ScripData.Token === '-1') faults.Symbol = told('TSVK241');
  const valueFault = comparesWithValue ? faultOfValue(alert) : undefined;
  if (valueFault) faults.UseValue = valueFault;
  if (Remark.length > REMARK_LENGTH) faults.Remark = told('TSVK226');
  else if (/[$|:]/.test(Remark)) faults.Remark = 'Characters [$ | :] not allowed in Remark';
  else if (/[/=]/.test(Remark)) faults.Remark = 'Characters [/ =] not allowed in Remark';
  if (isDuplicate) faults.Condition = told('TSVK258');
  else if (alert.MsgMode === 0) faults.Condition = told('TSVK242');
  return faults;
}

function faultOfValue(alert: fn_AlertModel): string | undefined {
  const text = alert.UseValue.trim();
  const value = enteredNumber(text);
  if (value === 0 || Number.isNaN(value)) return 'Please Enter Valid User Value.';
  const [whole = '', decimals] = text.split('.');
  if (decimals === undefined)
    return whole.length > (whole.startsWith('-') ? 13 : 12) ? told('TSVK239') : undefined;
  if (WHOLE.has(alert.Param1)) return told('TSVK240');
  const segment = Number(alert.ScripData?.MktSegId);
  if (FOUR_DECIMALS.has(segment) || (MSE.has(segment) && CURRENCIES.includes(alert.InstName)))
    return decimals.length > 4 ? told('TSVK237') : undefined;
  if (segment !== Constants.C_V_MSX_FAO) return decimals.length > 2 ? told('TSVK238') : undefined;
  const allowed = GetPriceFormatterFromDecimalLocator(Number(alert.Decimals));
  return decimals.length > allowed ? `Please enter price with ${allowed} decimal digits` : undefined;
}

/** What yesterday has to have left behind for a comparison with it, by the code of the parameter. */
const NEEDED = {
  18: ['PrevOpen', 'TSVK227'],
  14: ['PrevHigh', 'TSVK228'],
  16: ['PrevLow', 'TSVK229'],
  12: ['PrevClose', 'TSVK230'],
  19: ['PrevVolume', 'TSVK231'],
  20: ['PrevValue', 'TSVK232'],
  22: ['FiftyTwoWeekHigh', 'TSVK233'],
  21: ['FiftyTwoWeekLow', 'TSVK234'],
  23: ['PrevOpenInterest', 'TSVK235'],
} as const;

export type DayBefore = Readonly<Record<string, unknown>>;

export function comparisonFaults({ Param2 }: fn_AlertModel, before: DayBefore | undefined): Faults {
  const needed = NEEDED[Param2 as keyof typeof NEEDED];
  if (!needed) return {};
  const value = readNumber(before?.[needed[0]]) ?? 0;
  return value === 0 || value === -1 ? { Condition: told(needed[1]) } : {};
}
