import { Global } from '../Global';
import { callService } from '../service';

export interface GuestState {
  StateId: string;
  StateName: string;
  CountryId: string;
}

/** Closes the list, and stands chosen until the guest chooses. */
export const NO_STATE: GuestState = { StateId: '0', StateName: 'Select State', CountryId: '1' };

let known: GuestState[] = [];

/** The server's list, asked for once; an empty one is asked for again. */
export async function askStates(): Promise<GuestState[]> {
  if (known.length > 0) return known;
  const answer = await callService(Global.URL_TESSVALWCF, 'CountryStateDropdown', `/${Global.User.QCToken}`);
  if (answer.outcome !== 'reply' || !answer.reply.ResponseString) return [];
  const states = answer.reply.ResponseString.split('$').map((record) => {
    const [StateId = '', StateName = '', CountryId = ''] = record.split('|');
    return { StateId, StateName, CountryId };
  });
  known = [...states, NO_STATE];
  return known;
}
