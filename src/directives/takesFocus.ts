import { ref } from 'lit-html/directives/ref.js';

/** A dialog takes the focus itself when it is raised: the field gets it after that. */
const focus = (field?: Element) => {
  if (field) setTimeout(() => (field as HTMLElement).focus(), 0);
};

/** The field that the client fills next: `<input ${takesFocus()}>`. */
export const takesFocus = () => ref(focus);
