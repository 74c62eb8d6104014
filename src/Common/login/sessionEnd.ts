import { device } from '../../device';
import { endLostFetches } from '../../device/fetchWithin';
import { confirm, tellNoAnswer } from '../alerts';
import { tellLasting } from '../attempt';
import { ofClient } from '../clientFields';
import { Constants } from '../constants';
import { Global } from '../Global';
import { leadingInteger } from '../numbers';
import { ScenaGlobal } from '../ScenaGlobal';
import { type CallTerms, callService, type ServiceOutcome } from '../service';
import { tagValues } from '../text';
import type { fn_User } from '../User';
import { logSession } from './auditLog';
import { logOff } from './logOff';
import {
  hasLoggedOut,
  markEnded,
  markLoggedOff,
  onLogOutElsewhere,
  takeBackLogOff,
  tellIfLost,
  tellLogOut,
} from './remembered';
import { resetSession } from './resetSession';
import { sessionParts } from './sessionParts';

/** The channel closes its sockets in this time; then nobody takes its requests any more. */
const SOCKETS_CLOSE_MS = 100;

/** One end is enough: what the server tells of it again, on each socket, changes nothing more. */
let isEnding = false;
/** The server has ended the session by itself: a logout need not wait for its answer. Nothing while none waits. */
let endWait: (() => void) | undefined;
/** What one has left open is the next one's to decide. */
let logOuts = 0;

const STILL_WAITS = 'Still waiting for the server to log you out.';

/** What the side menu offers. */
export function Logout(): void {
  if (endWait) Global.ToastMessage.showToastMessage(STILL_WAITS);
  else confirm('Are you sure you want to logout?', () => void SendLogOut('menu'));
}

/** By then an application that could be closed is gone. */
const CLOSES_MS = 1000;

/**
 * Answers the question whether to leave the application: the next start then logs the client in by itself. Browsers
 * and some phones close nothing: he has logged out there.
 */
export function leaveApplication(): void {
  if (ScenaGlobal.RootScope['IsLoggedIn']) {
    const client = Global.User;
    void SendLogOut('exit');
    ScenaGlobal.Timeout(() => {
      if (isEnding || Global.User !== client) void markLoggedOff(client);
    }, CLOSES_MS);
  }
  device.life.exit();
}

type LogOut = 'menu' | 'exit' | 'notice';

/** Some browsers break off the calls of a page that is loaded anew long before they tell it so. */
const GOES_MS = 3000;
/** Safari breaks them off a moment before it tells a page that it is left, and may show that page again. */
const LEAVES_MS = 500;
const MARKED_MS = 300;

/** Calls end without an answer when their page is left. It may be shown again as it was. */
const page = { isLeft: false, departures: 0, logOut: undefined as LogOut | undefined };

function watchPage(): void {
  device.life.onLeave(() => {
    page.isLeft = true;
    page.departures++;
    // loaded anew, it lets him in no more
    tellLogOut();
  });
  device.life.onReturn(() => {
    const { logOut } = page;
    Object.assign(page, { isLeft: false, logOut: undefined });
    endLostFetches();
    if (logOut) void SendLogOut(logOut);
    // nobody has told it what happened meanwhile
    else void leaveWithOthers();
  });
}

/** Without an answer the client stays logged in; an answer that the session has ended is as good as any. */
export async function SendLogOut(from: LogOut): Promise<void> {
  // his session may have ended before he has confirmed it; what stands on the device may be his other window's
  if (isEnding || Global.IsGuestUser) return;
  isEnding = true;
  const ended = new Promise<ServiceOutcome>((end) => {
    endWait = () => end({ outcome: 'expired' });
  });
  logOuts++;
  const { departures } = page;
  const client = Global.User;
  // the application may be closed before the answer comes
  let isKept = from === 'exit' ? undefined : markLoggedOff(client);
  ScenaGlobal.Progress.showLoader();
  // it is on the disk before the server hears of it; a disk that hangs keeps nobody logged in
  await Promise.race([isKept, pause(MARKED_MS)]);
  let answer = await Promise.race([logOff(client, from === 'notice'), ended]);
  if (isLost(answer)) answer = await Promise.race([ended, pause(LEAVES_MS).then(() => answer)]);
  endWait = undefined;
  if (isLost(answer)) {
    isEnding = false;
    if (page.isLeft) page.logOut = from;
    else if (page.departures !== departures) void SendLogOut(from);
    else stayLoggedIn(departures);
    return;
  }
  if (device.platform === 'browser') isKept ??= markLoggedOff(client);
  Global.pubsub.publish('SOCKETDISCONNECT');
  const isSaved = await (isKept ?? true);
  clearData({ isLogged: from !== 'notice', leaving: client });
  tellLasting('You have successfully logout!');
  tellIfLost(isSaved);
}

const pause = (ms: number) => new Promise((passed) => setTimeout(passed, ms));

const isLost = ({ outcome }: ServiceOutcome) => outcome !== 'reply' && outcome !== 'expired';

