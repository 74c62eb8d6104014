import { device, type OutsideAnswer } from '../device';
import { fetchWithin } from '../device/fetchWithin';
import { atReturn } from './atSessionEnd';
import { logFailure } from './failures';
import { Global } from './Global';
import { ScenaGlobal } from './ScenaGlobal';
import { isSendable } from './text';
import type { fn_User } from './User';

/** The reply of every method of the broker's JSON services. */
export interface ServiceResponse {
  ResponseStatus: boolean;
  ResponseString: string;
  ResponseCode?: string | number | null;
  ResponseDictionary?: KeyValue[] | null;
  ResponseDictList?: KeyValue[][] | null;
  ResponseObject?: string | null;
  ByteData?: number[] | null;
  /** Refusal texts that a few methods add. */
  Messages?: string[] | null;
  TotalRecords?: number | null;
}

export interface KeyValue {
  Key: string;
  Value: string;
}

/**
 * How a call ended. The client who waits for one sees exactly one of these, after 45 seconds at the latest; of what
 * goes by `callApart` when his phone has given up.
 */
export type ServiceOutcome =
  | { outcome: 'reply'; reply: ServiceResponse }
  /** Neither "offline" nor "unsendable" has left the device: such a request holds a value that would change it. */
  | { outcome: 'expired' | 'offline' | 'failed' | 'unsendable' };

const TIME_OUT_MS = 45_000;

/**
 * Who gets the answer when the session in which it was asked for has ended meanwhile. "session": nobody. "client":
 * he himself, and not before he is back if another one has logged in, or he has logged out. "leaver": the same, but on the
 * login screen he still needs it. "device": whoever is there.
 */
type Owner = 'session' | 'client' | 'leaver' | 'device';

export interface CallTerms {
  owner?: Owner;
  limitMs?: number;
  /** It must arrive once. */
  isApart?: boolean;
  /** What was confirmed before a phone slept must not leave when it wakes. */
  countsSleep?: boolean;
}

/**
 * Posts one request to a service of the broker. The text may end in "/" and the session token: the call
 * is then bound to the session, and the encrypted token travels in the token's place.
 *
 * The promise never rejects. The answer belongs to the client who has asked: for anybody else it stays open, and
 * nothing behind the `await` runs. A mark that outlives a session and waits for a call needs `atSessionEnd`.
 */
export function callService(
  serviceUrl: string,
  method: string,
  requestText = '',
  { owner = 'session', ...terms }: CallTerms = {},
): Promise<ServiceOutcome> {
  return forOwner(owner, send(serviceUrl, method, requestText, terms));
}

/** What the device needs, or a login: it ends whoever is logged in by then. */
export const callForDevice = (
  serviceUrl: string,
  method: string,
  requestText?: string,
): Promise<ServiceOutcome> => callService(serviceUrl, method, requestText, { owner: 'device' });

/** For what moves money or shares and has no number by which the server would know a copy, which browsers may send. */
export const callApart = (
  serviceUrl: string,
  method: string,
  requestText: string,
  owner: 'client' | 'leaver' = 'client',
): Promise<ServiceOutcome> => callService(serviceUrl, method, requestText, { owner, isApart: true });

/** The reply, where only that counts. */
export async function replyOf(call: Promise<ServiceOutcome>): Promise<ServiceResponse | undefined> {
  const result = await call;
  return result.outcome === 'reply' ? result.reply : undefined;
}

/** For the one kind of request whose text is JSON and must not be split. */
export function callServiceWithJson(
  serviceUrl: string,
  method: string,
  jsonText: string,
): Promise<ServiceOutcome> {
  const body = { strRequest: jsonText, strQCToken: Global.User.EncryptedQCToken, EncQCToken: 'true' };
  return forOwner('session', post(serviceUrl + method, body));
}

/** He may have logged in again meanwhile. Whoever is still on his way in, without the second factor, is not he. */
export const isHere = (client: fn_User): boolean => {
  const { User, IsGuestUser } = Global;
  const isNamed = User.UserId === client.UserId && User.GroupId === client.GroupId;
  return User === client || (isNamed && !IsGuestUser);
};

/**
 * Whether who stands before the screen may read what became of this client's doings: he, or nobody yet. After his own
 * logout anybody may stand there, and it waits until he is back.
 */
