import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ModalDialog } from '../../framework/types';
import { ExchangeTime, type ExchangeTimeScope } from '../../templates/market/ExchangeTime';
import { MembershipDetails, type MembershipScope } from '../../templates/preferences/MembershipDetails';
import { showExchangeTimes } from '../market/ctrl_ExchangeTime';
import { showMemberships } from './ctrl_MembershipDetails';

export interface BrokerFactsScope extends ExchangeTimeScope, MembershipScope {
  callMD(): void;
  callET(): void;
  closeModal(): void;
}

/** Memberships and exchange timings, each in a dialog over the screen. */
export function offerBrokerFacts(scope: BrokerFactsScope): void {
  let dialog: ModalDialog | undefined;
  const raise = (template: typeof ExchangeTime | typeof MembershipDetails) => {
    dialog = ScenaGlobal.ModalDialog.create({ template, scope });
    dialog.show();
  };
  scope.callMD = () => {
    showMemberships(scope);
    raise(MembershipDetails);
  };
  scope.callET = () => {
    showExchangeTimes(scope);
    raise(ExchangeTime);
  };
  scope.closeModal = () => dialog?.remove();
}
