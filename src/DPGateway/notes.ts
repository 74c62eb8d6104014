import { inIndia } from '../Common/dates';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import type { ServiceResponse } from '../Common/service';
import { clientId } from '../communicator/orderNumbers';
import { LAG_MS } from '../Trading/known/tradeNews';
import { UpdateEDISDPHolding } from './edis';
import { approvedIn, type EDISSummaryReply, sameShare, sharesIn } from './shares';

/** What a depository has authorised, for the broker: he lets no more shares go than he knows of. */
interface Note {
  readonly sISINCode: string;
  readonly Quantity: number;
  /** He knows of it when he has as many. */
  readonly approved: number;
  readonly day: string;
  /** His words. He is told once more; after that the depository may be asked anew. */
  readonly refusals: readonly string[];
}

/**
 * Those that he has not confirmed, by client. They are kept on the device, too: neither a new login nor a new start
 * may have the client authorise them again.
 */
const unconfirmed = new Map<string, readonly Note[]>();
const onTheirWay = new Set<Note>();

/** The depository's word holds for a day of India, wherever the client is. */
const today = () => inIndia().toDateString();
const keyOf = (client: string) => `${client}_UnconfirmedShares`;

function notesOf(client: string): readonly Note[] {
  if (!unconfirmed.has(client))
    unconfirmed.set(client, ScenaGlobal.SafeStorage.getObject<Note[]>(keyOf(client), []));
  return unconfirmed.get(client)!.filter(({ day }) => day === today());
}

function keep(client: string, notes: readonly Note[]): void {
  unconfirmed.set(client, notes);
  if (notes.length > 0) ScenaGlobal.SafeStorage.setObject(keyOf(client), notes);
  else ScenaGlobal.SafeStorage.remove(keyOf(client));
}

const isOpen = ({ refusals }: Note): boolean => refusals.length < 2;
const noteOf = (isin: string) => notesOf(clientId()).find(({ sISINCode }) => sameShare(sISINCode, isin));

/** So long the depository must not be asked for the same shares again. */
export function isNoteOpen(isin: string): boolean {
  const note = noteOf(isin);
  return note !== undefined && isOpen(note);
}

const AUTHORISED_BUT = 'Your depository has authorised the delivery, but the broker';
export const NOT_NOTED = `${AUTHORISED_BUT} does not know of it yet.`;

/** In his words; nothing where he has refused none. */
export function refusalOf(isin: string): string | undefined {
  const note = noteOf(isin);
  if (!note || isOpen(note)) return undefined;
  const why = note.refusals[1];
  return `${AUTHORISED_BUT} has refused it${why ? `: ${why}` : '.'}`;
}

export const whyNotNoted = (isin: string): string => refusalOf(isin) ?? NOT_NOTED;

/** False when the broker may not have heard of it. `before`: what he knew until now. */
export const noteShares = (
  shares: readonly { sISINCode: string; Quantity: number }[],
  before: readonly { sISINCode: string; ApprovedQuantity: number }[],
): Promise<boolean> =>
  send(
    shares.map(({ sISINCode, Quantity }) => {
      const known = before.find((row) => sameShare(row.sISINCode, sISINCode))?.ApprovedQuantity ?? 0;
      return { sISINCode, Quantity, approved: known + Quantity, day: today(), refusals: [] };
    }),
  );

function send(notes: readonly Note[]): Promise<boolean> {
  // the answer may come when he has left
  const client = clientId();
  const replace = (now: readonly Note[]) => {
    const isNamed = ({ sISINCode }: Note) => notes.some((note) => sameShare(note.sISINCode, sISINCode));
    keep(client, [...notesOf(client).filter((note) => !isNamed(note)), ...now]);
  };
  replace(notes);
  if (!Global.User.QCToken) return Promise.resolve(false);
  for (const note of notes) onTheirWay.add(note);
  return new Promise((settle) => {
    const end = (isConfirmed: boolean) => {
      for (const note of notes) onTheirWay.delete(note);
      settle(isConfirmed);
    };
    const replied = ({ ResponseStatus, ResponseString }: ServiceResponse) => {
      const refused = (note: Note) => ({ ...note, refusals: [...note.refusals, ResponseString] });
      const left = ResponseStatus ? [] : notes.map(refused);
      const take = () => {
        replace(left);
        end(ResponseStatus);
      };
      // told again at once, it would meet the same busy server, or be refused as a copy
      if (left.some(isOpen)) setTimeout(take, LAG_MS);
      else take();
    };
    // it may still be on its way into his books: a copy would let go twice as many
    UpdateEDISDPHolding(notes, replied, (why) => setTimeout(end, why === 'failed' ? LAG_MS : 0, false));
  });
}

/** Asks the broker what he knows. A note that has not reached him goes out again before he is asked once more. */
export async function afterNotes<Answer>(
  ask: () => Promise<Answer>,
  summaryOf: (answer: Answer) => EDISSummaryReply | undefined,
): Promise<Answer> {
  const answer = await ask();
  const lost = lostBy(summaryOf(answer));
  if (lost.length === 0) return answer;
  await send(lost);
  // he may have taken it without a word
  const next = await ask();
  lostBy(summaryOf(next));
  return next;
}

/** What he has to be told again. What he knows by now is no note any more. */
function lostBy(summary: EDISSummaryReply | undefined): readonly Note[] {
  if (!summary?.DPQtyTable) return [];
  const client = clientId();
  const notes = notesOf(client);
  const unknown = notes.filter(({ sISINCode, approved }) => approvedIn(summary, sISINCode) < approved);
  if (unknown.length < notes.length) keep(client, unknown);
  // a list may name the shares of one exchange alone: of others it does not say what he knows
  const isNamed = ({ sISINCode }: Note) => sharesIn(summary, sISINCode) !== undefined;
  return unknown.filter((note) => isOpen(note) && !onTheirWay.has(note) && isNamed(note));
}
