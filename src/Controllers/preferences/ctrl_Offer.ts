import { device } from '../../device';
import type { ScreenScope } from '../../framework/types';
import type { BrokerList } from '../../Services/brokerList';
import { type OfferRecord, offers } from '../../Trading/preferences/links';

export interface OfferScope extends ScreenScope {
  Offers: BrokerList<OfferRecord>;
  openOfferLink(address: string): void;
}

export function OfferCtrl(scope: OfferScope): void {
  scope.openOfferLink = (address) => void device.pages.open(address, { addressBar: true });
  scope.on('ScreenBeforeEnter', () => {
    scope.Offers = offers();
    scope.Offers.load(() => scope.refresh());
  });
}
