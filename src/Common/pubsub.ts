export type RequestTopic =
  | 'OEREQ'
  | 'OLREQ'
  | 'MTLREQ'
  | 'B5REQ'
  | 'TRADETICKERREQ'
  | 'INDEXINFOREQ'
  | 'TGLREQ'
  | 'MASREQ'
  | 'POSCONVREQ'
  | 'MR'
  | 'MKTSTATUSREQ'
  | 'SOCKETDISCONNECT'
  | 'INDEXDETAILSREQ'
  | 'EXCHSTATREQ'
  | 'LTLREQ'
  | 'APPSUSPEND'
  | 'APPRESUME'
  | 'APPHEARTBEATREQ';

export type ResponseTopic =
  | 'MTLRES'
  | 'B5RES'
  | 'OLRES'
  | 'MKTSTATUSRES'
  | 'AIRES'
  | 'NEWSRES'
  | 'INDEXINFORES'
  | 'INDEXDETAILSRES'
  | 'TGLRES'
  | 'MASRES'
  | 'TERRES'
  | 'ESRES'
  | 'TRADETICKERRES'
  | 'APPHEARTBEATRES'
  | 'ALERTRES'
  | 'SESEXPRES';

export type EventTopic =
  | 'ADDENDUM'
  | 'AUTOLOGIN'
  | 'calcPortfolioValue'
  | 'CheckSessionComplete'
  | 'CheckSessionValidity'
  | 'FlashResponse'
  | 'GETMKTSTATUS'
  | 'NW:SWITCH'
  | 'REGKEYSAVE'
  | 'ResetCFT'
  | 'SaveLoginObject'
  | 'SocketReconnect'
  | 'StartAutoRefresh'
  | 'StopAutoRefresh'
  | 'TopicSubscription'
  | 'userBasedAddRemoveMenu';

export type Topic = RequestTopic | ResponseTopic | EventTopic;

/** What topics carry: their owner adds his own (`communicator/records.ts`). */
// biome-ignore lint/suspicious/noEmptyInterface: filled by declaration merging
export interface Carried {}

// biome-ignore lint/suspicious/noExplicitAny: some topics carry what only their two ends know
type Content<T extends Topic> = T extends keyof Carried ? Carried[T] : any;

export type TopicHandler<T extends Topic = Topic> = (topic: T, argument: Content<T>) => void;

interface Subscriber {
  token: string;
  handler: TopicHandler;
  active: boolean;
}

/** Price subscriptions act inside `publish`, so that a screen's unsubscribe and subscribe keep their order. */
const IMMEDIATE: ReadonlySet<Topic> = new Set<Topic>(['LTLREQ', 'MTLREQ', 'B5REQ']);

/** The one topic bus: newest subscriber first, deferred topics in a task of their own. */
export class PubSub {
  private readonly topics = new Map<Topic, Subscriber[]>();
  private nextToken = 0;

  subscribe<T extends Topic>(topic: T, handler: TopicHandler<T>): string {
    const subscriber: Subscriber = {
      token: String(this.nextToken++),
      handler: handler as TopicHandler,
      active: true,
    };
    const subscribers = this.topics.get(topic);
    if (subscribers) subscribers.push(subscriber);
    else this.topics.set(topic, [subscriber]);
    return subscriber.token;
  }

  unsubscribe(token: unknown): string | false {
    if (typeof token !== 'string') return false;
    for (const subscribers of this.topics.values()) {
      const position = subscribers.findIndex((subscriber) => subscriber.token === token);
      if (position < 0) continue;
      subscribers[position]!.active = false;
      subscribers.splice(position, 1);
      return token;
    }
    return false;
  }

  /** False when the topic never had a subscriber: nothing is delivered then. */
  publish<T extends Topic>(topic: T, argument?: T extends RequestTopic ? Content<T> : unknown): boolean {
    if (!this.topics.has(topic)) return false;
    if (IMMEDIATE.has(topic)) this.deliver(topic, argument);
    else setTimeout(() => this.deliver(topic, argument), 0);
    return true;
  }

  /** The same at once: for whoever stands in a task of its own already, as live data does. */
  deliver(topic: Topic, argument: unknown): boolean {
    const subscribers = this.topics.get(topic);
    if (!subscribers) return false;
    if (subscribers.length === 1) {
      subscribers[0]!.handler(topic, argument);
      return true;
    }
    const present = subscribers.slice();
    for (let i = present.length - 1; i >= 0; i--) {
      const subscriber = present[i]!;
      if (subscriber.active) subscriber.handler(topic, argument);
    }
    return true;
  }
}