/** He is no longer marked as logged out, unless he may be: the server may have ended his session all the same. */
function stayLoggedIn(departures: number): void {
  ScenaGlobal.Progress.hideLoader();
  tellNoAnswer();
  const client = Global.User;
  const begun = logOuts;
  const hasStayed = () =>
    !isEnding && logOuts === begun && page.departures === departures && Global.User === client;
  setTimeout(async () => {
    if (!hasStayed()) return;
    const { outcome } = await askForSession();
    if (outcome === 'reply' && hasStayed()) void takeBackLogOff();
  }, GOES_MS);
}

interface End {
  isLogged?: boolean;
  /** Who has logged out himself. */
  leaving?: fn_User;
  /** The server tells no reason: the login screen says at least that the session has ended. */
  hasExpired?: boolean;
}

/** Ends on the login screen, which is built anew also when the client stands on it. */
function clearData({ isLogged = true, leaving, hasExpired = false }: End): void {
  isEnding = true;
  ScenaGlobal.Timeout(() => {
    isEnding = false;
    // an expired session may have been renewed while the server ended it
    if (leaving?.QCToken && leaving.QCToken !== leaving.leftToken) void logOff(leaving);
    resetSession(isLogged);
    // what his logout has stopped, he still reads at once
    if (leaving)
      ScenaGlobal.Timeout(() => {
        leaving.hasLoggedOut = true;
      }, 0);
    void ScenaGlobal.State.go('Main.Login', hasExpired ? { hasExpired } : {}, { reload: true });
  }, SOCKETS_CLOSE_MS);
}

const LOGGED_OUT_ELSEWHERE = 'You have logged out in another window. Your session here has ended.';

/**
 * His log-out in another window, which may know of an older session only. A page that slept hears of it late, and then of
 * his next login there a moment later.
 */
async function leaveWithOthers(): Promise<void> {
  await pause(MARKED_MS);
  const client = Global.User;
  if (isEnding || Global.IsGuestUser || !hasLoggedOut(client)) return;
  Global.pubsub.publish('SOCKETDISCONNECT');
  clearData({ leaving: client });
  tellLasting(LOGGED_OUT_ELSEWHERE);
}

/** Follows what ends a session from outside. The shell starts it once; the result ends it. */
export function watchSession(): () => void {
  watchPage();
  onLogOutElsewhere(() => void leaveWithOthers());
  const tokens = [
    Global.pubsub.subscribe('SESEXPRES', sessionExpired),
    Global.pubsub.subscribe('OLRES', (_topic, notification: Notification) => {
      const code = String(notification.MsgCode);
      if (code === Constants.C_S_MSGCODE_LOGOFF_RESPONSE) loggedOff(notification.MsgData);
      else if (code === String(Constants.C_V_MSGCODES_TRADE_RESPONSE)) sessionParts.forgetHoldings?.();
    }),
    Global.pubsub.subscribe('CheckSessionValidity', (_topic, reason) => void checkSession(reason)),
  ];
  return () => tokens.forEach((token) => void Global.pubsub.unsubscribe(token));
}

interface Notification {
  MsgCode: string | number;
  MsgData: unknown;
}

/** Why the server ends a session, and what the client reads. */
const LOG_OFF_MESSAGES: Record<number, string> = {
  [Constants.C_V_LOGOUT_ERRORCODE_FORCE_LOGOUT]: Constants.C_S_LOGOUT_ERRORCODE_FORCE_LOGOUT_MSG,
  [Constants.C_V_LOGOUT_ERRORCODE_UI_SHUTDOWN]: Constants.C_S_LOGOUT_ERRORMSG_UI_SHUTDOWN,
  [Constants.C_V_LOGOUT_ERRORCODE_24HR_TIMER]: Constants.C_S_LOGOUT_ERRORMSG_24HR_TIMER,
  [Constants.C_V_LOGOUT_ERRORCODE_MESSAGESIZE]: Constants.C_S_LOGOUT_ERRORMSG_MESSAGESIZE,
  [Constants.C_V_LOGOUT_ERRORCODE_EMPTY_SESSION]: Constants.C_S_LOGOUT_ERRORMSG_EMPTY_SESSION,
  [Constants.C_V_LOGOUT_ERRORCODE_FORCE_DISCONNECT_ADMIN]:
    Constants.C_S_LOGOUT_ERRORCODE_FORCE_DISCONNECT_MSG,
  [Constants.C_V_LOGOUT_ERRORCODE_FORCE_DISCONNECT_UI]: Constants.C_S_LOGOUT_ERRORCODE_FORCE_DISCONNECT_MSG,
  [Constants.C_V_LOGOUT_ERRORCODE_MULTIPLE_SOCKET]: Constants.C_S_LOGOUT_ERRORMSG_MULTIPLE_SOCKET,
  [Constants.C_V_LOGOUT_ERRORCODE_USER_NOT_LOGGEDIN]: Constants.C_S_LOGOUT_ERRORMSG_USER_NOT_LOGGEDIN,
};

