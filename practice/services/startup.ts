import { readScripKeys } from '../fields';
import { scripRecord } from '../records';
import { reply, type ServiceMethods, worldPart } from '../types';

const GUEST = 'G';
const CLIENT = 'R';

/** Devices on which the application has been used, with the kind of their user. */
export const devices = worldPart(() => new Map<string, typeof GUEST | typeof CLIENT>());

/** Number, name, display name, compulsory, displayed, subscribed. */
const TOPICS = [
  [1, 'broker_notices', 'Broker notices', 1, 0, 1],
  [2, 'research', 'Research calls', 0, 1, 1],
  [3, 'ipo_openings', 'New issues', 0, 1, 0],
  [4, 'android_updates', 'Updates', 1, 0, 1],
  [5, 'ios_updates', 'Updates', 1, 0, 1],
];

const TESSVAL = 'TessvalJSONWCF.svc';

export const methods: ServiceMethods = {
  [`${TESSVAL}/CheckUdID`]: ({ text, world }) => {
    const kind = devices(world).get(text);
    return reply(kind ? `true|${kind}` : 'false');
  },
  [`${TESSVAL}/SetMobileRegKeyForApp`]: ({ fields, world }) => {
    devices(world).set(fields['31'] ?? '', fields['5006'] === CLIENT ? CLIENT : GUEST);
    return reply('');
  },
  [`${TESSVAL}/SetRegisteredUserLoginInfo`]: ({ fields, world }) => {
    devices(world).set(fields['674'] ?? '', CLIENT);
    return reply('');
  },
  [`${TESSVAL}/FCMGetUserTopicList`]: () => reply(TOPICS.map((topic) => topic.join('|')).join('$')),
  'TradingJSONWCF.svc/LoadScripDetailsForApp': ({ text, world }) =>
    reply(
      readScripKeys(text)
        .flatMap(({ segment, token }) => world.scrip(segment, token) ?? [])
        .map((scrip) => scripRecord(scrip))
        .join('|'),
    ),
};
