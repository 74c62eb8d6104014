/*
 * Passes each trade on to the connections that follow its scrip, in the kinds of message they
 * asked for. The constructor hooks into the world's trades, so one instance for each world serves
 * both channels. Adding and removing change a map from scrip to connection to kinds, which every
 * trade then walks through. Pausing leaves the subscriptions in place and only holds back the
 * messages.
 */
import { depthText, indexText, lastPriceText, touchlineText } from './records';
import { sparingQuote } from './sparing';
import type { Connection, Quote, Scrip, World } from './types';
import { worldPart } from './types';

const TEXTS = { touchline: touchlineText, lastPrice: lastPriceText, depth: depthText, index: indexText };
type Kind = keyof typeof TEXTS;

/** Which socket follows which scrip, and how. */
class Subscriptions {
  private readonly followers = new Map<Scrip, Map<Connection, Set<Kind>>>();
  private readonly known = new WeakSet<Connection>();
  private readonly paused = new WeakSet<Connection>();

  constructor(private readonly world: World) {
    world.onTrade((scrip, quote) => this.tell(scrip, quote));
  }

  add(connection: Connection, scrip: Scrip, kind: Kind): void {
    // One close listener for each connection is enough, since it removes the connection from all
    // scrips, including those added later.
    if (!this.known.has(connection)) {
      this.known.add(connection);
      connection.onClose(() => {
        for (const followers of this.followers.values()) followers.delete(connection);
      });
    }
    const followers = this.followers.get(scrip) ?? new Map<Connection, Set<Kind>>();
    this.followers.set(scrip, followers);
    const kinds = followers.get(connection);
    if (kinds) kinds.add(kind);
    else followers.set(connection, new Set([kind]));
  }

  remove(connection: Connection, scrip: Scrip, kind: Kind): void {
    // An emptied set stays in the map; it sends nothing, and `followed` does not count it.
    this.followers.get(scrip)?.get(connection)?.delete(kind);
  }

  /** What a client misses while he is away is not sent later. */
  pause(connection: Connection, isAway: boolean): void {
    if (isAway) this.paused.add(connection);
    else this.paused.delete(connection);
  }

  /** The scrips that a channel's clients follow: what a test of subscribing and unsubscribing reads. */
  followed(kind: Kind): Scrip[] {
    const scrips: Scrip[] = [];
    for (const [scrip, followers] of this.followers)
      for (const kinds of followers.values())
        if (kinds.has(kind) && !scrips.includes(scrip)) scrips.push(scrip);
    return scrips;
  }

  private write(kind: Kind, scrip: Scrip, quote: Quote): string {
    const text = TEXTS[kind](scrip, quote);
    return this.world.isSparing ? sparingQuote(text) : text;
  }

  private tell(scrip: Scrip, quote: Quote): void {
    const followers = this.followers.get(scrip);
    if (!followers?.size) return;
    const texts: Partial<Record<Kind, string>> = {};
    for (const [connection, kinds] of followers) {
      if (this.paused.has(connection)) continue;
      for (const kind of kinds) {
        // a broadcast server spares the touchline of a scrip whose depth it sends
        if (kind === 'touchline' && kinds.has('depth') && connection.channel === 'broadcast') continue;
        // Written at most once for each kind and trade, when the first follower needs it, and then
        // shared by the others.
        texts[kind] ??= this.write(kind, scrip, quote);
        connection.send(texts[kind]);
      }
    }
  }
}

export const subscriptions = worldPart((world) => new Subscriptions(world));

/**
 * The text of the present quote, whole even when the broker is sparing, since only trades pass
 * through `write`.
 */
export function currentText(world: World, scrip: Scrip, kind: Kind): string {
  return TEXTS[kind](scrip, world.quote(scrip));
}

export type { Kind };
