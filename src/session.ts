import { atSessionEnd } from './Common/atSessionEnd';
import { logFailure } from './Common/failures';
import { Global } from './Common/Global';
import { openGuestStart } from './Common/login/guestStart';
import { rememberUser } from './Common/login/remembered';
import { resetSession } from './Common/login/resetSession';
import { watchSession } from './Common/login/sessionEnd';
import { handInSessionParts, type SessionParts } from './Common/login/sessionParts';
import { device } from './device';

/** Joins a client's session with what it needs of trading. All of that code loads with the first login. */
export function prepareSessions(): void {
  const { pubsub } = Global;
  watchSession();
  atSessionEnd(() => device.pages.forget());
  handInSessionParts(loadParts);
  pubsub.subscribe('SaveLoginObject', rememberUser);
  pubsub.subscribe('AUTOLOGIN', async () => {
    try {
      const { loginAutomatically } = await import('./Common/login/automaticLogin');
      await loginAutomatically();
    } catch (error) {
      logFailure('AUTOLOGIN', 'Session', error);
      if (Global.isSessionExpired) resetSession();
      await openGuestStart();
    }
  });
  pubsub.subscribe('ADDENDUM', async () => {
    const { showAddendumNotices } = await import('./Controllers/login/addendumNotices');
    await showAddendumNotices();
  });
}

async function loadParts(): Promise<Partial<SessionParts>> {
  const [
    { fn_InitializeTrading, closeChannel },
    { depositoryAccounts },
    { Alerts },
    scripCache,
    guestPrices,
  ] = await Promise.all([
    import('./Trading/tradingStart'),
    import('./DPGateway/accounts'),
    import('./Trading/alerts/store'),
    import('./Trading/watchlist/scripCache'),
    import('./Trading/market/guestPrices'),
  ]);
  return {
    stopGuestPrices: guestPrices.stopGuestPrices,
    loadAlerts: () => Alerts.InitializeAlertData(),
    startTrading: fn_InitializeTrading,
    closeChannel,
    depositoryAccounts,
    forgetHoldings: scripCache.forgetHoldings,
  };
}
