import { expect, test } from 'vitest';
import { startBroker } from '../../../practice/broker';
import { reply } from '../../../practice/types';
import { Global } from '../../Common/Global';
import type { ScreenScope } from '../../framework/types';
import { readPlan } from './book';
import { faultsOf } from './checks';
import { fn_EQSipOrderEntryViewModel } from './form';
import { readPlanDate } from './planRecord';
import { findScrips, readFound } from './scrips';

/** Status, and the flags for details, changes and stopping. */
const plan = (status: string, flags: string, remark = '') => {
  const row = Array.from({ length: 32 }, () => '');
  const is = (letter: string) => (flags.includes(letter) ? 'True' : 'False');
  Object.assign(row, { 0: is('d'), 1: 'P1', 4: status, 14: is('m'), 16: is('s'), 24: remark });
  const { sStatusName, sStopText, ModifyVisible, DetVisible } = readPlan(row);
  return [sStatusName, sStopText, ModifyVisible && 'Modify', DetVisible && 'Details']
    .filter(Boolean)
    .join(' ');
};

test.each([
  ['Running', 'd', '', 'Running Stop Details'],
  ['Stopped', 'd', '', 'Stopped Start Details'],
  ['Initial', 'dm', '', 'Initial Modify'],
  ['Pending', 'ds', '', 'Pending Stop Details'],
  ['CAA_Stopped', 'ds', '', 'Stopped Stop Details'],
  ['CAA_Stopped', 'd', 'The company has split', 'Cancelled'],
])('A plan that is %s, with the flags "%s%s", offers: %s', (status, flags, remark, offers) => {
  expect(plan(status, flags, remark)).toBe(offers);
});

test('A start date is a day, not a moment; messages among the scrips are none', () => {
  expect(readPlanDate('2028-02-29')?.toDateString()).toBe('Tue Feb 29 2028');
  expect(readPlanDate('')).toBeUndefined();
  expect(readFound('No match#X:D:123:EQ:8:1')).toEqual([
    { Code: '123', Symbol: 'X', Exchange: 'BSEEQ', Series: 'EQ', Company: 'D', Marketlot: '1' },
  ]);
});

test('A plan by value takes whole rupees, grouped or not, and none below 0', () => {
  const form = new fn_EQSipOrderEntryViewModel({} as ScreenScope);
  form.SelInvestedBy = '2';
  const faults = ['1,500', '1500', '15.5', '-1500', '10000000'].map((value) => {
    form.SelQuantity = value;
    return faultsOf(form, 'general').quantity;
  });
  const outside = 'Value must be between 0 and 9999999';
  expect(faults).toEqual([undefined, undefined, 'Value should not contain decimal', outside, outside]);
});

test('What a client types as a name is searched, whatever it is', async () => {
  const broker = await startBroker();
  const [account] = broker.world.accounts;
  Global.User.QCToken = broker.world.startSession(account!).token;
  Global.URL_EQSIPWCF = `${broker.address}/EQSIPJSONWCF.svc/`;
  broker.behave('LoadScripSymbols', { answer: reply('') });
  expect(await findScrips('1', 'M|=/M')).toEqual([]);
  expect(broker.received('LoadScripSymbols')[0]?.fields['31']).toBe('M---M');
  await broker.stop();
});
