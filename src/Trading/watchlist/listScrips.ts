/*
 * Gets the scrips of a watch list, from the cache when it holds them and otherwise from the
 * server. Display goes through the cached path and gets parsed scrips; an edit takes the raw text
 * straight from the server, to merge with what stands there now. Both send one request, chosen by
 * the kind of list: index, holdings or saved. A failed call gives undefined, which callers must
 * keep apart from an empty text.
 */
import { ofClient } from '../../Common/clientFields';
import { Global } from '../../Common/Global';
import { callService, type ServiceResponse } from '../../Common/service';
import { plainField, tagValues } from '../../Common/text';
import type { ProfileEntry } from '../../Common/User';
import type { fn_Scrip } from '../scrips/scrip';
import { GetExchangeName, GetMappedMarketSegmentId } from '../scrips/segments';
import { askTrading, type Fields, isHoldings, segmentOfIndex } from './lists';
import { beginReading, HOLDINGS } from './scripCache';
import { readIndexMembers, readScripList } from './scripTexts';

/** The scrips of a list that this client may see; nothing when they could not be had. */
export async function loadScrips(list: ProfileEntry): Promise<fn_Scrip[] | undefined> {
  const known = Global.MWScripList.getItem(list.ProfileId);
  // An index's list can share its id with a client's own, so an entry found under that id may be
  // the other list's.
  if (known && !list.IsIndex) return readScripList(known.ProfileData);
  const user = Global.User;
  // Comes before the wait, since addToList can change the cache entry of this list while the
  // request is under way.
  const keep = beginReading(list.ProfileId);
  const text = await fetchScrips(list);
  // With another user object in place, the text belongs to the earlier session and must not enter
  // the cache.
  if (text === undefined || Global.User !== user) return undefined;
  if (list.IsIndex) return readIndexMembers(text, segmentOfIndex(list));
  const scrips = readScripList(text);
  // Not cached, so the next call asks again.
  if (text === '') return scrips;
  keep(text, scrips.length);
  return readScripList(Global.MWScripList.getItem(list.ProfileId)!.ProfileData);
}

/** The same as the server has them now. */
export async function fetchScrips(list: ProfileEntry): Promise<string | undefined> {
  const reply = await askForScrips(list);
  return reply?.ResponseStatus ? reply.ResponseString.trim() : undefined;
}

function askForScrips(list: ProfileEntry): Promise<ServiceResponse | undefined> {
  const { ProfileId, ProfileName } = list;
  // Index ids are made up here from positions, so the server is asked by name and segment.
  if (list.IsIndex) return askForIndexMembers(ProfileName, segmentOfIndex(list));
  if (isHoldings(list))
    return askTrading('GetMyHoldingScriptForApps', holdingsRequest(HOLDINGS, ProfileName));
  const fields: Fields = [
    ...ofClient('userId', 'userCode'),
    ['listId', ProfileId],
    // found by its number, whatever its name holds
    ['listName', plainField(ProfileName)],
    ...ofClient('template'),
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
    ['template', Global.User.SITemplateId],
    ['mappedSegment', mappedSegment],
    ['text', name],
    ['userProduct', 'HTML5'],
  ]);
  // Called directly because askTrading would append the session's token.
  const result = await callService(Global.URL_TRADINGWCF, 'GetIndexConstituentsDetails', request);
  return result.outcome === 'reply' ? result.reply : undefined;
}

/** The dashboard asks for the same holdings without naming a list. */
export function holdingsRequest(ProfileId = '', ProfileName = ''): string {
  const { SITemplateId } = Global.User;
  return tagValues([
    ['listId', ProfileId],
    ['listName', ProfileName],
    ['ColProfileId', 0],
    ...ofClient('userId', 'userCode', 'groupId', 'groupCode', 'manager'),
    ['EA', seenExchanges()],
    ['template', SITemplateId],
  ]);
}

/** One entry for each segment: an exchange with two of them stands there twice. */
export function seenExchanges(): string {
  const { User, CommonMethods, DeviceType } = Global;
  // "1$3$" splits into "1", "3" and ""; the empty piece would parse to NaN.
  const names = User.ExchangeAllowedVal.split('$')
    .filter((segment) => segment !== '')
    .map((segment) => Number.parseInt(segment, 10))
    .filter((segment) => CommonMethods.IsAllowedClientFacility(DeviceType, GetMappedMarketSegmentId(segment)))
    .map((segment) => `${GetExchangeName(segment)}$`);
  // Each name brings its own "$"; with no segment permitted, "COMBINED$" remains.
  return `COMBINED$${names.join('')}`;
}
