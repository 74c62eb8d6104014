import { type Drawing, type Failed, View } from './drawing';
import { page } from './page';
import { nodeOf } from './scope';
import type { Popover, PopoverService } from './types';

const EDGE = 8;
const POPOVER_BACK = 250;

/**
 * Shows a panel under an element, or above it where there is more room. A tap elsewhere, the back key and a
 * move to another screen close it, and so does the result.
 */
export function openBeside(anchor: Element, panel: HTMLElement, closed: () => void): () => void {
  const layer = document.createElement('div');
  layer.className = 'layer clear';
  layer.append(panel);
  const close = () => {
    removeEventListener('resize', place);
    growth.disconnect();
    stay();
    lower();
    closed();
  };
  const place = () => placeBeside(panel, anchor.getBoundingClientRect());
  layer.addEventListener('click', (event) => event.target === layer && close());
  const lower = page().layers.raise(layer, POPOVER_BACK, close);
  const stay = page().onChanged(close);
  // The keyboard of the field before goes, or the device is turned.
  addEventListener('resize', place);
  const growth = new ResizeObserver(place);
  growth.observe(panel);
  place();
  return close;
}

function placeBeside(panel: HTMLElement, box: DOMRect): void {
  const { offsetWidth: width, offsetHeight: height } = panel;
  const below = window.innerHeight - box.bottom - EDGE;
  const above = box.top - EDGE;
  const top = height <= below || below >= above ? box.bottom + 4 : box.top - 4 - height;
  const left = Math.min(box.left, window.innerWidth - width - EDGE);
  panel.style.top = `${Math.max(EDGE, Math.min(top, window.innerHeight - height - EDGE))}px`;
  panel.style.left = `${Math.max(EDGE, left)}px`;
}

export function popoverService(drawing: Drawing, failed: Failed): PopoverService {
  return {
    create({ template, scope }): Popover {
      const panel = document.createElement('div');
      panel.className = 'popover';
      panel.role = 'dialog';
      const view = new View(panel, template, scope, failed);
      let close: (() => void) | undefined;
      const hide = () => close?.();
      const remove = () => {
        hide();
        disown();
      };
      const disown = nodeOf(scope).owned(remove);
      return {
        show(anchor) {
          if (close || scope.ended) return;
          view.draw();
          drawing.show(view);
          const element = anchor instanceof Element ? anchor : (anchor.currentTarget ?? anchor.target);
          close = openBeside(element as Element, panel, () => {
            close = undefined;
            drawing.hide(view);
          });
        },
        hide,
        remove,
        get isShown() {
          return close !== undefined;
        },
      };
    },
  };
}
