import { type Drawing, type Failed, View } from './drawing';
import type { Layers } from './layers';
import { nodeOf } from './scope';
import type { Popover, PopoverService } from './types';

const EDGE = 8;
const POPOVER_BACK = 250;

/** Puts a panel under a box, or above it where there is more room, inside the window. */
export function placeBeside(panel: HTMLElement, box: DOMRect): void {
  const { offsetWidth: width, offsetHeight: height } = panel;
  const below = window.innerHeight - box.bottom - EDGE;
  const above = box.top - EDGE;
  const top = height <= below || below >= above ? box.bottom + 4 : box.top - 4 - height;
  const left = Math.min(box.left, window.innerWidth - width - EDGE);
  panel.style.top = `${Math.max(EDGE, Math.min(top, window.innerHeight - height - EDGE))}px`;
  panel.style.left = `${Math.max(EDGE, left)}px`;
}

export function popoverService(layers: Layers, drawing: Drawing, failed: Failed): PopoverService {
  return {
    create({ template, scope }): Popover {
      const layer = document.createElement('div');
      layer.className = 'layer clear';
      const panel = document.createElement('div');
      panel.className = 'popover';
      panel.setAttribute('role', 'dialog');
      layer.append(panel);
      let lower: (() => void) | undefined;
      const view = new View(panel, template, scope, failed);
      const hide = () => {
        lower?.();
        lower = undefined;
        drawing.hide(view);
      };
      layer.addEventListener('click', (event) => event.target === layer && hide());
      const remove = () => {
        hide();
        disown();
      };
      const disown = nodeOf(scope).owned(remove);
      return {
        show(anchor) {
          if (lower || scope.ended) return;
          view.draw();
          drawing.show(view);
          lower = layers.raise(layer, POPOVER_BACK, hide);
          const element = anchor instanceof Element ? anchor : (anchor.currentTarget ?? anchor.target);
          placeBeside(panel, (element as Element).getBoundingClientRect());
        },
        hide,
        remove,
        get isShown() {
          return lower !== undefined;
        },
      };
    },
  };
}
