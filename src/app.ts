import './theme/theme.css';
import { atSessionEnd } from './Common/atSessionEnd';
import { Attempt } from './Common/attempt';
import { inIndia } from './Common/dates';
import { logFailure } from './Common/failures';
import { Global } from './Common/Global';
import { askGuestIndicesEarly } from './Common/indexLists';
import { fn_LogManager } from './Common/LogManager';
import { fn_SetWCFURL, LoadApplicationConfiguration, LoadMessageMaster } from './Common/masters';
import { ScenaGlobal } from './Common/ScenaGlobal';
import type { ServiceResponse } from './Common/service';
import { settings } from './Common/settings';
import { loadModuleVersions } from './Common/storedList';
import { Networkctrl, type NetworkScope } from './Controllers/shell/ctrl_Network';
import { device, openDevice } from './device';
import { createFramework } from './framework/framework';
import { AdvertiseService } from './Services/AdvertiseService';
import { ConnectivityMonitor } from './Services/ConnectivityMonitor';
import { marketItemservice } from './Services/marketItemservice';
import { menuItemService } from './Services/menuItemService';
import { SocialSharingService } from './Services/SocialSharingService';
import { noteVisited } from './Services/screenParameter';
import { findScreen } from './screens';
import { prepareSessions } from './session';
import { loadFirstScreen, loadNextScreen } from './start/codeAhead';
import { applyConfiguration, guestTemplate } from './start/configuration';
import {
  CheckUDID,
  CheckUDIDForRegisteredUser,
  checkForAutoLogin,
  isTakenIntoUse,
  SaveUserUDIDKey,
  startsAsGuest,
} from './start/deviceRegistration';
import {
  calculateDimensions,
  classifyDevice,
  GetApplicationInfo,
  GetDeviceInfo,
  GetGeoLocation,
} from './start/facts';
import { askToRetry, insist } from './start/insist';
import { countScreens, showNotices } from './start/noticesOnScreen';
import { CreateStates } from './start/screenStates';
import { Advertise } from './templates/shell/Advertise';
import { NetworkNotice } from './templates/shell/NetworkError';

const OFFLINE = 'No internet connection. Please ensure there is internet for the app to function properly.';

async function start(): Promise<void> {
  await openDevice();
  ScenaGlobal.IsUATBuild = settings.testBuild;
  // What a browser says of its network is a guess.
  ScenaGlobal.isNetworkAvailable = device.platform === 'browser' || device.network.online !== false;
  Global.isFlashON = true;
  Global.LogManager = new fn_LogManager();
  if (!ScenaGlobal.IsUATBuild) fn_SetWCFURL();
  handOverServices();
  // under way while the rest is being built; a known device has its lists
  if (!ScenaGlobal.IsUATBuild && ScenaGlobal.isNetworkAvailable && !isTakenIntoUse())
    void loadModuleVersions();
  prepareDevice();
  if (ScenaGlobal.IsUATBuild) {
    const { askForServer } = await import('./start/testServer');
    await askForServer();
    fn_SetWCFURL();
  }
  await untilOnline();
  await openFirstScreen();
}

