import { Constants } from '../Common/constants';
import { guarded } from '../Common/failures';
import { Global } from '../Common/Global';
import { leadingInteger } from '../Common/numbers';
import type { SegmentId } from '../Common/segments';
import { lotSegments } from '../Common/segmentTerms';
import { FindValue, TagTable } from './fields';
import { CONVERSION_ENDED, LOGGED_ON, ORDER_ACKNOWLEDGED, ORDER_ANSWERED } from './messageCodes';
import { notice, noticeText } from './notices';
import { GetErrorMsg, productWords } from './notificationWords';
import { changedPosition, nameOrder } from './orderNotification';
import type { fn_OrderEntryRequest } from './orderRequest';
import { scaledText } from './prices';
import { fn_NewsResponse, fn_OnlineResponse } from './records';
import { GetExchangeName } from './segments';
import { messageTime } from './times';

const fields = new TagTable();

/** The answer of a socket server to the log-on (102); empty when it refuses. */
export function ProcessLogonResponse(text: string, channelId: string): fn_OnlineResponse {
  fields.read(text);
  if (fields.has(70) && fields.value(70) === '') return new fn_OnlineResponse();
  const channel = Global.User.MULTIQC === 'ON' ? `${channelId} ` : '';
  const record = notice(` ${channel}${noticeText('TSVK98')}`);
  record.MsgCode = FindValue(text, 64);
  return record;
}

/** Where and when the client was last logged in, told after a log-on over HTTP. */
export function lastLoginNotice(): fn_OnlineResponse {
  const { LastLoginTime, LastLoginIP, LastLoginMAC, AuthMsg } = Global.User;
  const device = LastLoginMAC === '' ? '' : `, ${LastLoginMAC}`;
  const record = notice(
    `You last logged in at ${LastLoginTime} from IP: ${LastLoginIP}${device} >> ${AuthMsg}`,
  );
  record.MsgCode = LOGGED_ON;
  record.MsgTime = '';
  return record;
}

/** The trading service's answer to an order (121), accepted or not. */
export function HandleOrderResponse(text: string, order?: fn_OrderEntryRequest): fn_OnlineResponse {
  const record = new fn_OnlineResponse();
  record.MsgCode = ORDER_ANSWERED;
  record.MsgData = FindValue(text, 5022);
  record.MsgCategory = 'ACK';
  record.Request = order;
  return record;
}

const REQUESTS: Record<string, string | undefined> = { '1': 'New', '2': 'Modify', '3': 'Cancel' };

/** The gateway has passed an order on, or not (123, 423). */
export function ProcessOrderAck(text: string): fn_OnlineResponse | undefined {
  return guarded('ProcessOrderAck', 'QCParser', undefined, () => {
    fields.read(text);
    const record = new fn_OnlineResponse();
    record.MsgCode = ORDER_ACKNOWLEDGED;
    record.MsgCategory = 'ACK';
    record.MsgTime = timeOf(fields);
    const request = REQUESTS[fields.value(22)];
    const orderNumber = fields.value(28);
    const reference = orderNumber === '' ? '' : ` Ref no ${orderNumber}`;
    const error = fields.value(19);
    record.isRefusal = error !== '';
    record.Reason = error;
    nameOrder(record, fields);
    const outcome = error === '' ? 'GATEWAY XMITTED' : `Gateway Error:${error}`;
    if (request) record.MsgData = `${request} Order Ack ${record.MsgTime}${reference} ${outcome}`;
    return record;
  });
}

const CONVERTED_IN_LOTS: ReadonlySet<number> = new Set(lotSegments('conversions'));

const OPTION_CURRENCY: ReadonlySet<number> = new Set([
  Constants.C_V_MSX_DERIVATIVES,
  Constants.C_V_NSX_DERIVATIVES,
  Constants.C_V_BSECDX_DERIVATIVES,
]);

/** The outcome of a position conversion (251, 252). */
export function ProcessPosConvResp(text: string): fn_OnlineResponse {
  const record = new fn_OnlineResponse();
  guarded('ProcessPosConvResp', 'QCParser', undefined, () => {
    fields.read(text);
    const time = timeOf(fields);
    record.MsgData = conversionText();
    record.MsgCode = fields.value(64);
    record.MsgTime = time;
    record.MsgCategory = 'ACK';
    record.Token = fields.keptValue(7).trim();
    record.Position = changedPosition(fields);
    record.Quantity = fields.whole(12) || 0;
    record.isRefusal = CONVERSION_REFUSED.includes(fields.value(20));
    if (record.isRefusal) record.MsgData ||= ' Position Conversion Rejected';
  });
  return record;
}

