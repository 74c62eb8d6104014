import type { OpenPopup } from '../framework/types';
import { atReturn, duringSession } from './atSessionEnd';
import { guardedAsync } from './failures';
import { Global } from './Global';
import { isHere, mayRead, type ServiceOutcome, type ServiceResponse } from './service';

/** What became of it. What was refused has certainly moved nothing; the text is the server's own. */
export interface Ending {
  end: 'done' | 'refused' | 'unknown';
  text?: string;
  /** The server's own, where the text says more. */
  words?: string;
  /** His own "No": there is nothing to tell him. */
  isHis?: true;
}

/** What the client reads where an ending brings no text. */
export interface EndingWords {
  refused: string;
  unknown: string;
}

const underWay = new Set<Attempt<object>>();
/** These block new attempts, though nothing is under way: who closes the application now misses no answer. */
const heldBack = new Set<Attempt<object>>();

/**
 * One order, cancellation, payment, ...: whatever moves money or shares. It is made when the client is asked,
 * and sent on his "Yes", once:
 *
 *     const attempt = new Attempt(`cancel ${order.number}`, termsOf(order), {
 *       refused: 'Your order was not cancelled.',
 *       unknown: 'It is not known whether the order was cancelled.',
 *     });
 *     confirm(questionOf(attempt.terms), () => void attempt.send(cancel));
 *
 * With words, the client reads of every ending but "done"; whoever sends several at once gives none and tells once.
 */
export class Attempt<Terms extends object> {
  /** Plain data, copied: nothing that changes on the screen meanwhile changes what is sent. */
  readonly terms: Readonly<Terms>;
  private isSent = false;
  private told: OpenPopup | undefined;

  /** Two attempts of one `thing`, a text or an object, never run at the same time. */
  constructor(
    private readonly thing: unknown,
    terms: Terms,
    private readonly words?: EndingWords,
    private readonly client = Global.User,
  ) {
    this.terms = frozen(structuredClone(terms));
  }

  /** Whoever leaves the application now does not hear how it ends. */
  static get isAnyUnderWay(): boolean {
    for (const { client } of underWay) if (mayRead(client)) return true;
    return false;
  }

  /** For this client, whichever screen sent it. */
  static isUnderWay(thing: unknown): boolean {
    for (const attempts of [underWay, heldBack])
      for (const attempt of attempts) if (attempt.thing === thing && isHere(attempt.client)) return true;
    return false;
  }

  /**
   * Nothing when it was sent before, or when its like is under way. `by` may ask the server's book what became
   * of a call without an answer; one that breaks off may have sent. Whatever has to be known before anything leaves
   * is asked in `first`: an ending there stops it, and so does the end of the session.
   */
  async send(
    by: (terms: Readonly<Terms>) => Promise<Ending>,
    first?: (terms: Readonly<Terms>) => Promise<Ending | undefined>,
  ): Promise<Ending | undefined> {
    if (this.isSent || Attempt.isUnderWay(this.thing)) return undefined;
    this.isSent = true;
    underWay.add(this);
    // without a question before it, it leaves in the tap: later on browsers open no window
    const stopped = this.client === Global.User ? first && (await this.stoppedBy(first)) : REFUSED;
    const ending =
      stopped ?? (await guardedAsync<Ending>('send', 'Attempt', { end: 'unknown' }, () => by(this.terms)));
    underWay.delete(this);
    return this.tell(ending);
  }

  /** What one client has confirmed never leaves in the name of the next one. */
  private async stoppedBy(
    first: (terms: Readonly<Terms>) => Promise<Ending | undefined>,
  ): Promise<Ending | undefined> {
    const ending = await duringSession(guardedAsync('first', 'Attempt', REFUSED, () => first(this.terms)));
    return this.client === Global.User ? ending : REFUSED;
  }

  /** What is heard in the end of an attempt that had no answer takes the place of the message about that. */
  tellLate(text: string): void {
    if (!this.words || !mayRead(this.client)) return;
    this.told?.close();
    this.told = tellLasting(text);
  }

  /** Also after the end of his session, but never to anybody else: it waits until he is back. */
  private tell(ending: Ending): Ending {
    if (!this.words || ending.end === 'done' || ending.isHis) return ending;
    const text = ending.text || this.words[ending.end];
    const show = () => {
      const isBack = this.client !== Global.User && isHere(this.client);
      this.told = tellLasting(isBack ? `From your last session: ${text}` : text);
    };
    if (mayRead(this.client)) show();
    else void atReturn(() => isHere(this.client)).then(show);
    return ending;
  }
}

const REFUSED: Ending = { end: 'refused' };

function frozen<T extends object>(value: T): T {
  for (const member of Object.values(value)) if (typeof member === 'object' && member) frozen(member);
  return Object.freeze(value);
}

/**
 * How a call ended for what it was to move: without an answer it may have arrived. `read` tells an answer that
 * says more than yes or no; nothing means that it says neither.
 */
export function endingOf(result: ServiceOutcome, read = saidYes): Ending {
  if (result.outcome === 'reply') return read(result.reply) ?? { end: 'unknown' };
  return { end: result.outcome === 'failed' ? 'unknown' : 'refused' };
}

function saidYes({ ResponseStatus, ResponseString }: ServiceResponse): Ending | undefined {
  return { end: ResponseStatus ? 'done' : 'refused', text: ResponseString };
}

/** A message that stays until it is read, also when the session ends meanwhile. */
export function tellLasting(text: string, onward?: { text: string; action: () => void }): OpenPopup {
  return Global.Popup.showAlert(Global.AppMsgBoxTitle, text, undefined, true, onward);
}

/**
 * Several attempts may belong to one run; nobody else begins one for these things until it has ended, or the session.
 * `free` are those of which none was under way. Like a call, it ends for the client who began it.
 */
export async function alone<Result>(
  things: readonly unknown[],
  run: (free: ReadonlySet<unknown>) => Promise<Result>,
): Promise<Result> {
  const free = new Set(things.filter((thing) => !Attempt.isUnderWay(thing)));
  const marks = [...free].map((thing) => new Attempt(thing, {}));
  for (const mark of marks) underWay.add(mark);
  try {
    const ended = await duringSession(run(free).then((result) => ({ result })));
    return ended ? ended.result : new Promise(() => {});
  } finally {
    for (const mark of marks) underWay.delete(mark);
  }
}

/** What was done to this thing has ended, but nobody begins anew before the books know of it. Gives what ends that. */
export function holdBack(thing: unknown): () => void {
  const mark = new Attempt(thing, {});
  heldBack.add(mark);
  return () => void heldBack.delete(mark);
}
