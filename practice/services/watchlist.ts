/*
 * Keeps the watch lists of clients and answers the requests that show, fill, rename and remove
 * them, beside a few on indices and device lists. A client's lists live in one array for each user
 * id, which the editing methods change in place, so a later call sees the result. The system's
 * list is built anew for each request and can be read but not edited. Services for clients pass
 * through a wrapper that refuses calls without a session, which the methods behind it rely on.
 */
import { groupOf } from '../content/prices';
import { readScripKeys } from '../fields';
import { DELISTED } from '../orders/holdings';
import { scripDetails, scripRecord } from '../records';
import {
  type Call,
  type Index,
  type Reply,
  refusal,
  reply,
  type Scrip,
  type ServiceMethod,
  type ServiceMethods,
  type World,
  worldPart,
} from '../types';
import { worthOf } from './holdings';
import { orders } from './orders';

const TRADING = 'TradingJSONWCF.svc';
const NEW_LIST = '-1';
const SYSTEM_LIST = '100';
const MOST_SCRIPS = 50;

export interface WatchList {
  id: string;
  name: string;
  scrips: Scrip[];
}

/**
 * Takes the first match for each symbol, so without an instrument the order of `world.scrips`
 * decides which contract it is. A symbol without a match drops out.
 */
const find = (world: World, segment: number, symbols: string, instrument?: string): Scrip[] =>
  symbols.split(' ').flatMap((symbol) => {
    const isAsked = (scrip: Scrip) =>
      scrip.segment === segment &&
      scrip.symbol === symbol &&
      (instrument === undefined || scrip.instrument === instrument);
    return world.scrips.find(isAsked) ?? [];
  });

/** The lists of each client. One who is not here has only the system's. */
export const watchLists = worldPart((world) => {
  const asha: WatchList[] = [
    {
      id: '1',
      name: 'ENERGY',
      scrips: find(world, 1, 'XYZPOWER SURYAENRG YAMUNAGAS PAVANWIND ABCIND PRITHVIMN'),
    },
    {
      id: '2',
      name: 'FNO',
      scrips: [
        ...find(world, 2, 'NIFTY NIFTYBANK ABCIND OMEGABNK'),
        ...find(world, 2, 'NIFTY', 'OPTIDX'),
        ...find(world, 5, 'GOLD CRUDEOIL'),
        ...find(world, 13, 'USDINR'),
      ],
    },
  ];
  return new Map([['ASHA01', asha]]);
});

/** A bond that trades beside its share, and the share that has another symbol on the other exchange. */
const namesakes = (world: World): Scrip[] =>
  world.scrips.filter(({ symbol, series }) => series === 'N5' || symbol === 'KAVERI');

/**
 * Joins the first twelve members of the first index with the namesakes; the world must have at
 * least one index.
 */
const systemList = (world: World): WatchList => ({
  id: SYSTEM_LIST,
  name: world.configuration['DEFAULT_PROFILE_VALUE'] ?? '',
  scrips: [...world.indices[0]!.members.slice(0, 12), ...namesakes(world)],
});

function listsOf({ world, session }: Call): WatchList[] {
  const id = session?.account.userId ?? '';
  const lists = watchLists(world).get(id) ?? [];
  // Stores the array even when it is new, since callers push into what they get; otherwise the
  // first list of a client would be lost.
  watchLists(world).set(id, lists);
  return lists;
}

/** A service for clients alone. */
const forClient =
  (answer: (call: Call) => Reply): ServiceMethod =>
  (call) =>
    call.session ? answer(call) : refusal('', { ResponseCode: '109' });

/** Ten fields of a header, then the scrips. */
function listText(scrips: readonly Scrip[], header: Record<number, string> = {}): string {
  // Places without a value are '0'. With only 3 and 4 given, the text begins
  // 0|0|0|61=…|62=…|0|0|0|0|0 and the scrips follow.
  const fields = Array.from({ length: 10 }, (_, place) => header[place] ?? '0');
  return [...fields, ...scrips.map((scrip) => scripRecord(scrip))].join('|');
}

function allLists(call: Call): Reply {
  const own = listsOf(call);
  // A client without lists of his own gets only the id that `save` takes for a new list, and not
  // the system's list.
  if (own.length === 0) return reply(`${NEW_LIST}|`);
  return reply([systemList(call.world), ...own].map(({ id, name }) => `${id}|${name}`).join('$'));
}

function scripsOfList(call: Call): Reply {
  // The system's list is searched too, so its id can be opened here, whereas `listIn` looks
  // through the client's own alone.
  const list = [systemList(call.world), ...listsOf(call)].find(({ id }) => id === call.fields['83']);
  return list ? reply(listText(list.scrips)) : refusal('No such list');
}

function scripsHeld({ world, session }: Call): Reply {
  const held = orders(world)
    .books(session!.account)
    .holdings.filter(({ scrip }) => scrip !== DELISTED);
  // Holdings worth 1050 at the last price and 1000 at the close give 61=1050.00 and 62=50.00.
  // Delisted ones are taken out first and count in neither sum.
  const [value, before] = [worthOf(world, held, 'last'), worthOf(world, held, 'close')];
  const header = { 3: `61=${value.toFixed(2)}`, 4: `62=${(value - before).toFixed(2)}` };
  return reply(
    listText(
      held.map(({ scrip }) => scrip),
      header,
    ),
  );
}

