import { attempt, Drawing, type Failed } from './drawing';
import type { Move, ScreenEvent, ScreenScope, Timer } from './types';

/** What serves one list of a screen: told when the model has finished a refresh or a step. */
export interface ListPart {
  readonly list: string | undefined;
  endRefresh?(): void;
  endLoadMore?(): void;
}

interface Watch {
  read: () => unknown;
  changed: (value: never, before: never) => void;
  depth: number;
  value: unknown;
  /** Its value cannot be read at the moment; that is logged once. */
  broken: boolean;
}

type Own = Pick<
  ScreenScope,
  | 'refresh'
  | 'refreshSoon'
  | 'on'
  | 'watch'
  | 'after'
  | 'every'
  | 'afterDraw'
  | 'own'
  | 'child'
  | 'end'
  | 'endRefresh'
  | 'endLoadMore'
>;

const NODE = Symbol('scope');

/** The framework's own side of a scope. */
export function nodeOf(scope: ScreenScope): ScopeNode {
  return (scope as unknown as { [NODE]: ScopeNode })[NODE];
}

export class ScopeNode {
  readonly scope: ScreenScope;
  /** The screen that this scope belongs to; it keeps the lists of all its scopes. */
  home: ScopeNode;
  readonly lists = new Set<ListPart>();
  /** A kept screen that is not shown: no watch runs, and moves do not concern it. */
  asleep = false;
  ended = false;
  /** Each closes a dialog or popup that stands over this screen. */
  readonly over = new Set<() => void>();

  private place?: HTMLElement;
  private readonly children = new Set<ScopeNode>();
  private readonly endings = new Set<() => void>();
  private readonly handlers = new Map<ScreenEvent, Set<(move: Move) => void>>();
  private readonly watches = new Set<Watch>();

  constructor(
    readonly parent: ScopeNode | null,
    readonly drawing: Drawing,
    readonly failed: Failed,
    members?: object,
  ) {
    parent?.children.add(this);
    this.home = parent?.home ?? this;
    // Reads go through to the parent's members, writes stay here.
    this.scope = Object.create(parent?.scope ?? Object.prototype);
    const own: Own = {
      refresh: () => {
        if (!this.ended) this.drawing.request();
      },
      refreshSoon: () => {
        if (!this.ended) this.drawing.requestSoon();
      },
      on: (event, handler) => this.on(event, handler),
      watch: (read, changed, now, depth) => this.watch(read, changed as Watch['changed'], now, depth),
      after: (ms, task) => this.timer(ms, task, false),
      every: (ms, task) => this.timer(ms, task, true),
      afterDraw: (task) => this.drawing.after(() => this.ended || task()),
      own: (end) => void this.owned(end),
      child: (more) => new ScopeNode(this, this.drawing, this.failed, more).scope as never,
      end: () => this.end(),
      endRefresh: (list) => this.endLists(list, (part) => part.endRefresh?.()),
      endLoadMore: (list) => this.endLists(list, (part) => part.endLoadMore?.()),
    };
    for (const [name, value] of Object.entries(own)) {
      Object.defineProperty(this.scope, name, { value, writable: true, configurable: true });
    }
    Object.defineProperty(this.scope, 'ended', { get: () => this.ended, configurable: true });
    Object.defineProperty(this.scope, NODE, { value: this });
    if (members) Object.assign(this.scope, members);
  }

  /** Children first, then what this scope owns, newest first. */
  end(): void {
    if (this.ended) return;
    for (const child of [...this.children].reverse()) child.end();
    this.ended = true;
    for (const end of [...this.endings].reverse()) this.run('end', end);
    this.endings.clear();
    this.handlers.clear();
    this.watches.clear();
    this.parent?.children.delete(this);
  }

  /** Ends something together with this scope; the result lets go of what has ended before. */
  owned(end: () => void): () => void {
    if (this.ended) this.run('end', end);
    else this.endings.add(end);
    return () => void this.endings.delete(end);
  }

  /** The screen is kept for later, without what stands over it. */
  sleep(): void {
    for (const close of [...this.over]) close();
    this.asleep = true;
  }

