/*
 * Serves the master data that a client loads at its start: configuration, message texts, exchanges
 * and menu, and a version of each. The versions are hashes of the same data that the other methods
 * send, so a change to the data changes its version without further upkeep. Tables go out as key
 * and value pairs, while exchanges and menu are flat texts with `$` between fields and `|` between
 * records.
 */
import { dayMonthYear } from '../time';
import { type MenuEntry, reply, type ServiceMethods, type Texts, type World } from '../types';

const TESSVAL = 'TessvalJSONWCF.svc';

const entries = (texts: Texts) => Object.entries(texts).map(([Key, Value]) => ({ Key, Value }));

/** Changes whenever its text does, so that a client's cached copy is never older than this broker. */
function version(content: unknown): string {
  // Each step multiplies by 31, adds the character code and keeps 32 bits. The content `a` is
  // hashed with its JSON quotes: 34, then 34 * 31 + 97 = 1151, then 1151 * 31 + 34 = 35715. The
  // final shift makes a negative hash unsigned.
  let hash = 0;
  for (const character of JSON.stringify(content)) hash = (Math.imul(hash, 31) + character.charCodeAt(0)) | 0;
  return String(hash >>> 0);
}

/** Exchange, description, mapped segment id, instrument: what a guest may look up. */
const exchanges = [
  ['NSE', 'NSE CASH', 1, 'EQUITIES'],
  ...['FUTIDX', 'FUTSTK', 'OPTIDX', 'OPTSTK'].map((name) => ['NSE', 'NSE DERIVATIVES', 2, name]),
  ['BSE', 'BSE CASH', 8, 'EQUITIES'],
  ...['FUTCOM', 'OPTFUT'].map((name) => ['MCX', 'MCX DERIVATIVES', 16, name]),
  ['NCDEX', 'NCDEX FUTURES', 64, 'FUTCOM'],
  ...['FUTCUR', 'OPTCUR'].map((name) => ['NSECDS', 'NSECDS', 2048, name]),
]
  .map((record) => record.join('$'))
  .join('|');

/**
 * Fields are read by position, so a missing one still needs its default. An entry without `shown`
 * counts as shown, and `Main.Chart` without a url gets `/Chart`.
 */
const menuRecord = (world: World) => (entry: MenuEntry) => {
  const isShell = entry.state === 'Main';
  const flag = (on: boolean | undefined) => (on ? '1' : '0');
  return [
    entry.state,
    entry.name,
    entry.parent ?? '0',
    entry.shown === false ? 'N' : 'Y',
    entry.icon ?? '',
    entry.url ?? `/${entry.state.replace(/^Main\./, '')}`,
    world.isSparing ? entry.template.toLowerCase() : entry.template,
    entry.controller,
    flag(isShell),
    flag(entry.cached),
    flag(entry.hasChildren),
    entry.menuId ?? '',
    flag(entry.mode === 'client'),
    entry.level ?? 1,
    entry.sequence ?? 0,
  ].join('$');
};

const shell: MenuEntry = {
  state: 'Main',
  name: 'Main',
  template: 'Menu',
  controller: 'AppCtrl',
  url: '/Main',
  parent: '-1',
  shown: false,
  cached: true,
  menuId: '-1',
};

/** What every client loads before its first screen, gathered from all capabilities. */
export const methods: ServiceMethods = {
  // The origin is hashed with the configuration because it is written into the values that the
  // next method sends.
  [`${TESSVAL}/GetModuleVersionInfoForApps`]: ({ world, origin }) =>
    reply('', {
      ResponseDictionary: entries({
        APPINFO: version([world.configuration, origin]),
        MSGINFO: version(world.texts),
        MENUINFO: version(world.menu),
        EXCINFO: version(exchanges),
        SERVERTIME: dayMonthYear(world.now()),
      }),
    }),
  [`${TESSVAL}/LoadApplicationConfigurationForApps`]: ({ world, origin }) =>
    reply('', {
      ResponseDictionary: entries(world.configuration).map(({ Key, Value }) => ({
        Key,
        Value: Value.replaceAll('{origin}', origin),
      })),
    }),
  [`${TESSVAL}/LoadMessageMasterForApps`]: ({ world }) =>
    reply('', {
      ResponseDictList: [
        entries(world.texts),
        Object.keys(world.texts).map((Key) => ({ Key, Value: 'True' })),
      ],
    }),
  [`${TESSVAL}/LoadDefaultExchanges`]: () => reply(exchanges),
  [`${TESSVAL}/GetAppsMenu`]: ({ world }) => reply([shell, ...world.menu].map(menuRecord(world)).join('|')),
};
