import type { Id, ScripId } from './scrip';

interface Entry<V> extends ScripId {
  value: V;
}

/** One value for each scrip, listed in the order in which they came. */
export class ScripMap<V> {
  /** The same token may stand in several segments. */
  private byToken = new Map<Id, Entry<V>[]>();
  private entries = new Set<Entry<V>>();

  get(scrip: ScripId): V | undefined {
    return this.find(scrip)?.value;
  }

  /** For a scrip that is not in the map yet. */
  add(scrip: ScripId, value: V): V {
    const entry = { MktSegId: scrip.MktSegId, Token: scrip.Token, value };
    const key = keyOf(scrip.Token);
    const sameToken = this.byToken.get(key);
    if (sameToken) sameToken.push(entry);
    else this.byToken.set(key, [entry]);
    this.entries.add(entry);
    return value;
  }

  delete(scrip: ScripId): void {
    const entry = this.find(scrip);
    if (!entry) return;
    this.entries.delete(entry);
    const key = keyOf(scrip.Token);
    const others = this.byToken.get(key)!.filter((other) => other !== entry);
    if (others.length > 0) this.byToken.set(key, others);
    else this.byToken.delete(key);
  }

  values(): V[] {
    return Array.from(this.entries, (entry) => entry.value);
  }

  clear(): void {
    this.byToken.clear();
    this.entries.clear();
  }

  private find(scrip: ScripId): Entry<V> | undefined {
    const sameToken = this.byToken.get(keyOf(scrip.Token));
    if (!sameToken) return undefined;
    for (const entry of sameToken) {
      if (same(entry.MktSegId, scrip.MktSegId) && same(entry.Token, scrip.Token)) return entry;
    }
    return undefined;
  }
}

/** The number 22 is "22" and "022", while these two texts are different tokens. */
function same(a: Id, b: Id): boolean {
  return a === b || (typeof a !== typeof b && keyOf(a) === keyOf(b));
}

function keyOf(id: Id): Id {
  if (typeof id === 'number' || id === '') return id;
  const number = Number(id);
  return Number.isNaN(number) ? id : number;
}