  /** Where the screens of this frame appear. */
  outlet(): HTMLElement {
    if (!this.place) {
      this.place = document.createElement('div');
      this.place.className = 'screens';
    }
    return this.place;
  }

  /** To this scope and everything below it that is awake. */
  deliver(event: ScreenEvent, move: Move): void {
    this.tell(event, move);
    for (const child of [...this.children]) if (!child.asleep) child.deliver(event, move);
  }

  /** To the scopes that this one stands in: a frame hears of its screens. */
  report(event: ScreenEvent, move: Move): void {
    for (let above = this.parent; above; above = above.parent) above.tell(event, move);
  }

  runWatches(): boolean {
    let ran = false;
    for (const watch of this.watches) if (this.look(watch)) ran = true;
    for (const child of this.children) if (!child.asleep && child.runWatches()) ran = true;
    return ran;
  }

  private valueOf(watch: Watch): unknown {
    try {
      const value = watch.read();
      watch.broken = false;
      return value;
    } catch (error) {
      if (!watch.broken) this.failed('watch', error);
      watch.broken = true;
      return undefined;
    }
  }

  private look(watch: Watch): boolean {
    const value = this.valueOf(watch);
    if (watch.broken || sameValue(value, watch.value, watch.depth)) return false;
    const before = watch.value;
    watch.value = snapshot(value, watch.depth);
    this.run('watch', () => watch.changed(value as never, before as never));
    return true;
  }

  private tell(event: ScreenEvent, move: Move): void {
    const handlers = this.handlers.get(event);
    if (!handlers) return;
    for (const handler of [...handlers]) this.run(event, () => handler(move));
  }

  private run(operation: string, task: () => void): void {
    attempt(this.failed, operation, task);
  }

  private on(event: ScreenEvent, handler: (move: Move) => void): () => void {
    const handlers = this.handlers.get(event) ?? new Set();
    this.handlers.set(event, handlers);
    handlers.add(handler);
    return () => void handlers.delete(handler);
  }

  private watch(read: () => unknown, changed: Watch['changed'], now = false, depth = 0): () => void {
    const watch: Watch = { read, changed, depth, value: undefined, broken: false };
    const value = this.valueOf(watch);
    watch.value = snapshot(value, depth);
    this.watches.add(watch);
    if (now && !watch.broken) this.run('watch', () => changed(value as never, undefined as never));
    return () => void this.watches.delete(watch);
  }

  private timer(ms: number, task: () => void, repeats: boolean): Timer {
    const tick = () => {
      if (!repeats) this.endings.delete(cancel);
      this.run('timer', task);
      this.drawing.request();
    };
    const handle = repeats ? setInterval(tick, ms) : setTimeout(tick, ms);
    const cancel = () => {
      clearTimeout(handle);
      this.endings.delete(cancel);
    };
    if (this.ended) cancel();
    else this.endings.add(cancel);
    return { cancel };
  }

  private endLists(list: string | undefined, end: (part: ListPart) => void): void {
    for (const part of [...this.home.lists]) if (list === undefined || part.list === list) end(part);
  }
}

/** The scope that every other one stands in. Works without a page, so that screens can be tested in Node. */
export function createRootScope(failed: Failed, members?: object): ScreenScope {
  const root: ScopeNode = new ScopeNode(null, new Drawing(() => root.runWatches(), failed), failed, members);
  return root.scope;
}

/** What a watch compares with later: a copy as deep as it looks. */
function snapshot(value: unknown, depth: number): unknown {
  if (depth === 0 || typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map((member) => snapshot(member, depth - 1));
  return Object.fromEntries(
    Object.entries(value).map(([name, member]) => [name, snapshot(member, depth - 1)]),
  );
}

export function sameValue(a: unknown, b: unknown, depth: number): boolean {
  if (Object.is(a, b)) return true;
  if (depth === 0 || typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false;
  if (Array.isArray(a) !== Array.isArray(b)) return false;
  const names = Object.keys(a);
  if (names.length !== Object.keys(b).length) return false;
  const [left, right] = [a as Record<string, unknown>, b as Record<string, unknown>];
  return names.every((name) => name in right && sameValue(left[name], right[name], depth - 1));
}
