import { alert } from '../../Common/alerts';
import { Global } from '../../Common/Global';
import { FORGOTTEN, fn_GuestLogin, OPEN_ACCOUNT, SIGN_IN, SIGN_UP } from '../../Common/login/GuestLogin';
import { legalText } from '../../Common/login/legalTexts';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { settings } from '../../Common/settings';
import { device } from '../../device';
import type { ModalDialog, ScreenScope } from '../../framework/types';
import { ClientPolicy, TermsAndConditions } from '../../templates/login/LegalTexts';
import { OTPAuthentication } from '../../templates/login/OTPAuthentication';

export interface GuestScope extends ScreenScope {
  GuestObj: fn_GuestLogin;
  signUp(): void;
  signIn(): void;
  Forgot(): void;
  CreateAccount(): void;
  TermsAndCondition(): void;
  ClientPolicy(): void;
  closeModal(): void;
  /** Undefined while it is being loaded. */
  legalText?: string;
  loadLegalText(): void;
  PageNavtoSignUp(): void;
  PagNavForgotPassword(): void;
  PagNavGuestLogin(): void;
  PagNavLoginBack(): void;
  PageNavtoCreateNewAcc(): void;
  OpenEKYCSite(): void;
}

/** The screens of visitors without a trading account: each shows its own part of one guest model. */
export function GuestLoginCtrl(scope: GuestScope): void {
  const open = (screen: string) => () => void ScenaGlobal.State.go(screen);
  const send = (request: Parameters<fn_GuestLogin['ValidateData']>[0]) => () => {
    device.keyboard.close();
    void scope.GuestObj.ValidateData(request);
  };
  scope.signUp = send(SIGN_UP);
  scope.signIn = send(SIGN_IN);
  scope.Forgot = send(FORGOTTEN);
  scope.CreateAccount = () => {
    if (scope.GuestObj.UserData.terms) send(OPEN_ACCOUNT)();
    else alert('Kindly Checked Terms & Condition');
  };
  scope.PageNavtoSignUp = open('Main.GuestSignUp');
  scope.PagNavForgotPassword = open('Main.GuestForgotPassword');
  scope.PagNavGuestLogin = open('Main.GuestLogin');
  scope.PagNavLoginBack = open('Main.Login');
  scope.PageNavtoCreateNewAcc = open('Main.CreateAccount');
  scope.OpenEKYCSite = () => void device.pages.open(settings.eKYCAddress, { addressBar: true });

  let terms: ModalDialog | undefined;
  const load = async (method: Parameters<typeof legalText>[0]) => {
    const again = () => void load(method);
    scope.loadLegalText = again;
    scope.legalText = undefined;
    scope.refresh();
    const text = await legalText(method);
    if (scope.loadLegalText !== again) return;
    scope.legalText = text;
    scope.refresh();
  };
  scope.TermsAndCondition = () => {
    void load('GetTermsConditionApps');
    terms = ScenaGlobal.ModalDialog.create({ template: TermsAndConditions, scope });
    terms.show();
  };
  scope.closeModal = () => terms?.remove();
  scope.ClientPolicy = () => {
    void load('GetClientPolicyApps');
    Global.Popup.show({ title: 'Policy', template: ClientPolicy, scope, buttons: [{ text: 'Close' }] });
  };

  scope.on('ScreenLoaded', ({ to, params }) => {
    const { SharedObject, LocalStorage, GuestUserLoginStatus, RootScope } = ScenaGlobal;
    const isFromLogin = SharedObject?.fromLogin === true || params['fromLogin'] === true;
    // Whoever has seen the market keeps the menu: nothing else leads back there.
    if (!isFromLogin && Global.User.QCToken === '')
      Object.assign(RootScope, {
        IsLoggedIn: false,
        IsGuestLoggedIn: false,
        isMenuVisible: GuestUserLoginStatus || LocalStorage.get('GuestRegister') === '1',
      });
    scope.GuestObj = new fn_GuestLogin(scope, () =>
      ScenaGlobal.ModalDialog.create({ template: OTPAuthentication, scope }),
    );
    if (to === 'Main.CreateAccount') void scope.GuestObj.DropDown();
  });
  scope.on('ScreenBeforeLeave', () => scope.GuestObj.leave());
}
