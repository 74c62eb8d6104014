import { type BrokerListScope, brokerList } from '../../directives/brokerList';
import type { fn_MembershipDetailsModel } from '../../Trading/preferences/memberships';

export interface MembershipScope extends BrokerListScope {
  MembershipDetails: fn_MembershipDetailsModel;
}

/** The exchanges that the broker is a member of. */
export const MembershipDetails = (scope: MembershipScope) =>
  brokerList(scope, 'Memberships', scope.MembershipDetails, [
    ['ExchName', 'Exchange'],
    ['NOpen', 'Member id'],
    ['NClose', 'Registration'],
  ]);
