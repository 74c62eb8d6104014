/** Nobody has read a question sooner. */
const READ_MS = 400;
/** What lies under the tap that opened it: the next tap may have been meant for that. */
const SAME_PLACE_MS = 900;
/** From then on every tap counts. */
const LONGEST_MS = 1500;

const FINGER_PX = 24;

/** Where a question is answered. */
const ANSWERS = '.popup-buttons, .popup .actions, ion-footer';

let lastTap: MouseEvent | undefined;

/** Keys and scripts tap no place. */
export function followTaps(host: HTMLElement): void {
  const follow = (tap: MouseEvent) => {
    lastTap = tap.detail === 0 ? undefined : tap;
  };
  host.addEventListener('click', follow, { capture: true });
}

const reading = new WeakMap<HTMLElement, AbortController>();

/**
 * A question takes no tap before it can be read: its buttons are visibly off, counted from the moment in which it was
 * drawn. What was tapped before that never counts, however late a busy phone comes to it.
 */
export function untilRead(question: HTMLElement): void {
  reading.get(question)?.abort();
  const ended = new AbortController();
  reading.set(question, ended);
  const opener = lastTap;
  let drawnAt = Number.POSITIVE_INFINITY;
  let readAt = drawnAt;
  const isCovered = (button: Element, moment: number) =>
    opener !== undefined && moment < drawnAt + SAME_PLACE_MS && isNear(button, opener);
  const show = () => {
    if (ended.signal.aborted) return;
    const now = performance.now();
    question.classList.toggle('unread', now < readAt);
    if (now < readAt) {
      setTimeout(show, readAt - now);
      return;
    }
    // they may still move, or be drawn anew: none that looks on may be off
    for (const button of answersOf(question)) button.toggleAttribute('data-covered', isCovered(button, now));
    if (now < drawnAt + SAME_PLACE_MS) requestAnimationFrame(show);
  };
  const readAfter = (moment: number) => {
    readAt = Math.min(moment + READ_MS, drawnAt + LONGEST_MS);
    show();
  };
  const answer = (tap: MouseEvent) => {
    const { detail, target, timeStamp } = tap;
    if (detail === 0 || !(target as Element).closest(ANSWERS)) return;
    const button = (target as Element).closest('button');
    // a tap on a button that is off arrives at what lies behind it, and a footer may hold more than buttons
    const isFree = button ? !isCovered(button, timeStamp) : timeStamp >= drawnAt + SAME_PLACE_MS;
    if (timeStamp >= readAt && isFree) return;
    tap.preventDefault();
    tap.stopImmediatePropagation();
    if (timeStamp >= drawnAt) readAfter(timeStamp);
  };
  question.addEventListener('click', answer, { capture: true, signal: ended.signal });
  question.classList.add('unread');
  requestAnimationFrame(() =>
    setTimeout(() => {
      drawnAt = performance.now();
      readAfter(drawnAt);
    }),
  );
}

const answersOf = (question: HTMLElement): Element[] =>
  Array.from(question.querySelectorAll(ANSWERS)).flatMap((foot) =>
    Array.from(foot.querySelectorAll('button')),
  );

/** Browsers lead a tap that misses a button by a little to that button. */
function isNear(button: Element, { clientX, clientY }: MouseEvent): boolean {
  const { left, right, top, bottom } = button.getBoundingClientRect();
  const besides = Math.max(left - clientX, clientX - right, 0);
  return Math.hypot(besides, Math.max(top - clientY, clientY - bottom, 0)) <= FINGER_PX;
}
