import { ofClient } from '../clientFields';
import { logFailure } from '../failures';
import { Global } from '../Global';
import { askTopIndicesEarly } from '../indexLists';
import { ScenaGlobal } from '../ScenaGlobal';
import { callForDevice, callService, type ServiceOutcome } from '../service';
import { messageText, secretField, tagValues } from '../text';
import { fn_User } from '../User';
import { fn_InitializeTradingJS } from './afterLogin';
import { askFacilitiesEarly } from './facilities';
import { takeFactorLevels } from './factorLevels';
import { fn_FillUser, readLoginReply } from './fillUser';
import { takeLoginTerms } from './loginTerms';
import { logOff } from './logOff';
import { rememberForAutomaticLogin } from './remembered';
import { loadSessionParts, prepareSessionParts, sessionParts } from './sessionParts';
import { orderWaits, wantedScreen } from './wantedScreen';

/** What the client typed, taken once; every request of an attempt is made of it. */
export interface Credentials {
  userId: string;
  groupId: string;
  /** Both encrypted; without a new password the second is empty. */
  password: string;
  newPassword: string;
  automatic: boolean;
}

export type Ending =
  | { end: 'loggedIn'; firstScreen: Promise<void> }
  | { end: 'refused' | 'passwordExpired'; text: string }
  /** The new session was gone before it began: another login of this client was later. */
  | { end: 'taken'; text: string }
  /** No answer came, or one that cannot be read. */
  | { end: 'unanswered' }
  /** The server said yes, but not to this application. */
  | { end: 'notAdmitted' }
  /** He has logged out, here or in another window, before he was logged in by himself. */
  | { end: 'loggedOut' }
  | { end: 'left' };

/**
 * Where an attempt stands. The roads:
 *
 *     plain              login → serverTime → trading
 *     second factor      login → factorStatus → code → trading      the time is asked for beside it
 *                                factorStatus → serverTime → trading      when none is due
 *     new password       factorStatus → code → login → serverTime → trading
 *     open elsewhere     login → forcedLogin → as above
 */
type Step = 'login' | 'forcedLogin' | 'factorStatus' | 'code' | 'serverTime' | 'trading';

interface Stage<Answer> {
  ask(): Promise<Answer>;
  /** Where the answer leads. It is not called once the client has left. */
  next(answer: Answer): Step | Ending;
}

const stage = <Answer>(ask: () => Promise<Answer>, next: (answer: Answer) => Step | Ending) =>
  ({ ask, next }) as Stage<unknown>;

const SOURCE = 'com_Login';

const LEFT: Ending = { end: 'left' };
const UNANSWERED: Ending = { end: 'unanswered' };
const TAKEN =
  'You were logged out again at once: you may have logged in in another window or on another device.';

const SUCCESSES = [
  'C_V_LOGON_SUCCESS',
  'C_V_PWD_EXPIRES_IN_DAYS',
  'C_V_NEWPASSWORD_CHANGED_SUCCESS',
  'C_V_PWD_ACCOUNT_EXPIRES_IN_DAYS',
  'C_V_ACCOUNT_EXPIRES_IN_DAYS',
] as const;

let newest: { userId: string; ending: Promise<Ending> } | undefined;

/** One way from the tap on "Log in" to a working session, or back to a guest without a trace of it. */
export class LoginAttempt {
  private leaveNow = () => {};
  private readonly left = new Promise<void>((resolve) => {
    this.leaveNow = resolve;
  });
  /** Left, failed or logged in: nothing takes it back. */
  private isOver = false;
  /** Whether the new password holds from now on, however the attempt ends. */
  newPassword: 'invalid' | 'unknown' | 'valid' = 'invalid';
  /** Asked for beside the second factor. */
  private serverTime?: Promise<ServiceOutcome>;
  /** Takes the place of a session that has expired. */
  private readonly resumes: boolean;
  private readonly user: fn_User;
  private readonly tokenBefore = Global.User.QCToken;
  /** Who stands here if the attempt fails. */
  private readonly guest = guestLike(Global.User);

  private readonly stages: Record<Step, Stage<unknown>> = {
    login: stage(
      () => this.fn_ProcessLogin(this.typed.automatic),
      (answer) => this.fn_LoginCompleted(answer, false),
    ),
    forcedLogin: stage(
      () => this.fn_ProcessLogin(true),
      (answer) => this.fn_LoginCompleted(answer, true),
    ),
    factorStatus: stage(
      () => this.Get2FAAuthenticationStatus(),
      (answer) => this.SetAuthenticationStatus(answer),
    ),
    code: stage(
      () => this.enterCode(),
      () => (this.typed.newPassword ? 'login' : 'trading'),
    ),
    serverTime: stage(
      () => this.serverTime ?? this.askServerTime(),
      (answer) => this.beginTrading(answer),
    ),
    trading: stage(
      () => this.prepareTrading(),
      (isWanted) => (isWanted ? this.fn_LoadCommunicator() : { end: 'loggedOut' }),
    ),
  };

