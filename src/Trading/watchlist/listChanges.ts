import { alert, tellNoAnswer } from '../../Common/alerts';
import { atSessionEnd } from '../../Common/atSessionEnd';
import { ofClient } from '../../Common/clientFields';
import { scripField, tagValues } from '../../Common/text';
import type { ProfileEntry } from '../../Common/User';
import type { ScripId } from '../scrips/scrip';
import { askTrading, type Fields, noteUsed } from './lists';
import { forgetList, rememberAddedScrip } from './scripCache';

const UPDATE = 117;
const RENAME = 513;

/** Whether the server has done what was asked; nothing when it did not say. */
async function change(method: string, request: string): Promise<boolean | undefined> {
  const reply = await askTrading(method, request);
  return reply?.ResponseStatus ? reply.ResponseString.split('|')[0]!.trim() === '0' : undefined;
}

function updateFields({ ProfileId, ProfileName }: ProfileEntry, scrips: Fields): string {
  const head: Fields = [
    ...ofClient('userId', 'userCode', 'template'),
    ['message', UPDATE],
    ['listId', ProfileId],
    ['listName', ProfileName.toUpperCase()],
  ];
  // a template of columns, which this application has none of
  return tagValues([...head, ...scrips, ['columns', ''], ['columnWidths', '']]);
}

/** Saves a list with exactly these scrips; a new one gets its id from the server. */
export function saveList(list: ProfileEntry, scrips: readonly ScripId[]): Promise<boolean | undefined> {
  const fields = scrips.map(({ MktSegId, Token }) => scripField(MktSegId, Token));
  return change('SaveMarketWatchProfile', updateFields(list, fields));
}

const turns = new Map<unknown, Promise<unknown>>();
atSessionEnd((isRenewed) => isRenewed || turns.clear());

/** One change of a list after another: an edit writes all of its scrips, also over one that was added meanwhile. */
export async function inTurn<T>({ ProfileId }: ProfileEntry, work: () => Promise<T>): Promise<T> {
  const turn = turns.get(ProfileId)?.then(work, work) ?? work();
  turns.set(ProfileId, turn);
  try {
    return await turn;
  } finally {
    if (turns.get(ProfileId) === turn) turns.delete(ProfileId);
  }
}

export function deleteScrip(list: ProfileEntry, { MktSegId, Token }: ScripId): Promise<boolean | undefined> {
  const scrip: Fields = [
    ['segment', MktSegId],
    ['token', Token],
  ];
  return inTurn(list, () => change('DeleteMarketWatchProfileScrip', updateFields(list, scrip)));
}

export function renameList(
  { ProfileId, ProfileName }: ProfileEntry,
  newName: string,
): Promise<boolean | undefined> {
  const names: Fields = [
    ['listName', ProfileName.toUpperCase()],
    ['listId', ProfileId],
    ['newName', newName],
  ];
  return change(
    'RenameMarketWatchProfile',
    tagValues([...ofClient('userId', 'userCode', 'template'), ['message', RENAME], ...names]),
  );
}

export function removeList({ ProfileId, ProfileName }: ProfileEntry): Promise<boolean | undefined> {
  const fields = tagValues([
    ...ofClient('userId', 'userCode', 'template'),
    ['listId', ProfileId],
    ['listName', ProfileName],
  ]);
  return change('RemoveMarketWatchProfile', `${fields}|`);
}

/** Adds a scrip to a list and tells the client how it went; true when it is in. */
export async function addToList(list: ProfileEntry, { MktSegId, Token }: ScripId): Promise<boolean> {
  const { ProfileId, ProfileName } = list;
  noteUsed(list);
  const request = tagValues([
    ...ofClient('userId', 'userCode', 'template'),
    ['message', UPDATE],
    ['listId', ProfileId],
    ['listName', ProfileName],
    ['segment', MktSegId],
    ['token', Token],
    ['columns', 0],
    ['columnWidths', 0],
  ]);
  const reply = await inTurn(list, () => askTrading('SaveMarketWatchProfileForLookUpApps', request));
  const answer = reply?.ResponseStatus ? reply.ResponseString : '';
  const [code = '', record = ''] = answer.split('|');
  const isAdded = code === '0';
  if (isAdded) rememberAddedScrip(ProfileId, record);
  // the list may have it from another device, or from here when the answer was lost
  else forgetList(ProfileId);
  if (answer === '') {
    tellNoAnswer();
    return false;
  }
  alert(ADDED[code]?.(ProfileName) ?? `Unable to add Scrip in watchlist(${ProfileName}).`);
  return isAdded;
}

const ADDED: Record<string, ((list: string) => string) | undefined> = {
  '0': (list) => `New Scrip successfully added to watchlist(${list}).`,
  '-1': (list) => `Scrip already exist in watchlist(${list}).`,
  '-3': () => 'Can not add more than 50 scrips.',
};
