/*
 * Runs the framework with small screens of its own: a list that refreshes and grows, a form with
 * pages and dropdowns, a bare screen, and the frame around them. Controllers put their scopes and
 * the events they hear into shared objects, and the framework's errors are gathered as text. All
 * of this hangs on `window.demo`, so a test can act on the screens and read what happened. The
 * states are registered and `demo` is set before the first screen is opened.
 */
import { html } from 'lit-html';
import {
  barButton,
  drawer,
  dropdown,
  endlessList,
  field,
  inView,
  placeholder,
  pullToRefresh,
  screens,
  scrollStopped,
  slideBox,
  titleBar,
} from '../../src/framework';
import { createFramework } from '../../src/framework/framework';
import type { Controller, ScreenEvent, ScreenScope, Template } from '../../src/framework/types';
import '../../src/theme/theme.css';

/** Screens that show the framework by itself: what they hear is written down in `told`. */
const told: string[] = [];

/**
 * Each controller writes its scope here when it runs, so an entry is the scope made last under
 * that name.
 */
const scopes: Record<string, ScreenScope> = {};

const EVENTS: ScreenEvent[] = [
  'ScreenChangeStart',
  'ScreenLoaded',
  'ScreenBeforeEnter',
  'ScreenEnter',
  'ScreenAfterEnter',
  'ScreenBeforeLeave',
  'ScreenLeave',
  'ScreenUnloaded',
];

/**
 * Cuts off the six letters of 'Screen': 'ScreenBeforeEnter' on the list is told as 'List
 * BeforeEnter'.
 */
function listen(name: string, scope: ScreenScope): void {
  for (const event of EVENTS) scope.on(event, () => told.push(`${name} ${event.slice(6)}`));
}

interface Row {
  symbol: string;
  price: number;
}

/**
 * Names count from 1 and prices from 100, so `rows(40)` ends with SCRIP40 at 139.
 */
const rows = (count: number): Row[] =>
  Array.from({ length: count }, (_, index) => ({ symbol: `SCRIP${index + 1}`, price: 100 + index }));

interface ListScope extends ScreenScope {
  all: Row[];
  shown: Row[];
  refreshed: number;
  /**
   * Symbols of the rows now in view; each row adds or deletes its own.
   */
  inView: Set<string>;
  stops: number;
  reload(): void;
  more(): void;
}

const ListCtrl = (scope: ListScope) => {
  scopes.list = scope;
  listen('List', scope);
  // `slice` makes a new array, so rows pushed to `shown` later leave `all` as it is. The list
  // begins with 3 of 40.
  scope.on('ScreenLoaded', () => {
    scope.all = rows(40);
    scope.shown = scope.all.slice(0, 3);
    scope.refreshed = 0;
    scope.stops = 0;
    scope.inView = new Set();
  });
  // Counts at once but ends the refresh 100 ms later, so there is a time in which it is still
  // running.
  scope.reload = () => {
    scope.refreshed++;
    scope.after(100, () => scope.endRefresh());
  };
  // Adds one row at a time: with 3 shown, `all[3]` is SCRIP4. There must be a row left, which the
  // `more` condition in the template checks.
  scope.more = () => {
    scope.shown.push(scope.all[scope.shown.length]!);
    scope.endLoadMore();
  };
};

const row = (scope: ListScope, { symbol, price }: Row) =>
  html`<div class="plain" ${inView((shown) => void scope.inView[shown ? 'add' : 'delete'](symbol))}>
    <strong>${symbol}</strong><strong class="number">${price.toFixed(2)}</strong>
    <small>NSE</small><small class="number netpricegreen">+1.20 (0.42%)</small>
  </div>`;

const List = (scope: ListScope) => html`
  ${titleBar('List', { end: barButton('Search', 'close', () => {}) })}
  <ion-content data-handle="rows">
    ${pullToRefresh(scope, scope.reload)}
    <div class="page"><section class="card" ${scrollStopped(() => scope.stops++)}>${scope.shown.map((shown) => row(scope, shown))}</section></div>
    ${endlessList(scope, { more: () => scope.shown.length < scope.all.length, next: scope.more, shown: () => scope.shown.length })}
  </ion-content>
`;

interface FormScope extends ScreenScope {
  /**
   * `expiry` is a number here, while the values of `expiries` are strings: 3 stands against '3'.
   */
  order: { quantity: string; product: string; expiry: number };
  changes: string[];
  tab: number;
}

/**
 * The value is the name in capitals, so 'Intraday' gives the 'INTRADAY' that the form begins with.
 */
const products = ['Delivery', 'Intraday', 'Bracket'].map((Name) => ({ Name, Value: Name.toUpperCase() }));
const expiries = Array.from({ length: 9 }, (_, index) => ({
  Name: `${index + 1} Apr 2026`,
  Value: String(index + 1),
}));

const FormCtrl = (scope: FormScope) => {
  listen('Form', scope);
  scopes.form = scope;
  scope.changes = [];
  // Each entry makes a new order, so what was typed before is gone; `changes` stays as long as the
  // scope.
  scope.on('ScreenEnter', () => {
    scope.order = { quantity: '10', product: 'INTRADAY', expiry: 3 };
  });
};

