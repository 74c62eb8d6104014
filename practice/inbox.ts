const KEPT = 5000;

/** What came in, in its order, and who waits for more. */
export class Inbox<T> {
  readonly items: T[] = [];
  private readonly waiting = new Set<(item: T) => void>();

  add(item: T): void {
    this.items.push(item);
    if (this.items.length > KEPT) this.items.splice(0, KEPT / 2);
    for (const look of this.waiting) look(item);
  }

  /** The first item that matches, also one that is already here. */
  take(matches: (item: T) => boolean, what: string, ms = 30_000): Promise<T> {
    const present = this.items.find(matches);
    if (present !== undefined) return Promise.resolve(present);
    return new Promise((resolve, reject) => {
      const look = (item: T) => {
        if (!matches(item)) return;
        end();
        resolve(item);
      };
      const end = () => {
        clearTimeout(timer);
        this.waiting.delete(look);
      };
      const timer = setTimeout(() => {
        end();
        reject(new Error(`The practice broker received no ${what} within ${ms} ms`));
      }, ms);
      this.waiting.add(look);
    });
  }

  clear(): void {
    this.items.length = 0;
  }
}
