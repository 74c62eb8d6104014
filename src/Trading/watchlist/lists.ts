import { atSessionEnd } from '../../Common/atSessionEnd';
import { ofClient } from '../../Common/clientFields';
import { Global } from '../../Common/Global';
import { fn_GetProfileListCompleted } from '../../Common/login/afterLogin';
import { sameId } from '../../Common/numbers';
import { callService, type ServiceResponse } from '../../Common/service';
import type { Field } from '../../Common/text';
import { isSendable, tagValues } from '../../Common/text';
import type { ProfileEntry } from '../../Common/User';
import { GetSpotFutureSegmentId } from '../scrips/segments';
import { HOLDINGS } from './scripCache';

declare module '../../Common/Global' {
  interface GlobalState {
    /** One list for each index of the server, whoever may see it; the client's rights are looked at later. */
    AllIndexData: ProfileEntry[];
  }
}

Global.AllIndexData = [];
// a client's template may list other indices than a guest's
atSessionEnd(() => {
  Global.AllIndexData = [];
});

export type Fields = readonly Field[];

/** A call of the trading service, bound to the session where there is one. Nothing when no reply came. */
export async function askTrading(method: string, request: string): Promise<ServiceResponse | undefined> {
  const { QCToken } = Global.User;
  const text = QCToken === '' ? request : `${request}/${QCToken}`;
  const result = await callService(Global.URL_TRADINGWCF, method, text);
  return result.outcome === 'reply' ? result.reply : undefined;
}

/** The name of the system's own list. */
const systemName = () => Global.dConfigMaster['DEFAULT_PROFILE_VALUE'] ?? '';

/** The client may choose such a list, and not change it. */
export function isReadOnly(list: ProfileEntry): boolean {
  return list.IsIndex === true || isHoldings(list) || isSystemList(list) || !isNameSendable(list);
}

/** Other programs of the broker take names that no request about a list can hold, like "P/E". */
export const isNameSendable = ({ ProfileName }: ProfileEntry) =>
  isSendable(tagValues([['listName', ProfileName]]));

export function isSystemList({
  ProfileId,
  ProfileName,
}: Pick<ProfileEntry, 'ProfileId' | 'ProfileName'>): boolean {
  return sameId(ProfileId, Global.Constants.C_S_SYSTEM_PROFILEID) || ProfileName === systemName();
}

export const isUnsaved = ({ ProfileId }: ProfileEntry) =>
  sameId(ProfileId, Global.Constants.C_S_INVALIDPROFILEID);

/** Fetches the names of the client's lists into the session; false when they did not come. */
export async function fetchLists(): Promise<boolean> {
  const user = Global.User;
  const reply = await askTrading(
    'GetProfileList',
    `${tagValues(ofClient('userId', 'userCode', 'template'))}|`,
  );
  if (!reply?.ResponseStatus) return false;
  const unsaved = user.ProfileList.find(isUnsaved);
  fn_GetProfileListCompleted(user, reply.ResponseString);
  if (unsaved && !isListed(unsaved.ProfileName)) user.ProfileList.push(unsaved);
  return true;
}

/** Whether they are known, which may take a call. */
export const awaitLists = async (): Promise<boolean> =>
  Global.User.ProfileList.length > 0 || (await fetchLists());

/** The client has a list of that name on the server. */
export const isListed = (name: string): boolean =>
  Global.User.ProfileList.some((list) => list.ProfileName === name && !isUnsaved(list));

/** One list for each index that this client may see. */
export function indexLists(): ProfileEntry[] {
  const { AllIndexData, CommonMethods, DeviceType } = Global;
  return AllIndexData.filter((list) =>
    CommonMethods.IsAllowedClientFacility(DeviceType, GetSpotFutureSegmentId(segmentOfIndex(list))),
  );
}

export const segmentOfIndex = ({ IndexDetails = '' }: ProfileEntry) => IndexDetails.split('$')[0] ?? '';

