import { expect, test } from 'vitest';
import { openRoad } from '../harness';

const road = openRoad();

test.each([
  [390, false],
  [390, true],
  [320, false],
  [320, true],
])('The parts of screens at %i px, dark %s', async (width, dark) => {
  const page = await road.open({ path: '/tests/pages/parts.html', width, dark });
  const picture = (name: string) => road.picture(page, `parts-${name}-${width}${dark ? '-dark' : ''}`);
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.getByRole('button', { name: 'ABCIND' }).first().tap();
  await picture('rows');
  await page.locator('.list-end').scrollIntoViewIfNeeded();
  await picture('rows-end');
  await button('Filter').tap();
  await button('This month').tap();
  await button('Buy').first().tap();
  await picture('filter');
  await button('Show 4').tap();
  await expect.poll(() => page.locator('.filtered').innerText()).toContain('Only buy orders are shown');
  await page.evaluate(() => window.show('Form'));
  await button('Save the plan').tap();
  await page.getByText('Between 6 and 60').waitFor();
  await picture('form');
  await page.evaluate(() => window.show('Outcome'));
  await picture('outcome');
});
