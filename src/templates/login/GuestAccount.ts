import type { GuestScope } from '../../Controllers/login/ctrl_GuestLogin';
import { guestForm } from './guestForm';

/** The first screen on a device that the broker does not know. */
export const GuestAccount = (scope: GuestScope) =>
  guestForm(scope, {
    title: 'Look around',
    text: 'Follow the markets without a trading account. A code comes to your mobile.',
    button: 'Continue',
    send: scope.signUp,
    links: [
      ['Log in as a client', scope.PagNavLoginBack],
      ['Open an account', scope.PageNavtoCreateNewAcc],
      ['I have been here before', scope.PagNavGuestLogin],
      ['Privacy policy', scope.ClientPolicy],
    ],
  });
