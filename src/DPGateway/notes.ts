import { atSessionEnd } from '../Common/atSessionEnd';
import { inIndia } from '../Common/dates';
import { Global } from '../Common/Global';
import type { ServiceResponse } from '../Common/service';
import { clientId } from '../communicator/orderNumbers';
import { UpdateEDISDPHolding } from './edis';
import { approvedIn, type EDISSummaryReply, sameShare } from './shares';

/** What a depository has authorised, for the broker: he lets no more shares go than he knows of. */
interface Note {
  readonly sISINCode: string;
  readonly Quantity: number;
  /** He knows of it when he has as many. */
  readonly approved: number;
  readonly day: string;
  isOnItsWay: boolean;
}

/** Those that he has not answered, by client: who logs in again must not authorise them again. */
const unanswered = new Map<string, readonly Note[]>();
atSessionEnd((isRenewed) => {
  if (!isRenewed) for (const note of [...unanswered.values()].flat()) note.isOnItsWay = false;
});

/** The depository's word holds for a day of India, wherever the client is. */
const today = () => inIndia().toDateString();
const openNotes = () => (unanswered.get(clientId()) ?? []).filter(({ day }) => day === today());

/** So long the depository must not be asked for the same shares again. */
export const isNoteOpen = (isin: string): boolean =>
  openNotes().some(({ sISINCode }) => sameShare(sISINCode, isin));

/** False when the broker may not have heard of it. `before`: what he knew until now. */
export const noteShares = (
  shares: readonly { sISINCode: string; Quantity: number }[],
  before: readonly { sISINCode: string; ApprovedQuantity: number }[],
): Promise<boolean> =>
  send(
    shares.map(({ sISINCode, Quantity }) => {
      const known = before.find((row) => sameShare(row.sISINCode, sISINCode))?.ApprovedQuantity ?? 0;
      return { sISINCode, Quantity, approved: known + Quantity, day: today(), isOnItsWay: true };
    }),
  );

function send(notes: readonly Note[]): Promise<boolean> {
  const others = () => openNotes().filter((note) => !notes.includes(note));
  const setOnTheirWay = (isOnItsWay: boolean) => {
    for (const note of notes) note.isOnItsWay = isOnItsWay;
  };
  setOnTheirWay(Global.User.QCToken !== '');
  unanswered.set(clientId(), [...others(), ...notes]);
  if (!Global.User.QCToken) return Promise.resolve(false);
  return new Promise((settle) => {
    const replied = ({ ResponseStatus }: ServiceResponse) => {
      unanswered.set(clientId(), others());
      settle(ResponseStatus);
    };
    const failed = () => {
      setOnTheirWay(false);
      settle(false);
    };
    UpdateEDISDPHolding(notes, replied, failed);
  });
}

/** Asks the broker what he knows. A note that has not reached him goes out again before he is asked once more. */
export async function afterNotes<Answer>(
  ask: () => Promise<Answer>,
  summaryOf: (answer: Answer) => EDISSummaryReply | undefined,
): Promise<Answer> {
  const answer = await ask();
  const summary = summaryOf(answer);
  if (!summary?.DPQtyTable) return answer;
  const unknown = openNotes().filter(({ sISINCode, approved }) => approvedIn(summary, sISINCode) < approved);
  unanswered.set(clientId(), unknown);
  const lost = unknown.filter(({ isOnItsWay }) => !isOnItsWay);
  return lost.length > 0 && (await send(lost)) ? ask() : answer;
}
