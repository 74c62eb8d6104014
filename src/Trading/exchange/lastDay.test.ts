import { expect, onTestFinished, test } from 'vitest';
import { setMarketState } from '../../../practice/services/market';
import { endOfContract, messageTime } from '../../../practice/time';
import { placeOrder } from '../../../tests/orders';
import { learnTime } from '../../Common/dates';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { whatStays } from '../../Controllers/positions/squareOffAll';
import { marketData } from '../../Services/marketData';
import { askToClose, books, desk, hold, scrips, setMarkets } from '../positions/fixture';
import { CONTRACT_OVER } from '../rules/refusals';

const NO_ANSWER = 'none';

test.each([
  ['after the close', 'refused', 16, '2', undefined],
  ['after midnight', 'refused', 24.5, '2', undefined],
  ['before the opening', 'taken', 8, '2', undefined],
  ['after the usual close of a longer day', 'taken', 16, '1', undefined],
  ['after a close that nobody can read', 'taken', 16, '2', 'NSE|09:15|3.30 pm'],
  ['after a close before the opening', 'taken', 16, '2', 'NSE|17:00|15:30'],
  ['after a close that the broker does not tell', 'taken', 16, '2', NO_ANSWER],
] as const)(
  'On the last day of a contract, %s, its orders are %s',
  async (_when, outcome, hour, state, hours) => {
    const isOver = outcome === 'refused';
    const { broker } = desk;
    const [future] = scrips();
    const now = endOfContract(future!.expiry) + (hour - 24) * 3_600_000;
    broker.setTime(now);
    learnTime(messageTime(now));
    onTestFinished(() => {
      broker.setTime(null);
      learnTime(messageTime(Date.now()));
      for (const { segment } of scrips()) setMarketState(broker.world, segment, '1');
    });
    Global.MTimings.length = 0;
    ScenaGlobal.MarketDataService = marketData as never;
    const answer = hours === NO_ANSWER ? hours : { ResponseString: hours };
    if (hours) broker.behave('GetMarketTimingsDetailsApps', { answer: answer as never });
    hold(true);
    await setMarkets(state);

    const form = await desk.open(future!, { Qty: '75' });
    form.SelQty = '75';
    await form.SubmitOrder();
    expect([form.isChecked, desk.desk.alerts.join().includes(CONTRACT_OVER)]).toEqual([!isOver, isOver]);

    const closing = await askToClose('ALL');
    const stays = whatStays(closing).join();
    closing.drop();
    expect(stays).toMatch(isOver ? new RegExp(`^${CONTRACT_OVER}: NIFTY \\d\\d .* on NSE$`) : /^$/);
    expect(closing.sendable.map(({ name }) => name)).toHaveLength(isOver ? 2 : 3);

    const order = await placeOrder(broker.world, future!, { 12: '75', 368: state === '2' ? 'AM' : 'M' });
    expect(order.reason === 'This contract has expired').toBe(isOver || hours !== undefined);
    books().positions.all.length = 0;
  },
  // sooner than a service may answer
  40_000,
);
