import type { ReplyHandler } from '../../Common/CommonMethods';
import { Global } from '../../Common/Global';
import type { MappedSegmentId, SegmentId } from '../../Common/segments';
import type { ServiceResponse } from '../../Common/service';
import type { Field } from '../../Common/text';
import { tagValues } from '../../Common/text';
import { ask, type FailureHandler } from '../asking';
import type { Entered } from '../order/orderDetails';

/**
 * A contract that is chosen by hand is found field by field: what the server lists for a symbol becomes the
 * choice of the next field. Each question belongs to its asker, and its reply is read by the operation of the
 * same family.
 */

/** Bound to the session by the token behind the "/". */
export function askForScrip(
  method: string,
  fields: readonly Field[],
  replied: ReplyHandler,
  failed?: FailureHandler,
): void {
  const request = tagValues([['template', Global.User.SITemplateId], ...fields]);
  void ask(Global.URL_TRADINGWCF, method, `${request}/${Global.User.QCToken}`, replied, failed);
}

const askAboutSymbol =
  (method: string) =>
  (
    _exchange: string,
    segmentId: Entered<SegmentId>,
    instrument: string,
    symbol: string,
    replied: ReplyHandler,
    failed?: FailureHandler,
  ): void =>
    askForScrip(method, symbolFields(segmentId, instrument, symbol), replied, failed);

export const askSeries = askAboutSymbol('LoadScripSeries');

/** As the server lists them, a series that it names twice included. */
export function FillSeries(reply: ServiceResponse): string[] {
  return records(reply);
}

export const askExpiries = askAboutSymbol('LoadScripExpDateNOptionType');

/** Each expiry date and each option type once, in the server's order. */
export function FillExpDateNOptionType(reply: ServiceResponse): { ED: string[]; OT: string[] } {
  const expiries = new Set<string>();
  const optionTypes = new Set<string>();
  for (const record of records(reply)) {
    const [expiry = '', optionType] = record.split('|');
    expiries.add(expiry);
    if (optionType !== undefined) optionTypes.add(optionType);
  }
  return { ED: [...expiries], OT: [...optionTypes] };
}

export function askStrikes(
  _exchange: string,
  segmentId: Entered<SegmentId>,
  instrument: string,
  symbol: string,
  expiry: string,
  replied: ReplyHandler,
  failed?: FailureHandler,
): void {
  const fields = [...symbolFields(segmentId, instrument, symbol), ['expiry', expiry] as const];
  askForScrip('LoadScripStrikePrice', fields, replied, failed);
}

export function FillStrikePrice(reply: ServiceResponse): string[] {
  return [...new Set(records(reply))];
}

/** Records of a scrip master hold symbol, option type and instrument in these fields. */
export function optionTypesIn(scrips: readonly string[], instrument: string, symbol: string): string[] {
  return scrips
    .map((scrip) => scrip.split('|'))
    .filter((fields) => fields[6] === instrument && fields[1] === symbol)
    .map((fields) => fields[2] ?? '');
}

/** Whether a share takes part in the pre-open sessions: "special pre-open flag|pre-open type". */
export function FetchSPOSStatusForMCXSXEQ(
  mappedSegmentId: Entered<MappedSegmentId>,
  token: Entered,
  replied: ReplyHandler,
  failed?: FailureHandler,
): void {
  const { SITemplateId, QCToken } = Global.User;
  const request = tagValues([
    ['template', SITemplateId],
    ['session', QCToken],
    ['mappedSegment', mappedSegmentId ?? ''],
    ['token', token ?? ''],
  ]);
  void ask(Global.URL_TRADINGWCF, 'GetSPOSStatusForMCXSXEQ', request, replied, failed);
}

export function symbolFields(segmentId: Entered<SegmentId>, instrument: string, symbol: string): Field[] {
  return [
    ['segment', segmentId ?? ''],
    ['instrument', instrument],
    ['symbol', symbol],
  ];
}

function records(reply: ServiceResponse): string[] {
  return reply.ResponseString.split('#');
}
