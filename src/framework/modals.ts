import { type Drawing, type Failed, View } from './drawing';
import type { Layers } from './layers';
import { nodeOf } from './scope';
import { scrollByKey } from './scrolling';
import type { ModalDialog, ModalDialogService } from './types';

const MODAL_BACK = 200;

/** Dialogs over the whole screen: made ahead, drawn when they are first shown, kept while they are hidden. */
export function modalDialogs(layers: Layers, drawing: Drawing, failed: Failed): ModalDialogService {
  return {
    create({
      template,
      scope,
      hardwareBackCloses = true,
      animation = 'up',
      describedBy,
      hidden,
    }): ModalDialog {
      const element = document.createElement('div');
      element.className = `layer modal ${animation}`;
      element.setAttribute('role', 'dialog');
      element.setAttribute('aria-modal', 'true');
      if (describedBy) element.setAttribute('aria-describedby', describedBy);
      const view = new View(element, template, scope, failed);
      const { over } = nodeOf(scope).home;
      let lower: (() => void) | undefined;
      let removed = false;
      const hide = () => {
        over.delete(hide);
        drawing.hide(view);
        if (!lower) return;
        lower();
        lower = undefined;
        hidden?.();
      };
      const remove = () => {
        removed = true;
        hide();
        view.remove();
        disown();
      };
      const disown = nodeOf(scope).owned(remove);
      return {
        show() {
          if (removed || lower) return;
          view.draw();
          drawing.show(view);
          over.add(hide);
          lower = layers.raise(element, MODAL_BACK, hardwareBackCloses ? hide : undefined);
          void scrollByKey(element.getElementsByTagName('ion-content')[0]);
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
