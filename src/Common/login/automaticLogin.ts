import { device } from '../../device';
import { confirm } from '../alerts';
import { atSessionEnd } from '../atSessionEnd';
import { Attempt, tellLasting } from '../attempt';
import { logFailure } from '../failures';
import { Global } from '../Global';
import { ScenaGlobal } from '../ScenaGlobal';
import { settings } from '../settings';
import { soon } from '../soon';
import { loadModuleVersions } from '../storedList';
import type { fn_User } from '../User';
import { logSession } from './auditLog';
import { openGuestStart } from './guestStart';
import { fn_LoginModel, type LoginEnding, tellEnding } from './LoginModel';
import {
  type AutoLoginDetails,
  isDayKnown,
  isHis,
  isOfThisPage,
  isOfToday,
  opensFor,
  rememberedForAutomaticLogin,
  requirePassword,
} from './remembered';
import { resetSession } from './resetSession';

/** Nobody waits longer than this behind the closed screen before he may try again, or log in by hand. */
const LONGEST_WAIT_MS = 14_000;
/** Who tries again may be in at once: a server that is slow has often begun to answer. Each time it gets twice as long. */
const LAST_WAIT_MS = 5000;
let lastWait = LAST_WAIT_MS;

/** A broker that ends each new session at once would have every client log in without end. */
const MOST_RENEWALS = 5;
const RENEWALS_COUNT_MS = 5 * 60_000;
/** Before each of them. The login has to fit into the rest of his wait. */
const PAUSES_MS = [0, 4000, 8000];
const ENDED_TOO_OFTEN = 'The server has ended your session again and again. Please log in.';
const NO_ANSWER = 'No answer from the server: you are not logged in. Try again?';
const ELSEWHERE = 'You have logged in in another window. Your session here has ended.';

/** When sessions were renewed since the client's own login. */
let renewals: number[] = [];
atSessionEnd(() => {
  lastWait = LAST_WAIT_MS;
  if (!Global.isSessionExpired) renewals = [];
});

/**
 * Handler of `AUTOLOGIN`: at the start, and when a session has expired, the client of the same day is
 * logged in without his password. Whoever is not, stands where the application starts for guests.
 */
export async function loginAutomatically(): Promise<void> {
  try {
    await logInClientOfToday();
  } catch (error) {
    logFailure('PUBSUB AUTOLOGIN', 'com_Login', error);
    if (await goesOn()) void Global.pubsub.publish('AUTOLOGIN');
    else await logInByHand();
  }
}

async function logInClientOfToday(): Promise<void> {
  const client = Global.User;
  const details = await rememberedForAutomaticLogin();
  if (client !== Global.User) return;
  const isRenewal = Global.isSessionExpired;
  if (isRenewal && !(await isStillHis(details, client))) return;
  if (!Global.AutoLoginFlag || !details || !(isRenewal || opensFor(details))) return letNobodyIn();
  if (isDayKnown() && !isOfToday(details)) return letNobodyIn();
  showConnecting();
  const late = noAnswerAfter(LONGEST_WAIT_MS);
  if (isRenewal && !(await mayRenew(client))) return;
  const isBack = whileUnseen();
  if (isBack) {
    await isBack;
    return client === Global.User ? logInClientOfToday() : undefined;
  }
  const attempt = logIn(details, client);
  let ending = await Promise.race([attempt.ending, late]);
  // he has logged out meanwhile
  if (isRenewal && client !== Global.User) return;
  if (ending.end === 'unanswered') {
    if (!(await goesOn(attempt.ending))) {
      attempt.leave();
      return logInByHand();
    }
    ending = await Promise.race([attempt.ending, noAnswerAfter(lastWait)]);
  }
  if (isRenewal && ending.end === 'loggedIn') renewals.push(Date.now());
  if (ending.end === 'taken') await passwordNeeded(details);
  if (ending.end !== 'unanswered') return land(ending);
  lastWait *= 2;
  attempt.leave();
  showConnecting();
  return logInClientOfToday();
}

/**
 * He may use another device meanwhile, and would lose his session there. Nothing while he looks, or stands at his bank
 * or depository: that has hidden the page, too.
 */
const whileUnseen = () => (Attempt.isAnyUnderWay ? undefined : device.life.whileHidden());

type AutomaticEnding =
  | LoginEnding
  /** By the server's date he has not logged in today. */
  | { end: 'notOfToday' };

const UNANSWERED: AutomaticEnding = { end: 'unanswered' };

const noAnswerAfter = (ms: number) =>
  new Promise<AutomaticEnding>((settle) => {
    ScenaGlobal.Timeout(() => settle(UNANSWERED), ms);
  });

