import { beforeEach, expect, test, vi } from 'vitest';
import { takeFailures } from '../../tests/setup';
import type { PopupService } from '../framework/types';
import { forgetSession } from './atSessionEnd';
import { Attempt, type Ending, endingOf } from './attempt';
import { Global } from './Global';
import type { ServiceOutcome } from './service';
import { fn_User } from './User';

const WORDS = { refused: 'Not paid.', unknown: 'Perhaps paid.' };
let told: unknown[];

function logIn(UserId: string) {
  Global.User = Object.assign(new fn_User(), { UserId, QCToken: UserId });
  Global.IsGuestUser = UserId === '';
}

beforeEach(async () => {
  const showAlert = (_title: unknown, text: unknown) => void told.push(text);
  Global.Popup = { showAlert } as unknown as PopupService;
  logIn('ANITA');
  // she reads what an earlier test has left for her
  forgetSession();
  await new Promise((settled) => setTimeout(settled));
  told = [];
});

/** Sent, and ended by the test. */
function pay(thing: unknown, terms: object = {}) {
  let end!: (ending: Ending) => void;
  const answer = new Promise<Ending>((resolve) => {
    end = resolve;
  });
  const by = vi.fn((_terms: object) => answer);
  const attempt = new Attempt(thing, terms, WORDS);
  return { attempt, by, end, ending: attempt.send(by) };
}

test('What the client confirmed is sent, once, and its like not before it has ended', async () => {
  const form = { amount: 500, banks: [{ id: 1 }] };
  const first = new Attempt('payment', form, WORDS);
  form.amount = 900;
  form.banks[0]!.id = 2;
  const by = vi.fn(async (_terms: object): Promise<Ending> => ({ end: 'done' }));
  const second = pay('payment');
  expect([Attempt.isUnderWay('payment'), Attempt.isUnderWay('plan')]).toEqual([true, false]);
  expect(await first.send(by)).toBeUndefined();
  second.end({ end: 'unknown' });
  await second.ending;
  expect(await first.send(by)).toEqual({ end: 'done' });
  expect(await first.send(by)).toBeUndefined();
  expect(by.mock.calls).toEqual([[{ amount: 500, banks: [{ id: 1 }] }]]);
  expect(() => Object.assign(first.terms.banks[0]!, { id: 3 })).toThrow();
});

test.each<[string, string, Ending, unknown[]]>([
  ['the login screen', '', { end: 'refused', text: 'No funds' }, ['No funds']],
  ['the client who is back', 'ANITA', { end: 'refused' }, ['From your last session: Not paid.']],
  ['the client who is back', 'ANITA', { end: 'done', text: 'Paid' }, []],
  ['whoever stands at the login screen after it', '', { end: 'unknown' }, ['Perhaps paid.']],
  ['the next client', 'BINOY', { end: 'unknown' }, []],
])('What %s reads (%s, %j)', async (_who, reader, ending, texts) => {
  const payment = pay('payment');
  logIn(reader);
  expect(Attempt.isUnderWay('payment')).toBe(reader === 'ANITA');
  payment.end(ending);
  await payment.ending;
  expect(told).toEqual(texts);
});

test('After his own logout nobody but the client reads how it ended, nor does who types his user id', async () => {
  const payment = pay('payment');
  Global.User.hasLoggedOut = true;
  logIn('');
  payment.end({ end: 'unknown' });
  await payment.ending;
  Global.User.UserId = 'ANITA';
  forgetSession();
  await Promise.resolve();
  expect(told).toEqual([]);
  logIn('ANITA');
  forgetSession();
  await vi.waitFor(() => expect(told).toEqual(['From your last session: Perhaps paid.']));
});

test('What breaks off while it is sent may have arrived, and the next one is free', async () => {
  const attempt = new Attempt('payment', {}, WORDS);
  const broken = attempt.send(() => {
    throw new Error('odd answer');
  });
  expect([await broken, told]).toEqual([{ end: 'unknown' }, ['Perhaps paid.']]);
  expect(Attempt.isUnderWay('payment')).toBe(false);
  expect(takeFailures()).toHaveLength(1);
});

test('Another client sends nothing that his forerunner was asked', async () => {
  const attempt = new Attempt('payment', {}, WORDS);
  logIn('BINOY');
  const by = vi.fn();
  expect([await attempt.send(by), by.mock.calls, told]).toEqual([{ end: 'refused' }, [], []]);
});

test('Nothing leaves once the client has changed while it was being looked at', async () => {
  const attempt = new Attempt('order', {}, WORDS);
  const by = vi.fn();
  const ending = attempt.send(by, () => new Promise(() => {}));
  // the same client, in a renewed session
  forgetSession();
  expect(Attempt.isUnderWay('order')).toBe(true);
  logIn('');
  forgetSession();
  expect([await ending, told]).toEqual([{ end: 'refused' }, ['Not paid.']]);
  logIn('BINOY');
  expect([Attempt.isUnderWay('order'), by.mock.calls]).toEqual([false, []]);
});

test('What is found out first may stop it', async () => {
  const by = vi.fn(async (): Promise<Ending> => ({ end: 'done' }));
  const stopped = new Attempt('order', {}, WORDS).send(by, async () => ({ end: 'refused', text: 'Closed' }));
  expect([await stopped, told, by.mock.calls]).toEqual([{ end: 'refused', text: 'Closed' }, ['Closed'], []]);
  expect(await new Attempt('order', {}, WORDS).send(by, async () => undefined)).toEqual({ end: 'done' });
});

const reply = (ResponseStatus: boolean, ResponseString = ''): ServiceOutcome => ({
  outcome: 'reply',
  reply: { ResponseStatus, ResponseString },
});

test.each<[ServiceOutcome, Ending]>([
  [reply(true, 'Paid'), { end: 'done', text: 'Paid' }],
  [reply(false, 'No funds'), { end: 'refused', text: 'No funds' }],
  [{ outcome: 'offline' }, { end: 'refused' }],
  [{ outcome: 'expired' }, { end: 'refused' }],
  [{ outcome: 'failed' }, { end: 'unknown' }],
])('%j ends as %j', (result, ending) => {
  expect(endingOf(result)).toEqual(ending);
});

test('An answer that says neither yes nor no has refused nothing', () => {
  expect(endingOf(reply(true, '<html>'), () => undefined)).toEqual({ end: 'unknown' });
});
