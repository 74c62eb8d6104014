import { confirm } from '../Common/alerts';

/** A browser opens no window once an answer was waited for: another tap does. Nothing when the client says no. */
export function inTap<T>(question: string, open: () => T): Promise<Awaited<T> | undefined> {
  return new Promise((settle) => {
    void confirm(question, () => settle(open() as Awaited<T>)).closed.then(() => settle(undefined));
  });
}
