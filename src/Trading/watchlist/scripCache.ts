import { atSessionEnd } from '../../Common/atSessionEnd';
import { Global } from '../../Common/Global';
import { fn_HashTable } from '../../Common/HashTable';
import type { ScripId } from '../../communicator/scrip';
import { sameScrip } from '../scrips/scrip';
import { scripTags } from '../scrips/scripText';
import type { fn_MWData } from './priceRows';
import { HEADER_FIELDS, idOf } from './scripTexts';

/** The scrips of a watch list as the server last sent them, with those that this client has added since. */
export interface CachedList {
  ProfileData: string;
  /** How many of them are shown on this device. */
  ScripCnt: number;
}

declare module '../../Common/Global' {
  interface GlobalState {
    /** The watch lists of this session that have been loaded, by their id. */
    MWScripList: fn_HashTable<CachedList>;
    /** The members of each index that this session has opened: mapped segment, "-" and name. */
    IndexConstituents: fn_HashTable<readonly fn_MWData[]>;
  }
}

Global.MWScripList = new fn_HashTable();
Global.IndexConstituents = new fn_HashTable();

/** The client's holdings, which stand among his watch lists. */
export const HOLDINGS = '300';

export function rememberList(id: string, ProfileData: string, ScripCnt: number): void {
  Global.MWScripList.setItem(id, { ProfileData, ScripCnt });
}

/** The server has taken a scrip into a list; `record` is what it sent for it. */
export function rememberAddedScrip(id: string, record: string): void {
  const list = Global.MWScripList.getItem(id);
  // the list may have been loaded after the server took the scrip, and before it said so
  if (!list || list.ProfileData.split('|').includes(record)) return;
  rememberList(id, `${list.ProfileData}|${record}`, list.ScripCnt + 1);
}

/** In the order in which they went. */
const removed: { id: string; scrip: ScripId }[] = [];

/**
 * A list that is read while a scrip is taken out of it may still have that one: the result keeps the answer without
 * what has gone since.
 */
export function beginReading(id: string): (ProfileData: string, ScripCnt: number) => void {
  const gone = removed.length;
  return (ProfileData, ScripCnt) => {
    rememberList(id, ProfileData, ScripCnt);
    for (const each of removed.slice(gone)) if (each.id === id) takeOut(id, each.scrip);
  };
}

/** The client has taken a scrip out of a list. */
export function rememberRemovedScrip(id: string, scrip: ScripId): void {
  removed.push({ id, scrip });
  takeOut(id, scrip);
}

function takeOut(id: string, scrip: ScripId): void {
  const list = Global.MWScripList.getItem(id);
  if (!list) return;
  const fields = list.ProfileData.split('|');
  const position = fields.findIndex(
    (field, index) => index >= HEADER_FIELDS && sameScrip(idOf(scripTags(field)), scrip),
  );
  if (position < 0) return;
  fields.splice(position, 1);
  rememberList(id, fields.join('|'), list.ScripCnt - 1);
}

export function forgetList(id: string): void {
  Global.MWScripList.removeItem(id);
}

export function forgetLists(): void {
  Global.MWScripList.clear();
  Global.IndexConstituents.clear();
}

atSessionEnd(() => {
  forgetLists();
  removed.length = 0;
});

/** A trade has changed them. */
export function forgetHoldings(): void {
  forgetList(HOLDINGS);
}
