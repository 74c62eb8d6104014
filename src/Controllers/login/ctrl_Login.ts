import { Global } from '../../Common/Global';
import { fn_LoginModel } from '../../Common/login/LoginModel';
import { rememberedUserId } from '../../Common/login/remembered';
import { prepareSessionParts } from '../../Common/login/sessionParts';
import { forgetWish } from '../../Common/login/wantedScreen';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { device } from '../../device';
import { type BrokerFactsScope, offerBrokerFacts } from '../preferences/brokerFacts';

export interface LoginScope extends BrokerFactsScope {
  loginData: fn_LoginModel;
  /** The client stands here because his session has ended. */
  hasExpired: boolean;
  doLogin(): void;
  /** Gives up the second factor, and with it the login. */
  backToLogin(): void;
  callFP(): void;
  PageNavtoGuestAcc(): void;
  openAccount(): void;
}

/** Ranks above going back by one screen. */
const FORM_BACK = 110;

export function LoginCtrl(scope: LoginScope): void {
  const { RootScope, State } = ScenaGlobal;
  const open = (screen: string, params = {}) => void State.go(screen, params);

  scope.doLogin = () => {
    device.keyboard.close();
    void scope.loginData.Login();
  };
  scope.backToLogin = () => scope.loginData.leave();
  scope.callFP = () => open('Main.ForgotPassword');
  scope.PageNavtoGuestAcc = () => open('Main.GuestAccount', { fromLogin: true });
  scope.openAccount = () => {
    const address = Global.dConfigMaster['TREVIAN_OPEN_ACC_URL'];
    if (address) {
      device.pages.open(address);
      return;
    }
    ScenaGlobal.SharedObject = { fromLogin: true };
    open('Main.CreateAccount', { fromLogin: true });
  };

  offerBrokerFacts(scope);

  let releaseBack = () => {};
  scope.on('ScreenEnter', ({ params }) => {
    scope.hasExpired = params['hasExpired'] === true;
    device.display.lockPortrait();
    const model = new fn_LoginModel(scope);
    scope.loginData = model;
    model.UserId = rememberedUserId();
    void model.GetPTNType();
    if (Global.AutoLoginChangePwdFlag) {
      Global.AutoLoginChangePwdFlag = false;
      model.ChangePwdFieldsforAutoLogin();
    }
  });
  scope.on('ScreenAfterEnter', prepareSessionParts);
  scope.watch(
    () => scope.loginData?.Obj2FA !== undefined,
    (isAsked) => {
      releaseBack();
      releaseBack = isAsked ? ScenaGlobal.BackButton.register(FORM_BACK, scope.backToLogin) : () => {};
      RootScope['viewMenu'] = !isAsked;
    },
  );
  scope.on('ScreenBeforeLeave', ({ to }) => {
    releaseBack();
    RootScope['viewMenu'] = true;
    scope.loginData.leave();
    scope.closeModal();
    if (Global.User.QCToken === '') forgetWish(to);
  });
}
