import { alone } from '../Common/attempt';
import { logFailure } from '../Common/failures';
import { device } from '../device';
import { originOf } from '../device/addresses';

export interface OutsideQuestion<Result> {
  /** An expression in the page itself, asked again and again, one answer at a time: "document.title". */
  element?: string;
  everyMs?: number;
  /**
   * A bank leads on to others before it says what became of a payment: the element counts on whatever page the client
   * is, and no message does. Otherwise both have to be of the first page's own origin.
   */
  everywhere?: boolean;
  /** What the element holds, or a message that the page sends. Nothing: no result yet. */
  read(told: unknown): Result | undefined;
  /** How long the client still sees the page after its result. */
  staysMs?: number;
}

export interface OutsidePage<Result> {
  /** The first one counts. Nothing when the page was closed before it: then it is not known, never refused. */
  result: Promise<Result | undefined>;
  closed: Promise<void>;
  close(): void;
}

const LOOK_MS = 200;

/**
 * Opens the page of a bank or a depository over the application and waits for what became of it there.
 * Nothing at all when a browser opens no window, since no tap asked for it: offer a button.
 */
export function openOutsidePage<Result>(
  address: string,
  { element, everyMs = LOOK_MS, everywhere = false, read, staysMs = 0 }: OutsideQuestion<Result>,
): OutsidePage<Result> | undefined {
  const owner = originOf(address);
  let take: (told: unknown) => void = () => {};
  const page = device.pages.open(address, {
    addressBar: true,
    isAwaited: true,
    ...(!everywhere && {
      heard: (message, origin) => {
        if (origin === owner) take(message);
      },
    }),
  });
  if (!page) return undefined;

  const closed = new Promise<void>((resolve) => page.onExit(resolve));
  // whoever stands there has hidden the application, and is not away
  void alone([page], () => closed);
  let isOpen = true;
  const result = new Promise<Result | undefined>((resolve) => {
    const end = (value?: Result) => {
      isOpen = false;
      resolve(value);
    };
    const understand = reader(read);
    take = (told) => {
      const value = isOpen ? understand(told) : undefined;
      if (value === undefined) return;
      end(value);
      setTimeout(() => page.close(), staysMs);
    };
    void closed.then(() => end());
  });

  const look = async (expression: string) => {
    take(await page.run(expression, everywhere ? undefined : owner));
    if (isOpen) setTimeout(look, everyMs, expression);
  };
  if (element) void look(element);
  return { result, closed, close: () => page.close() };
}

/** A page may hold anything. What cannot be read is no result, and is logged once, not at every look. */
function reader<Result>(read: (told: unknown) => Result | undefined) {
  let isLogged = false;
  return (told: unknown): Result | undefined => {
    if (told === undefined || told === null || told === '') return undefined;
    try {
      return read(told);
    } catch (error) {
      if (!isLogged) logFailure('openOutsidePage', 'outsidePage', error);
      isLogged = true;
      return undefined;
    }
  };
}
