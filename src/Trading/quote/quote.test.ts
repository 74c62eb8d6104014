import { expect, test } from 'vitest';
import { Global } from '../../Common/Global';
import { openOrderDesk } from '../order/fixture';
import { ScripInformation } from './information';
import { readQuotedScrip } from './scripRecord';
import { sectionsOf } from './sections';

const desk = openOrderDesk();

const share = () => {
  const { token, symbol } = desk.scrip({ segment: 1, symbol: 'ABCIND' });
  return readQuotedScrip(`${token}|${symbol}||||EQ|EQUITIES||1|5|100||||0`, 1)!;
};

test('News stand beside a quote where the broker offers them, and only to whom he offers them', () => {
  const { dConfigMaster: settings, User } = Global;
  Global.AccordApiNewsBaseURL = 'https://news.example/';
  const hasNews = () => sectionsOf(share()).some(({ name }) => name === 'News');
  expect(hasNews()).toBe(true);
  User.NewsCategories = '';
  expect(hasNews()).toBe(false);
  Object.assign(User, { QCToken: '' });
  expect(hasNews()).toBe(true);
  settings['CLRA_NEWS_ALLOWED'] = 'OFF';
  expect(hasNews()).toBe(false);
});

test('Headlines of the broker are asked for by the ISIN of a share', async () => {
  const information = new ScripInformation(share(), () => {});
  await expect.poll(() => information.state).toBe('shown');
  expect(await information.GetNewsData()).toMatchObject([{ Headline: expect.any(String) }]);
  const [call] = desk.broker.received('GetNewsData');
  expect(call?.fields).toMatchObject({ 426: information.security?.ISIN, 424: Global.User.NewsCategories });
});
