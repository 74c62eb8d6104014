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

/** The topic's owner defines what it carries; each subscriber names that type. */
// biome-ignore lint/suspicious/noExplicitAny: one hub carries the records of every topic
export type TopicHandler = (topic: Topic, argument: any) => void;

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

  subscribe(topic: Topic, handler: TopicHandler): string {
    const subscriber = { token: String(this.nextToken++), handler, active: true };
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
  publish(topic: Topic, argument?: unknown): boolean {
    if (!this.topics.has(topic)) return false;
    if (IMMEDIATE.has(topic)) this.deliver(topic, argument);
    else setTimeout(() => this.deliver(topic, argument), 0);
    return true;
  }

  /** At once: for whoever stands in a task of its own already, as live data does. */
  deliver(topic: Topic, argument: unknown): void {
    const subscribers = this.topics.get(topic);
    if (!subscribers) return;
    if (subscribers.length === 1) {
      subscribers[0]!.handler(topic, argument);
      return;
    }
    const present = subscribers.slice();
    for (let i = present.length - 1; i >= 0; i--) {
      const subscriber = present[i]!;
      if (subscriber.active) subscriber.handler(topic, argument);
    }
  }
}
