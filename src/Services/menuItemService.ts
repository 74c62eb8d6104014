import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { callForDevice, type ServiceResponse } from '../Common/service';
import { StoredList } from '../Common/storedList';
import { tagValues } from '../Common/text';
import { fn_User } from '../Common/User';

/** One screen or menu entry, in the order in which the server writes its fields; all are texts. */
const FIELDS = [
  'sMenuName',
  'sDisplayName',
  'nParentId',
  'cDisplay',
  'sImgSource',
  'sMenuURL',
  'sTemplateURL',
  'sController',
  'nAbstract',
  'nCacheView',
  'bHasChild',
  'nMenuId',
  'nAppMode',
  'nLevel',
  'nSequence',
] as const;

export type MenuRecord = Record<(typeof FIELDS)[number], string>;

/** The frame of the screens and the first of them: without these a menu opens nothing. */
const NEEDED = ['Main', 'Main.MarketMain'];

const stored = new StoredList<MenuRecord>('MENUINFO', fetchMenus, (menu) =>
  NEEDED.every((name) => menu.some(({ sMenuName }) => sMenuName === name)),
);
let menus: readonly MenuRecord[] = [];

/** The server's list of screens and the device's registration. */
export const menuItemService = {
  getMenus(): readonly MenuRecord[] {
    return menus;
  },

  /** False when there is no list at all: an older one is better than no screens. */
  async loadMenus(): Promise<boolean> {
    menus = (await stored.load()) ?? [];
    return menus.length > 0;
  },

  /** For when the menu that the device has kept leads nowhere. */
  async renewMenus(): Promise<void> {
    const newest = await stored.renew();
    if (newest?.length) menus = newest;
  },

  /** The list of the last start, to get a screen's code ready before the server has answered. */
  lastMenus(): MenuRecord[] {
    return stored.last ?? [];
  },

  /** Whether the server knows this device: "false", "true|R" for a client's, else a guest's. */
  async getUdId(): Promise<ServiceResponse | undefined> {
    const result = await callForDevice(Global.URL_TESSVALWCF, 'CheckUdID', ScenaGlobal.DeviceUDID ?? '');
    return result.outcome === 'reply' && result.reply.ResponseString ? result.reply : undefined;
  },
};

/** For whoever uses the device next: nobody's, also where a client has logged in before a newer one is asked for. */
async function fetchMenus() {
  const { UserId, GroupId, QCToken, UserCode } = new fn_User();
  const request = tagValues([
    ['userId', UserId],
    ['groupId', GroupId],
    ['session', QCToken],
    ['userCode', UserCode],
    ['deviceType', 1],
  ]);
  const result = await callForDevice(Global.URL_TESSVALWCF, 'GetAppsMenu', `${request}|`);
  if (result.outcome !== 'reply' || result.reply.ResponseStatus !== true) return undefined;
  const list = (result.reply.ResponseString ?? '')
    .split('|')
    .map((record) => {
      const values = record.split('$');
      return Object.fromEntries(FIELDS.map((field, position) => [field, values[position]])) as MenuRecord;
    })
    .filter((record) => record.sMenuName);
  return { list };
}
