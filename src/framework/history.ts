import type { GoOptions, HistoryService, StateParams } from './types';

/** One visited screen. The same screen with other parameters is another one. */
export interface Visit {
  readonly name: string;
  readonly params: StateParams;
  readonly key: string;
  hidesBack: boolean;
  /** The screen before it is done with. */
  isEnd: boolean;
}

export interface NextOptions {
  disableBack?: boolean;
  historyRoot?: boolean;
  disableAnimate?: boolean;
}

export function visit(name: string, params: StateParams = {}): Visit {
  return { name, params, key: `${name} ${JSON.stringify(params)}`, hidesBack: false, isEnd: false };
}

/** The way back: every visited screen up to the current one. */
export class History implements HistoryService {
  path: readonly Visit[] = [];
  private next: NextOptions = {};

  constructor(
    /** Carries out a way back; the path is taken over when the move succeeds. */
    private readonly returnTo: (path: readonly Visit[], animate: boolean) => void,
    readonly clearCache: () => void,
  ) {}

  get current(): Visit | undefined {
    return this.path.at(-1);
  }

  get previous(): string | null {
    return this.path.at(-2)?.name ?? null;
  }

  get length(): number {
    return this.path.length;
  }

  get hasBackLink(): boolean {
    return this.length > 1 && !this.current!.hidesBack;
  }

  back(steps = 1): boolean {
    if (this.length < 2) return false;
    this.returnTo(this.path.slice(0, Math.max(1, this.length - steps)), !this.takeNext().disableAnimate);
    return true;
  }

  clearHistory(): void {
    this.path = this.path.slice(-1);
  }

  nextViewOptions(options: NextOptions): void {
    this.next = { ...this.next, ...options };
  }

  takeNext(): NextOptions {
    const next = this.next;
    this.next = {};
    return next;
  }

  /** The path after a move to `to`, which keeps the bar of what it comes back to or takes the place of. */
  with(to: Visit, options: GoOptions & NextOptions & { isAnother?: boolean }): readonly Visit[] {
    if (options.historyRoot) return [to];
    const replaced = options.replace || this.current?.key === to.key ? this.current : undefined;
    const rest = replaced ? this.path.slice(0, -1) : this.path;
    // Opening the screen just behind is a way back, or the path would grow with every to and fro.
    const isWayBack = !options.isAnother || this.current?.isEnd;
    const places = isWayBack ? [rest.length - 1, rest.length - 2] : [];
    const behind = places.find((position) => rest[position]?.key === to.key);
    const before = behind === undefined ? replaced : rest[behind];
    to.hidesBack ||= before?.hidesBack ?? false;
    return [...rest.slice(0, behind), to];
  }
}
