import { expect, test } from 'vitest';
import { account } from './account';
import { features } from './features';
import { Constants, fn_Constants, resetRenamedConstants } from './index';
import { messages } from './messages';
import { orders } from './orders';
import { segments } from './segments';
import { renamedAtLogin, setAtStart } from './settable';
import { tags } from './tags';
import { watchlist } from './watchlist';

test('no family takes a name from another', () => {
  const families = [
    messages,
    tags,
    segments,
    orders,
    account,
    watchlist,
    features,
    renamedAtLogin,
    setAtStart,
  ];
  const names = families.flatMap((family) => Object.keys(family));
  expect(names.filter((name, i) => names.indexOf(name) !== i)).toEqual([]);
  expect(Object.keys(Constants).sort()).toEqual(names.sort());
});

test('what a login renamed gets its built-in value again, and only that', () => {
  Constants.C_S_PRODUCTTYPE_MARGIN_TEXT = 'MIS';
  Constants.C_S_VALUE_EQUITY_GTD = 'GTDX';
  Constants.C_S_GTD_ALLOWED = '1';
  Constants.C_I_TIMER_PERIOD_IN_MILLISEC = 30000;
  resetRenamedConstants();
  expect(Constants).toEqual({ ...new fn_Constants(), C_I_TIMER_PERIOD_IN_MILLISEC: 30000 });
  expect(Constants.C_S_PRODUCTTYPE_MARGIN_TEXT).toBe('MARGIN');
});

test.each([
  ['ab1@bank', false],
  ['abc12@bank', true],
  ['abc12@bank1', false],
  ['abc.12@bank', false],
  ['pay abc12@bank', false],
])('UPI id %s: %s', (id, valid) => {
  expect(Constants.C_S_UPI_ID_VALIDATION_REGEX.test(id)).toBe(valid);
});
