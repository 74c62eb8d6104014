/*
 * Answers socket and HTTP messages by their numeric code and keeps what they share: the state of
 * each segment, the listeners to its changes and the current socket of each session and channel. A
 * log-on ties a connection to its session and replies with the market states. Subscription
 * handlers are built by `follow` from a kind and a way to find the scrips. A change of market
 * state goes to the listeners inside the program first and then to the clients.
 */
import { readScripKeys } from '../fields';
import { segmentIds, segmentOfMapped } from '../scrips';
import { currentText, type Kind, subscriptions } from '../subscriptions';
import { messageTime } from '../time';
import { type Connection, type Message, type Messages, type Scrip, type World, worldPart } from '../types';

const SUBSCRIBE = '1';
const SECOND_SOCKET = 9;
const NOT_LOGGED_IN = 10;

/** Of each segment: 0 pre-open, 1 open, 2 closed for all but after-market orders, 4 post-closing, 5 closed. */
const marketStates = worldPart(() => new Map<number, string>(segmentIds.map((segment) => [segment, '1'])));

const STATE_NAMES: Record<string, string> = {
  0: 'Pre Open',
  1: 'Open',
  2: 'AMO',
  4: 'Post Closing',
  5: 'Close',
};

export const marketState = (world: World, segment: number) => marketStates(world).get(segment);

type Turn = (segment: number, state: string) => void;
const turns = worldPart(() => new Set<Turn>());

/** Hears of each segment that opens or closes. */
export const onMarketState = (world: World, listener: Turn) => turns(world).add(listener);

/** Opens or closes a segment and tells every client. */
export function setMarketState(world: World, segment: number, state: keyof typeof STATE_NAMES): void {
  // The new state is stored first, because the text pushed below is built from the map.
  marketStates(world).set(segment, String(state));
  for (const turn of turns(world)) turn(segment, String(state));
  world.push(`64=110|${streamedStates(world)}`);
}

function streamedStates(world: World): string {
  const parts: string[] = [];
  for (const [segment, state] of marketStates(world)) {
    // State 2 goes out twice: as `85=2` under `38=1` and as `85=1` under `38=7`. In other states
    // the second value is 0.
    const afterMarket = state === '2' ? 1 : 0;
    parts.push(`1=${segment}|38=1$85=${state}|38=7$85=${afterMarket}`);
  }
  return parts.join('|');
}

function namedStates(world: World): string {
  const parts: string[] = [];
  // UCX has the id that the special pre-open of BSE takes here, so it answers under 91
  for (const [segment, state] of marketStates(world))
    parts.push(`${segment === 19 ? 91 : segment}=${STATE_NAMES[state]}`);
  return [...parts, '19=Close', '92=Close'].join('|');
}

/** The one socket of each session and channel. */
const loggedOn = worldPart(() => new Map<string, Connection>());

function logOn(message: Message): string {
  const session = message.world.session(message.fields['4']);
  const { connection } = message;
  // An unknown session is refused and its socket closed; a log-on without a connection is refused
  // too, as there is nothing to tie the session to.
  if (!session || !connection) {
    connection?.close();
    return `64=109|451=${NOT_LOGGED_IN}`;
  }
  connection.session = session;
  const place = `${connection.channel} ${session.token}`;
  const sockets = loggedOn(message.world);
  const older = sockets.get(place);
  // The new socket takes the place before the older one is closed, so the older one's close
  // handler finds another connection there.
  sockets.set(place, connection);
  older?.send(`64=109|451=${SECOND_SOCKET}`);
  older?.close();
  connection.onClose(() => {
    // A replaced socket may close late. Without this comparison it would remove the entry of its
    // successor.
    if (sockets.get(place) === connection) sockets.delete(place);
  });
  const states = `64=110|65=0|66=${messageTime(message.world.now())}|${streamedStates(message.world)}`;
  return `64=102|70=10000|63=DX3.0|${states}`;
}

/**
 * Returns a handler for one kind of subscription. Field 230 of `1` adds the scrips and answers
 * with their current texts; other values remove them and answer with an empty list. Without a
 * connection nothing is added or removed, but a request with `1` still gets the texts.
 */
function follow(kind: Kind, find: (message: Message) => (Scrip | undefined)[]) {
  return (message: Message): string[] => {
    const { world, connection, fields } = message;
    // Keys that match no scrip drop out here, so the rest of the request is still served.
    const scrips = find(message).filter((scrip) => scrip !== undefined);
    if (fields['230'] !== SUBSCRIBE) {
      if (connection) for (const scrip of scrips) subscriptions(world).remove(connection, scrip, kind);
      return [];
    }
    if (connection) for (const scrip of scrips) subscriptions(world).add(connection, scrip, kind);
    return scrips.map((scrip) => currentText(world, scrip, kind));
  };
}

const listed = ({ text, world }: Message) =>
  readScripKeys(text).map(({ segment, token }) => world.scrip(segment, token));

/** Over HTTP a depth request names the mapped segment. */
const single = ({ fields, channel, world }: Message) => {
  const segment = channel === 'http' ? segmentOfMapped(Number(fields['1'])) : fields['1'];
  return [world.scrip(segment, fields['7'])];
};

const index = follow('index', listed);

/**
 * Subscribes like the other lists, but over HTTP each text also gets the time of the answer, as
 * field 66.
 */
function indexValues(message: Message): string[] {
  const answers = index(message);
  if (message.channel !== 'http') return answers;
  return answers.map((text) => `${text}|66=${messageTime(message.world.now())}`);
}

export const messages: Messages = {
  '255': logOn,
  '101': logOn,
  '206': follow('touchline', listed),
  '347': follow('lastPrice', listed),
  '127': follow('depth', single),
  '262': indexValues,
  '1002': indexValues,
  '110': ({ world }) => `64=110|${namedStates(world)}`,
  '106': ({ world, connection, fields }) => {
    if (connection) subscriptions(world).pause(connection, fields['230'] === '1');
    return undefined;
  },
  '1000': () => undefined,
  '349': ({ fields }) => `64=350|351=${fields['351']}`,
};