  constructor(
    private readonly typed: Credentials,
    /** Lets the client enter the second factor; settles when the server has accepted it. */
    private readonly enterCode: () => Promise<void>,
  ) {
    this.resumes = typed.automatic && Global.isSessionExpired;
    if (!typed.automatic) Global.User = guestLike(Global.User);
    this.user = Global.User;
    this.user.UserId = typed.userId;
  }

  run(): Promise<Ending> {
    const ending = this.runThrough();
    newest = { userId: this.typed.userId, ending };
    return ending;
  }

  private async runThrough(): Promise<Ending> {
    // Behind the first request, which all that code would hold up.
    queueMicrotask(prepareSessionParts);
    let next: Step | Ending = this.typed.newPassword && asksSecondFactor() ? 'factorStatus' : 'login';
    if (next === 'factorStatus') this.user.GroupId = this.typed.groupId;
    while (typeof next === 'string') next = await this.take(this.stages[next]);
    this.isOver = true;
    if (next.end !== 'loggedIn') this.dropSession();
    return next;
  }

  /** The client has gone elsewhere. Once he is logged in, he is so wherever he is. */
  leave(): void {
    if (this.isOver) return;
    this.isOver = true;
    this.dropSession();
    this.leaveNow();
  }

  /** Also when the client was logged out meanwhile: his record has made room for another one. */
  private get isLeft(): boolean {
    return this.isOver || Global.User !== this.user;
  }

  private async take({ ask, next }: Stage<unknown>): Promise<Step | Ending> {
    try {
      const answer = await Promise.race([ask(), this.left]);
      return this.isLeft ? LEFT : next(answer);
    } catch (error) {
      logFailure('fn_LoginCompleted', SOURCE, error);
      return UNANSWERED;
    }
  }

  /**
   * Nothing of a client who did not get in is left to whoever comes next; the server forgets him too. An expired session
   * stays as it was: he may try again.
   */
  private dropSession(): void {
    if (Global.User !== this.user) return;
    if (!this.resumes) Global.User = this.guest;
    this.endSession();
  }

  /** A refusal may name the session that is open elsewhere, which is to stay. */
  private endSession(user = this.user): void {
    if (user.QCToken !== this.tokenBefore && isLetIn(user)) void logOff(user);
  }

  private async fn_ProcessLogin(force: boolean): Promise<ServiceOutcome> {
    // of a new password a copy would be refused: the old one holds no more
    const isApart = this.typed.newPassword !== '';
    const request = this.fn_ProcessLoginRequest(force);
    const answer = await callService(Global.URL_TESSVALWCF, 'Login', request, { owner: 'device', isApart });
    if (this.isLeft && answer.outcome === 'reply') void this.endLate(answer.reply.ResponseString);
    return answer;
  }

  /** The server has let in a client who is gone, and would take his next login for a second one. */
  private async endLate(reply: string): Promise<void> {
    const { userId } = this.typed;
    // his own record may be that of his next login
    const late = Object.assign(guestLike(this.user), { UserId: userId });
    fn_FillUser(readLoginReply(reply), late);
    // His next login may be under way, or done: a server that knows clients only would end that one.
    const next = newest?.userId === userId ? await newest.ending : undefined;
    const isInAgain = next?.end === 'loggedIn' && Global.User.UserCode === late.UserCode;
    if (!isInAgain) this.endSession(late);
  }

  private fn_ProcessLoginRequest(force: boolean): string {
    const { userId, groupId, password, newPassword, automatic } = this.typed;
    const constants = Global.Constants;
    const code =
      force && !newPassword ? constants.C_V_MSGCODE_FORCELOGIN : constants.C_V_MSGCODES_LOGINREQUEST;
    return tagValues([
      ['message', code],
      ['userId', userId],
      ['password', secretField(password)],
      ['newPassword', secretField(newPassword)],
      ['connection', constants.C_S_CONNECTIONTYPE],
      ['ipAddress', ''],
      ['groupId', groupId],
      ['isEncrypted', true],
      ['loginProduct', fn_SetProductCode()],
      ['force', force ? 1 : 0],
      ['authenticate', 0],
      ['automatic', automatic],
    ]);
  }

  private fn_LoginCompleted(answer: ServiceOutcome, forced: boolean): Step | Ending {
    if (this.typed.newPassword && answer.outcome === 'failed') this.newPassword = 'unknown';
    if (answer.outcome !== 'reply') return UNANSWERED;
    const { ResponseStatus, ResponseString } = answer.reply;
    const words = ResponseString.includes('=') ? '' : ResponseString.replace(/\|$/, '').trim();
    if (!ResponseStatus) return refused(Global.dMsgMaster['10001'] || words);
    const fields = readLoginReply(ResponseString);
    const text = fields.getItem(19) || words;
    takeLoginTerms(fields);
    if (!fields.hasItem(70)) return refused(text);
    fn_FillUser(fields);

    const { Constants: constants, User: user } = Global;
    if (isLetIn(user)) return this.afterSuccess();
    if (user.AuthCode === constants.C_V_PASSWORD_EXPIRED) return { end: 'passwordExpired', text };
    if (user.AuthCode === constants.C_V_USER_ALREADYLOGGED) return this.fn_CheckForceLogin(forced);
    return refused(text);
  }

