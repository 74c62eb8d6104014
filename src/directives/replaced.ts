/**
 * Typing replaces the number: beside a proposed 1, "10" would become 101. The tap that led here still sets the
 * cursor, on iPhones only after its click, and all that comes before any key. A tap after the first one is a place
 * in the client's own number.
 */
export const replaced = ({ target }: Event) => {
  const input = target as HTMLInputElement;
  const select = () => {
    const { value } = input;
    // on a busy phone the first key may be quicker, and must not be replaced by the second
    setTimeout(() => document.activeElement === input && input.value === value && input.select());
  };
  input.select();
  input.addEventListener('click', select, { once: true });
  input.addEventListener('input', () => input.removeEventListener('click', select), { once: true });
};
