import { expect, test } from 'vitest';
import { fn_User } from '../../Common/User';
import type { MenuRecord } from '../../Services/menuItemService';
import { menuLists, withDeliveries } from './menuLists';
import { isOlder } from './versionCheck';

const record = (name: string, more: Partial<MenuRecord> = {}) =>
  ({
    ...{ sMenuName: name, sDisplayName: name, cDisplay: 'Y', nParentId: '0', nMenuId: name },
    ...{ nLevel: '1', nSequence: '0', ...more },
  }) as MenuRecord;

const MENU = [
  record('Main', { cDisplay: 'N', nParentId: '-1' }),
  record('Trading'),
  record('Book', { nParentId: 'Trading' }),
  record('Lost', { nParentId: 'Nowhere' }),
  record('Hidden', { cDisplay: 'N' }),
  record('Lists', { nLevel: '0', nSequence: '10' }),
  record('Main.MarketTrend', { nLevel: '', nSequence: '9' }),
  record('Deliveries', { nMenuId: '1023' }),
  record('Help'),
];

test('Fixed entries come first by their sequence; entries stand under their heading', () => {
  const lists = menuLists(MENU);
  expect(lists.FixedMenuList.map((menu) => menu.sMenuName)).toEqual(['Lists']);
  expect(lists.AggregateMenuList.map(({ menu, items }) => [menu.sMenuName, items.length])).toEqual([
    ['Main.MarketTrend', 0],
    ['Lists', 0],
    ['Trading', 1],
    ['Deliveries', 0],
    ['Help', 0],
  ]);
});

test('Deliveries are authorised by clients who have to, and their entry returns to its place', () => {
  const lists = menuLists(MENU);
  const names = (user: Partial<fn_User>) => {
    lists.AggregateMenuList = withDeliveries(lists, Object.assign(new fn_User(), user));
    return lists.AggregateMenuList.map(({ menu }) => menu.sMenuName);
  };
  const all = names({ QCToken: 'T' });
  expect(all).toContain('Deliveries');
  expect(names({ QCToken: 'T', DPDetails: [{ Depository: 'CDSL' }] })).toContain('Deliveries');
  for (const user of [{ UserPOA: true }, { DPDetails: [{ Depository: 'NSDL' }] }]) {
    expect(names({ QCToken: 'T', ...user })).not.toContain('Deliveries');
    expect(names({})).toEqual(all);
  }
});

test.each([
  ['1.0.9', '1.0.10', true],
  ['1.3.0', '1.2.10', false],
  ['1.3', '1.3.0', false],
  ['1.3', '1.3.1', true],
  ['2.0.0', '1.9.9', false],
  ['1.0.0', 'soon', false],
])('Version %s against %s: older %s', (version, newest, older) => {
  expect(isOlder(version, newest)).toBe(older);
});