/** Goes on until it is left, however long the client has waited. */
function logIn(details: Partial<AutoLoginDetails>, client: fn_User) {
  const { userId = '', groupId = '' } = details;
  const login = new fn_LoginModel();
  let isLeft = false;
  const run = async (): Promise<AutomaticEnding> => {
    // the start did not wait for the server's date
    if (!isDayKnown()) await loadModuleVersions();
    if (isLeft || client !== Global.User) return { end: 'left' };
    if (!isOfToday(details)) return { end: 'notOfToday' };
    login.UserId = userId;
    login.UserPassword = settings.fillerPassword;
    const attempt = login.tryLogin(true);
    logSession('AUTOLOGIN - User : ', userId, groupId);
    return attempt;
  };
  const leave = () => {
    isLeft = true;
    login.leave();
  };
  return { ending: run(), leave };
}

/** Asks the client whether he still waits. The server's answer takes the place of his own. */
function goesOn(attempt: Promise<AutomaticEnding> = Promise.resolve(UNANSWERED)): Promise<boolean> {
  return new Promise((settle) => {
    const wait = () => {
      showConnecting();
      settle(true);
    };
    const question = confirm(NO_ANSWER, wait, () => settle(false));
    void attempt.then(({ end }) => {
      if (end === 'unanswered') return;
      question.close();
      settle(true);
    });
  });
}

const MARKED_MS = 300;

/** It is on the disk before he stands on the login screen and may close the page; a disk that hangs keeps nobody. */
const passwordNeeded = (last?: Partial<AutoLoginDetails>) => soon(requirePassword(last), MARKED_MS);

/** He may be somebody else. */
async function logInByHand(): Promise<void> {
  await passwordNeeded();
  await letNobodyIn();
  await open('Main.Login');
}

async function letNobodyIn(): Promise<void> {
  endExpiredSession();
  ScenaGlobal.Progress.hideAutoLoginLoader();
  await openGuestStart();
}

async function endHere(text?: string): Promise<void> {
  endExpiredSession();
  ScenaGlobal.Progress.hideAutoLoginLoader();
  await open('Main.Login', { hasExpired: true });
  if (text) tellLasting(text);
}

/**
 * Nobody is let in on what another one has left here, nor after his own log-out in another window. Where that one has
 * taken a session that was renewed a moment ago, the two would throw each other out for ever.
 */
async function isStillHis(details: Partial<AutoLoginDetails> | undefined, client: fn_User): Promise<boolean> {
  if (!details || !isHis(details, client) || details.isLoggedOff) await endHere();
  else if (renewalsOfLate().length > 0 && !isOfThisPage(details)) await endHere(ELSEWHERE);
  else return true;
  return false;
}

const renewalsOfLate = () => renewals.filter((time) => Date.now() - time < RENEWALS_COUNT_MS);

/** In the pause another window may take over, or he logs out there. */
async function mayRenew(client: fn_User): Promise<boolean> {
  renewals = renewalsOfLate();
  const before = renewals.length;
  if (before === MOST_RENEWALS) {
    await passwordNeeded();
    await endHere(ENDED_TOO_OFTEN);
    return false;
  }
  if (before > 0) {
    await new Promise((resolve) => setTimeout(resolve, PAUSES_MS[before] ?? PAUSES_MS.at(-1)));
    const details = await rememberedForAutomaticLogin();
    if (client !== Global.User || !(await isStillHis(details, client))) return false;
  }
  return true;
}

function showConnecting(): void {
  Global.AutologinBackdrop = true;
  const { Progress, State } = ScenaGlobal;
  if (State.current.name) {
    Progress.showAutoLoginLoader();
    return;
  }
  Progress.showAutoLoginLoader(undefined, 'reconnecting');
  device.display.hideSplash();
}

/** Each way in which an automatic login can fail ends on a screen that the client can use. */
async function land(ending: Exclude<AutomaticEnding, { end: 'unanswered' }>): Promise<void> {
  if (ending.end === 'loggedIn') return;
  endExpiredSession();
  ScenaGlobal.Progress.hideAutoLoginLoader();
  switch (ending.end) {
    case 'left':
      // Logged out meanwhile, the client stands where that has led him.
      return;
    case 'incomplete':
      logIncomplete(ending.messages);
      await open('Main.Login');
      return;
    case 'passwordExpired':
      Global.AutoLoginChangePwdFlag = true;
      await open('Main.Login');
      break;
    case 'taken':
    case 'invalid':
      await open('Main.Login');
      break;
    case 'refused':
      await open('Main.MarketMain');
      break;
    case 'loggedOut':
      await open('Main.Login', { hasExpired: true });
      return;
    case 'notOfToday':
      await openGuestStart();
      return;
    default:
      await openGuestStart();
  }
  tellEnding(ending);
}

/** Anew, also where the client stood: that screen was made for his session. */
const open = (screen: string, params = {}) => ScenaGlobal.State.go(screen, params, { reload: true });

/** The old session is dead either way: its token, screens and prices would only seem to work. */
function endExpiredSession(): void {
  if (Global.isSessionExpired) resetSession();
}

function logIncomplete(messages: string[]): void {
  const device = `UDID : ${ScenaGlobal.DeviceUDID ?? ''} DeviceTime : ${new Date()}`;
  const text = `AUTOLOGIN - ${device} Auto Login failed ${messages}`;
  Global.LogManager?.WriteLog(text, 'Login()', 'com_Login', '');
}
