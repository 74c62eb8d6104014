import { Constants } from '../../Common/constants';
import { numberOr } from '../../Common/numbers';
import type { MappedSegmentId, SegmentId } from '../../Common/segments';
import { isCurrency } from '../../Common/segmentTerms';
import { GetPriceFormatter, GetPriceFormatterFromDecimalLocator } from '../scrips/prices';
import type { Id } from '../scrips/scrip';

type ParameterKind = 'price' | 'quantity' | 'percentage' | 'other';

/** What an alert compares: by `id` the server knows it. */
interface Parameter {
  id: number;
  name: string;
  /** How a value is written with which it is compared. */
  kind: ParameterKind;
  /** It falls below 0. */
  isSigned?: true;
  /** Names of what it may be compared with. Without them it can't be watched. */
  with?: readonly string[];
}

/** A value that the client has typed. */
export const USE_VALUE = 'Use Value';

const PRICES = [
  'Previous Close',
  'Previous High',
  'Previous Low',
  'Previous Open',
  'Average Traded Price',
  'Open Price',
  'High',
  'Low',
  '52Week High/Life Time High',
  '52Week Low/Life Time Low',
  USE_VALUE,
];
const VOLUMES = ['Previous Volume', USE_VALUE];
const FOR_AVERAGE = PRICES.flatMap((name) =>
  name === 'Average Traded Price' ? ['Last Traded Price', 'Bid Price', 'Offer Price'] : name,
);

const PARAMETERS: readonly Parameter[] = [
  { id: 0, name: 'Last Traded Price', kind: 'price', with: PRICES },
  { id: 1, name: 'Bid Price', kind: 'price', with: PRICES },
  { id: 2, name: 'Offer Price', kind: 'price', with: PRICES },
  { id: 3, name: 'Last Traded Quantity', kind: 'quantity', with: VOLUMES },
  { id: 4, name: 'Bid Quantity', kind: 'quantity', with: VOLUMES },
  { id: 5, name: 'Offer Quantity', kind: 'quantity', with: VOLUMES },
  { id: 6, name: 'Volume', kind: 'quantity', with: VOLUMES },
  { id: 7, name: 'Value', kind: 'percentage', with: ['Previous Value', USE_VALUE] },
  { id: 8, name: '% Change', kind: 'percentage', isSigned: true, with: [USE_VALUE] },
  { id: 9, name: 'Average Traded Price', kind: 'price', with: FOR_AVERAGE },
  { id: 10, name: 'Open Interest', kind: 'quantity', with: ['Previous OI', USE_VALUE] },
  { id: 11, name: 'Open Interest % Change', kind: 'percentage', isSigned: true, with: [USE_VALUE] },
  { id: 12, name: 'Previous Close', kind: 'other' },
  { id: 13, name: 'High', kind: 'other' },
  { id: 14, name: 'Previous High', kind: 'other' },
  { id: 15, name: 'Low', kind: 'other' },
  { id: 16, name: 'Previous Low', kind: 'other' },
  { id: 17, name: 'Open Price', kind: 'other' },
  { id: 18, name: 'Previous Open', kind: 'other' },
  { id: 19, name: 'Previous Volume', kind: 'other' },
  { id: 20, name: 'Previous Value', kind: 'other' },
  { id: 21, name: '52Week Low/Life Time Low', kind: 'other' },
  { id: 22, name: '52Week High/Life Time High', kind: 'other' },
  { id: 23, name: 'Previous OI', kind: 'other' },
  { id: 24, name: USE_VALUE, kind: 'other' },
];

const parameterOf = (id: Id) => PARAMETERS.find((each) => each.id === wholeNumber(id));

const OPERATORS = ['>=', '<=', '>', '<', '='];

/** "parameter:comparable$comparable" records, joined by "|". */
export function SetAlertString(): string {
  return PARAMETERS.filter((each) => each.with)
    .map(({ name, with: others }) => `${name}:${others!.join('$')}`)
    .join('|');
}

export const GetAlertParamString = (parameter: Id): string => parameterOf(parameter)?.name ?? '0';

export const GetAlertParamValue = (name: string): number =>
  PARAMETERS.find((each) => each.name === name)?.id ?? 0;

export function GetOperatorString(operator: Id): string {
  return OPERATORS[wholeNumber(operator)] ?? '';
}

export function GetOperatorValue(symbol: string): number {
  return Math.max(0, OPERATORS.indexOf(symbol));
}

function wholeNumber(id: Id): number {
  return Number.parseInt(String(id), 10);
}

export const mayBeNegative = (name: string): boolean =>
  PARAMETERS.some((each) => each.name === name && each.isSigned);

export const isPrice = (name: string): boolean => kindOf(GetAlertParamValue(name)) === 'price';

const kindOf = (parameter: Id): ParameterKind => parameterOf(parameter)?.kind ?? 'other';

function isMseEquityDerivatives(segmentId: SegmentId | MappedSegmentId): boolean {
  return segmentId === Constants.C_V_MSX_FAO || segmentId === Constants.C_V_MAPPED_MSX_FAO;
}

/** The condition as the alert list shows it: "Last Traded Price > 1234.50". It is text, never markup. */
export function FormAlertCondition(
  parameter1: Id,
  operator: Id,
  parameter2: Id,
  useValue: string,
  segmentId: SegmentId,
): string {
  const compared = `${GetAlertParamString(parameter1)} ${GetOperatorString(operator)} `;
  if (GetAlertParamString(parameter2) !== USE_VALUE) return compared + GetAlertParamString(parameter2);
  const value = numberOr(useValue, Number.NaN);
  switch (kindOf(parameter1)) {
    case 'price':
      if (isMseEquityDerivatives(segmentId)) return compared + useValue;
      return compared + value.toFixed(isCurrency(segmentId) ? 4 : 2);
    case 'percentage':
      return compared + value.toFixed(2);
    case 'quantity':
      return compared + value;
    case 'other':
      return compared;
  }
}

export function ReturnFromattedUseValue(
  parameter: number,
  segmentId: SegmentId | MappedSegmentId,
  useValue: string,
  decimalLocator: Id,
): string {
  const value = numberOr(useValue, Number.NaN);
  switch (kindOf(parameter)) {
    case 'price':
      if (isMseEquityDerivatives(segmentId))
        return value.toFixed(GetPriceFormatterFromDecimalLocator(Number(decimalLocator)));
      return value.toFixed(GetPriceFormatter(undefined, segmentId));
    case 'percentage':
      return value.toFixed(2);
    case 'quantity':
      return useValue;
    case 'other':
      return '';
  }
}

export function GetMessageModes(): string[] {
  return ['MessageBox', 'MessageBar', 'SMS', 'Email'];
}

const MODE_BITS = new Map([
  ['Balloon', 32],
  ['MessageBar', 16],
  ['MessageBox', 8],
  ['SMS', 4],
  ['Email', 2],
]);

export function GetSelectedMsgMode(modes: readonly string[] = []): number {
  return modes.reduce((sum, mode) => sum + (MODE_BITS.get(mode) ?? 0), 0);
}
