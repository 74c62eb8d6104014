import { forgetSession } from '../atSessionEnd';
import { guarded } from '../failures';
import { Global } from '../Global';
import { ScenaGlobal } from '../ScenaGlobal';
import { fn_User } from '../User';
import { logSession } from './auditLog';
import { tellLogOut } from './remembered';

const SOURCE = 'com_ResetSession';

/**
 * Makes a guest's application of a client's. Every way out of a session comes through here, and then opens
 * the screen on which it ends.
 */
export function resetSession(isLogged = true): void {
  const { RootScope, Progress, State, scenaHistory } = ScenaGlobal;
  const client = Global.User;
  tellLogOut();
  ScenaGlobal.RedirectState = '';
  ScenaGlobal.GuestUserLoginStatus = false;
  Progress.hideAutoLoginLoader();
  Global.pubsub.publish('ResetCFT');
  Object.assign(RootScope, {
    PrevLoggedInStatus: RootScope['IsLoggedIn'],
    IsLoggedIn: false,
    IsGuestLoggedIn: false,
    UserId: 'Guest',
  });
  Global.AddendumNoticeFlag = false;
  Global.User = guest();
  Global.IsGuestUser = true;
  Global.IsWebSocketSupported = false;

  scenaHistory.clearHistory();
  // One line before the former client's screens end and one after: the broker sees where a reset broke off.
  if (isLogged) logReset(client);
  guarded('clearCache', SOURCE, undefined, () => scenaHistory.clearCache());
  if (isLogged) logReset(client);

  forgetSession();
  Global.isSessionExpired = false;
  ScenaGlobal.SharedObject = null;
  forgetVisits();
  // The former client's last screen notes where he was when it is left.
  const stop = State.onChanged(() => {
    stop();
    forgetVisits();
  });
  Global.Popup.dropMessages();
  Global.IntropSettingDetails = null;
  Global.boolInteropOnOffFlag = undefined;
  Global.pubsub.publish('StopAutoRefresh');
  RootScope['AddendumNotice']?.close();
  Global.pubsub.publish('userBasedAddRemoveMenu');
  scenaHistory.nextViewOptions({ historyRoot: true });
}

function forgetVisits(): void {
  ScenaGlobal.LastVisitedMenu = [];
  ScenaGlobal.LastVisitedMenuData.clear();
}

function guest(): fn_User {
  return Object.assign(new fn_User(), {
    LoginMode: 1,
    SITemplateId: Global.DefaultSITemplate,
    NewsCategories: Global.dConfigMaster['MORVANE_DEF_NEWS_CATEGORY'] ?? '',
  });
}

function logReset({ UserId, GroupId }: fn_User): void {
  if (UserId) logSession('AUTOLOGIN - User : ', UserId, GroupId);
}
