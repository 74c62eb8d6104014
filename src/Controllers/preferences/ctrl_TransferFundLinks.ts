import { device } from '../../device';
import type { ScreenScope } from '../../framework/types';
import { backOfficeAddress } from '../../Trading/preferences/links';

export interface TransferFundLinksScope extends ScreenScope {
  TFLink(): void;
}

const REPORTS = 5;

export function TransferFundLinksCtrl(scope: TransferFundLinksScope): void {
  scope.TFLink = () => void device.pages.open(backOfficeAddress(REPORTS));
}
