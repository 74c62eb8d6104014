import { html, nothing } from 'lit-html';
import type { MenuGroup, ShellScope } from '../Controllers/ctrl_App';
import { drawer, screens } from '../framework';
import type { MenuRecord } from '../Services/menuItemService';
import './Menu.css';

const entry = (scope: ShellScope, menu: MenuRecord) => html`<button
  class="plain"
  aria-current=${scope.selectedMenuItem === menu.sMenuName ? 'page' : nothing}
  @click=${() => scope.NavigateToMenu(menu)}
>
  ${menu.sDisplayName}
</button>`;

const group = (scope: ShellScope, record: MenuGroup) => {
  if (record.items.length === 0) return entry(scope, record.menu);
  const isOpen = scope.shownGroup === record;
  return html`<button class="plain" aria-expanded=${isOpen} @click=${() => scope.toggleGroup(record)}>
      ${record.menu.sDisplayName}<ion-icon name="chevron-down" aria-hidden="true"></ion-icon>
    </button>
    ${isOpen ? record.items.map((item) => entry(scope, item)) : nothing}`;
};

const menu = (scope: ShellScope) => html`<nav class="side-menu">
  ${scope.IsLoggedIn ? nothing : html`<button class="main" @click=${scope.login}>Log in</button>`}
  ${scope.AggregateMenuList.map((record) => group(scope, record))}
  ${scope.IsLoggedIn ? html`<button class="plain" @click=${scope.Logout}>Log out</button>` : nothing}
</nav>`;

/** The frame that every screen stands in. */
export const Menu = (scope: ShellScope) => html`
  ${screens(scope)}
  ${scope.isMenuVisible ? drawer({ handle: 'menu', side: 'left', content: () => menu(scope) }) : nothing}
`;
