import { define } from './element';

const icons = new Map<string, string>();

/** Makes icons of 'ionicons/icons' known to `<ion-icon name="filter-outline">`: `addIcons({ filterOutline })`. */
export function addIcons(more: Record<string, string>): void {
  for (const [name, image] of Object.entries(more)) {
    icons.set(
      name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`),
      image,
    );
  }
}

const STYLE = `<style>
  :host { display: inline-block; width: 1em; height: 1em; contain: strict; }
  svg { display: block; width: 100%; height: 100%; fill: currentColor; stroke: currentColor; }
  .ionicon-fill-none { fill: none; }
  .ionicon-stroke-width { stroke-width: 32px; }
</style>`;

const drawings = new Map<string, DocumentFragment>();

/** Each image is read once: lists and bars have the same few. */
function drawingOf(image: string): Node {
  let drawing = drawings.get(image);
  if (!drawing) {
    const template = document.createElement('template');
    template.innerHTML = image.replace('data:image/svg+xml;utf8,', '');
    drawing = template.content;
    drawings.set(image, drawing);
  }
  return document.importNode(drawing, true);
}

/**
 * The icon package's own element brings a second component runtime along and draws each icon some moments
 * late. Ionic's calendar uses this one too.
 */
class IconElement extends (globalThis.HTMLElement ?? class {}) {
  static readonly observedAttributes = ['name', 'icon'];

  attributeChangedCallback(): void {
    const image = this.getAttribute('icon') ?? icons.get(this.getAttribute('name') ?? '') ?? '';
    const root = this.shadowRoot ?? this.attachShadow({ mode: 'open' });
    if (!root.firstChild) root.innerHTML = STYLE;
    root.querySelector('svg')?.remove();
    root.append(drawingOf(image));
  }
}

define('ion-icon', IconElement);
