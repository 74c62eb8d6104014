import type { ReplyHandler } from '../../Common/CommonMethods';
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import type { Field } from '../../Common/text';
import { tagValues } from '../../Common/text';
import { ConvertToRe, ConvertToReWithPrice } from './prices';
import type { Id } from './scrip';
import type { MappedSegmentId, SegmentId } from './segments';

/**
 * Raw fields of server replies as scrip records show them. What does not apply to a contract is "NA".
 * The segment is the mapped id, as number or text.
 */
const COMBINED_CASH = Constants.C_V_COMBINED_CASH;
const NSEL_DERIVATIVES = Constants.C_V_MAPPED_NSEL_DERIVATIVES;
const NSEL_SPOT = Constants.C_V_MAPPED_NSEL_SPOT;
const MSE_CASH = Constants.C_V_MAPPED_MSX_CASH;
const MSE_CURRENCY = Constants.C_V_MAPPED_MSX_DERIVATIVES;
const NSE_CURRENCY = Constants.C_V_MAPPED_NSX_DERIVATIVES;
const MSE_EQUITY_DERIVATIVES = Constants.C_V_MAPPED_MSX_FAO;
const DSE_CASH = Constants.C_V_MAPPED_DSE_CASH;
const BFX_DERIVATIVES = Constants.C_V_MAPPED_BFX_DERIVATIVES;
const BSE_CURRENCY = Constants.C_V_MAPPED_BSECDX_DERIVATIVES;

export function GetInstrName(instrument: string, mappedSegmentId?: MappedSegmentId | string): string {
  if (instrument === '') return 'EQUITIES';
  const segment = Number(mappedSegmentId);
  const name = instrument.trim();
  if (name === 'COM') return segment === NSEL_SPOT ? 'COM' : 'SPOT';
  if (segment === MSE_CASH || segment === DSE_CASH) return 'EQUITIES';
  return name.toUpperCase();
}

export function GetSeries(series: string | undefined, mappedSegmentId?: MappedSegmentId | string): string {
  const segment = Number(mappedSegmentId);
  if (segment === NSEL_SPOT || segment === Constants.C_V_NSEL_SPOT) return 'EQ';
  const name = series?.trim();
  if (!series || name === 'XX') return 'NA';
  return segment === COMBINED_CASH ? '' : (name ?? '');
}

export function GetExpiryDate(
  expiry: string | undefined,
  mappedSegmentId?: MappedSegmentId | string,
  instrument = '',
): string {
  if (!expiry) return 'NA';
  const date = expiry.trim();
  // the ways in which servers write "none"
  if (date === '0' || date === '01Jan1980' || expiry.toUpperCase().replace(' ', '') === '01JAN2020')
    return 'NA';
  const segment = Number(mappedSegmentId);
  if (segment === NSEL_DERIVATIVES && instrument.trim() !== 'FUTCOM') return 'NA';
  if (segment === MSE_CASH || segment === DSE_CASH) return 'NA';
  return date.toUpperCase();
}

export function GetStrikePrice(
  strike: string,
  mappedSegmentId?: MappedSegmentId | string,
  instrument?: string,
  decimalLocator?: Id,
): string {
  const amount = strike.trim();
  if (strike === '' || strike === 'NA' || amount === '-1' || amount === '0' || amount === '0.00') return 'NA';
  if (amount.includes('.')) return strike;
  const segment = Number(mappedSegmentId);
  const isCurrencyOption = instrument === 'OPTCUR';
  if (segment === MSE_CURRENCY && isCurrencyOption) return ConvertToRe(amount, segment, '10000');
  const usesLocator =
    segment === BFX_DERIVATIVES ||
    segment === MSE_EQUITY_DERIVATIVES ||
    (isCurrencyOption && (segment === NSE_CURRENCY || segment === BSE_CURRENCY));
  return usesLocator ? ConvertToRe(amount, segment, decimalLocator) : ConvertToReWithPrice(amount);
}

export function GetOptionType(
  optionType: string | undefined,
  _mappedSegmentId?: MappedSegmentId | string,
): string {
  const name = optionType?.trim();
  return !optionType || name === 'XX' ? 'NA' : (name ?? '');
}

/** Asks for the expiry dates and option types of a symbol: "expiry|option type" records joined by "#". */
export function GetExpiryDatesAndoptionType(
  segmentId: SegmentId | string,
  instrument: string,
  symbol: string,
  replied: ReplyHandler,
): void {
  askAboutSymbol('LoadScripExpDateNOptionTypeForApp', replied, [
    ['segment', segmentId],
    ['instrument', instrument],
    ['symbol', symbol],
  ]);
}

/** Asks for the strike prices of a symbol and expiry, joined by "#". */
export function GetStrikePriceForSymbol(
  segmentId: SegmentId | string,
  instrument: string,
  symbol: string,
  expiry: string,
  replied: ReplyHandler,
): void {
  askAboutSymbol('LoadScripStrikePriceForApp', replied, [
    ['segment', segmentId],
    ['instrument', instrument],
    ['symbol', symbol],
    ['expiry', expiry],
  ]);
}

function askAboutSymbol(method: string, replied: ReplyHandler, fields: Field[]): void {
  const request = tagValues([['template', Global.User.SITemplateId], ...fields]);
  Global.CommonMethods.AjaxCall(Global.URL_TRADINGWCF, method, request, replied);
}
