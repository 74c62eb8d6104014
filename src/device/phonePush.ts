import { LocalNotifications } from '@capacitor/local-notifications';
import { type PushNotificationSchema, PushNotifications } from '@capacitor/push-notifications';
import { FCM } from '@capacitor-community/fcm';
import type { Push, PushMessage } from './types';

const OPENED = 'tap';

/** iOS shows the buttons of a message's category. */
const BUTTONS = [
  { id: 'buycall', actions: [{ id: 'yes', title: 'buy', foreground: true }] },
  { id: 'sellcall', actions: [{ id: 'yes', title: 'sell', foreground: true }] },
];

export function phonePush(platform: 'Android' | 'iOS'): Push {
  const message = ({ title, body, data }: PushNotificationSchema): PushMessage => ({
    title: title ?? data?.title,
    message: body ?? data?.message,
    callbackData: data?.callbackData,
  });
  return {
    async start(events) {
      const { receive } = await PushNotifications.requestPermissions();
      if (receive !== 'granted') throw new Error('Messages are switched off');
      if (platform === 'iOS') await LocalNotifications.registerActionTypes({ types: BUTTONS });
      await Promise.all([
        PushNotifications.addListener('registration', async ({ value }) => {
          // The broker addresses both platforms through one service; iOS first gives the id of another.
          if (platform === 'Android') events.registered(value);
          else FCM.getToken().then(({ token }) => events.registered(token), events.failed);
        }),
        PushNotifications.addListener('registrationError', ({ error }) => events.failed(error)),
        PushNotifications.addListener('pushNotificationReceived', (received) =>
          events.received(message(received)),
        ),
        PushNotifications.addListener('pushNotificationActionPerformed', ({ actionId, notification }) => {
          if (actionId === OPENED) events.received(message(notification));
          else events.acted(message(notification));
        }),
      ]);
      await PushNotifications.register();
    },
    join: async (topic) => void (await FCM.subscribeTo({ topic })),
    leave: async (topic) => void (await FCM.unsubscribeFrom({ topic })),
  };
}