export const mayRead = (client: fn_User): boolean =>
  isHere(client) || (Global.User.UserId === '' && !client.hasLoggedOut);

/** Guests have nothing of their own. A renewed session goes on with the record of the client. */
function forOwner(owner: Owner, call: Promise<ServiceOutcome>): Promise<ServiceOutcome> {
  const client = Global.User;
  if (client.QCToken === '' || owner === 'device') return call;
  const isHis = () =>
    client === Global.User ||
    (owner === 'client' && mayRead(client)) ||
    (owner === 'leaver' && (isHere(client) || Global.User.UserId === ''));
  return new Promise((answer) => {
    void call.then(async (outcome) => {
      if (owner !== 'session' && !isHis()) await atReturn(() => isHere(client));
      if (isHis()) answer(outcome);
    });
  });
}

async function send(
  serviceUrl: string,
  method: string,
  requestText: string,
  terms: Omit<CallTerms, 'owner'>,
): Promise<ServiceOutcome> {
  if (!isSendable(requestText)) {
    logFailure(method, 'callService', 'A value holds what separates the fields of the request');
    return { outcome: 'unsendable' };
  }
  const body = envelope(method, Global.CommonMethods.Encrypt(requestText));
  return post(serviceUrl + method, body, terms);
}

function envelope(method: string, requestText: string): Record<string, string> {
  const slash = requestText.indexOf('/');
  if (slash < 0) return { strRequest: requestText };
  const body: Record<string, string> = {
    strRequest: requestText.slice(0, slash),
    strQCToken: Global.User.EncryptedQCToken,
    EncQCToken: 'true',
  };
  if (method === 'ProcessCommRequest') return body;
  const preferences = Global.User.GeneralPrefDetails?.[0];
  if (preferences) body['isThouSepReq'] = String(preferences['nUseThousandSep']);
  body['isDetailsReq'] = 'true';
  return body;
}

async function post(
  address: string,
  body: Record<string, string>,
  { limitMs = TIME_OUT_MS, isApart = false, countsSleep }: Omit<CallTerms, 'owner'> = {},
): Promise<ServiceOutcome> {
  if (isPhone() && !ScenaGlobal.isNetworkAvailable) return { outcome: 'offline' };
  const { QCToken } = Global.User;
  const text = JSON.stringify(body);
  try {
    const answer = await (isApart && device.postOnce
      ? device.postOnce(address, limitMs, text)
      : fetchAnswer(address, limitMs, text, isApart, countsSleep));
    const reply = answer?.content as ServiceResponse | null | undefined;
    if (answer?.status !== 200 || !reply || typeof reply !== 'object') return { outcome: 'failed' };
    // An empty text comes as null from some methods.
    reply.ResponseString ??= '';
    if (!endsSession(reply)) return { outcome: 'reply', reply: Global.CommonMethods.fn_Decrypt(reply) };
    // The next login may have been quicker than this answer.
    if (Global.User.QCToken === QCToken) announceExpiry();
    return { outcome: 'expired' };
  } catch {
    return { outcome: 'failed' };
  }
}

function fetchAnswer(
  address: string,
  limitMs: number,
  body: string,
  isApart: boolean,
  countsSleep?: boolean,
): Promise<OutsideAnswer> {
  const request: RequestInit = {
    method: 'POST',
    headers: { 'Content-Type': 'application/json; charset=utf-8' },
    body,
    // browsers keep connections for such requests apart from all others: the first one finds none that lies idle
    ...(isApart && { credentials: 'omit' }),
  };
  const read = async (answer: Response) => ({ status: answer.status, content: await answer.json() });
  return fetchWithin(address, limitMs, request, read, countsSleep);
}

function isPhone(): boolean {
  return ScenaGlobal.DevicePlatform === 'Android' || ScenaGlobal.DevicePlatform === 'iOS';
}

function endsSession(reply: ServiceResponse): boolean {
  const code = String(reply.ResponseCode);
  return (
    code === Global.Constants.C_S_MSGCODE_LOGOFF_RESPONSE ||
    code === Global.Constants.C_V_MSGCODES_SSO_TOKEN_NOT_FOUND
  );
}

/** The end of a session is made known once, however many calls it meets. */
function announceExpiry(): void {
  if (Global.isSessionExpired) return;
  Global.isSessionExpired = true;
  Global.pubsub.publish('SESEXPRES', 'true');
}
