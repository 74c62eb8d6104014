import { Global } from '../Common/Global';
import { fn_LoginModel } from '../Common/login/LoginModel';
import { rememberedUserId } from '../Common/login/remembered';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { device } from '../device';
import type { ScreenScope } from '../framework/types';

export interface LoginScope extends ScreenScope {
  loginData: fn_LoginModel;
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
  const open = (screen: string, params = {}) => void ScenaGlobal.State.go(screen, params);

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

  let releaseBack = () => {};
  scope.on('ScreenEnter', () => {
    const model = new fn_LoginModel(scope);
    scope.loginData = model;
    model.UserId = rememberedUserId();
    void model.GetPTNType();
    if (Global.AutoLoginChangePwdFlag) {
      Global.AutoLoginChangePwdFlag = false;
      model.ChangePwdFieldsforAutoLogin();
    }
  });
  scope.watch(
    () => scope.loginData?.Obj2FA !== undefined,
    (isAsked) => {
      releaseBack();
      releaseBack = isAsked ? ScenaGlobal.BackButton.register(FORM_BACK, scope.backToLogin) : () => {};
    },
  );
  scope.on('ScreenBeforeLeave', () => {
    releaseBack();
    scope.loginData.leave();
  });
}