function loggedOff(reason: unknown): void {
  const code = leadingInteger(reason) ?? 0;
  if (code === Constants.C_V_LOGOUT_ERRORCODE_IDLE || code in LOG_OFF_MESSAGES) endWait?.();
  if (isEnding || Global.IsGuestUser) return;
  const { UserId, GroupId } = Global.User;
  const version = `|ApplicationVersion${ScenaGlobal.ApplicationVersion ?? ''}`;
  logSession('Logout - User : ', UserId, GroupId, ` |Logout Code : ${code} ${version}`);
  if (code === Constants.C_V_LOGOUT_ERRORCODE_IDLE) {
    if (Global.isSessionExpired) return;
    Global.isSessionExpired = true;
    Global.User.QCToken = '';
    Global.pubsub.publish('SESEXPRES', 'true');
    return;
  }
  const message = LOG_OFF_MESSAGES[code];
  if (!message) return;
  if (code === Constants.C_V_LOGOUT_ERRORCODE_USER_NOT_LOGGEDIN && Global.AutoLoginFlag)
    void endUnlessExpired(message);
  else endWith(message);
}

function endWith(message: string): void {
  Global.isSessionExpired = false;
  diconnectOnLogOff();
  tellLasting(message);
}

/** Meanwhile prices stand still, and nobody tells him. */
const ANSWER_MS = 15_000;
/** A phone that wakes may change its network once more, which breaks off whatever is on its way. */
const ASKED_AGAIN_MS = [500, 2000];

/**
 * A connection that is made anew hears the same of an expired session as of one that was ended: the services know, and
 * the question itself announces the expiry.
 */
async function endUnlessExpired(message: string): Promise<void> {
  const { QCToken } = Global.User;
  const isOver = () => isEnding || Global.isSessionExpired || Global.User.QCToken !== QCToken;
  const late = performance.now() + ANSWER_MS;
  for (const ms of [0, ...ASKED_AGAIN_MS]) {
    if (ms > 0) await pause(ms);
    const limitMs = late - performance.now();
    if (isOver()) return;
    if (limitMs <= 0) break;
    const answer = await askForSession({ limitMs });
    if (answer.outcome === 'expired') return;
    if (!isLost(answer)) break;
  }
  if (!isOver()) endWith(message);
}

/**
 * A call may hear that the session has ended before the socket says why: who has logged in elsewhere would be thrown out
 * there by a new login here.
 */
const REASON_MS = 300;

/** A guest has no session: what expires then is an old one's late answer. */
function sessionExpired(): void {
  endWait?.();
  if (isEnding) return;
  if (Global.IsGuestUser) {
    Global.isSessionExpired = false;
    return;
  }
  // An idle session has lost its token. Each socket tells of its end, and the second takes the mark back.
  if (Global.User.QCToken === '') Global.isSessionExpired = true;
  // so has a socket whose own word comes next, and says more
  else if (!Global.isSessionExpired) return;
  else if (Global.interactiveSocketConnected) {
    const { QCToken } = Global.User;
    const look = () => {
      if (!Global.isSessionExpired || Global.User.QCToken !== QCToken) return;
      // a log-out may stay without an answer
      if (isEnding) setTimeout(look, REASON_MS);
      else endExpired();
    };
    setTimeout(look, REASON_MS);
    return;
  }
  endExpired();
}

function endExpired(): void {
  const { RootScope } = ScenaGlobal;
  RootScope['PrevLoggedInStatus'] = RootScope['IsLoggedIn'];
  RootScope['IsLoggedIn'] = Global.User.QCToken !== '';
  diconnectOnLogOff();
}

/** Back to the login screen, or straight into a new session where the client is logged in by himself. */
function diconnectOnLogOff(): void {
  Global.pubsub.publish('SOCKETDISCONNECT');
  const { isSessionExpired } = Global;
  if (!isSessionExpired) void markEnded(Global.User);
  if (!Global.AutoLoginFlag || !isSessionExpired) {
    clearData({ hasExpired: isSessionExpired });
    return;
  }
  const { UserId, GroupId } = Global.User;
  const version = ` |ApplicationVersion${ScenaGlobal.ApplicationVersion ?? ''}`;
  logSession('Session Expired', UserId, GroupId, version);
  sessionParts.closeChannel?.();
  Global.pubsub.publish('AUTOLOGIN');
}

/** Asks the server whether it still knows the session: if not, the call itself announces the end. */
export function askForSession(terms?: CallTerms): Promise<ServiceOutcome> {
  const { QCToken } = Global.User;
  const fields = tagValues(ofClient('userId', 'groupId', 'userCode', 'groupCode', 'template'));
  return callService(Global.URL_TESSVALWCF, 'CheckSession', `${fields}/${QCToken}`, terms);
}

async function checkSession(reason: unknown): Promise<void> {
  const answer = await askForSession();
  if (answer.outcome === 'reply' && reason !== 'ReconnectComplete')
    Global.pubsub.publish('CheckSessionComplete');
}
