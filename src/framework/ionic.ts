import '@ionic/core/css/core.css';
import { initialize } from '@ionic/core/components';
import { defineCustomElement as button } from '@ionic/core/components/ion-button.js';
import { defineCustomElement as buttons } from '@ionic/core/components/ion-buttons.js';
import { defineCustomElement as content } from '@ionic/core/components/ion-content.js';
import { defineCustomElement as footer } from '@ionic/core/components/ion-footer.js';
import { defineCustomElement as header } from '@ionic/core/components/ion-header.js';
import { defineCustomElement as title } from '@ionic/core/components/ion-title.js';
import { defineCustomElement as toolbar } from '@ionic/core/components/ion-toolbar.js';
import {
  arrowBack,
  chevronBack,
  chevronDown,
  close,
  cloudOfflineOutline,
  fileTrayOutline,
  lockClosedOutline,
  menu,
} from 'ionicons/icons';
import { addIcons } from './icon';

/** The few elements that every screen is made of. Further ones are defined where they are used. */
export function defineElements(): void {
  initialize({ mode: 'md' });
  for (const define of [header, toolbar, title, buttons, button, content, footer]) define();
  addIcons({
    arrowBack,
    chevronBack,
    chevronDown,
    close,
    cloudOfflineOutline,
    fileTrayOutline,
    lockClosedOutline,
    menu,
  });
}
