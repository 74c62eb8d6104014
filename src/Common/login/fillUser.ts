import { logFailure } from '../failures';
import { Global } from '../Global';
import { fn_HashTable } from '../HashTable';
import { leadingInteger, readNumber } from '../numbers';
import { GetMappedMarketSegmentId } from '../segments';
import type { fn_User } from '../User';

/** The fields of a login reply by tag. What stands behind the last "|" is no field. */
export function readLoginReply(text: string): fn_HashTable<string> {
  const fields = new fn_HashTable<string>();
  for (const piece of text.trim().split('|').slice(0, -1)) {
    const [tag = '', value = ''] = piece.split('=');
    fields.Add(tag, value);
  }
  return fields;
}

type Reader<Value> = (text: string) => Value;
type Field = {
  [M in keyof fn_User]-?: readonly [tag: string | number, member: M, read: Reader<fn_User[M]>];
}[keyof fn_User];

const text = (value: string) => value;
const whole = (value: string) => leadingInteger(value) ?? 0;
const isTrue = (value: string) => value === 'True';

const FIELDS: readonly Field[] = [
  [5003, 'UserName', text],
  [300, 'GroupId', (value) => value.trim()],
  [397, 'UserCode', text],
  [107, 'AppSessionId', text],
  [70, 'AuthCode', text],
  [19, 'AuthMsg', text],
  [5004, 'GroupCode', text],
  [5006, 'UserProduct', text],
  [5007, 'LogonSuccessFlag', isTrue],
  ['EA', 'ExchangeAllowedVal', text],
  ['EA', 'ExchangeAllowedSegment', fn_GetExchangeAllowedCombination],
  ['LA', 'LoginAllowedVal', text],
  [5038, 'MarginPlusAllowedVal', text],
  ['BD', 'BrokerageDetails', text],
  [97, 'PwdExpiryDays', whole],
  [402, 'NSEEQParticipantID', text],
  [403, 'NSEDERVParticipantID', text],
  [404, 'BSEPartType', text],
  [5029, 'NSXParticipantID', text],
  [10, 'ClientOrderNumber', whole],
  [5008, 'QC_INTERACTIVE_IP_ADDRESS', text],
  [5010, 'QC_INTERACTIVE_PORT2', whole],
  [5011, 'QC_BROADCAST_IP_ADDRESS', text],
  [5014, 'QC_POLICY_PORT', whole],
  [5037, 'BROADCAST_POLICY_PORT', whole],
  [5044, 'SBSBINARY_IP_ADDRESS', text],
  [5045, 'SBSBINARY_PORT', whole],
  [5046, 'MULTIQC', text],
  [5015, 'SITemplateId', text],
  [5101, 'DPAutoHold', text],
  [5102, 'isDPMapped', isTrue],
  [5016, 'ManagerVersion', text],
  [5017, 'QuarnUser', isTrue],
  [5018, 'LoginThruQuarn', isTrue],
  [326, 'LastLoginTime', text],
  [5020, 'LastLoginIP', text],
  [5021, 'LastLoginMAC', text],
  [5019, 'ProductBitValue', whole],
  [5023, 'StreamingAllowed', isTrue],
  [5024, 'AdminSquareOffAllowed', text],
  [5027, 'ManagerIP', text],
  [5026, 'AllowedProducts', whole],
  [1234, 'AllowedProductsList', fn_GetAllowedProductsList],
  ['SIB_MAPPED', 'SIBMapped', text],
  [410, 'MaxSORID', whole],
  [5036, 'CRPAllowedString', text],
  ['OEPRODUCT', 'OEProductString', text],
  [486, 'MarketProtPercList', fn_GetMarketProtPercList],
  [57, 'IsNSEFAOCOLAllowed', isTrue],
  [5051, 'IsJumpBothLTPAndTrigPrice', isTrue],
  [5054, 'SSOEnabled', (value) => value === '1'],
  ['BANNED_SCRIP_POPUP', 'BannedScriptStatus', text],
];

const SECOND_FACTOR_FIELDS: readonly Field[] = [
  [5030, 'AuthVendorId', text],
  [5030, 'VendorId', text],
  ['-110', 'PTNType', text],
];

const NEWS_FIELDS: readonly Field[] = [
  [1, 'NewsVendorId', text],
  [424, 'NewsCategories', text],
];

