import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { storeIn } from '../Common/fixture';
import { Global } from '../Common/Global';
import { fn_User } from '../Common/User';

const SHARES = [{ sISINCode: 'INE001', Quantity: 5 }];
let answers: (() => Response)[];
let sent: number[];

beforeEach(() => {
  storeIn(new Map());
  answers = [];
  sent = [];
  vi.stubGlobal('fetch', async () => {
    sent.push(performance.now());
    const answer = answers.shift();
    if (!answer) throw new Error('No network');
    return answer();
  });
  Global.User = Object.assign(new fn_User(), { UserId: 'ASHA01', QCToken: 'T1' });
});

/** As the application starts: what was in its memory is gone. */
async function start() {
  vi.resetModules();
  const { Global: anew } = await import('../Common/Global');
  const { ScenaGlobal } = await import('../Common/ScenaGlobal');
  const { LocalStorage } = await import('../framework/storage');
  anew.User = Global.User;
  anew.CommonMethods = Global.CommonMethods;
  ScenaGlobal.SafeStorage = new LocalStorage(() => {});
  return import('./notes');
}

test('What a depository has authorised outlives the application, and ends with the day of India', async () => {
  vi.stubEnv('TZ', 'America/New_York');
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-04-01T20:00:00+05:30') });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
  });
  const before = await start();
  expect(await before.noteShares(SHARES, [])).toBe(false);
  const { isNoteOpen } = await start();
  expect(isNoteOpen('INE001')).toBe(true);
  // also where the client still has the same day
  vi.setSystemTime(new Date('2026-04-02T09:00:00+05:30'));
  expect(isNoteOpen('INE001')).toBe(false);
});

test.each([
  ['Server busy', /refused it: Server busy$/],
  ['', /refused it\.$/],
])(
  'A yes that the broker refuses with "%s" is told once more after a while, then asked for anew',
  async (why, read) => {
    const { noteShares, afterNotes, isNoteOpen, refusalOf } = await start();
    const refused = () => Response.json({ ResponseStatus: false, ResponseString: why });
    const ask = () =>
      afterNotes(
        async () => ({ DPQtyTable: [{ sISINCode: 'INE001', sSecurityDesc: '', ApprovedQuantity: 0 }] }),
        (summary) => summary,
      );
    answers = [refused, refused];
    await noteShares(SHARES, []);
    expect([isNoteOpen('INE001'), refusalOf('INE001')]).toEqual([true, undefined]);
    await ask();
    expect([isNoteOpen('INE001'), refusalOf('INE001')]).toEqual([false, expect.stringMatching(read)]);
    await ask();
    expect(sent).toHaveLength(2);
    // a server may take for a copy what comes again at once
    expect(sent[1]! - sent[0]!).toBeGreaterThan(3000);
  },
);

test('A note without an answer that reaches the books late is not sent a second time', async () => {
  const { noteShares, afterNotes } = await start();
  let isBooked = false;
  setTimeout(() => {
    isBooked = true;
  }, 1000);
  expect(await noteShares(SHARES, [])).toBe(false);
  await afterNotes(
    async () => ({
      DPQtyTable: [{ sISINCode: 'INE001', sSecurityDesc: '', ApprovedQuantity: isBooked ? 5 : 0 }],
    }),
    (summary) => summary,
  );
  expect(sent).toHaveLength(1);
});

test('A list without these shares does not say that the broker has not heard of them', async () => {
  await (await start()).noteShares(SHARES, []);
  const restarted = await start();
  await restarted.afterNotes(
    async () => ({ DPQtyTable: [{ sISINCode: 'INE002', sSecurityDesc: '', ApprovedQuantity: 0 }] }),
    (summary) => summary,
  );
  expect([sent.length, restarted.isNoteOpen('INE001')]).toEqual([1, true]);
});
