/*
 * Shows the shared widgets in light and dark, checks names, typing, looks and accessibility.
 */
import { expect, test } from 'vitest';
import { openRoad } from '../harness';

const road = openRoad();

test.each([false, true])('Shared widgets, dark %s', async (dark) => {
  const page = await road.open({ path: '/tests/pages/widgets.html', dark });
  await expect
    .poll(() => page.locator('.scrip-name').allInnerTexts())
    .toEqual([
      'ABCIND EQ\nNSE Equity',
      'PRISMGLAS\nBSE Equity',
      "NIFTY\nNSE FO 26 MAR'26 24800 CE",
      "GOLD\nMCX 26 MAR'26 FUT\nGold 1 kg",
    ]);
  const typed = async (label: string, text: string) => {
    await page.getByLabel(label).pressSequentially(text);
    return page.getByLabel(label).inputValue();
  };
  // The second dot, the third decimal onward and the letter are dropped, leaving 12.34.
  expect(await typed('Price', '12..3456x')).toBe('12.34');
  expect(await typed('Code', '4a-1')).toBe('41');
  expect(await typed('Symbol', 'abc')).toBe('ABC');
  // The cursor now stands between 4 and 1. The comma is refused and the 5 goes in there, giving
  // 451; a cursor thrown to the end would give 415.
  for (const key of ['Home', 'ArrowRight']) await page.getByLabel('Code').press(key);
  await page.keyboard.type(',5');
  await expect.poll(() => page.getByLabel('Code').inputValue()).toBe('451');
  await road.picture(page, `widgets${dark ? '-dark' : ''}`);
  await road.checkAccess(page);
});
