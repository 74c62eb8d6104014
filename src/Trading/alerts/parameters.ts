import { Constants } from '../../Common/constants';
import { numberOr } from '../../Common/numbers';
import type { MappedSegmentId, SegmentId } from '../../Common/segments';
import { isCurrency } from '../../Common/segmentTerms';
import { GetPriceFormatter, GetPriceFormatterFromDecimalLocator } from '../scrips/prices';
import type { Id } from '../scrips/scrip';

/** An alert compares the first parameter with another one, or with a value that the client typed. */
const PARAMETERS = [
  'Last Traded Price',
  'Bid Price',
  'Offer Price',
  'Last Traded Quantity',
  'Bid Quantity',
  'Offer Quantity',
  'Volume',
  'Value',
  '% Change',
  'Average Traded Price',
  'Open Interest',
  'Open Interest % Change',
  'Previous Close',
  'High',
  'Previous High',
  'Low',
  'Previous Low',
  'Open Price',
  'Previous Open',
  'Previous Volume',
  'Previous Value',
  '52Week Low/Life Time Low',
  '52Week High/Life Time High',
  'Previous OI',
  'Use Value',
];
const USE_VALUE = 24;

const OPERATORS = ['>=', '<=', '>', '<', '='];

const PRICES_TO_COMPARE = [12, 14, 16, 18, 9, 17, 13, 15, 22, 21, USE_VALUE];
const VOLUMES_TO_COMPARE = [19, USE_VALUE];

/** For each first parameter, in the order of the ids, what it may be compared with. */
const COMPARABLE = [
  PRICES_TO_COMPARE,
  PRICES_TO_COMPARE,
  PRICES_TO_COMPARE,
  VOLUMES_TO_COMPARE,
  VOLUMES_TO_COMPARE,
  VOLUMES_TO_COMPARE,
  VOLUMES_TO_COMPARE,
  [20, USE_VALUE],
  [USE_VALUE],
  [12, 14, 16, 18, 0, 1, 2, 17, 13, 15, 22, 21, USE_VALUE],
  [23, USE_VALUE],
  [USE_VALUE],
];

/** "parameter:comparable$comparable" records, joined by "|". */
export function SetAlertString(): string {
  return COMPARABLE.map(
    (others, id) => `${PARAMETERS[id]}:${others.map((other) => PARAMETERS[other]).join('$')}`,
  ).join('|');
}

export function GetAlertParamString(parameter: Id): string {
  return PARAMETERS[wholeNumber(parameter)] ?? '0';
}

export function GetAlertParamValue(name: string): number {
  return Math.max(0, PARAMETERS.indexOf(name));
}

export function GetOperatorString(operator: Id): string {
  return OPERATORS[wholeNumber(operator)] ?? '';
}

export function GetOperatorValue(symbol: string): number {
  return Math.max(0, OPERATORS.indexOf(symbol));
}

function wholeNumber(id: Id): number {
  return Number.parseInt(String(id), 10);
}

type ParameterKind = 'price' | 'quantity' | 'percentage' | 'other';

function kindOf(parameter: number): ParameterKind {
  if ([0, 1, 2, 9].includes(parameter)) return 'price';
  if ([7, 8, 11].includes(parameter)) return 'percentage';
  return [3, 4, 5, 6, 10].includes(parameter) ? 'quantity' : 'other';
}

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
  if (wholeNumber(parameter2) !== USE_VALUE) return compared + GetAlertParamString(parameter2);
  const value = numberOr(useValue, Number.NaN);
  switch (kindOf(wholeNumber(parameter1))) {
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
