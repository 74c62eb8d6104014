import { alert, tellNoAnswer } from '../../Common/alerts';
import { Global } from '../../Common/Global';
import { fn_GetProfileListCompleted } from '../../Common/login/tradingStart';
import { sameId } from '../../Common/numbers';
import { callService, type ServiceResponse } from '../../Common/service';
import { tagValues } from '../../Common/text';
import type { ProfileEntry } from '../../Common/User';
import type { fn_Scrip, ScripId } from '../helpers/scrip';
import { GetExchangeName, GetMappedMarketSegmentId, GetSpotFutureSegmentId } from '../helpers/segments';
import { forgetList, HOLDINGS, rememberAddedScrip, rememberList } from './scripCache';
import { readIndexMembers, readScripList } from './scripTexts';

declare module '../../Common/Global' {
  interface GlobalState {
    /** One list for each index of the server, whoever may see it; the client's rights are looked at later. */
    AllIndexData: ProfileEntry[];
  }
}

Global.AllIndexData = [];

type Field = readonly [tag: string | number, value: string | number];
type Fields = readonly Field[];

/** A call of the trading service, bound to the session where there is one. Nothing when no reply came. */
async function askTrading(method: string, request: string): Promise<ServiceResponse | undefined> {
  const { QCToken } = Global.User;
  const text = QCToken === '' ? request : `${request}/${QCToken}`;
  const result = await callService(Global.URL_TRADINGWCF, method, text);
  return result.outcome === 'reply' ? result.reply : undefined;
}

/** Who asks, as every request about watch lists begins. */
function clientFields(): [userId: Field, userCode: Field, template: Field] {
  const { UserId, UserCode, SITemplateId } = Global.User;
  return [
    [67, UserId],
    [397, UserCode],
    [5015, SITemplateId],
  ];
}

/** The name of the system's own list. */
export const systemName = () => Global.dConfigMaster['DEFAULT_PROFILE_VALUE'] ?? '';

/** The client may choose such a list, and not change it. */
export function isReadOnly(list: ProfileEntry): boolean {
  return list.IsIndex === true || isHoldings(list) || isSystemList(list);
}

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
  const reply = await askTrading('GetProfileList', `${tagValues(clientFields())}|`);
  if (!reply?.ResponseStatus || Global.User !== user) return false;
  const unsaved = user.ProfileList.find(isUnsaved);
  fn_GetProfileListCompleted(user, reply.ResponseString);
  if (unsaved && !isListed(unsaved.ProfileName)) user.ProfileList.push(unsaved);
  return true;
}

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

const segmentOfIndex = ({ IndexDetails = '' }: ProfileEntry) => IndexDetails.split('$')[0] ?? '';

