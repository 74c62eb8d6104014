import { device } from '../../device';
import { atSessionEnd } from '../atSessionEnd';
import { tellLasting } from '../attempt';
import { logFailure } from '../failures';
import { Global } from '../Global';
import { ScenaGlobal } from '../ScenaGlobal';
import { settings } from '../settings';
import { loadModuleVersions } from '../storedList';
import { logSession } from './auditLog';
import { openGuestStart } from './guestStart';
import { fn_LoginModel, type LoginEnding, tellEnding } from './LoginModel';
import { isOfToday, rememberedForAutomaticLogin } from './remembered';
import { resetSession } from './resetSession';

/** A client who waits longer than this behind the closed screen is let in as a guest. */
const LONGEST_WAIT_MS = 45_000;

/** A broker that ends each new session at once would have every client log in without end. */
const MOST_RENEWALS = 5;
const RENEWALS_COUNT_MS = 5 * 60_000;
const FIRST_PAUSE_MS = 4000;
const ENDED_TOO_OFTEN = 'The server has ended your session again and again. Please log in.';

/** When sessions were renewed since the client's own login. */
let renewals: number[] = [];
atSessionEnd(() => {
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
    await land({ end: 'unanswered' });
  }
}

async function logInClientOfToday(): Promise<void> {
  const details = rememberedForAutomaticLogin();
  // the start did not wait for the server's date
  if (details && Global.IBTServerTime === undefined) await loadModuleVersions();
  if (!Global.AutoLoginFlag || !details || details.isLoggedOff || !isOfToday(details)) {
    endExpiredSession();
    await openGuestStart();
    return;
  }
  showConnecting();
  if (Global.isSessionExpired && !(await mayRenew())) return;
  const login = new fn_LoginModel();
  login.UserId = details.userId ?? '';
  login.UserPassword = settings.fillerPassword;
  let isLate = false;
  const limit = ScenaGlobal.Timeout(() => {
    isLate = true;
    login.leave();
  }, LONGEST_WAIT_MS);
  const attempt = login.tryLogin(true);
  logSession('AUTOLOGIN - User : ', details.userId ?? '', details.groupId ?? '');
  const ending = await attempt;
  limit.cancel();
  if (ending.end !== 'loggedIn') await land(isLate ? { end: 'unanswered' } : ending);
}

/** The first renewal comes at once, each further one after a longer pause. */
async function mayRenew(): Promise<boolean> {
  const now = Date.now();
  renewals = renewals.filter((time) => now - time < RENEWALS_COUNT_MS);
  const before = renewals.length;
  renewals.push(now);
  if (before === MOST_RENEWALS) {
    renewals = [];
    endExpiredSession();
    ScenaGlobal.Progress.hideAutoLoginLoader();
    await open('Main.Login');
    tellLasting(ENDED_TOO_OFTEN);
    return false;
  }
  if (before === 0) return true;
  const user = Global.User;
  await new Promise((resolve) => setTimeout(resolve, FIRST_PAUSE_MS * 2 ** (before - 1)));
  return user === Global.User;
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
async function land(ending: Exclude<LoginEnding, { end: 'loggedIn' }>): Promise<void> {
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
    case 'invalid':
      await open('Main.Login');
      break;
    case 'refused':
      await open('Main.MarketMain');
      break;
    default:
      await openGuestStart();
  }
  tellEnding(ending);
}

/** Anew, also where the client stood: that screen was made for his session. */
const open = (screen: string) => ScenaGlobal.State.go(screen, {}, { reload: true });

/** The old session is dead either way: its token, screens and prices would only seem to work. */
function endExpiredSession(): void {
  if (Global.isSessionExpired) resetSession();
}

function logIncomplete(messages: string[]): void {
  const device = `UDID : ${ScenaGlobal.DeviceUDID ?? ''} DeviceTime : ${new Date()}`;
  const text = `AUTOLOGIN - ${device} Auto Login failed ${messages}`;
  Global.LogManager?.WriteLog(text, 'Login()', 'com_Login', '');
}
