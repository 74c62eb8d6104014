import { expect, test, vi } from 'vitest';
import { storeIn } from '../../Common/fixture';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { useDevice } from '../../device';
import { FakeDevice } from '../../device/fake';
import { fn_PushPreferences } from './pushTopics';

test('Who switches messages off before the server has told of his switch leaves it off', async () => {
  useDevice(new FakeDevice());
  storeIn(new Map());
  ScenaGlobal.UserPushNotificationRegId = 'key';
  let tell = (_answer: Response) => {};
  const late = new Promise<Response>((resolve) => {
    tell = resolve;
  });
  const answer = (ResponseString: string) => Response.json({ ResponseStatus: true, ResponseString });
  vi.stubGlobal('fetch', async (address: string) =>
    address.endsWith('getPushNotificationStatus') ? late : answer(''),
  );
  const refresh = vi.fn();
  const push = new fn_PushPreferences({ refresh } as never);
  push.PushNFlag = false;
  await push.onPushFlagChange();
  tell(answer('1'));
  // with the topics and his own change
  await expect.poll(() => refresh.mock.calls.length).toBe(3);
  expect(push.PushNFlag).toBe(false);
});

test('Who could not switch messages off before the server has told of his switch sees it as the server has it', async () => {
  useDevice(new FakeDevice());
  storeIn(new Map());
  ScenaGlobal.UserPushNotificationRegId = 'key';
  let tell = () => {};
  const late = new Promise<void>((resolve) => {
    tell = resolve;
  });
  vi.stubGlobal('fetch', async (address: string) => {
    if (address.endsWith('PushNotificationFlagUpdate')) return Response.error();
    await late;
    return Response.json({ ResponseStatus: true, ResponseString: '0' });
  });
  const push = new fn_PushPreferences({ refresh: () => {} } as never);
  push.PushNFlag = false;
  await push.onPushFlagChange();
  expect(push.PushNFlag).toBe(true);
  tell();
  await expect.poll(() => push.PushNFlag).toBe(false);
});
