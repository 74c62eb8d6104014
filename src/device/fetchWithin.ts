import { often } from './often';

/** So long an answer may still come to a page that is shown again as it was left. */
const RETURNED_MS = 3000;

const open = new Set<() => void>();

/**
 * What `read` makes of the answer. It ends at its limit whatever the browser does: Safari leaves what a page was
 * waiting for open for good when it has kept the page and shows it again, and then no signal ends it either.
 * Where the limit `countsSleep`, it ends as soon as the phone wakes: the browser would send it again by itself.
 */
export function fetchWithin<Answer>(
  address: string,
  limitMs: number,
  request: RequestInit,
  read: (answer: Response) => Promise<Answer>,
  countsSleep = false,
): Promise<Answer> {
  const abort = new AbortController();
  return new Promise((resolve, reject) => {
    const giveUp = () => {
      end();
      reject(new Error('There was no answer'));
      abort.abort();
    };
    // a phone that has slept runs what is due before it hands over what has come: the last part passes awake
    const lastMs = Math.min(RETURNED_MS, limitMs);
    let timer = setTimeout(() => {
      timer = setTimeout(giveUp, lastMs);
    }, limitMs - lastMs);
    const end = () => {
      clearTimeout(timer);
      open.delete(giveUp);
      endLooks();
    };
    open.add(giveUp);
    fetch(address, { ...request, signal: abort.signal })
      .then(read)
      .then(resolve, reject)
      .finally(end);
    const begunAt = Date.now();
    const look = () => Date.now() - begunAt > limitMs && giveUp();
    const endLooks = countsSleep ? often(look) : () => {};
  });
}

/** The page is shown again. What it asked for before it was left is mostly lost by then. */
export function endLostFetches(): void {
  const asked = [...open];
  setTimeout(() => {
    for (const giveUp of asked) if (open.has(giveUp)) giveUp();
  }, RETURNED_MS);
}
