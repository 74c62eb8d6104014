/** Something that is drawn anew with every frame in which a redraw was asked for. */
export interface Drawable {
  draw(): void;
}

/** The one redraw of everything that is on the screen: at most once a frame, whoever asks and how often. */
export class Drawing {
  private readonly shown = new Set<Drawable>();
  private afterwards: (() => void)[] = [];
  private due = false;

  /** `watches` looks for changed values and says whether a handler ran. */
  constructor(
    private readonly watches: () => boolean,
    private readonly failed: (operation: string, error: unknown) => void,
  ) {}

  readonly request = (): void => {
    if (this.due) return;
    this.due = true;
    if (typeof requestAnimationFrame === 'function') requestAnimationFrame(this.draw);
    else setTimeout(this.draw, 16);
  };

  show(view: Drawable): void {
    this.shown.add(view);
    this.request();
  }

  hide(view: Drawable): void {
    this.shown.delete(view);
  }

  after(task: () => void): void {
    this.afterwards.push(task);
    this.request();
  }

  private readonly draw = (): void => {
    this.due = false;
    // A watch may change what another one reads; two that change each other's value are cut off.
    for (let round = 0; round < 10 && this.watches(); round++);
    for (const view of this.shown) view.draw();
    if (this.afterwards.length === 0) return;
    for (const task of this.afterwards.splice(0)) {
      try {
        task();
      } catch (error) {
        this.failed('afterDraw', error);
      }
    }
  };
}
