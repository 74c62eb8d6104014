import { fn_MembershipDetailsModel } from '../../Trading/preferences/memberships';
import type { MembershipScope } from '../../templates/preferences/MembershipDetails';

export function MembershipDetailsCtrl(scope: MembershipScope): void {
  scope.on('ScreenBeforeEnter', () => showMemberships(scope));
}

export function showMemberships(scope: MembershipScope): void {
  scope.MembershipDetails = new fn_MembershipDetailsModel();
  scope.MembershipDetails.load(() => scope.refresh());
}
