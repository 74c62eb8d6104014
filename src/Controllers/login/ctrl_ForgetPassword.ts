import { fn_UserSettings } from '../../Common/login/ForgottenPassword';
import { forgetWish } from '../../Common/login/wantedScreen';
import type { ScreenScope } from '../../framework/types';

export interface ForgotPasswordScope extends ScreenScope {
  forgotObj: fn_UserSettings;
}

/** Nothing of the form outlives a visit. */
export function ForgetPasswordCtrl(scope: ForgotPasswordScope): void {
  scope.on('ScreenEnter', () => {
    scope.forgotObj = new fn_UserSettings(scope);
  });
  scope.on('ScreenBeforeLeave', ({ to }) => {
    scope.forgotObj.leave();
    forgetWish(to);
  });
}
