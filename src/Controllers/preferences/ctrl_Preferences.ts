import { Global } from '../../Common/Global';
import { fn_ChangePasswordModel } from '../../Common/login/ChangePassword';
import { fn_ChangePTN } from '../../Common/login/ChangePTN';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { forThisVisit } from '../../Services/thisVisit';
import { fn_Preferences } from '../../Trading/preferences/preferences';
import { fn_PushPreferences } from '../../Trading/preferences/pushTopics';
import { type BrokerFactsScope, offerBrokerFacts } from './brokerFacts';
import { type MarketStatusScope, showMarketStatus } from './ctrl_MarketStatus';

export type PreferencesTab = 'general' | 'information' | 'application' | 'password' | 'ptn' | 'market';

export interface PreferencesScope extends BrokerFactsScope, MarketStatusScope {
  tabs: readonly PreferencesTab[];
  Preferences: fn_Preferences;
  Push: fn_PushPreferences;
  ChangePwdModel: fn_ChangePasswordModel;
  ChangePTNModel: fn_ChangePTN | undefined;
  onSlideMove(index: number): void;
  CancelPreferencesDetails(): void;
}

/** How a client wants his orders filled in, his secrets, and what he is told of. */
export function PreferencesCtrl(scope: PreferencesScope): void {
  /** The strip keeps its tab from visit to visit. */
  let shown = 0;
  scope.on('ScreenBeforeEnter', ({ from, to }) => {
    const isClient = Global.User.QCToken !== '';
    const visit = forThisVisit<{ model?: fn_Preferences }>({});
    const hasPTN = Global.dConfigMaster['CONST_SECONDLEVEL_AUTH_STATUS'] === 'ON';
    // what he has chosen and not saved yet stands there in a renewed session as well
    if (from === to && visit.model?.state === 'shown') visit.model.resume(scope);
    else visit.model = new fn_Preferences(scope);
    scope.Preferences = visit.model;
    scope.Push = new fn_PushPreferences(scope);
    scope.ChangePwdModel = new fn_ChangePasswordModel(scope);
    scope.ChangePTNModel = isClient && hasPTN ? new fn_ChangePTN(scope) : undefined;
    scope.tabs = !isClient
      ? ['general', 'information']
      : [
          'general',
          'information',
          'application',
          ...(Global.User.UserId === '' ? [] : (['password'] as const)),
          ...(scope.ChangePTNModel ? (['ptn'] as const) : []),
          'market',
        ];
    scope.MSMenuTitle = 'Market Status';
    scope.onSlideMove(shown);
  });
  offerBrokerFacts(scope);
  scope.CancelPreferencesDetails = () => void ScenaGlobal.State.go('Main.MarketMain');
  scope.onSlideMove = (index) => {
    shown = index;
    if (scope.tabs[index] === 'market') showMarketStatus(scope);
  };
  scope.on('ScreenBeforeLeave', () => {
    scope.ChangePTNModel?.leave();
    if (Global.MarketStatus?.Scope === scope) Global.MarketStatus.Scope = null;
  });
}
