/*
 * Changes single answers or settings of the practice broker and checks how the screens follow:
 * holdings, order form, funds and connection states. Most tests alter the login answer through one
 * helper before they log in, because the client takes these fields from there; the others change
 * the configuration or replace one method.
 */
import { expect, onTestFinished, test } from 'vitest';
import { methods } from '../../practice/services/login';
import { reply } from '../../practice/types';
import { open, SCREENS, screen } from '../access';
import { openRoad } from '../harness';
import { findScrip, orderText } from '../orders';

/** What a broker may say otherwise than the practice broker does by itself. */
const road = openRoad();

const login = methods['TessvalJSONWCF.svc/Login']!;

/** The answer to a login with other values of some fields. */
function admit(fields: Record<string, string>): void {
  road.broker.behave('Login', {
    // Runs the real login and rewrites its text, so the fields not named stay as they are. With
    // 5046 set to OFF, "|5046=" and all up to the next bar become "|5046=OFF". A tag that the
    // answer lacks is not added. The replacement is a function so that a $ in a value, as in 5$7,
    // is taken literally.
    answer: async (call) => {
      const reply = await login(call);
      const changed = Object.entries(fields).reduce(
        (text, [tag, value]) => text.replace(new RegExp(`\\|${tag}=[^|]*`), () => `|${tag}=${value}`),
        reply.ResponseString,
      );
      return { ...reply, ResponseString: changed };
    },
  });
}

test('Whose broker shows him commodities alone is not told that he holds no shares', async () => {
  admit({ EA: '5$7', LA: '5$7' });
  const page = await road.logIn();
  const card = page.locator('section.card', { hasText: 'My holdings' });
  await card.getByText('Their prices are not shown here.').waitFor();
  await expect.poll(() => card.locator('.worth strong').first().textContent()).toMatch(/^₹4,\d\d,\d{3}/);
  await road.checkAccess(page);
  await road.picture(page, 'holdings-hidden');
});

test('Where the broker proposes no quantity, an order starts with one that its exchange takes', async () => {
  const { world } = road.broker;
  const proposal = world.configuration['CLRA_QTY_AUTOFILL']!;
  world.configuration['CLRA_QTY_AUTOFILL'] = 'false';
  // The configuration is shared by the tests of this road, so it is restored even when this one
  // fails.
  onTestFinished(() => {
    world.configuration['CLRA_QTY_AUTOFILL'] = proposal;
  });
  const page = await road.logIn({ path: SCREENS });
  await page.locator('[data-screen="Main.MarketMain"]').waitFor();
  const future = findScrip(world, { segment: 2, symbol: 'ABCIND', instrument: 'FUTSTK' });
  await open(page, 'OrderEntry', orderText(world, future));
  const form = screen(page);
  await form.getByRole('button', { name: `Buy ${future.lot} ABCIND` }).waitFor();
  await form.getByRole('button', { name: 'More quantity' }).tap();
  // One tap adds a whole lot: with a lot of 500 the button goes from 500 to 1000.
  await form.getByRole('button', { name: `Buy ${2 * future.lot} ABCIND` }).waitFor();
});

test('The funds view leaves out empty products that the client does not have', async () => {
  admit({ 1234: '2@MF' });
  const table = [
    ['IPO', '', ''],
    ['IPO applied for', '500.00', '0.00'],
    ['IPO', '0.00', '0.00'],
    ['Mutual funds', '0.00', '0.00'],
    ['Trading', '0.00', '0.00'],
  ];
  const rows = table.map((cells) => cells.join('|')).join('$');
  road.broker.behave('GetProductBalanceTable', { answer: reply('', { ResponseObject: `${rows}^ON` }) });
  const page = await road.logIn({ path: SCREENS });
  await open(page, 'FundsView');
  const products = screen(page).locator('.balance strong');
  // Five rows go in and four names come out: IPO appears once, while Mutual funds and Trading stay
  // despite their zeros.
  await expect
    .poll(() => products.allTextContents())
    .toEqual(['IPO', 'IPO applied for', 'Mutual funds', 'Trading']);
});

test('One connection that carries orders and prices is shown as both', async () => {
  admit({ 5046: 'OFF' });
  const page = await road.logIn({ path: SCREENS });
  await open(page, 'Preferences');
  await page.getByRole('tab', { name: 'Application' }).tap();
  const states = screen(page)
    .locator('.plain', { hasText: /^(Orders|Prices)/ })
    .locator('strong');
  await expect.poll(() => states.allTextContents()).toEqual(['Connected', 'Connected']);
});
