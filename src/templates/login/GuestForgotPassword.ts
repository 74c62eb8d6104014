import type { GuestScope } from '../../Controllers/login/ctrl_GuestLogin';
import { guestForm } from './guestForm';

export const GuestForgotPassword = (scope: GuestScope) =>
  guestForm(scope, {
    title: 'Forgotten details',
    text: 'Your guest details come to you by e-mail.',
    button: 'Send',
    send: scope.Forgot,
    links: [['Log in as a guest', scope.PagNavGuestLogin]],
  });
