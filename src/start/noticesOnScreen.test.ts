import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { Global } from '../Common/Global';
import { ScenaGlobal } from '../Common/ScenaGlobal';
import { fn_User } from '../Common/User';
import { fn_OnlineResponse } from '../communicator/records';
import { showNotices } from './noticesOnScreen';

beforeAll(showNotices);
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const user = (UserId: string) => Object.assign(new fn_User(), { UserId });

test('A trade of the last moment before a session ends is read by its client, or by nobody', async () => {
  const read: string[] = [];
  Global.ToastMessage = { showToastMessage: (text) => void read.push(text) };
  ScenaGlobal.Timeout = setTimeout as unknown as typeof ScenaGlobal.Timeout;
  const tradeBefore = async (MsgData: string, end: (client: fn_User) => void) => {
    const client = user('ASHA01');
    Global.User = client;
    Global.pubsub.deliver('OLRES', Object.assign(new fn_OnlineResponse(), { MsgCode: '124', MsgData }));
    end(client);
    await vi.advanceTimersByTimeAsync(1000);
  };
  await tradeBefore('It has expired', () => {
    Global.User = user('');
  });
  await tradeBefore('He has logged out', (client) => {
    client.hasLoggedOut = true;
    Global.User = user('');
  });
  await tradeBefore('Another client is there', () => {
    Global.User = user('VIKRAM02');
  });
  expect(read).toEqual(['It has expired']);
});
