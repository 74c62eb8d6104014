import { Constants } from '../../Common/constants';
import type { fn_User } from '../../Common/User';
import type { MenuRecord } from '../../Services/menuItemService';

/** A heading of the side menu with its entries, or an entry that stands by itself. */
export interface MenuGroup {
  /** Its position when the menu was made. */
  id: number;
  menuId: string;
  menu: MenuRecord;
  items: MenuRecord[];
}

export interface MenuLists {
  /** All records, the fixed ones first. */
  MenuList: MenuRecord[];
  /** What is always at hand, in the bottom bar. */
  FixedMenuList: MenuRecord[];
  AggregateMenuList: MenuGroup[];
}

const TOP_LEVEL = '0';

const isFixed = ({ nLevel }: MenuRecord) => Number(nLevel) === 0;
const isShown = ({ cDisplay }: MenuRecord) => cDisplay === 'Y';
const isTop = (record: MenuRecord) => isShown(record) && record.nParentId === TOP_LEVEL;

/** The server sends the record of the shell itself first. */
export function menuLists(records: readonly MenuRecord[]): MenuLists {
  const fixed = records.filter(isFixed).sort((a, b) => Number(a.nSequence) - Number(b.nSequence));
  const MenuList = [...fixed, ...records.slice(1).filter((record) => !isFixed(record))];
  const AggregateMenuList = MenuList.filter(isTop).map(groupOf);
  for (const record of MenuList) {
    if (!isShown(record) || isTop(record)) continue;
    for (const group of AggregateMenuList) if (group.menuId === record.nParentId) group.items.push(record);
  }
  return {
    MenuList,
    FixedMenuList: fixed.filter((record) => isShown(record) && record.sMenuName !== 'Main.MarketTrend'),
    AggregateMenuList,
  };
}

/** Headings whose icon the server does not name. */
const ICONS: Record<string, string | undefined> = {
  'Main.Offers': 'offers-svg',
  'Main.MessageHub': 'chatboxes-svg',
};

function groupOf(record: MenuRecord, id: number): MenuGroup {
  const icon = ICONS[record.sMenuName];
  const menu = icon ? { ...record, sImgSource: icon } : record;
  return { id, menuId: record.nMenuId, menu, items: [] };
}

/**
 * The groups with or without the entry for authorising deliveries: a client whose broker holds a power of
 * attorney, or whose depository takes no authorisation, has no use for it.
 */
export function withDeliveries({ MenuList, AggregateMenuList }: MenuLists, user: fn_User): MenuGroup[] {
  const id = Constants.C_S_EDIS_ODRREQ_MENU_ID;
  const entry = AggregateMenuList.find((group) => group.menuId === id);
  if (user.QCToken !== '')
    return entry && authorisesNothing(user)
      ? AggregateMenuList.filter((group) => group !== entry)
      : AggregateMenuList;
  const tops = MenuList.filter(isTop);
  const place = tops.findIndex((record) => record.nMenuId === id);
  if (entry || place < 0) return AggregateMenuList;
  return [
    ...AggregateMenuList.slice(0, place),
    groupOf(tops[place]!, place),
    ...AggregateMenuList.slice(place),
  ];
}

function authorisesNothing({ UserPOA, DPDetails }: fn_User): boolean {
  const first = DPDetails?.[0];
  return (
    UserPOA ||
    first?.['Depository'] === Constants.C_S_EDIS_ODRREQ_DEPOSITORY_NSDL ||
    first?.['DPBankId'] === 'SIB'
  );
}
