import { noChange } from 'lit-html';
import { AsyncDirective, directive } from 'lit-html/async-directive.js';
import type { ElementPart } from 'lit-html/directive.js';

/** Tells how many children of a wrapping row stand on its first line, whenever that changes. */
class FirstLineDirective extends AsyncDirective {
  private element?: HTMLElement;
  private tell!: (count: number) => void;
  private readonly sizes = new ResizeObserver(() => this.measure());

  render(_tell: (count: number) => void): unknown {
    return noChange;
  }

  override update({ element }: ElementPart, [tell]: [(count: number) => void]): unknown {
    this.tell = tell;
    if (!this.element) {
      this.element = element as HTMLElement;
      this.sizes.observe(element);
    }
    // the children are drawn after their parent's tag
    queueMicrotask(() => {
      for (const child of element.children) this.sizes.observe(child);
      this.measure();
    });
    return noChange;
  }

  private measure(): void {
    const children = Array.from(this.element?.children ?? []) as HTMLElement[];
    const top = children[0]?.offsetTop;
    if (this.element?.offsetWidth) this.tell(children.filter(({ offsetTop }) => offsetTop === top).length);
  }

  override disconnected(): void {
    this.sizes.disconnect();
  }

  override reconnected(): void {
    if (this.element) this.sizes.observe(this.element);
  }
}

export const firstLine = directive(FirstLineDirective);
