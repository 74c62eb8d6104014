/*
 * Measures what reading touchline messages costs in time and in memory. The time is set against
 * merely splitting the same text, and the memory of messages joined into one answer against that
 * of messages read one by one. Both tests use the same 500 messages.
 */
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { Global } from '../../src/Common/Global';
import { eachAnswer } from '../../src/communicator/fields';
import { ProcessMultiTouchLineResponse } from '../../src/communicator/quotes';
import { RequestStore } from '../../src/communicator/requestStore';
import { medianTime, report } from '../measure';

const SCRIPS = 500;

/**
 * The token is the index, and it is also added to the price: message 7 carries 245057, which is
 * why the check below expects 2450.57.
 */
const messages = Array.from(
  { length: SCRIPS },
  (_, token) =>
    `63=DX3.0|64=209|65=281|66=2026-03-10 101530|1=1|7=${token}|399=100|8=${245050 + token}|54=1.25|9=10|` +
    '73=2026-03-10 101529|74=2026-03-10 101530|2=150|3=245045|5=320|6=245055|79=1823341|76=242030|80=244012|' +
    '75=242500|77=246000|78=241800|81=523411|82=612345|93=280000|94=190000|380=2180.00 - 2660.00|393=30.20',
);

test('Touchline messages into their cached records', (context) => {
  Global.IsGuestUser = false;
  // The indexes serve as tokens here too, so the list names the same scrips as the messages. It is
  // handed over before the first one is read.
  RequestStore.GetTouchLineScripList(
    1,
    messages.map((_, Token) => ({ MktSegId: 1, Token })),
  );
  const split = medianTime(() => {
    for (const message of messages) for (const field of message.split('|')) field.split('=');
  }, 200);
  const read = medianTime(() => messages.forEach(ProcessMultiTouchLineResponse), 200);
  expect(ProcessMultiTouchLineResponse(messages[7]!)?.LTP).toBe('2450.57');

  // The median covers all 500 messages in milliseconds: 1 ms would be 2000 ns for each.
  report(context, { name: 'Read a touchline message', value: (read / SCRIPS) * 1e6, unit: 'ns' });
  report(context, { name: 'against splitting its text', value: read / split, unit: 'times', limit: 4 });
});

test('Memory of one answer with many scrips', (context) => {
  // The flag is set while the process already runs, and a context made afterwards has the gc
  // function that the present one lacks.
  setFlagsFromString('--expose-gc');
  const collect = runInNewContext('gc') as () => void;
  /** The same number of messages each time, few enough to need no collection in between. */
  const madePerScrip = (inOneAnswer: number) => {
    const reply = messages.slice(0, inOneAnswer).join('#');
    const readAll = () => {
      // One message an answer makes 2000 calls, 500 make 4. Both read 2000 messages, the number
      // divided by below, so the argument must divide 2000 evenly.
      for (let read = 0; read < 2000; read += inOneAnswer) eachAnswer(reply, ProcessMultiTouchLineResponse);
    };
    // Memory needed only once, at the first calls, is taken here and stays out of the measured
    // round.
    for (let warmUp = 0; warmUp < 20; warmUp++) readAll();
    collect();
    const before = process.memoryUsage().heapUsed;
    readAll();
    // A collection during the round would make this too small or even negative.
    return (process.memoryUsage().heapUsed - before) / 2000;
  };
  const alone = madePerScrip(1);
  const together = madePerScrip(SCRIPS);
  report(context, { name: 'Memory made by a touchline message', value: alone, unit: 'bytes' });
  report(context, {
    name: 'in an answer of 500, against alone',
    value: together / alone,
    unit: 'times',
    limit: 1.2,
  });
});
