import { device } from '../../device';
import type { ScreenScope } from '../../framework/types';
import type { BrokerList } from '../../Services/brokerList';
import { exchangeLinks, type LinkRecord } from '../../Trading/preferences/links';

export interface OtherlinksScope extends ScreenScope {
  ExchangeLinksDetails: BrokerList<LinkRecord>;
  openLink(link: LinkRecord): void;
}

export function OtherlinksCtrl(scope: OtherlinksScope): void {
  scope.openLink = ({ LinkAddress }) => void device.pages.open(LinkAddress, { addressBar: true });
  scope.on('ScreenBeforeEnter', () => {
    scope.ExchangeLinksDetails = exchangeLinks();
    scope.ExchangeLinksDetails.load(() => scope.refresh());
  });
}
