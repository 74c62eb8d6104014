import { html } from 'lit-html';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { placeholder, titleBar } from '../../framework';
import { menuItemService } from '../../Services/menuItemService';

/** Stands in for a screen that the menu names and this version does not have. */
export const NotBuilt = () => {
  const name = ScenaGlobal.State.current.name;
  const record = menuItemService.getMenus().find((menu) => menu.sMenuName === name);
  return html`
    ${titleBar(record?.sDisplayName ?? '')}
    <ion-content>
      ${placeholder('empty', 'This screen is not part of this version yet.')}
    </ion-content>
  `;
};
