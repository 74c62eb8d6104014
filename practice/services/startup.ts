/*
 * Answers what an application asks around its start: whether its device is known, which
 * notification topics it has, and which scrips belong to a list of keys. Two maps, one pair for
 * each world, carry the state between calls. The registration and login methods write the kind of
 * user that the device check reads, and the topic setter stores the choice that the topic list
 * then shows in place of the defaults.
 */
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

/** By device, once its owner has changed them. */
const chosenTopics = worldPart(() => new Map<string, string[]>());

const TESSVAL = 'TessvalJSONWCF.svc';

export const methods: ServiceMethods = {
  [`${TESSVAL}/CheckUdID`]: ({ text, world }) => {
    const kind = devices(world).get(text);
    return reply(kind ? `true|${kind}` : 'false');
  },
  [`${TESSVAL}/SetMobileRegKeyForApp`]: ({ fields, world }) => {
    // Any value but 'R' makes the device a guest's, and a repeated call replaces the kind stored
    // before.
    devices(world).set(fields['31'] ?? '', fields['5006'] === CLIENT ? CLIENT : GUEST);
    return reply('');
  },
  [`${TESSVAL}/SetRegisteredUserLoginInfo`]: ({ fields, world }) => {
    devices(world).set(fields['674'] ?? '', CLIENT);
    return reply('');
  },
  [`${TESSVAL}/FCMGetUserTopicList`]: ({ fields, world }) => {
    const chosen = chosenTopics(world).get(fields['31'] ?? '');
    const topics = TOPICS.map(([number, ...topic]) => {
      // Without a stored choice the last column of the topic decides: topic 3 ends in 0. After a
      // choice of '1,3' topic 3 ends in 1 and topic 2 in 0.
      const isOn = chosen ? chosen.includes(String(number)) : topic.at(-1);
      return [number, ...topic.slice(0, -1), Number(isOn)].join('|');
    });
    return reply(topics.join('$'));
  },
  [`${TESSVAL}/FCMSetUserTopicList`]: ({ fields, world }) => {
    // An empty text splits into one empty entry, which matches no number, so all topics are off
    // instead of returning to their defaults.
    chosenTopics(world).set(fields['31'] ?? '', (fields['6004'] ?? '').split(','));
    return reply('');
  },
  'TradingJSONWCF.svc/LoadScripDetailsForApp': ({ text, world }) =>
    reply(
      readScripKeys(text)
        // the mapped id of one segment may be the market id of another
        .flatMap(({ segment, token }) => {
          const scrip = world.scrip(segment, token);
          if (scrip) return scripRecord(scrip);
          const mapped = world.scripOfMapped(segment, token);
          return mapped ? scripRecord(mapped, 'mapped') : [];
        })
        .join('|'),
    ),
};
