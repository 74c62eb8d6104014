import { beforeAll, expect, test } from 'vitest';
import { methods } from '../../../practice/services/alerts';
import { type Call, reply, type Scrip } from '../../../practice/types';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { openChannel, pause, until } from '../../communicator/fixture';
import { fn_OnlineResponse } from '../../communicator/records';
import { ResponseStore } from '../../communicator/responseStore';
import { showNotices } from '../../start/noticesOnScreen';
import { fn_AlertModel } from './alert';
import { REACHED, ReachedAlerts } from './reached';
import { Alerts } from './store';

const channel = openChannel();
const read: string[] = [];

beforeAll(() => {
  ScenaGlobal.Timeout = ((task: () => void) => setTimeout(task, 1)) as unknown as typeof ScenaGlobal.Timeout;
  showNotices();
  Global.pubsub.subscribe('OLRES', (_topic, { MsgCode, MsgData, isShown }: fn_OnlineResponse) => {
    if (MsgCode === '907' && !isShown) read.push(MsgData);
  });
});

/** One level that the client watches again and again. */
const LEVEL = 3000;

const AT_LEVEL = { Param1: '0', Operator: '0', Param2: '24', PredefinedId: '24', 'Use Value': String(LEVEL) };

const ABOVE_5_PERCENT = {
  Param1: '8',
  Operator: '2',
  Param2: '24',
  PredefinedId: '8224',
  'Use Value': '5',
};

function watch(scrip: Scrip, terms = AT_LEVEL): void {
  const fields = { 1: String(scrip.mappedSegment), 7: scrip.token, ...terms };
  void methods['TradingJSONWCF.svc/AddAlert']!({
    ...{ world: channel.broker.world, session: channel.session, fields },
  } as unknown as Call);
}

function reach(scrip: Scrip): void {
  const { world } = channel.broker;
  world.trade(scrip, (LEVEL - 1) * scrip.locator, 1);
  watch(scrip);
  world.trade(scrip, LEVEL * scrip.locator, 1);
}

test('Each time that a level is reached the client reads it once: by a message, or by the log after a gap', async () => {
  const { broker } = channel;
  const { interactive, world } = broker;
  // of which he watches nothing else
  const [share, other] = world.scrips.filter(({ segment }) => segment === 1).slice(5) as [Scrip, Scrip];
  channel.logIn(true);
  await broker.receivesMessage('255');
  Alerts.InitializeAlertData();
  await until(() => expect(Alerts.logState).toBe('shown'));
  reach(share);
  await until(() => expect(read).toEqual([`LTP >= ${LEVEL}`]));
  await until(() => expect(Alerts.ScripAlertLogList.flatMap((one) => one.AlertDataList)).toHaveLength(2));

  // the same one again, and that of another share
  interactive.refusing = true;
  interactive.cut();
  await pause(1100);
  for (const scrip of [share, other]) reach(scrip);
  // he opens the list, and its answer is overtaken
  void Alerts.load();
  void Alerts.load();
  const booked = [other, share].map(({ symbol }) => `${symbol} Last Traded Price >= ${LEVEL}.00`);
  await until(() => expect(read.slice(1).sort()).toEqual(booked.sort()));
  interactive.refusing = false;
  await until(() => expect(interactive.connections).toBe(1));

  // a message that was slower than the log
  broker.push(`64=907|325=NESPERALERT|19=LTP >= ${LEVEL}@8@24`);
  await pause(1100);
  reach(share);
  await until(() => expect(read).toHaveLength(4));
  await pause(4000);
  expect(read).toHaveLength(4);
  Alerts.DestroyAlertData();
});

test('An alert that compares two figures is read once, whatever its message calls them', async () => {
  const { world } = channel.broker;
  const [share] = world.scrips.filter(({ segment }) => segment === 1).slice(5) as [Scrip];
  read.length = 0;
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  Alerts.InitializeAlertData();
  await until(() => expect(Alerts.logState).toBe('shown'));
  const known = Alerts.ScripAlertLogList.flatMap((one) => one.AlertDataList).length;
  watch(share, { Param1: '9', Operator: '1', Param2: '0', PredefinedId: '9100', 'Use Value': '' });
  world.trade(share, 2 * world.quote(share).last, 1);
  await until(() => expect(read).toEqual(['Average Traded Price <= LTP']));
  await until(() =>
    expect(Alerts.ScripAlertLogList.flatMap((one) => one.AlertDataList)).toHaveLength(known + 1),
  );
  await pause(50);
  expect(read).toHaveLength(1);
  Alerts.DestroyAlertData();
});

test('A notice names the share that was reached, whatever else is watched with the same condition', async () => {
  const { world } = channel.broker;
  const [watched, reached] = world.scrips.filter(({ segment }) => segment === 1).slice(7) as [Scrip, Scrip];
  channel.logIn(true);
  await channel.broker.receivesMessage('255');
  watch(watched, ABOVE_5_PERCENT);
  Alerts.InitializeAlertData();
  await until(() => expect(Alerts.logState).toBe('shown'));
  // as from another device of his
  watch(reached, ABOVE_5_PERCENT);
  world.trade(reached, 1.06 * world.quote(reached).close, 1);
  await until(() => expect(channel.toasts).toEqual([`${reached.symbol} % Change > 5`]));
  Alerts.DestroyAlertData();
});

test('What the log leaves out for a while is told neither once more nor, when it is old, as news', async () => {
  const { broker } = channel;
  const [share] = broker.world.scrips.filter(({ segment }) => segment === 1).slice(5) as [Scrip];
  channel.logIn(true);
  await broker.receivesMessage('255');
  const isComplete = broker.behave('GetAlertsLogForApps', { answer: reply('{"AlertsLog":[]}') });
  // logs count in whole seconds: what the test before has reached is old by then
  await pause(1500);
  Alerts.InitializeAlertData();
  await until(() => expect(Alerts.logState).toBe('shown'));
  reach(share);
  await pause(4000);
  expect(channel.toasts).toEqual([`LTP >= ${LEVEL}`]);
  isComplete();
  await Alerts.load();
  expect(Alerts.ScripAlertLogList.length).toBeGreaterThan(1);
  await pause(1000);
  expect(channel.toasts).toHaveLength(1);
  Alerts.DestroyAlertData();
});

test('Of two alerts at the same level each is told for the share whose figure has reached it', () => {
  const reached = new ReachedAlerts();
  const alertOn = (ScripDescription: string, Condition: string) =>
    Object.assign(new fn_AlertModel(), { ScripDescription, Condition });
  const message = Object.assign(new fn_OnlineResponse(), {
    ...{ MsgCode: '907', SubMsgCategory: REACHED, MsgData: '% Change > 5' },
  });
  ResponseStore.SendOnlineResponse(message);
  const log = [alertOn('OMEGABNK', 'Open Interest % Change > 5.00'), alertOn('ABCIND', '% Change > 5.00')];
  reached.tell(log, performance.now());
  expect(message.Notice).toBe('ABCIND % Change > 5');
  reached.forget();
});