/**
 * '0' means success and '1' failure; `addScrip` has its own codes.
 */
const done = (isDone: boolean): Reply => reply(isDone ? '0' : '1');

const listIn = (call: Call) => listsOf(call).find(({ id }) => id === call.fields['83']);

/**
 * Replaces the scrips of an existing list or creates a new one. A known id keeps its name,
 * whatever name the request carries. An unknown id fails unless it is '-1', and so does a new list
 * whose name the client already uses.
 */
function save(call: Call): Reply {
  const { fields, text, world } = call;
  const scrips = readScripKeys(text).flatMap(({ segment, token }) => world.scrip(segment, token) ?? []);
  const lists = listsOf(call);
  const list = listIn(call);
  if (list) list.scrips = scrips;
  else if (fields['83'] !== NEW_LIST || lists.some(({ name }) => name === fields['84'])) return done(false);
  else {
    // One above the highest id: '1' and '2' lead to '3', and a client without lists starts at '1'.
    const id = String(1 + Math.max(0, ...lists.map((other) => Number(other.id))));
    lists.push({ id, name: fields['84'] ?? '', scrips });
  }
  return done(true);
}

function deleteScrip(call: Call): Reply {
  const list = listIn(call);
  const scrip = call.world.scrip(call.fields['1'], call.fields['7']);
  // The search is by identity, so it finds the scrip only if the world returns the same object
  // that the list holds. The -1 for a missing list or scrip must not reach `splice`, which would
  // then remove the last entry.
  const place = scrip ? (list?.scrips.indexOf(scrip) ?? -1) : -1;
  if (place >= 0) list!.scrips.splice(place, 1);
  return done(place >= 0);
}

function rename(call: Call): Reply {
  const list = listIn(call);
  // The list's present name counts as taken too, so renaming it to the same name answers '1'.
  const isFree = !listsOf(call).some(({ name }) => name === call.fields['480']);
  if (list && isFree) list.name = call.fields['480'] ?? '';
  return done(Boolean(list) && isFree);
}

function remove(call: Call): Reply {
  const list = listIn(call);
  // Both calls return the same stored array, so the place found in one holds for the other.
  if (list) listsOf(call).splice(listsOf(call).indexOf(list), 1);
  return done(Boolean(list));
}

function addScrip(call: Call): Reply {
  const list = listIn(call);
  const scrip = call.world.scrip(call.fields['1'], call.fields['7']);
  // The order of the tests decides the answer: a scrip that is already in a full list gives '-1',
  // not '-3'. The fiftieth scrip is still accepted.
  if (!list || !scrip) return reply('-2');
  if (list.scrips.includes(scrip)) return reply('-1');
  if (list.scrips.length >= MOST_SCRIPS) return reply('-3');
  list.scrips.push(scrip);
  return reply(`0|${scripRecord(scrip)}`);
}

/**
 * Here '$' stands between fields and '|' between indices, the reverse of the list of profiles.
 */
const indexRecord = (world: World, index: Index) => {
  const { mappedSegment, token } = index.scrip;
  return [mappedSegment, token, index.name, index.name, groupOf(world, index), token].join('$');
};

function membersOfIndex({ fields, world }: Call): Reply {
  const index = world.indices.find(({ name }) => name === fields['31']);
  if (!index) return refusal('No such index');
  return reply(index.members.map(scripDetails).join('$'));
}

function deviceScrips({ text, world }: Call): Reply {
  // Reads the keys as mapped ids only and drops those without a scrip. Each record ends with a
  // bar, the last one included.
  const scrips = readScripKeys(text).flatMap(
    ({ segment, token }) => world.scripOfMapped(segment, token) ?? [],
  );
  return reply(scrips.map((scrip) => `${scripRecord(scrip, 'mapped')}|`).join(''));
}

export const methods: ServiceMethods = {
  [`${TRADING}/GetProfileList`]: forClient(allLists),
  [`${TRADING}/GetProfileScripsForApps`]: forClient(scripsOfList),
  [`${TRADING}/GetMyHoldingScriptForApps`]: forClient(scripsHeld),
  [`${TRADING}/SaveMarketWatchProfile`]: forClient(save),
  [`${TRADING}/DeleteMarketWatchProfileScrip`]: forClient(deleteScrip),
  [`${TRADING}/RenameMarketWatchProfile`]: forClient(rename),
  [`${TRADING}/RemoveMarketWatchProfile`]: forClient(remove),
  [`${TRADING}/SaveMarketWatchProfileForLookUpApps`]: forClient(addScrip),
  [`${TRADING}/GetIndexDetails`]: ({ world }) =>
    reply(world.indices.map((index) => indexRecord(world, index)).join('|')),
  [`${TRADING}/GetIndexConstituentsDetails`]: membersOfIndex,
  [`${TRADING}/GetDeviceWatchListDetails`]: deviceScrips,
};
