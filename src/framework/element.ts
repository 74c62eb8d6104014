import { type RootPart, render } from 'lit-html';

/** Templates are also read where there is no page, in tests. */
const Base = (globalThis.HTMLElement ?? class {}) as typeof HTMLElement;

/** An element that a helper draws with a record of options; it draws its own inside with every new record. */
export abstract class DrawnElement<Options> extends Base {
  protected options!: Options;
  private root?: RootPart;

  set view(options: Options) {
    this.options = options;
    this.draw();
  }

  draw(): void {
    this.root = render(this.template(), this);
  }

  connectedCallback(): void {
    this.root?.setConnected(true);
  }

  disconnectedCallback(): void {
    this.root?.setConnected(false);
  }

  protected abstract template(): unknown;
}

export function define(name: string, element: CustomElementConstructor): void {
  if (globalThis.customElements && !customElements.get(name)) customElements.define(name, element);
}
