import type { GuestScope } from '../../Controllers/login/ctrl_GuestLogin';
import { guestForm } from './guestForm';

export const GuestSignUp = (scope: GuestScope) =>
  guestForm(scope, {
    title: 'Sign up as a guest',
    text: 'A code comes to your mobile.',
    button: 'Sign up',
    send: scope.signUp,
    links: [
      ['I have been here before', scope.PagNavGuestLogin],
      ['Privacy policy', scope.ClientPolicy],
    ],
  });