/** An empty one says nothing. */
const PERSONAL_FIELDS: readonly Field[] = [
  ['mobile', 'mobile', text],
  ['email', 'email', text],
  ['TSLAllowed', 'TSLAllowed', text],
  ['PAN', 'PAN', text],
  ['POA', 'UserPOA', isTrue],
];

/** Takes over what the server says of the client; what a reply does not name stays as it was. */
export function fn_FillUser(reply: fn_HashTable<string>, user = Global.User): void {
  const settings = Global.dConfigMaster;
  const fill = ([tag, member, read]: Field) => {
    const value = reply.getItem(tag);
    if (value !== undefined) Object.assign(user, { [member]: read(value) });
  };
  FIELDS.forEach(fill);
  if (settings['CONST_SECONDLEVEL_AUTH_STATUS'] === 'ON') SECOND_FACTOR_FIELDS.forEach(fill);
  if (settings['CONST_NEWS_ALLOWED'] === 'ON' || settings['EBUZZ_MANUALRECOMMENDATION'] === 'ON')
    NEWS_FIELDS.forEach(fill);
  for (const field of PERSONAL_FIELDS) if (reply.getItem(field[0])) fill(field);

  const token = reply.getItem(4);
  if (token !== undefined) {
    user.QCToken = token;
    user.EncryptedQCToken = Global.CommonMethods.EncryptQCToken(token);
  }
  user.QC_INTERACTIVE_PORT = port(reply, 5009, 5091) ?? user.QC_INTERACTIVE_PORT;
  user.QC_BROADCAST_PORT = port(reply, 5012, 5092) ?? user.QC_BROADCAST_PORT;
  user.MCXSXEQDQPerc = leadingInteger(reply.getItem(5043)) ?? readNumber(settings['MCXSX_EQ_DQPERC']);
  user.MCXSXFAODQPerc = leadingInteger(reply.getItem(5047)) ?? readNumber(settings['MCXSX_FAO_DQPERC']);
  user.QuarnCategory = leadingInteger(reply.getItem(514)) ?? -1;
  if (user === Global.User && user.BannedScriptStatus === 'ON') Global.BannedScriptStatusFlag = true;
  takeServerTime(user, reply.getItem(5080));
}

/** With secure sockets the server listens elsewhere; one that names no such port has only the plain one. */
function port(reply: fn_HashTable<string>, plainTag: number, secureTag: number): number | undefined {
  const plain = reply.getItem(plainTag);
  if (plain === undefined) return undefined;
  const secure = Global.SecurePort.Protocol === 'wss' ? leadingInteger(reply.getItem(secureTag)) : undefined;
  return secure ?? whole(plain);
}

/** Year, month, day, hour, minute and second, joined by ",". */
function takeServerTime(user: fn_User, moment: string | undefined): void {
  if (moment === undefined) return;
  const [year, month, day, ...time] = moment.split(',');
  const date = new Date(Number(year), Number(month) - 1, Number(day), ...(time.map(Number) as [number]));
  if (Number.isNaN(date.getTime())) {
    logFailure('fn_FillUser', 'com_Login', `No server time: ${moment}`);
    return;
  }
  user.QuarnMgrDate = date;
  user.QuarnMgrTime = time.slice(0, 3).join(':');
}

/** The mask of mapped segments of a "$"-joined list of market segments. */
export function fn_GetExchangeAllowedCombination(segments: string): number {
  let mask = 0;
  for (const id of segments.split('$')) mask += GetMappedMarketSegmentId(leadingInteger(id) ?? 0, true);
  return mask;
}

/** Product code to value: "2@MF$3@IPO". Readers only ask whether a code is there. */
export function fn_GetAllowedProductsList(list: string): Record<string, string | undefined> {
  const products: Record<string, string | undefined> = {};
  if (list === '') return products;
  for (const piece of list.split('$')) {
    const [code = '', value] = piece.split('@');
    products[code] = value;
  }
  return products;
}

/** Mapped segment to the highest market protection, in hundredths of a percent: "512:500$16:300". */
export function fn_GetMarketProtPercList(list: string): fn_HashTable<string> {
  const caps = new fn_HashTable<string>();
  if (list === '') return caps;
  for (const piece of list.split('$')) {
    const [segment = '', cap = ''] = piece.split(':');
    caps.Add(segment, cap);
  }
  return caps;
}
