import { legalText } from '../../Common/login/legalTexts';
import type { ScreenScope } from '../../framework/types';

export interface AboutScope extends ScreenScope {
  /** Nothing until it has come; empty when it could not be had. */
  AboutDetails: string | undefined;
  load(): Promise<void>;
}

/** What the broker tells of himself. */
export function Aboutctrl(scope: AboutScope): void {
  scope.load = async () => {
    scope.AboutDetails = undefined;
    scope.refresh();
    scope.AboutDetails = await legalText('GetAboutUsDetailsApps');
    scope.refresh();
  };
  scope.on('ScreenBeforeEnter', () => void scope.load());
}
