import { Global } from '../../Common/Global';
import { device } from '../../device';
import type { ScreenScope } from '../../framework/types';
import { backOfficeAddress } from '../../Trading/preferences/links';

export interface SSOScope extends ScreenScope {
  links: readonly string[];
  /** Why there is nothing to open. */
  Message: string;
  openLink(link: string): void;
}

const PLACES = [1, 2, 3];

/** Pages of the broker's partners, which take the client over from here. */
export function SSOCtrl(scope: SSOScope): void {
  const { dConfigMaster: configuration } = Global;
  scope.openLink = (link) => void device.pages.open(backOfficeAddress(link));
  scope.on('ScreenBeforeEnter', () => {
    const isOff = PLACES.every((place) => configuration[`PEXA_SSO${place}_ALLOWED`] === '0');
    scope.Message = isOff ? 'SSO Link not Allowed.' : '';
    scope.links = PLACES.map((place) => configuration[`PEXA_SSO${place}_LINK`] ?? '');
  });
}