export async function fetchIndexLists(): Promise<void> {
  const before = Global.AllIndexData;
  if (before.length > 0) return;
  const request = tagValues([
    ['template', Global.User.SITemplateId],
    ['mappedSegment', Global.Constants.C_V_MAPPED_NSE_CASH],
    ['text', ''],
    ['userProduct', 'HTML5'],
  ]);
  const reply = await askTrading('GetIndexDetails', request);
  // somebody else may have got his list, or somebody may have logged in
  if (!reply || Global.AllIndexData !== before) return;
  Global.AllIndexData = (reply.ResponseString ?? '').split('|').flatMap((record, position) => {
    const [segment, token, name, , group = '', code = ''] = record.split('$');
    if (!name) return [];
    return {
      ProfileId: `1000${position}`,
      ProfileName: name,
      ProfileNameDisplay: name,
      IsIndex: true,
      IndexDetails: `${segment}$${token}$${group}$${code}`,
    };
  });
}

/** The client's list of that id, as it is now. */
export function listOf(id: unknown): ProfileEntry | undefined {
  return Global.User.ProfileList.find(({ ProfileId }) => sameId(ProfileId, id));
}

const MY_STOCK: ProfileEntry = {
  ProfileId: HOLDINGS,
  ProfileName: 'MY STOCK',
  ProfileNameDisplay: 'MY STOCK',
};

export const isHoldings = ({ ProfileId }: ProfileEntry) => sameId(ProfileId, HOLDINGS);

/** What another screen asks for: a client's holdings can be seen also when they do not stand among his lists. */
export function wantedList(id: unknown): ProfileEntry | undefined {
  return listOf(id) ?? (sameId(id, HOLDINGS) ? MY_STOCK : undefined);
}

/** An index's list may have the number of a client's own. */
export const sameList = (one: ProfileEntry | undefined, other: ProfileEntry | undefined): boolean =>
  one?.IsIndex === other?.IsIndex && sameId(one?.ProfileId, other?.ProfileId);

/** What a client sees who has chosen nothing else. */
export function systemList(): ProfileEntry {
  const id = Global.Constants.C_S_SYSTEM_PROFILEID;
  return listOf(id) ?? { ProfileId: id, ProfileName: systemName(), ProfileNameDisplay: systemName() };
}

/** The lists that the client may add to. */
export function ownLists(): ProfileEntry[] {
  const { C_S_SYSTEM_PROFILEID: system, C_S_INVALIDPROFILEID: unsaved } = Global.Constants;
  const others = [HOLDINGS, system, unsaved];
  return Global.User.ProfileList.filter(
    (list) => isNameSendable(list) && !others.some((id) => sameId(id, list.ProfileId)),
  );
}

let lastUsed: ProfileEntry | undefined;
let lastSeen: ProfileEntry | undefined;
atSessionEnd((isRenewed) => {
  if (!isRenewed) lastUsed = lastSeen = undefined;
});

/** The client looks at this list, or has added to it: his next scrip most likely belongs there too. */
export function noteUsed(list: ProfileEntry): void {
  lastSeen = list;
  if (!isReadOnly(list)) lastUsed = list;
}

/** Who comes from a list of the broker reads why it is not among those that a scrip is offered to. */
export const reasonNotOffered = (): string =>
  lastSeen && isReadOnly(lastSeen) ? `Nothing can be added to ${lastSeen.ProfileName}.` : '';

/** The one of these lists that a scrip is offered to first. */
export function likelyList(lists: readonly ProfileEntry[]): ProfileEntry | undefined {
  const preferred = Global.User.MarketWatchPerfDetails?.[0]?.['nDefaultProfileId'];
  return (
    lists.find((list) => lastUsed && sameList(list, lastUsed)) ??
    lists.find(({ ProfileId }) => sameId(ProfileId, preferred)) ??
    lists[0]
  );
}
