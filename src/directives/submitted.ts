/** A form that the application sends itself: `<form @submit=${submitted(scope.doLogin)}>`. */
export const submitted = (send: () => void) => (event: Event) => {
  event.preventDefault();
  send();
};
