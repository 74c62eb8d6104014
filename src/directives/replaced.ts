/**
 * Typing replaces the number: beside a proposed 1, "10" would become 101. The tap that led here still sets the
 * cursor, and its click comes before any key. A tap after the first one is a place in the client's own number.
 */
export const replaced = ({ target }: Event) => {
  const input = target as HTMLInputElement;
  const select = () => input.select();
  select();
  input.addEventListener('click', select, { once: true });
  input.addEventListener('input', () => input.removeEventListener('click', select), { once: true });
};