export async function fetchIndexLists(): Promise<void> {
  if (Global.AllIndexData.length > 0) return;
  const request = tagValues([
    [5015, Global.User.SITemplateId],
    [5026, Global.Constants.C_V_MAPPED_NSE_CASH],
    [31, ''],
    [5006, 'HTML5'],
  ]);
  const reply = await askTrading('GetIndexDetails', request);
  if (!reply?.ResponseStatus || Global.AllIndexData.length > 0) return;
  Global.AllIndexData = reply.ResponseString.split('|').flatMap((record, position) => {
    const [segment, token, name] = record.split('$');
    if (!name) return [];
    return {
      ProfileId: `1000${position}`,
      ProfileName: name,
      ProfileNameDisplay: name,
      IsIndex: true,
      IndexDetails: `${segment}$${token}`,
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

/** The scrips of a list that this client may see; nothing when they could not be had. */
export async function loadScrips(list: ProfileEntry): Promise<fn_Scrip[] | undefined> {
  const known = Global.MWScripList.getItem(list.ProfileId);
  if (known && !list.IsIndex) return readScripList(known.ProfileData);
  const user = Global.User;
  const text = await fetchScrips(list);
  if (text === undefined || Global.User !== user) return undefined;
  if (list.IsIndex) return readIndexMembers(text, segmentOfIndex(list));
  const scrips = readScripList(text);
  if (text !== '') rememberList(list.ProfileId, text, scrips.length);
  return scrips;
}

/** The same as the server has them now. */
export async function fetchScrips(list: ProfileEntry): Promise<string | undefined> {
  const reply = await askForScrips(list);
  return reply?.ResponseStatus ? reply.ResponseString.trim() : undefined;
}

function askForScrips(list: ProfileEntry): Promise<ServiceResponse | undefined> {
  const { ProfileId, ProfileName } = list;
  if (list.IsIndex) return askForIndexMembers(ProfileName, segmentOfIndex(list));
  if (isHoldings(list))
    return askTrading('GetMyHoldingScriptForApps', holdingsRequest(HOLDINGS, ProfileName));
  const [userId, userCode, template] = clientFields();
  const fields: Fields = [
    userId,
    userCode,
    [83, ProfileId],
    [84, ProfileName],
    template,
    ['ColProfileId', 3],
  ];
  return askTrading('GetProfileScripsForApps', `${tagValues(fields)}|`);
}

/** Anybody may ask for these. */
export async function askForIndexMembers(
  name: string,
  mappedSegment: string,
): Promise<ServiceResponse | undefined> {
  const request = tagValues([
    [5015, Global.User.SITemplateId],
    [5026, mappedSegment],
    [31, name],
    [5006, 'HTML5'],
  ]);
  const result = await callService(Global.URL_TRADINGWCF, 'GetIndexConstituentsDetails', request);
  return result.outcome === 'reply' ? result.reply : undefined;
}

/** The dashboard asks for the same holdings without naming a list. */
export function holdingsRequest(ProfileId = '', ProfileName = ''): string {
  const { UserId, UserCode, GroupId, GroupCode, ManagerVersion, SITemplateId } = Global.User;
  return tagValues([
    [83, ProfileId],
    [84, ProfileName],
    ['ColProfileId', 0],
    [67, UserId],
    [397, UserCode],
    [396, GroupId],
    [5004, GroupCode],
    [5016, ManagerVersion],
    ['EA', `COMBINED$${seenExchanges()}`],
    [5015, SITemplateId],
  ]);
}

/** One entry for each segment: an exchange with two of them stands there twice. */
function seenExchanges(): string {
  const { User, CommonMethods, DeviceType } = Global;
  return User.ExchangeAllowedVal.split('$')
    .filter((segment) => segment !== '')
    .map((segment) => Number.parseInt(segment, 10))
    .filter((segment) => CommonMethods.IsAllowedClientFacility(DeviceType, GetMappedMarketSegmentId(segment)))
    .map((segment) => `${GetExchangeName(segment)}$`)
    .join('');
}

const UPDATE = 117;
const RENAME = 513;

/** Whether the server has done what was asked; nothing when it did not say. */
async function change(method: string, request: string): Promise<boolean | undefined> {
  const reply = await askTrading(method, request);
  return reply?.ResponseStatus ? reply.ResponseString.split('|')[0]!.trim() === '0' : undefined;
}

function updateFields({ ProfileId, ProfileName }: ProfileEntry, scrips: Fields): string {
  const head: Fields = [...clientFields(), [64, UPDATE], [83, ProfileId], [84, ProfileName.toUpperCase()]];
  // a template of columns, which this application has none of
  return tagValues([...head, ...scrips, [509, ''], [507, '']]);
}

/** Saves a list with exactly these scrips; a new one gets its id from the server. */
export function saveList(list: ProfileEntry, scrips: readonly ScripId[]): Promise<boolean | undefined> {
  const fields = scrips.map(({ MktSegId, Token }): Field => [1, `${MktSegId}$7=${Token}`]);
  return change('SaveMarketWatchProfile', updateFields(list, fields));
}

export function deleteScrip(list: ProfileEntry, { MktSegId, Token }: ScripId): Promise<boolean | undefined> {
  const scrip: Fields = [
    [1, MktSegId],
    [7, Token],
  ];
  return change('DeleteMarketWatchProfileScrip', updateFields(list, scrip));
}

export function renameList(
  { ProfileId, ProfileName }: ProfileEntry,
  newName: string,
): Promise<boolean | undefined> {
  const names: Fields = [
    [84, ProfileName.toUpperCase()],
    [83, ProfileId],
    [480, newName],
  ];
  return change('RenameMarketWatchProfile', tagValues([...clientFields(), [64, RENAME], ...names]));
}

export function removeList({ ProfileId, ProfileName }: ProfileEntry): Promise<boolean | undefined> {
  const fields = tagValues([...clientFields(), [83, ProfileId], [84, ProfileName]]);
  return change('RemoveMarketWatchProfile', `${fields}|`);
}

/** Adds a scrip to a list and tells the client how it went; true when it is in. */
export async function addToList(list: ProfileEntry, { MktSegId, Token }: ScripId): Promise<boolean> {
  const { ProfileId, ProfileName } = list;
  const request = tagValues([
    ...clientFields(),
    [64, UPDATE],
    [83, ProfileId],
    [84, ProfileName],
    [1, MktSegId],
    [7, Token],
    [509, 0],
    [507, 0],
  ]);
  const reply = await askTrading('SaveMarketWatchProfileForLookUpApps', request);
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

/** The lists that the client may add to. */
export function ownLists(): ProfileEntry[] {
  const { C_S_SYSTEM_PROFILEID: system, C_S_INVALIDPROFILEID: unsaved } = Global.Constants;
  const others = [HOLDINGS, system, unsaved];
  return Global.User.ProfileList.filter(({ ProfileId }) => !others.some((id) => sameId(id, ProfileId)));
}
