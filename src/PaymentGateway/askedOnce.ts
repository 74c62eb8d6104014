import { confirm } from '../Common/alerts';

let isAsked = false;

/** Taps that a busy phone has kept find the question standing already: one answer is one payment. */
export function askedOnce(question: string, yes: () => void): void {
  if (isAsked) return;
  isAsked = true;
  void confirm(question, yes).closed.then(() => {
    isAsked = false;
  });
}
