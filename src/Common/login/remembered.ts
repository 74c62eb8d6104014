import { device } from '../../device';
import { tellLasting } from '../attempt';
import { Constants } from '../constants';
import { byServers, daysBetween, formatDate, inIndia, isTimeKnown, readDate, timeTold } from '../dates';
import { Global } from '../Global';
import { ScenaGlobal } from '../ScenaGlobal';
import { dateToldAt } from '../storedList';
import type { fn_User } from '../User';

/** What the device keeps of a client, so that he need not type everything again. Never a password or a token. */
export interface AutoLoginDetails {
  userId: string;
  groupId: string;
  userCode: string;
  groupCode: string;
  /** The server's date at the last login. */
  lastUpdateTime: string;
  isLoggedOff: boolean;
  /** By the server, which may have ended his session for the sake of a login that is on its way. */
  isByServer?: boolean;
  /** He stands on the login screen, where nobody can log out, and others may use the device: no start lets him in. */
  needsPassword?: boolean;
  /** A new one for each login and log-out: another window may have written since. */
  login: string;
}

type Details = Partial<AutoLoginDetails>;

const KEY = Constants.C_S_AUTO_LOGIN_DETAILS;
const NOT_KEPT =
  'Your device could not save who is logged in, perhaps since its storage is full. The next start may open an account without a password: free some storage, then log in and log out again.';

/** His log-out, until his password takes it back: a page that ends before the disk has it takes nothing of it away. */
interface LoggedOut {
  userId: string;
  groupId: string;
  login: string;
}

const LOGGED_OUT = 'LoggedOut';
/** Who is out: his other windows hear of it, however late. Without an answer to his log-out he stays logged in. */
const ARE_OUT = 'AreOut';

/** The number of this page's login, and its moment on the device's clock. */
let ownLogin = '';
let loggedInAt = 0;
/** The number of this page's last log-out. */
let ownLogOut = '';
/** What stood there before it, which may fail. */
let marked: { login: string; before: Details } | undefined;
/** The record may still be that of the client before. */
let isForeign = false;

const newNumber = () => `${Date.now()}-${Math.random()}`;
const timeOf = (number = '') => Number.parseInt(number, 10);

const loggedOut = () => ScenaGlobal.LocalStorage.getObject<Partial<LoggedOut>>(LOGGED_OUT, {});
const areOut = () => ScenaGlobal.LocalStorage.getObject<readonly Partial<LoggedOut>[]>(ARE_OUT, []);

export const onLogOutElsewhere = (task: () => void): void => ScenaGlobal.LocalStorage.onChange(ARE_OUT, task);

export const hasLoggedOut = (client: fn_User): boolean => areOut().some((each) => isHis(each, client));

/** The session of this page ends, or the page itself: if he has logged out, he is out of all windows. */
export function tellLogOut(): void {
  const own = loggedOut();
  if (own.login === ownLogOut)
    ScenaGlobal.LocalStorage.setObject(ARE_OUT, [...areOut().filter(isOther(own)), own]);
}

function forgetLogOut(client: Partial<LoggedOut>): void {
  if (!isOther(client)(loggedOut())) ScenaGlobal.LocalStorage.remove(LOGGED_OUT);
  ScenaGlobal.LocalStorage.setObject(ARE_OUT, areOut().filter(isOther(client)));
}

const isOther =
  ({ userId, groupId }: Partial<LoggedOut>) =>
  (each: Partial<LoggedOut>): boolean =>
    each.userId !== userId || each.groupId !== groupId;

/** Since the login that the record tells of. */
function hasSinceLoggedOut(details: Details): boolean {
  const { userId, groupId, login } = loggedOut();
  const isHis = details.userId === userId && (details.groupId ?? '') === groupId;
  return isHis && !(timeOf(details.login) > timeOf(login));
}

/** False when he has logged out meanwhile, in whichever window: only his password takes that back. */
export async function rememberForAutomaticLogin(user: fn_User, isAutomatic = false): Promise<boolean> {
  ownLogin = newNumber();
  loggedInAt = Date.now();
  if (!isTimeKnown()) void timeTold.then(correctDay);
  const details = detailsOf(user, false, ownLogin);
  if (!isAutomatic) forgetLogOut(details);
  ScenaGlobal.WindowStorage.setObject(KEY, { userId: user.UserId, groupId: user.GroupId });
  let isOut = false;
  isForeign = !(await change((before) => {
    const isHisOwn =
      before !== undefined && ((before.isLoggedOff && !before.isByServer) || hasSinceLoggedOut(before));
    isOut = isAutomatic && isHisOwn && isHis(before, user);
    return isOut ? before : details;
  }));
  ScenaGlobal.LocalStorage.remove(KEY);
  if (isForeign && Global.AutoLoginFlag) tellLasting(NOT_KEPT);
  return !isOut;
}

const detailsOf = (user: fn_User, isLoggedOff: boolean, login: string): AutoLoginDetails => ({
  userId: user.UserId,
  groupId: user.GroupId,
  userCode: user.UserCode,
  groupCode: user.GroupCode,
  lastUpdateTime: serverDay(),
  isLoggedOff,
  login,
});

const change = (by: (before: Details | undefined) => Details | undefined) =>
  ScenaGlobal.DiskStorage.change<Details>(KEY, by);

