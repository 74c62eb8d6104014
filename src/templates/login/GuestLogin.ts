import type { GuestScope } from '../../Controllers/login/ctrl_GuestLogin';
import { guestForm } from './guestForm';

export const GuestLogin = (scope: GuestScope) =>
  guestForm(scope, {
    title: 'Log in as a guest',
    text: 'Enter the number with which you signed up.',
    button: 'Log in',
    send: scope.signIn,
    links: [
      ['Forgotten details', scope.PagNavForgotPassword],
      ['Sign up', scope.PageNavtoSignUp],
      ['Log in as a client', scope.PagNavLoginBack],
    ],
  });
