import { fn_UserSettings } from '../Common/login/ForgottenPassword';
import type { ScreenScope } from '../framework/types';

export interface ForgotPasswordScope extends ScreenScope {
  forgotObj: fn_UserSettings;
}

/** Nothing of the form outlives a visit. */
export function ForgetPasswordCtrl(scope: ForgotPasswordScope): void {
  scope.on('ScreenEnter', () => {
    scope.forgotObj = new fn_UserSettings(scope);
  });
}
