import { Constants } from '../../Common/constants';
import { leadingInteger, numberOr } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import { FormatNumber } from './prices';
import type { Id } from './scrip';
import { GetExchangeName } from './segments';
import { dayOf, LONG_DAY, NONE, type ServerRecord, textOf } from './serverRecord';

export interface SecurityInfo {
  SecurityName: string;
  Token: string;
  Instrument: string;
  ISIN: string;
  MarketLot: string;
  PriceTick: string;
  IssuedCapital: string;
  FaceValue: string;
  QtyFreeze: string;
  Margin: string;
  Multiplier: string;
  PreOpen: string;
  SPOS: string;
  CallAuction: string;
  StartDate: string;
  EndDate: string;
  ExDate: string;
  Purpose: string;
}

/**
 * Adds what the security panel shows to the reply's own record. Once a record: `SPOS` is replaced in place.
 */
export function GetSecurityInfo<T extends ServerRecord>(
  record: T,
  segmentId: SegmentId,
  dateMask = LONG_DAY,
): T & SecurityInfo {
  const text = (name: string) => textOf(record, name);
  const hundredths = (name: string, unit = '') => {
    const whole = leadingInteger(record[name]);
    return whole === undefined ? '' : (whole / 100).toFixed(2) + unit;
  };
  const isSpecialSession = text('SPOSTYPE').trim() === '12';
  const closureDay = (name: string) =>
    GetExchangeName(segmentId) === Constants.C_S_NSEL_EXCHANGE_TEXT
      ? ''
      : dayOf(record, name, NONE, dateMask);
  return Object.assign(record, {
    SecurityName: text('sSecurityDesc'),
    Token: text('nToken'),
    Instrument: text('nInstrumentType'),
    ISIN: text('sISINCode'),
    MarketLot: text('nRegularLot'),
    PriceTick: text('nPriceTick') === '' ? '' : (Number(record['nPriceTick']) / 100).toFixed(2),
    IssuedCapital: FormatNumber(numberOr(record['nIssuedCapital'], Number.NaN), 2),
    FaceValue: hundredths('nFaceValue'),
    QtyFreeze: hundredths('nFreezePercent', '%'),
    Margin: hundredths('nMarginMultiplier', '%'),
    Multiplier: text('nIntrinsicValue'),
    PreOpen: text('nNormal_SecurityStatus'),
    SPOS: text('SPOS').trim() === '12' && isSpecialSession ? 'Yes' : 'No',
    CallAuction: text('nPriceQuotFactor').trim() === '5' || isSpecialSession ? 'YES' : 'No',
    StartDate: closureDay('nBookClosureStartDate'),
    EndDate: closureDay('nBookClosureEndDate'),
    ExDate: dayOf(record, 'nExDate', NONE, dateMask),
    Purpose: segmentId === Constants.C_V_MSX_CASH ? '' : text('sRemarks'),
  });
}

const CASH_SEGMENTS: ReadonlySet<SegmentId> = new Set([
  Constants.C_V_NSE_CASH,
  Constants.C_V_BSE_CASH,
  Constants.C_V_MSX_CASH,
  Constants.C_V_DSE_CASH,
  Constants.C_V_OFS_IPO_BONDS,
]);

/** Shares have a 52-week high and low, contracts one of their lifetime. */
const range = (segmentId: Id<SegmentId>) => (CASH_SEGMENTS.has(Number(segmentId)) ? '52W' : 'LT');

export function GetLifeTimeHighCaption(segmentId: Id<SegmentId>): string {
  return `${range(segmentId)} H`;
}

export function GetLifeTimeLowCaption(segmentId: Id<SegmentId>): string {
  return `${range(segmentId)} L`;
}
