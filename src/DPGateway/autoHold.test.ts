import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { type PracticeBroker, startBroker } from '../../practice/broker';
import { reply } from '../../practice/types';
import { Global } from '../Common/Global';
import { fn_User } from '../Common/User';
import { LAG_MS } from '../Trading/known/tradeNews';
import { holdShares } from './autoHold';

let broker: PracticeBroker;
beforeAll(async () => {
  broker = await startBroker();
});
afterEach(() => void vi.useRealTimers());
afterAll(() => broker.stop());

test('Who has logged in since hears nothing of the shares of the client before him', async () => {
  Global.URL_PGDPWCF = `${broker.address}/PGDPJSONWCF.svc/`;
  Global.User = Object.assign(new fn_User(), { UserId: 'ASHA01' });
  const short = { Table: [{ sDPBankId: 'HDF' }], Table1: [{}], DPQtyTable: [{ PG_QuantityToHold: '5' }] };
  broker.behave('GetDPAutoHoldStockDetails', { answer: reply(JSON.stringify(short)) });
  broker.behave('ProcessDPHoldRequest', { answer: 'error' });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  const asked = () => broker.received('GetDPAutoHoldStockDetails').length;
  const held = holdShares({ segment: 1, token: '2885', quantity: 5, before: 0 });
  await vi.waitFor(() => expect(asked()).toBe(2));
  await new Promise((answered) => setTimeout(answered, 100));
  Global.User = Object.assign(new fn_User(), { UserId: 'RAVI02' });
  vi.advanceTimersByTime(LAG_MS);
  expect(await held).toEqual({ end: 'unanswered' });
  expect(asked()).toBe(2);
});
