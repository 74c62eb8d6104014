/**
 * Typing replaces the number: beside a proposed 1, "10" would become 101. The tap that led here still sets the
 * cursor, on iPhones only after its click, and all that comes before any key. A tap after the first one is a place
 * in the client's own number.
 */
export const replaced = ({ target }: Event) => {
  const input = target as HTMLInputElement;
  const choosing = new AbortController();
  const { signal } = choosing;
  const choose = () => {
    if (!signal.aborted && document.activeElement === input) input.select();
    choosing.abort();
  };
  const chooseSoon = () => {
    setTimeout(choose);
    // on a busy phone the first key is quicker
    input.addEventListener('keydown', choose, { signal });
  };
  input.select();
  input.addEventListener('click', chooseSoon, { once: true, signal });
  input.addEventListener('input', () => choosing.abort(), { signal });
};
