/*
 * Works the controls of a page of example parts and takes pictures on the way, at two widths,
 * light and dark. The taps build on one another on one page: what the filter, the form or the code
 * example shows was opened by the steps before its picture.
 */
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
  const picture = async (name: string) => {
    await page.locator(`[data-example=${name}]`).evaluate((part) => part.scrollIntoView());
    // Width and shade go into the name, so the four runs share none: the form at 320 in the dark
    // is parts-form-320-dark.
    await road.picture(page, `parts-${name}-${width}${dark ? '-dark' : ''}`);
  };
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.getByRole('button', { name: 'ABCIND' }).first().tap();
  await picture('hidden');
  await button('Filter').tap();
  await button('This month').tap();
  await button('Buy').last().tap();
  await road.picture(page, `parts-filter-${width}${dark ? '-dark' : ''}`);
  await button('Show 4').tap();
  await expect.poll(() => page.locator('.filtered').innerText()).toContain('Only buy orders are shown');
  await button('Save the plan').tap();
  await page.getByText('Between 6 and 60').waitFor();
  await picture('total');
  await picture('missing');
  await picture('form');
  const ending = page.locator('[data-example=ending]');
  await ending.getByText('Code').tap();
  // The code shown has to begin with an arrow function that calls outcome; \s+ lets a line break
  // stand between them.
  await expect.poll(() => ending.locator('pre').innerText()).toMatch(/^\(\) =>\s+outcome\(/);
  await picture('ending');
});
