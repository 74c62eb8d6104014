import { forgetSession } from '../atSessionEnd';
import { guarded, guardedAsync, logFailure } from '../failures';
import { Global } from '../Global';
import { fn_HashTable } from '../HashTable';
import { ScenaGlobal } from '../ScenaGlobal';
import { callService, type ServiceResponse } from '../service';
import { tagValues } from '../text';
import type { ClientFacility, fn_User, ProfileEntry } from '../User';
import { facilitiesOf } from './facilities';
import { sessionParts } from './sessionParts';
import { orderWaits, wantedScreen } from './wantedScreen';

const SOURCE = 'com_TradingStart';
const LOGIN = 'Main.Login';

/** What can also come later keeps nobody longer from the first screen. */
const LONGEST_WAIT_MS = 2000;

/**
 * Makes a working session of a login: facilities, profiles, alerts, channel and exchanges, then the first
 * screen. A session that takes the place of an expired one leaves the client where he is.
 */
export async function fn_InitializeTradingJS(resumes: boolean): Promise<void> {
  try {
    await fn_InitializeTradLayout(resumes);
  } catch (error) {
    logFailure('fn_InitializeTradingJS', SOURCE, error);
    await fn_OpenPage();
  }
}

async function fn_InitializeTradLayout(resumes: boolean): Promise<void> {
  const user = Global.User;
  const startedOn = ScenaGlobal.State.current.name;
  const facilities = fn_SetClientFacilityTemplate(user);
  void fn_SetProfileList(user);
  user.LoginMode = 2;
  forgetSession(resumes);
  guarded('InitializeAlertData', SOURCE, undefined, () => sessionParts.loadAlerts?.());
  guarded('fn_InitializeTrading', SOURCE, undefined, () => sessionParts.startTrading?.());
  Global.pubsub.publish('REGKEYSAVE', 'R');
  const wanted = wantedScreen();
  const accounts =
    resumes || wanted
      ? undefined
      : guardedAsync<unknown>('fn_FetchUserDPDetails', SOURCE, undefined, async () =>
          sessionParts.depositoryAccounts?.(),
        );

  // The first screen starts from the client's rights; those that come later, it takes over as well.
  await Promise.race([facilities, pause(LONGEST_WAIT_MS)]);
  if (Global.User !== user) return;
  ScenaGlobal.LocalStorage.set('GuestRegister', '1');
  Global.isSessionExpired = false;
  if (resumes) {
    await reloadScreen();
    return;
  }
  await pause(10);
  if (Global.AddendumNoticeFlag) Global.pubsub.publish('ADDENDUM', 'A');
  // It may sell shares, which the depository must know of; the market waits for no accounts.
  if (orderWaits()) await Promise.race([accounts, pause(LONGEST_WAIT_MS)]);
  const { State, scenaHistory } = ScenaGlobal;
  // Whoever was quicker is where he wants to be, or will be once its code has come.
  if (startedOn === LOGIN) await Promise.race([State.arrived(), pause(LONGEST_WAIT_MS)]);
  if (Global.User !== user) return;
  if (startedOn === LOGIN && State.current.name !== LOGIN) scenaHistory.clearHistory();
  else if (!wanted || !(await openInsteadOfLogin(wanted))) await fn_OpenPage();
}

/** Screens open after the subscribers of what the login has published, which may need a moment. */
const pause = (ms: number) => new Promise<void>((settle) => ScenaGlobal.Timeout(settle, ms));

/** A client without facilities of his own may do everything; so may one whose list did not arrive. */
async function fn_SetClientFacilityTemplate(user: fn_User): Promise<void> {
  const answer = await facilitiesOf(user);
  if (Global.User !== user) return;
  const rows = answer.outcome === 'reply' ? tableOf<ClientFacility>(answer.reply, 'Table') : [];
  if (rows.length > 0) {
    user.ClientfacilityDic = new fn_HashTable();
    for (const row of rows) user.ClientfacilityDic.Add(row.Type, row);
  }
  Global.CommonMethods.SetBlockTemplateId();
  Global.pubsub.publish('ResetCFT');
}

/** The rows of a table in a JSON reply; none when there is no such table. */
function tableOf<Row>(reply: ServiceResponse, table: string): Row[] {
  return guarded('tableOf', SOURCE, [], () => {
    const rows = reply.ResponseString ? JSON.parse(reply.ResponseString)[table] : undefined;
    return Array.isArray(rows) ? rows : [];
  });
}

function reloadScreen(): Promise<boolean> {
  const { name, params } = ScenaGlobal.State.current;
  ScenaGlobal.Progress.hideAutoLoginLoader();
  return ScenaGlobal.State.go(name, params, { reload: true });
}

/** Nothing that a guest has visited lies behind. */
function fn_OpenPage(): Promise<boolean> {
  ScenaGlobal.scenaHistory.nextViewOptions({ historyRoot: true });
  return openInsteadOfLogin(orderWaits() ? 'Main.OrderEntry' : 'Main.MarketMain');
}

/** No way back leads a client to the login that he has passed. */
function openInsteadOfLogin(screen: string): Promise<boolean> {
  const { State, Progress } = ScenaGlobal;
  // Before the screen can show a loader of its own.
  Progress.hideAutoLoginLoader();
  return State.go(screen, {}, { replace: State.current.name === LOGIN });
}

async function fn_SetProfileList(user: fn_User): Promise<void> {
  const fields = tagValues([
    ['userId', user.UserId],
    ['userCode', user.UserCode],
    ['template', user.SITemplateId],
  ]);
  const answer = await callService(Global.URL_TRADINGWCF, 'GetProfileList', `${fields}|/${user.QCToken}`);
  if (answer.outcome === 'reply' && answer.reply.ResponseStatus)
    fn_GetProfileListCompleted(user, answer.reply.ResponseString);
}

const SYSTEM_PROFILE = '100';
const HOLDINGS_PROFILE = '300';

/** The holdings come before the client's own watch lists; a client's first login has the system's list alone. */
export function fn_GetProfileListCompleted(user: fn_User, list: string): void {
  const records = [`${HOLDINGS_PROFILE}|MY STOCK`, ...list.split('$')].map((record) => record.split('|'));
  const first = records.findLastIndex(([id]) => id === '-1');
  user.DefaultProfileId = first < 0 ? '' : SYSTEM_PROFILE;
  user.DefaultProfileName = first < 0 ? '' : (Global.dConfigMaster['DEFAULT_PROFILE_VALUE'] ?? '');
  if (first >= 0) records.splice(0, first + 1, [SYSTEM_PROFILE, user.DefaultProfileName]);
  user.ProfileList = records.filter((fields) => fields.length > 1).map(([id, name]) => profile(id!, name!));
}

function profile(id: string, name: string): ProfileEntry {
  return {
    ProfileId: id,
    ProfileName: name,
    ProfileNameDisplay: name,
    IsProfileNameTxtVisible: false,
    IsEditRenameButtonVisible: id !== SYSTEM_PROFILE && id !== HOLDINGS_PROFILE,
  };
}