function handOverServices(): void {
  const { Popup, ToastMessage, ...services } = createFramework(document.body, {
    find: findScreen,
    failed: (operation, error) => logFailure(operation, 'Screens', error),
    popupTitle: () => Global.AppMsgBoxTitle,
    loginState: 'Main.Login',
    today: () => inIndia(),
    autoLogin: {
      isSet: () => Global.AutologinBackdrop === true,
      clear: () => {
        Global.AutologinBackdrop = false;
      },
    },
    handOver: (name, parameter, options) => {
      ScenaGlobal.SharedObject = parameter;
      ScenaGlobal.LastVisitedMenuData.removeItem(name);
      if (name !== 'Main.OrderEntry') return;
      // one that a message brings was started on no screen
      if (options?.reload) ScenaGlobal.LastVisitedMenu = [];
      else noteVisited(services.State.current.name);
    },
    newStart: {
      isPossible: () => services.State.current.name !== '' && !Attempt.isAnyUnderWay,
      warning: () =>
        `A newer version may have come. ${Global.User.QCToken === '' ? '' : 'You will have to log in again. '}What you have entered is lost.`,
    },
    nativeAlert: (text, closed, title, button) => {
      if (!device.alert) return false;
      void device.alert({ title, text, button }).then(closed);
      return true;
    },
  });
  Object.assign(ScenaGlobal, services, {
    MarketDataService: marketItemservice,
    SocialSharing: SocialSharingService,
    NetWorkCheck: new ConnectivityMonitor(() => {
      const scope = ScenaGlobal.RootScope.child<NetworkScope>();
      Networkctrl(scope);
      const title = 'Network error!';
      const notice = Popup.show({ title, template: NetworkNotice, scope, tapOutsideCloses: true });
      void notice.closed.then(() => scope.end());
      return notice;
    }),
  });
  atSessionEnd((isRenewed) => isRenewed || ToastMessage.forget());
  Object.assign(Global, { Popup, ToastMessage, AdvertiseService: new AdvertiseService(Advertise) });
  device.life.onBack(() => services.BackButton.press());
  // The page has a splash of its own, which stays until something stands in its place.
  device.display.hideSplash();
  services.State.onChanged(({ name }) => {
    document.querySelector('.splash')?.remove();
    document.documentElement.dataset['screen'] = name;
    performance.mark(name);
    loadNextScreen(name);
  });
}

function prepareDevice(): void {
  const { innerWidth, innerHeight } = window;
  classifyDevice(innerWidth, innerHeight);
  calculateDimensions(innerWidth, innerHeight);
  const { life, display, keyboard, platform } = device;
  display.lockPortrait();
  display.overlayStatusBar(platform === 'Android');
  keyboard.showAccessoryBar(false);
  const { pubsub } = Global;
  life.onPause(() => pubsub.publish('APPSUSPEND'));
  life.onResume(() => pubsub.publish('APPRESUME'));
  pubsub.subscribe('REGKEYSAVE', (_topic, userType) => SaveUserUDIDKey(userType));
  prepareSessions();
  showNotices();
  countScreens();
}

async function untilOnline(): Promise<void> {
  if (device.network.online === undefined) return;
  while (device.platform !== 'browser' && !device.network.online) await askToRetry('RORUZERO', OFFLINE);
  ScenaGlobal.isNetworkAvailable = true;
  ScenaGlobal.NetWorkCheck.startWatching();
}

/** Everything that the first screen needs is fetched at the same time; each part is insisted on by itself. */
async function openFirstScreen(): Promise<void> {
  const isKnownHere = isTakenIntoUse();
  loadFirstScreen(isKnownHere);
  const facts = GetDeviceInfo();
  void GetGeoLocation();
  let check: ServiceResponse | undefined;
  const checkDevice = async () => {
    await facts;
    check = await menuItemService.getUdId();
    return check !== undefined;
  };
  await Promise.all([
    // The frame of the screens offers a newer version once, when it is built.
    GetApplicationInfo(),
    insist('settings', LoadApplicationConfiguration).then(async () => {
      if (isKnownHere && (await startsAsGuest())) askGuestIndicesEarly(guestTemplate());
    }),
    insist('messages', LoadMessageMaster),
    insist('exchanges', marketItemservice.Init),
    insist('menu', menuItemService.loadMenus),
    isKnownHere || insist('device check', checkDevice),
  ]);
  applyConfiguration();
  // a browser has no messages
  if (device.push) (await import('./start/pushNotifications')).appNotification.initialize();
  let hasFailed = false;
  await insist('first screen', async () => {
    if (hasFailed) await menuItemService.renewMenus();
    hasFailed = true;
    CreateStates();
    return check ? CheckUDID(check) : checkForAutoLogin();
  });
  if (!isKnownHere) return;
  await facts;
  const reply = await menuItemService.getUdId();
  if (reply) CheckUDIDForRegisteredUser(reply);
}

// Without its style sheet nobody could use it: the page says so, and offers to try again.
if (!document.documentElement.matches('.lost')) start().catch((error) => logFailure('start', 'app', error));