const CONVERSION_REFUSED = ['9', '10'];

function conversionText(): string {
  const segment = fields.whole(1);
  switch (fields.value(20)) {
    case '3':
      return ' Position Conversion: OMS XMITTED';
    case '5':
    case '22': {
      const unit = CONVERTED_IN_LOTS.has(segment) ? 'Lot' : 'Quantity';
      const product = fields.value(64) === CONVERSION_ENDED ? productWords(fields.value(368), segment) : '';
      return ` Position Converted: ${convertedScrip(segment)} ${unit} = ${fields.value(12)} converted to ${product}`;
    }
    case '9':
    case '10': {
      const reason = GetErrorMsg(fields.value(19));
      const token = fields.value(7);
      if (reason === '') return '';
      if (token.trim() === '') return ` Position Conversion Rejected: ${reason}`;
      return ` Position Conversion Rejected for ${convertedScrip(segment)} ${token} ${reason}`;
    }
    default:
      return '';
  }
}

function convertedScrip(segment: SegmentId): string {
  const unlessXX = (value: string) => (value === 'XX' ? '' : value);
  const instrument = fields.has(43) ? fields.value(43) || 'EQUITIES' : '';
  const expires = segment !== Constants.C_V_MSX_CASH && instrument !== 'COMDTY';
  return [
    GetExchangeName(segment),
    instrument,
    fields.value(31),
    unlessXX(fields.value(32)),
    expires ? fields.value(33).toUpperCase() : '',
    convertedStrike(segment),
    unlessXX(fields.value(35)),
  ].join(' ');
}

function convertedStrike(segment: SegmentId): string {
  const strike = fields.number(34);
  if (!(strike > 0)) return '';
  return OPTION_CURRENCY.has(segment)
    ? scaledText(strike, fields.whole(399) || 100, 4)
    : scaledText(strike, 100, 2);
}

/** A message of the broker, or a price alert that has been hit (907). */
export function ProcessAlerts(text: string): fn_OnlineResponse {
  const record = new fn_OnlineResponse();
  guarded('ProcessAlerts', 'QCParser', undefined, () => {
    fields.read(text);
    if (GetErrorMsg(fields.value(451)) === '33') return;
    const time = timeOf(fields);
    const subject = GetErrorMsg(fields.value(325));
    const isScripAlert = subject.toUpperCase() === 'NESPERALERT';
    const field = isScripAlert ? fields.wholeField(19) : fields.value(19);
    const message = bars(GetErrorMsg(field)).replaceAll('@^', '=');
    record.MsgCode = fields.value(64);
    record.MsgTime = time;
    record.OrderSide = 'ALERT';
    if (!isScripAlert) {
      record.MsgData = `Subject: ${bars(subject)}\r\nMessage: ${message}`;
      record.MsgCategory = 'ALERTBKR';
      return;
    }
    const [condition = '', mode, predefinedId = ''] = message.split('@');
    record.MsgData = condition;
    record.MsgCategory = 'ALERT';
    record.SubMsgCategory = 'SCRIPALERT';
    record.AlertMode = leadingInteger(mode) ?? 0;
    record.AlertSubject = message;
    record.AlertTriggerCondition = predefinedId;
  });
  return record;
}

function bars(text: string): string {
  return text.replaceAll('/~^', '|');
}

/** A news flash (301) of the client's own vendors and categories; others are none of the client's. */
export function ProcessNewsResponse(text: string): fn_NewsResponse | undefined {
  const { NewsVendorId, NewsCategories } = Global.User;
  if (NewsVendorId === '' || NewsCategories === '') return undefined;
  const record = new fn_NewsResponse();
  record.Active = FindValue(text, 427);
  record.VendorCodes = FindValue(text, 1).split(',');
  record.Categories = FindValue(text, 424).split(',');
  if (record.Active === 'N') return undefined;
  if (!shareOne(NewsVendorId, record.VendorCodes) || !shareOne(NewsCategories, record.Categories))
    return undefined;
  record.NewsId = FindValue(text, 421);
  record.OldToken = FindValue(text, 422);
  record.ISINs = FindValue(text, 426).split(',');
  record.Headline = FindValue(text, 429);
  record.Type = FindValue(text, 431);
  record.Mode = FindValue(text, 432);
  record.MsgCategory = 'NEWS';
  return record;
}

function shareOne(list: string, items: string[]): boolean {
  return list.split(',').some((item) => items.includes(item));
}

function timeOf(message: TagTable): string {
  const stamp = message.value(66);
  return stamp === '' ? '' : messageTime(stamp);
}
