import { defineCustomElement } from '@ionic/core/components/ion-datetime.js';

defineCustomElement();