  private afterSuccess(): Step | Ending {
    const { automatic, newPassword } = this.typed;
    if (newPassword) this.newPassword = 'valid';
    if (!Global.User.LoginThruQuarn || !Global.User.QCToken) return { end: 'notAdmitted' };
    Global.User.LoginMode = 2;
    if (automatic || newPassword || !asksSecondFactor()) return 'serverTime';
    this.serverTime = this.askServerTime();
    return 'factorStatus';
  }

  /** The session that is open elsewhere gives way, where the broker wants it so. */
  private fn_CheckForceLogin(forced: boolean): Step | Ending {
    if (forced || Global.dConfigMaster['CONST_FORCE_LOGOUT'] !== 'ON')
      return refused(messageText(Global.dMsgMaster, 'TSVK251'));
    this.typed.groupId ||= Global.User.GroupId;
    return 'forcedLogin';
  }

  private Get2FAAuthenticationStatus(): Promise<ServiceOutcome> {
    const request = tagValues([
      ...ofClient('userId', 'groupId'),
      ['loginProduct', Global.Constants.C_V_2FA_PRODUCTID_PEXA],
    ]);
    return callForDevice(Global.URL_TESSVALWCF, 'SetAuthenticationStatus', request);
  }

  private SetAuthenticationStatus(answer: ServiceOutcome): Step | Ending {
    if (answer.outcome !== 'reply' || answer.reply.ResponseStatus !== true) return UNANSWERED;
    const user = Global.User;
    const { newPassword } = this.typed;
    if (newPassword) user.AuthVendorId = String(answer.reply.ResponseObject ?? '');
    takeFactorLevels(user, answer.reply.ResponseString.split('|'));
    if (!newPassword && user.SSOEnabled) user.IsLoginLevel = user.AuthVendorId !== '0';
    if (user.IsLoginLevel) return 'code';
    return newPassword ? 'login' : 'serverTime';
  }

  private async askServerTime(): Promise<ServiceOutcome> {
    const user = Global.User;
    const fields = tagValues(ofClient('template', 'userCode'));
    const asked = callForDevice(Global.URL_TESSVALWCF, 'GetDynamicDateTime', `${fields}/${user.QCToken}`);
    askFacilitiesEarly(user);
    if (!this.resumes && !wantedScreen() && !orderWaits()) askTopIndicesEarly();
    const answer = await asked;
    const isGiven = answer.outcome === 'reply' && answer.reply.ResponseStatus;
    user.ServerDiff = (isGiven && answer.reply.ResponseString) || '0';
    return answer;
  }

  private beginTrading({ outcome }: ServiceOutcome): Step | Ending {
    if (outcome !== 'expired') return outcome === 'reply' ? 'trading' : UNANSWERED;
    // a server that knows clients only would end the other one's session with this one
    this.user.QCToken = this.tokenBefore;
    return { end: 'taken', text: TAKEN };
  }

  /** His other windows go by the record: it is written before anything can end this session. */
  private async prepareTrading(): Promise<boolean> {
    await loadSessionParts();
    const { automatic } = this.typed;
    const isWanted = this.isLeft || rememberForAutomaticLogin(this.user, automatic);
    // who has typed his password does not wait for the disk
    return !automatic || isWanted;
  }

  /** From here on the client is logged in. */
  private fn_LoadCommunicator(): Ending {
    this.isOver = true;
    const { RootScope, LocalStorage } = ScenaGlobal;
    const { UserId } = Global.User;
    Object.assign(RootScope, { IsLoggedIn: true, IsGuestLoggedIn: false, isMenuVisible: true, UserId });
    ScenaGlobal.GuestUserLoginStatus = false;
    LocalStorage.set('IsLoggedIn', 'true');
    sessionParts.stopGuestPrices?.();
    Global.IsGuestUser = false;
    Global.AddendumNoticeFlag = Global.dConfigMaster['ADDENDUM_NOTICE_DISPLAY_FLAG'] === 'ON';
    Global.pubsub.publish('SaveLoginObject');
    return { end: 'loggedIn', firstScreen: fn_InitializeTradingJS(this.resumes) };
  }
}

const isLetIn = ({ AuthCode }: fn_User) => SUCCESSES.some((name) => Global.Constants[name] === AuthCode);

const refused = (text: string): Ending => ({ end: 'refused', text });

const asksSecondFactor = () => Global.dConfigMaster['CONST_SECONDLEVEL_AUTH_STATUS'] === 'ON';

/** What the application knows before anybody logs in. */
function guestLike({ PTNType, SITemplateId, NewsCategories, LoginMode }: fn_User): fn_User {
  return Object.assign(new fn_User(), { PTNType, SITemplateId, NewsCategories, LoginMode });
}

export function fn_SetProductCode(): number {
  const constants = Global.Constants;
  return Global.applicationType === Global.TABLET ? constants.C_V_CALYRA_TABLET : constants.C_V_CALYRA_MOBILE;
}
