import { expect, test } from 'vitest';
import { turnClock } from '../../../tests/turnedClock';
import { Global } from '../../Common/Global';
import { SendLogOut } from '../../Common/login/sessionEnd';
import { fn_AppInfoResponse } from '../../communicator/records';
import { beside, books, client, desk, heldOf, openModel, pause, ROADS, trade } from './fixture';

turnClock();

const SHARE = { segment: 1, symbol: 'ABCIND' };

interface Situation {
  /** He has looked at his positions for so long. */
  lookedMs?: number;
  isTold?: false;
  /** Between his two closings. */
  between?: () => unknown;
}

const SITUATIONS: Record<string, Situation> = {
  'who has logged in anew': {
    async between() {
      const account = client();
      await SendLogOut('menu');
      await expect.poll(() => Global.IsGuestUser, { interval: 2 }).toBe(true);
      await desk.logIn(account);
    },
  },
  'whose connection was gone for a moment': {
    between() {
      for (const AppChannelStatus of ['Disconnected', 'Connected'])
        Global.pubsub.publish('AIRES', Object.assign(new fn_AppInfoResponse(), { AppChannelStatus }));
    },
  },
  'who hears nothing of his trades': { isTold: false },
  'who has only just opened his positions': { lookedMs: 0 },
};

test.each(
  ['form', 'bulk', 'all'].flatMap((road) => Object.keys(SITUATIONS).map((name) => [road, name] as const)),
)('By "%s" nobody closes a second time what positions still show, also %s', async (road, situation) => {
  const { lookedMs = 4000, isTold = true, between } = SITUATIONS[situation]!;
  const scrip = desk.scrip(SHARE);
  const { positions } = books();
  positions.all.length = 0;
  positions.of(scrip, 'M').book('B', 60, desk.broker.world.quote(scrip).last);
  desk.hearNews();
  desk.books.lagMs = 12_000;
  beside.single = SHARE;
  beside.meanwhile = () => {};
  await openModel();
  await pause(lookedMs);
  desk.books.treat({ fill: 'all', ...(!isTold && { told: 'never' }) });
  await ROADS[road]!();
  await expect.poll(() => desk.books.orders[0]?.status, { interval: 2 }).toBe('EXECUTED');
  await between?.();
  await pause(4000);
  await ROADS[road]!();
  await trade();
  await pause(12_100);
  expect(heldOf('ABCIND', 'M')).toBe(0);
});
