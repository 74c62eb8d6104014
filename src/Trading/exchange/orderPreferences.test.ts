import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type PracticeBroker, startBroker } from '../../../practice/broker';
import { refusal, reply } from '../../../practice/types';
import { takeFailures } from '../../../tests/setup';
import { forgetSession } from '../../Common/atSessionEnd';
import { encryptSessionToken } from '../../Common/encryption';
import { Global } from '../../Common/Global';
import { settings } from '../../Common/settings';
import { fn_User } from '../../Common/User';
import { fn_FillUserPreference, readPreferences } from './orderPreferences';

let broker: PracticeBroker;
beforeAll(async () => {
  broker = await startBroker();
  settings.rsaPublicKey = broker.publicKey;
  Global.URL_TESSVALWCF = `${broker.address}/TessvalJSONWCF.svc/`;
});
beforeEach(() => {
  broker.behaveWell();
  broker.forget();
  const { token } = broker.world.startSession(broker.world.accounts[0]!);
  Global.User = Object.assign(new fn_User(), {
    QCToken: token,
    EncryptedQCToken: encryptSessionToken(token),
  });
  forgetSession();
});
afterAll(() => broker.stop());

const asked = () => broker.received('GetUserPreferencesForApp').length;
const row = (list: string) =>
  reply(JSON.stringify({ Table: [{ sExchangeName: '1', sDefaultWatchList: list }] }));

test.each([
  ['rows', row('7'), 'told', 0],
  ['no rows', reply('{"Table":[]}'), 'told', 0],
  ['a refusal', refusal('Server busy'), 'untold', 0],
  ['words in their place', reply('Server busy'), 'untold', 1],
  ['nothing', 'error', 'lost', 0],
] as const)(
  'What the service answers about the preferences, %s, tells them or not',
  async (_, answer, told, failures) => {
    broker.behave('GetUserPreferencesForApp', { answer, times: 1 });
    expect(await readPreferences()).toBe(told);
    expect(takeFailures()).toHaveLength(failures);
    // who opens them again gets what may be told by now
    expect(await readPreferences()).toBe('told');
    expect(asked()).toBe(told === 'told' ? 1 : 2);
  },
);

test('Who comes while the question of his login runs waits for that one alone', async () => {
  broker.behave('GetUserPreferencesForApp', { answer: 'error', delay: 100, times: 1 });
  fn_FillUserPreference();
  expect(await readPreferences()).toBe('lost');
  expect(asked()).toBe(1);
});