/**
 * `demo` is declared further down, which works because the button's function reads it only when
 * pressed. The drawer is found by the handle 'filter', which must match the one given below.
 */
const Form = (scope: FormScope) => html`
  ${titleBar('Form', { end: barButton('Filter', 'menu', () => demo.Handles.drawer('filter')?.toggle()) })}
  ${slideBox({
    handle: 'pages',
    tabs: ['Order', 'Nothing', 'Failed'],
    moved: (index) => scope.changes.push(`page ${index}`),
    pages: [
      () => html`<div class="page"><section class="card">
        <div class="entry"><label for="quantity">Quantity<small>Lot 1</small></label>
          <input class="input" id="quantity" inputmode="numeric" style="max-width:140px"
            ${field(scope.order, 'quantity', {
              filter: (text) => text.replace(/\D/g, ''),
              changed: (value: string) => scope.changes.push(`quantity ${value}`),
            })} /></div>
        <div class="entry"><span>Product</span>${dropdown(scope.order, 'product', {
          data: products,
          label: 'Product',
          changed: () => scope.changes.push(`product ${scope.order.product}`),
        })}</div>
        <div class="entry"><span>Expiry</span>${dropdown(scope.order, 'expiry', { data: expiries, label: 'Expiry' })}</div>
      </section></div>`,
      () => placeholder('empty', 'No orders today'),
      () => placeholder('failed', 'Orders could not be loaded', { text: 'Try again', run: () => {} }),
    ],
  })}
  <ion-footer><div class="page" style="padding-bottom:12px"><button class="main buy">Buy ${scope.order.quantity}</button></div></ion-footer>
  ${drawer({
    handle: 'filter',
    side: 'top',
    title: 'Filter',
    content:
      () => html`<div class="page"><div class="choice"><button aria-pressed="true">All</button><button>Buy</button><button>Sell</button></div>
      <button class="main">Show orders</button></div>`,
  })}
`;

/**
 * Notes the target of each move along with the event, where the other screens note their own name.
 */
const ShellCtrl = (scope: ScreenScope) => {
  scopes.shell = scope;
  scope.heard = [];
  for (const event of ['ScreenLoaded', 'ScreenEnter'] as const) {
    scope.on(event, (move) => scope.heard.push(`${move.to} ${event.slice(6)}`));
  }
};

const Shell = (scope: ScreenScope) => html`
  ${screens(scope)}
  ${drawer({
    handle: 'menu',
    side: 'left',
    content: () => html`<div class="head" style="min-height:72px"><h2>Asha Rao</h2></div>
      ${['Markets', 'Watch list', 'Orders', 'Funds', 'Reports', 'Log out'].map((name) => html`<button class="plain">${name}</button>`)}`,
  })}
`;

/**
 * The keys must equal the `template` of the registered states, for `find` looks up by that alone;
 * the controller comes from the same pair.
 */
const parts: Record<string, [Controller<never>, Template<never>]> = {
  Shell: [ShellCtrl, Shell],
  List: [ListCtrl, List],
  Form: [FormCtrl, Form],
  Other: [() => {}, () => html`${titleBar('Other')}`],
};

/**
 * Errors are kept as text, so a test can read them or check that there are none.
 */
const failures: string[] = [];

const framework = createFramework(document.body, {
  // An unknown template gives undefined instead of a pair of loaders.
  find: (state) => {
    const part = parts[state.template];
    return part && { controller: async () => part[0], template: async () => part[1] };
  },
  failed: (operation, error) => void failures.push(`${operation}: ${error}`),
  popupTitle: () => 'Trading',
  loginState: 'Main.List',
  autoLogin: { isSet: () => false, clear: () => {} },
  handOver: () => {},
});
const { State } = framework;

// The screens come before their frame, as a server's menu may send them.
State.register({ name: 'Main.List', url: '/list', template: 'List', controller: 'ListCtrl', cached: true });
// Not cached, in contrast to the list, so both ways of leaving and coming back can be tried.
State.register({ name: 'Main.Form', url: '/form', template: 'Form', controller: 'FormCtrl', cached: false });
State.register({
  name: 'Main.Other',
  url: '/other',
  template: 'Other',
  controller: 'OtherCtrl',
  cached: false,
});
// The frame for the names that begin with 'Main.'; it is abstract, and the screens appear where
// its template calls `screens`.
State.register({
  name: 'Main',
  url: '/main',
  template: 'Shell',
  controller: 'ShellCtrl',
  cached: true,
  abstract: true,
});

/**
 * The framework's own parts are spread in first, so the names after them would win over equal
 * ones.
 */
const demo = { ...framework, told, failures, html, dropdown, scopes };
declare global {
  interface Window {
    demo: typeof demo;
  }
}
window.demo = demo;
// Opens without animation and isn't awaited, so a test has to wait for the list itself.
void State.go('Main.List', {}, { animate: false });
