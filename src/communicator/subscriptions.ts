import { Global } from '../Common/Global';
import type { ScripId } from './scrip';
import { ScripMap } from './scripMap';

/** A copy of the scrip's identity: screens change their own keys in place. */
export interface Subscription extends ScripId {
  subscribers: number;
  /** "1" or "2" for a spread contract. */
  Spread: string;
}

/** How many subscribers each scrip has for one kind of live data. */
class SubscriptionList {
  private readonly scrips = new ScripMap<Subscription>();

  /** True for a scrip's first subscriber. */
  join(scrip: ScripId, Spread = ''): boolean {
    const known = this.scrips.get(scrip);
    if (known) known.subscribers++;
    else this.scrips.add(scrip, { MktSegId: scrip.MktSegId, Token: scrip.Token, subscribers: 1, Spread });
    return !known;
  }

  /** The subscription that ends when the last subscriber leaves. */
  leave(scrip: ScripId): Subscription | undefined {
    const known = this.scrips.get(scrip);
    if (!known || --known.subscribers > 0) return undefined;
    this.scrips.delete(scrip);
    return known;
  }

  get(scrip: ScripId): Subscription | undefined {
    return this.scrips.get(scrip);
  }

  all(): Subscription[] {
    return this.scrips.values();
  }

  clear(): void {
    this.scrips.clear();
  }
}

export const TouchLineScripList = new SubscriptionList();
export const LTPTouchLineScripList = new SubscriptionList();
export const MoreIndicesScripList = new SubscriptionList();
export const Best5ScripList = new SubscriptionList();

export function IsScripExistinTouchLineReqList(scrip: ScripId): boolean {
  return TouchLineScripList.get(scrip) !== undefined || isSubscribedIndex(scrip);
}

export function IsScripExistinLTPTouchLineReqList(scrip: ScripId): boolean {
  return LTPTouchLineScripList.get(scrip) !== undefined || isSubscribedIndex(scrip);
}

/** Some brokers send the values of indices as quotes. */
function isSubscribedIndex(scrip: ScripId): boolean {
  return (
    Global.dConfigMaster['CONST_INDEXSUBSCRIPTION_MODE'] === '1' &&
    MoreIndicesScripList.get(scrip) !== undefined
  );
}
