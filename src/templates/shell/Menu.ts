import { logOutOutline } from 'ionicons/icons';
import { html, nothing } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { ShellScope } from '../../Controllers/shell/ctrl_App';
import type { MenuGroup } from '../../Controllers/shell/menuLists';
import { addIcons, drawer, screens, swipe } from '../../framework';
import type { MenuRecord } from '../../Services/menuItemService';
import { firstLine } from './firstLine';
import './Menu.css';
import { menuIcon } from './menuIcons';

addIcons({ logOutOutline });

/** The frame that every screen stands in. */
export const Menu = (scope: ShellScope) => {
  const hasMenu = scope.IsLoggedIn || scope.IsGuestLoggedIn || scope.isMenuVisible;
  const hasRoom = hasMenu && scope.viewMenu && scope.selectedMenuItem !== 'Main.QuickTour';
  const standsOpen = hasRoom && scope.isWide;
  return html`
    <div class="shell">
      ${standsOpen ? html`<aside>${unchanged(scope, () => sideMenu(scope))}</aside>` : nothing}
      ${screens(scope)}
    </div>
    <p class="live-notice" role="status">${Global.LiveNotice || nothing}</p>
    ${hasRoom && !scope.isWide && !scope.isKeyboardShown ? unchanged(scope, () => strip(scope)) : nothing}
    ${hasMenu && !standsOpen ? drawer({ handle: 'menu', side: 'left', content: () => sideMenu(scope) }) : nothing}
    ${
      hasRoom
        ? drawer({
            handle: 'drwMenuBottom',
            side: 'bottom',
            title: 'All screens',
            content: () => everything(scope),
          })
        : nothing
    }
  `;
};

/** Prices redraw the page many times a second; the menu changes with a move or a login. */
const unchanged = (scope: ShellScope, draw: () => unknown) =>
  guard(
    [
      scope.selectedMenuItem,
      scope.shownGroup,
      scope.AggregateMenuList,
      scope.IsLoggedIn,
      scope.UserName,
      scope.stripRoom,
    ],
    draw,
  );

const icon = (name: string) => html`<ion-icon icon=${menuIcon(name)} aria-hidden="true"></ion-icon>`;

const current = (scope: ShellScope, menu: MenuRecord) =>
  scope.selectedMenuItem === menu.sMenuName ? 'page' : nothing;

const sideMenu = (scope: ShellScope) => html`<nav class="side-menu">
  ${scope.IsLoggedIn ? client(scope) : guest(scope)}
  <div class="groups">${scope.AggregateMenuList.map((record) => group(scope, record))}</div>
  ${
    scope.IsLoggedIn
      ? html`<button class="entry-button leave" @click=${scope.Logout}>
          <ion-icon name="log-out-outline" aria-hidden="true"></ion-icon>Log out
        </button>`
      : nothing
  }
  ${about(scope)}
</nav>`;

const client = ({ UserName, UserId }: ShellScope) => html`<header>
  <span class="initials" aria-hidden="true">${initials(UserName || UserId)}</span>
  <span><strong>${UserName || UserId}</strong><small>${UserName ? UserId : nothing}</small></span>
</header>`;

const guest = (scope: ShellScope) => html`<header class="guest">
  <strong>Welcome</strong>
  <small>Log in to trade and to see your portfolio.</small>
  <button class="main" @click=${scope.login}>Log in</button>
</header>`;

const initials = (name: string) =>
  name
    .split(/\s+/)
    .map((word) => word.charAt(0))
    .filter((_, place, all) => place === 0 || place === all.length - 1)
    .join('');

const group = (scope: ShellScope, record: MenuGroup) => {
  const { menu, items } = record;
  const isOpen = scope.isGroupShown(record);
  const isHere = items.some((item) => item.sMenuName === scope.selectedMenuItem);
  return html`<button
      class="entry-button ${isHere ? 'here' : ''}"
      aria-current=${current(scope, menu)}
      aria-expanded=${items.length > 0 ? isOpen : nothing}
      @click=${() => scope.toggleGroup(record)}
    >
      ${icon(scope.isMenuShown(menu))}${nameOf(scope, menu)}
      ${items.length > 0 ? html`<ion-icon class="arrow" name="chevron-down" aria-hidden="true"></ion-icon>` : nothing}
    </button>
    ${isOpen ? html`<div class="items">${items.map((item) => entry(scope, item))}</div>` : nothing}`;
};

const entry = (scope: ShellScope, menu: MenuRecord) => html`<button
  class="entry-button"
  aria-current=${current(scope, menu)}
  @click=${() => scope.NavigateDrawerMenu(menu)}
>
  ${nameOf(scope, menu)}
</button>`;

const nameOf = ({ contacts }: ShellScope, { sMenuName, sDisplayName }: MenuRecord) => {
  const contact = contacts[sMenuName];
  return contact ? html`<span>${sDisplayName}<small class="contact">${contact}</small></span>` : sDisplayName;
};

const about = ({ IsUAT }: ShellScope) => {
  const version = ScenaGlobal.ApplicationVersion ?? import.meta.env.VITE_APP_VERSION;
  return html`<footer>
    Version ${version} ${IsUAT ? html`<span class="chip bad">Test build</span>` : nothing}
  </footer>`;
};

/** The bottom bar: what is always at hand, as far as there is room; a swipe up brings the rest. */
const strip = (scope: ShellScope) => html`<nav
  class="menu-strip"
  aria-label="Main screens"
  ${swipe('up', scope.swipeAction)}
>
  <div ${firstLine(scope.fitStrip)}>
    ${scope.FixedMenuList.map(
      (menu, place) => html`<button
        aria-current=${current(scope, menu)}
        ?inert=${place >= scope.stripRoom}
        @click=${() => scope.NavigateToMenu(menu)}
      >
        ${icon(scope.isMenuShown(menu))}<span>${menu.sDisplayName}</span>
      </button>`,
    )}
  </div>
  <button @click=${scope.toggleDrawer}>${icon('apps')}<span>More</span></button>
</nav>`;

const everything = (scope: ShellScope) => {
  const singles = scope.AggregateMenuList.filter(
    ({ items, menu }) => items.length === 0 && !scope.FixedMenuList.includes(menu),
  );
  const left = scope.FixedMenuList.slice(scope.stripRoom);
  return html`<div class="all-screens">
    ${left.length > 0 ? html`<section>${left.map((menu) => entry(scope, menu))}</section>` : nothing}
    ${scope.AggregateMenuList.filter(({ items }) => items.length > 0).map(
      ({ menu, items }) => html`<section>
        <h3>${icon(menu.sImgSource)}${menu.sDisplayName}</h3>
        ${items.map((item) => entry(scope, item))}
      </section>`,
    )}
    <section>${singles.map(({ menu }) => entry(scope, menu))}</section>
  </div>`;
};
