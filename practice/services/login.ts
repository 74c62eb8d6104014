import { type Client, clientOf, clients } from '../clients';
import { writeFields } from '../fields';
import { givenName } from '../orders/words';
import { segmentList } from '../scrips';
import { clockTime, DAY_MS, dayMonthYear } from '../time';
import {
  type Account,
  type Call,
  type Reply,
  refusal,
  reply,
  type ServiceMethods,
  type Texts,
  type World,
  worldPart,
} from '../types';
import { orders } from './orders';

const TESSVAL = 'TessvalJSONWCF.svc';

const SESSION_ENDED: Partial<Reply> = { ResponseCode: '109' };

/** Every field ends with "|", the last one too. */
const status = (code: number, text: string) => reply(`70=${code}|19=${text}|`);

function login(call: Call): Reply {
  const { fields, world } = call;
  const client = clientOf(call);
  const isAutomatic = fields['autologin'] === 'true';
  if (!client || !(isAutomatic || world.password(fields['68']) === client.account.password))
    return status(10003, 'User id or password is wrong.');
  if (client.isLocked) return status(10005, 'Your account is locked.');
  const newPassword = world.password(fields['69']);
  if (client.hasExpired && !newPassword) return status(10007, 'Your password has expired.');
  const open = [...world.sessions].filter((session) => session.account === client.account);
  if (open.length > 0 && fields['5005'] !== '1') return status(10008, 'You are logged in elsewhere.');

  if (newPassword) {
    client.account.password = newPassword;
    client.hasExpired = false;
  }
  for (const session of open) world.endSession(session, 1);
  return reply(sessionText(call, client, newPassword ? 10006 : 10000));
}

function sessionText({ world, host }: Call, client: Client, code: number): string {
  const { account, lastLogin = world.now() - DAY_MS } = client;
  client.lastLogin = world.now();
  const segments = segmentList.map(({ segment }) => segment);
  const interactive = world.interactivePort;
  const broadcast = world.broadcastPort;
  const texts = {
    70: code,
    19: 'Welcome',
    4: world.startSession(account).token,
    5003: account.name,
    300: account.groupId,
    397: account.userCode,
    5004: account.groupCode,
    5015: 'TESSVALINT',
    5016: '10.5',
    5017: 'True',
    5018: 'True',
    5023: 'True',
    5008: host,
    5009: interactive,
    5091: interactive,
    5011: host,
    5012: broadcast,
    5092: broadcast,
    5046: 'ON',
    326: `${dayMonthYear(lastLogin)} ${clockTime(lastLogin).slice(0, 5)}`,
    424: '25029,25030',
    5020: '10.0.0.7',
    5030: client.vendor,
    10: lastOrderNumber(world, account),
    EA: segments.join('$'),
    LA: segments.join('$'),
    5038: '1$2',
    OEPRODUCT: segments.map((segment) => `${segment}:${productsOn(segment, world)}`).join(';'),
    1234: '2@MF$3@IPO',
    ...(world.productNames && { PRODUCTTYPENEWNAME: world.productNames }),
    486: '512:500$16:500',
    5093: '45$7$GTD1',
    5094: 'D:1$8',
    TSLAllowed: 3,
    mobile: '9800000001',
    email: `${account.userId.toLowerCase()}@example.com`,
    PAN: 'ABCDE1234F',
    POA: client.hasAttorney ? 'True' : 'False',
    5101: client.hasAutoHold ? 'ON' : 'OFF',
    5102: client.hasAutoHold ? 'True' : 'False',
  };
  return `${writeFields(texts)}|`;
}

/** A client's own numbers go on from session to session. */
function lastOrderNumber(world: World, account: Account): number {
  const own = orders(world).orders.filter((order) => order.account === account);
  return Math.max(0, ...own.map(({ clientNumber }) => Number(clientNumber)));
}

const CASH = 'DELIVERY$MARGIN$MTF$MARGINPLUS$BRACKET ORDER';
const PRODUCTS: Record<number, string | undefined> = {
  1: CASH,
  3: CASH,
  15: 'DELIVERY$MARGIN',
  17: 'DELIVERY$MARGIN',
  2: 'CARRYFORWARD$INTRADAY$MARGINPLUS$BRACKET ORDER',
  33: 'OFS',
};

/** By the names that the same answer gives them. */
function productsOn(segment: number, world: World): string {
  const products = (PRODUCTS[segment] ?? 'CARRYFORWARD$INTRADAY').split('$');
  return products.map((product) => givenName(product, world)).join('$');
}

/** The application reads the second and the third field. */
function changePassword({ fields, world, session }: Call): Reply {
  if (!session) return refusal('', SESSION_ENDED);
  const isRight = world.password(fields['68']) === session.account.password;
  const newPassword = world.password(fields['69']);
  if (isRight && newPassword) session.account.password = newPassword;
  return reply(
    isRight ? '64=271|70=10006|19=Password changed|' : '64=271|70=10003|19=The old password is wrong|',
  );
}

/** Level of the login, of transactions, of five functions, whether ciphers are on, and how long one lasts. */
function secondFactor(call: Call): Reply {
  const client = clientOf(call);
  if (!client) return refusal('Unknown client');
  const vendor = { ResponseObject: client.vendor };
  if (client.vendor === '4') return reply('1|0|0|0|0|0|0|1|0', vendor);
  return reply(client.vendor === '0' ? '0|0' : '1|0', vendor);
}

