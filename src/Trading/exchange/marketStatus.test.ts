import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { takeFailures } from '../../../tests/setup';
import { Global } from '../../Common/Global';
import { PubSub } from '../../Common/pubsub';
import { fn_User } from '../../Common/User';
import type { ScreenScope } from '../../framework/types';
import { fn_ExchManager } from './manager';
import { fn_MarketStatusModel } from './marketStatus';

const HEADER = '63=DX3.0|64=110|65=99|66=09:15:00';
let model: fn_MarketStatusModel;

beforeEach(() => {
  vi.useFakeTimers();
  Global.pubsub = new PubSub();
  Global.User = Object.assign(new fn_User(), {
    LoginMode: 2,
    StreamingAllowed: true,
    LoginAllowedVal: '1$2$3$13$15$19$21$33',
    ExchangeAllowedVal: '1$2$3$13$15$19$21$33',
  });
  Global.ExchManager = new fn_ExchManager();
  model = new fn_MarketStatusModel();
});
afterEach(() => vi.useRealTimers());

function receive(ResponseString: string, ResponseFlag: 1 | 2): void {
  Global.pubsub.publish('MKTSTATUSRES', { ResponseString, ResponseFlag });
  vi.runAllTimers();
}
const shown = () => Object.fromEntries(model.MktStatusList.map(({ Exchange, Status }) => [Exchange, Status]));

test('a streamed message gives the sorted rows, and what orders depend on', () => {
  const refresh = vi.fn();
  model.Scope = { refresh } as unknown as ScreenScope;
  receive(
    `${HEADER}|38=1$85=2|1=1|38=1$85=1|38=7$85=0|1=2|38=1$85=1|38=2$85=1|1=3|38=1$85=0|38=10$85=1|1=19|38=7$85=1|1=21|38=1$85=1`,
    2,
  );
  expect(model.MktStatusList.slice(0, 2)).toEqual([
    { Exchange: 'BSE CASH', Status: 'Pre Open', Color: 'Exchange_tile OPEN' },
    { Exchange: 'BSE Special PreOpen', Status: 'SPOS Open', Color: 'Exchange_tile OPEN' },
  ]);
  expect(model.MktStatusList.map((row) => row.Exchange)).toEqual([
    'BSE CASH',
    'BSE Special PreOpen',
    'MCXSX EQ',
    'MCXSX EQ Special PreOpen',
    'NSE CASH',
    'NSE DERIVATIVES',
    'NSE-OTS',
    'NSECDS',
    'UCX',
  ]);
  expect(shown()).toMatchObject({ 'NSE CASH': 'Open', 'NSE DERIVATIVES': 'Extended Market', UCX: 'AMO' });
  expect(['1', 2, 19, 21, 6].map((id) => Global.ExchManager?.GetMktStatus(id))).toEqual([
    'Open',
    'Extended Market',
    'AMO',
    '-',
    'OPEN',
  ]);
  expect(refresh).toHaveBeenCalledOnce();

  receive(`${HEADER}|1=1|38=1$85=2`, 2);
  expect(shown()).toMatchObject({ 'NSE CASH': 'Close', UCX: 'AMO' });
});

test('a polled reply names the texts; what it leaves out reads "-"', () => {
  const heard = vi.fn();
  Global.pubsub.subscribe('GETMKTSTATUS', heard);
  receive('|64=110|1=Close|1=Open|3=Pre Open|19=SPOS Open|92=SPOS Close|91=Close', 1);
  expect(shown()).toMatchObject({
    'NSE CASH': 'Open',
    'NSE DERIVATIVES': '-',
    'BSE CASH': 'Pre Open',
    'BSE Special PreOpen': 'SPOS Open',
    UCX: 'Close',
    'MCXSX EQ': '-',
  });
  expect(model.MktStatusList.find((row) => row.Exchange === 'MCXSX EQ')?.Color).toBe('Exchange_tile UNAV');
  expect(Global.ExchManager?.sMCXSXEQSPOSStatus).toBe('SPOS Close');
  expect(Global.ExchManager?.GetCurrentExchange('MSE')?.GetSPOSStatus?.()).toBe('SPOS Close');
  expect(heard).toHaveBeenCalledOnce();
});

test('a row that cannot be made costs no other, and a message after the logout changes nothing', () => {
  receive(`${HEADER}|1=1|38=1$85=1`, 2);
  const rules = Global.ExchManager?.GetCurrentExchange('UCX');
  vi.spyOn(rules!, 'GetStatus').mockImplementation(() => {
    throw new Error('broken');
  });
  receive(`${HEADER}|1=1|38=1$85=2`, 2);
  expect(shown()).toMatchObject({ 'NSE CASH': 'Close', 'NSE-OTS': 'Unavailable' });
  expect(takeFailures()).toHaveLength(1);

  Global.ExchManager = null;
  receive('64=110|1=Open', 1);
  expect(shown()).toMatchObject({ 'NSE CASH': 'Close' });
});

interface Place {
  LoginMode?: number;
  StreamingAllowed?: boolean;
  MULTIQC?: string;
  interactive?: boolean;
  broadcast?: boolean;
}

test.each<[string, Place, number]>([
  ['a session that streams', {}, 0],
  ['a session that polls', { LoginMode: 1 }, 1],
  ['a client without streaming rights, before the channel has found out', { StreamingAllowed: false }, 1],
  ['a session that has lost its only socket', { interactive: false }, 1],
  ['a session that has lost the one for prices', { MULTIQC: 'ON', broadcast: false }, 1],
  ['a session with one server', { broadcast: false }, 0],
])('%s asks for the status', (_case, { interactive = true, broadcast = true, ...user }, times) => {
  const asked = vi.fn();
  Global.pubsub.subscribe('MKTSTATUSREQ', asked);
  Object.assign(Global, { interactiveSocketConnected: interactive, brodcastSocketConnected: broadcast });
  Object.assign(Global.User, { LoginMode: 2, StreamingAllowed: true, ...user });
  model.RequestStatus();
  vi.runAllTimers();
  expect(asked).toHaveBeenCalledTimes(times);
});

test('the switch to polling asks by itself', () => {
  const asked = vi.fn();
  Global.pubsub.subscribe('MKTSTATUSREQ', asked);
  Global.User.LoginMode = 1;
  Global.pubsub.publish('AIRES', { AppMode: 0 });
  vi.runAllTimers();
  expect(asked).toHaveBeenCalledOnce();
});
