/** A client expects what he has confirmed to leave at once, at the prices that he has read. */
const LONGEST_MS = 60_000;

export const TOO_LATE = 'Too long has passed since you confirmed it.';

/** Clocks that count a page's own time stand still while the phone sleeps; the time of day goes on, or is set anew. */
export const isTooLate = (confirmedAt: number): boolean => Math.abs(Date.now() - confirmedAt) > LONGEST_MS;