/** Earlier versions kept it where it could be lost. */
export async function rememberedForAutomaticLogin(): Promise<Details | undefined> {
  const details = await ScenaGlobal.DiskStorage.read<Details>(KEY);
  if (details && !details.isLoggedOff && hasSinceLoggedOut(details)) return { ...details, isLoggedOff: true };
  const old = ScenaGlobal.LocalStorage.getObject<Details | null>(KEY, null);
  if (details || !old) return details;
  ScenaGlobal.LocalStorage.remove(KEY);
  await change((before) => before ?? old);
  return ScenaGlobal.DiskStorage.read<Details>(KEY);
}

/** Whether a start logs him in. */
export const opensFor = (details: Details): boolean =>
  !details.isLoggedOff && !details.needsPassword && isOfThisWindow(details);

/** A window that is loaded anew shows its own client or nobody: another one may have logged in beside it. */
function isOfThisWindow(details: Details): boolean {
  const own = ScenaGlobal.WindowStorage.getObject<Details | null>(KEY, null);
  return !own?.userId || (own.userId === details.userId && (own.groupId ?? '') === (details.groupId ?? ''));
}

export const isOfThisPage = ({ login }: Details): boolean => login === ownLogin;

export function isOfToday({ lastUpdateTime }: Details): boolean {
  const day = dayText(lastUpdateTime);
  return day !== '' && day === serverDay();
}

export const isDayKnown = (): boolean => serverDay() !== '';

/** The server tells its date once, and a phone may keep the application for days. Its day ends at India's midnight. */
function serverDay(): string {
  if (isTimeKnown()) return formatDate(inIndia(), 'dd-mm-yyyy');
  return dayText(Global.IBTServerTime, daysBetween(inIndia(dateToldAt), inIndia()));
}

/** Until a server has told its time, a clock that is hours wrong may give a login the day before or after. */
async function correctDay(): Promise<void> {
  const lastUpdateTime = formatDate(inIndia(byServers(loggedInAt)), 'dd-mm-yyyy');
  const correct = (details: Details): Details =>
    isOfThisPage(details) && !details.isLoggedOff ? { ...details, lastUpdateTime } : details;
  if (marked) marked.before = correct(marked.before);
  await change((details) => details && correct(details));
}

/** Servers write day, month and year with "-" or "/" between them. */
function dayText(date = '', daysLater = 0): string {
  const day = readDate(date.split(' ')[0]!.replaceAll('/', '-'));
  if (!day) return '';
  day.setDate(day.getDate() + daysLater);
  return formatDate(day, 'dd-mm-yyyy');
}

/** Another client may have logged in since, in a second window. */
export const isHis = (details: Details | undefined, { UserId, GroupId }: fn_User): boolean =>
  Boolean(details?.userId) && details?.userId === UserId && (details.groupId ?? '') === GroupId;

/**
 * His own log-out: no start logs him in by itself, whichever window he used last. Written also while the broker offers
 * no automatic login: he may switch it on later in the day. False when it could not be written.
 */
export function markLoggedOff(client: fn_User): Promise<boolean> {
  const login = newNumber();
  const { UserId: userId, GroupId: groupId } = client;
  ScenaGlobal.LocalStorage.setObject(LOGGED_OUT, { userId, groupId, login } satisfies LoggedOut);
  ownLogOut = login;
  return change((details) => {
    if (isForeign) return detailsOf(client, true, login);
    if (!details || !isHis(details, client)) return details;
    marked = { login, before: marked && details.login === marked.login ? marked.before : details };
    return { ...details, isLoggedOff: true, isByServer: false, login };
  });
}

/** He is still logged in, unless another window has written since. */
export async function takeBackLogOff(): Promise<void> {
  const taken = marked;
  const last = loggedOut();
  if (last.login === ownLogOut) forgetLogOut(last);
  await change((details) => (taken && details?.login === taken.login ? taken.before : details));
}

/** The server has logged him off here. In another window he may have logged in since, and go on. */
export async function markEnded(client: fn_User): Promise<void> {
  await change((details) =>
    details && isHis(details, client) && isOfThisPage(details) && !details.isLoggedOff
      ? { ...details, isLoggedOff: true, isByServer: true }
      : details,
  );
}

/** Until his next login, in whichever window: one that has come since `last` is left alone. A phone is his own. */
export async function requirePassword(last?: Details): Promise<void> {
  if (device.platform !== 'browser') return;
  const isKept = await change((details) =>
    details && isOfThisWindow(details) && (!last || details.login === last.login)
      ? { ...details, needsPassword: true }
      : details,
  );
  tellIfLost(isKept);
}

export function tellIfLost(isKept: boolean): void {
  if (!isKept && Global.AutoLoginFlag) tellLasting(NOT_KEPT);
}

/** Handler of `SaveLoginObject`. */
export function rememberUser(): void {
  const { UserId, GroupId } = Global.User;
  ScenaGlobal.LocalStorage.setObject(Constants.C_S_LOGIN_OBJECTNAME, { UserId, GroupId });
}

export function rememberedUserId(): string {
  return (
    ScenaGlobal.LocalStorage.getObject<{ UserId?: string }>(Constants.C_S_LOGIN_OBJECTNAME, {}).UserId ?? ''
  );
}
