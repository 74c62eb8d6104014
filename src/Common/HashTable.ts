/**
 * String-keyed dictionary: 33 and "33" are one key, and an absent key reads as undefined.
 * Whole-number keys are listed first, ascending, then the others as they were first stored.
 */
export class fn_HashTable<V = string> {
  /** The entries themselves: many callers read one directly by its key. */
  items: Record<string, V | undefined> = Object.create(null);
  length = 0;

  Count(): number {
    return this.length;
  }

  /** Stores the value and gives back the one it replaces. */
  setItem(key: string | number, value: V): V | undefined {
    const previous = this.items[key];
    if (!(key in this.items)) this.length++;
    this.items[key] = value;
    return previous;
  }

  Add(key: string | number, value: V): V | undefined {
    return this.setItem(key, value);
  }

  getItem(key: string | number): V | undefined {
    return this.items[key];
  }

  hasItem(key: string | number): boolean {
    return key in this.items;
  }

  ContainsKey(key: string | number): boolean {
    return key in this.items;
  }

  removeItem(key: string | number): V | undefined {
    if (!(key in this.items)) return undefined;
    const previous = this.items[key];
    this.length--;
    delete this.items[key];
    return previous;
  }

  keys(): string[] {
    return Object.keys(this.items);
  }

  values(): V[] {
    return Object.values(this.items) as V[];
  }

  each(visit: (key: string, value: V) => void): void {
    for (const key of this.keys()) visit(key, this.items[key] as V);
  }

  clear(): void {
    this.items = Object.create(null);
    this.length = 0;
  }
}