/** Each column lists the same part of all notices. */
function pendingNotices({ session, world }: Call): Reply {
  if (!session) return refusal('', SESSION_ENDED);
  const notices = clients(world).get(session.account.userId)?.notices ?? [];
  const column = (read: (notice: (typeof notices)[number]) => string) => notices.map(read).join('|');
  const row = {
    'Notice List': column((notice) => notice.text),
    'Notice ID List': column((notice) => notice.id),
    'Notice Title List': column((notice) => notice.title),
    ActionOnRejectList: column((notice) => (notice.logOffMessage ? '1' : '0')),
    CheckBoxLabelList: column((notice) => notice.checkBox ?? ''),
    LogOffMessageList: column((notice) => notice.logOffMessage ?? ''),
    ShowCheckBoxList: column((notice) => (notice.checkBox ? '1' : '0')),
  };
  return reply(JSON.stringify({ Table: [row] }));
}

function answerNotice({ session, world, fields }: Call): Reply {
  const client = session && clients(world).get(session.account.userId);
  if (!client) return refusal('', SESSION_ENDED);
  client.notices = client.notices.filter((notice) => notice.id !== fields['NoticeId']);
  return reply('');
}

function logOff({ session, world }: Call): Reply {
  if (!session) return refusal('', SESSION_ENDED);
  world.endSession(session);
  return reply('Logged off');
}

/** Later than a new connection for prices is turned away. */
const LATE_MS = 400;
const questions = worldPart(() => ({ ofEnded: 0 }));

/** Whether a client hears first here or there that his session has ended is chance: each time it is the other one. */
async function checkSession({ session, world }: Call): Promise<Reply> {
  if (session) return reply('');
  if (++questions(world).ofEnded % 2 === 1) await new Promise<void>((late) => world.after(LATE_MS, late));
  return refusal('', SESSION_ENDED);
}

const facilities = (): Reply => {
  const everything = segmentList.reduce((mask, { mapped }) => mask | mapped, 0);
  const names = ['MOBILE', 'TABLET', 'ALERT', 'POSCONV', 'HEATMAP', 'GREEKWATCH'];
  const rows = names.map((Type) => ({ Type, nBitValue: '1', nAllowedSegment: String(everything) }));
  return reply(JSON.stringify({ Table: rows }));
};

export const methods: ServiceMethods = {
  [`${TESSVAL}/Login`]: (call) => (call.fields['64'] === '271' ? changePassword(call) : login(call)),
  [`${TESSVAL}/LogOff`]: logOff,
  [`${TESSVAL}/CheckSession`]: checkSession,
  [`${TESSVAL}/LogloginRequest`]: () => reply(''),
  [`${TESSVAL}/GetPTNType`]: () => reply(JSON.stringify({ Table1: [{ nPTNTypeId: 1 }] })),
  [`${TESSVAL}/GetDynamicDateTime`]: ({ session }) => (session ? reply('0') : refusal('', SESSION_ENDED)),
  [`${TESSVAL}/GetClientFacilityTemplateDetailsForApp`]: facilities,

  [`${TESSVAL}/SetAuthenticationStatus`]: secondFactor,
  [`${TESSVAL}/AuthenticateUser`]: (call) =>
    clientOf(call)?.code === call.fields['5031'] ? reply('0|') : reply('1|The code is wrong.'),
  [`${TESSVAL}/GenerateCipher`]: () => reply('0|Enter the numbers at A5, C2 and F7||||3'),
  [`${TESSVAL}/GetCipherCoolingPeriod`]: () => reply('0|30|1'),
  [`${TESSVAL}/GenerateNewCipher`]: ({ fields, world }) =>
    reply(fields['5035'] ? `0|${dayMonthYear(world.now())}|10:00|||` : 'A new cipher has been sent to you.'),

  [`${TESSVAL}/GetAccepetdNoticeStatus`]: pendingNotices,
  [`${TESSVAL}/SaveNoticeStatusDetails`]: answerNotice,
};

export const configuration: Texts = {
  PASSWORD_LENGTH: '12',
  PTN_LENGTH: '4',
  CONST_FORCE_LOGOUT: 'ON',
  CONST_SECONDLEVEL_AUTH_STATUS: 'ON',
  CONST_SECONDLEVEL_EVERYTIME_AUTH_STATUS: 'OFF',
  SEONDLEVELAUTH_OTP_CAPTION: 'One-time code',
  AUTHENTICATE_BUTTON_CAPTION: 'Confirm',
  GENERATE_CIPHER_CAPTION: 'New cipher',
  ECIPHER_TERMS_CONDITIONS_FILE_FLAG: 'OFF',
  ADDENDUM_NOTICE_DISPLAY_FLAG: 'ON',
  DEFAULT_PROFILE_VALUE: 'NIFTY 50',
};

export const texts: Texts = {
  10001: 'The login is not possible at the moment.',
  TSVK3: 'Enter your user id',
  TSVK6: 'Enter your password',
  TSVK16: 'The two new passwords differ.',
  TSVK251: 'You are logged in on another device. Log out there first.',
  TSVK254: 'Repeat the new password',
  TSVK271: 'Enter a new password',
  TSVK280: 'Choose another password than the one you were given.',
  OTP5: 'Enter the code',
  A15: 'No more tries until %%DATE%%, %%TIME%%.',
};
