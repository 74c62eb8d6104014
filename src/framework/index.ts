/**
 * The screen framework, as templates use it. Controllers and models import types from './types' only and
 * reach the services through `ScenaGlobal` and `Global`, so that they run without a page.
 *
 * A screen is a title bar, its content and, where it needs one, a footer:
 *
 *     export const OrderBook = (scope: OrderBookScope) => html`
 *       ${titleBar('Orders', { end: html`<ion-button aria-label="Filter" @click=${scope.toggleFilter}>
 *         <ion-icon slot="icon-only" name="filter-outline"></ion-icon></ion-button>` })}
 *       <ion-content>
 *         ${pullToRefresh(scope, scope.reload)}
 *         ${scope.orders.length ? scope.orders.map(row) : placeholder('empty', 'No orders today')}
 *         ${endlessList(scope, {
 *           more: () => !scope.model.noMoreItemsAvailable, next: () => scope.model.LoadMore(),
 *           shown: () => scope.model.ItemsToDisplay.length })}
 *       </ion-content>
 *       <ion-footer>...</ion-footer>`;
 *
 * What stands in `src/theme/parts.css` (cards, rows, chips, buttons, fields) needs no style sheet of its own.
 *
 * Redrawing. The screen is redrawn after every tap, every input, every screen event and every timer of a
 * scope. After anything else ask for it: with `scope.refresh()` after a reply, which redraws at most once a
 * frame, however often it is asked for; with `scope.refreshSoon()` after a live price, at most ten times a second.
 *
 * Life of a screen. The controller runs once for each built view, then come the events ScreenLoaded,
 * ScreenBeforeEnter and ScreenEnter, and only then the template is drawn for the first time: what those
 * handlers made is there. Asking for a handle (`ScenaGlobal.Handles.slides('tabs')`) in one of them draws the
 * template at once, so ask after the models have been made.
 *
 * Helpers, each with its example:
 *
 * titleBar       titleBar('Order', { back: scope.goBack })
 *                  a back arrow on what another screen has opened, the menu button on what the menu has opened and
 *                  on the first screen: nothing has to be said for that. `start: 'menu'` where a client begins,
 *                  `start: 'none'` in a dialog, with `end: barButton('Close', 'close', close)`
 * slideBox       slideBox({ handle: 'tabSlideHandle', tabs: ['Orders', 'Trades'], moved: scope.onSlideMove,
 *                  pages: [() => orders(scope), () => trades(scope)] })
 *                  takes the place of ion-content; each page scrolls for itself and is drawn when it comes near
 * drawer         drawer({ handle: 'DPDrawer', side: 'top', title: 'Filter', content: () => filter(scope) })
 *                  last in the template; the shell's own, with the handle 'menu', is what the menu button opens
 * pullToRefresh  pullToRefresh(scope, scope.doRefresh, 'trades')   first in what scrolls; ends when the promise
 *                  that it returns settles, or with `scope.endRefresh('trades')`
 * endlessList    endlessList(scope, { more: () => !model.noMoreItemsAvailable, next: () => model.LoadMore(),
 *                  shown: () => model.ItemsToDisplay.length })
 *                  last in what scrolls; each step ends like pullToRefresh or with `scope.endLoadMore()`;
 *                  what a service lists stands on `PagedList` and is drawn by `pagedRows` (src/directives)
 * longList       <ul>${longList(scope.rows, 65, (row) => html`<li>...</li>`)}</ul>   for hundreds of rows of which
 *                  only those near the screen are drawn
 * scroll areas   <ul data-handle="scrollScrip">...   ScenaGlobal.Handles.scroll('scrollScrip')?.toTop()
 * field          <input inputmode="decimal" ${field(scope.order, 'SelQty', { changed: scope.onQuantity })}>
 *                  last in its tag; two-way; `changed` and `left` run on what the client does, never on what code sets;
 *                  `filter: (text, before) => text` keeps out what may not be typed
 * dropdown       dropdown(scope.order, 'SelProduct', { data: products, changed: scope.onProduct, label: 'Product' })
 *                  entries are { Name, Value }; the selection is set first, `changed` runs one task later
 * inView         <li ${inView((shown) => scope.ViewPortItemChange({ enable: shown, item: row.key }))}>
 * scrollStopped  <ul ${scrollStopped(scope.model.ViewPortSubUnsubscribeRequest)}>
 * chosen         <button aria-pressed=${is} ${chosen(is)}>   keeps the chosen entry of a sideways strip in sight
 * swipe          <div ${swipe('up', scope.swipeAction)}>
 * markup         <p>${markup(scope.news.body)}</p>   the one way to show markup from outside; it is cleaned
 * placeholder    placeholder('loading') | placeholder('empty', 'No holdings yet')
 *                  placeholder('failed', 'Orders could not be loaded', { text: 'Try again', run: scope.reload })
 * screens        <main>${screens(scope)}</main>   in a frame's template (the shell): where its screens appear
 *
 * Dialogs and popups live as long as the scope they are given, and are drawn from it: `ScenaGlobal.ModalDialog`,
 * `Global.Popup`, `ScenaGlobal.Popover`. They close when its screen is left. What is made for one opening gets a
 * scope of its own: `scope.child({ .. })`, ended when it closes.
 *
 * Tests of controllers and models take their scope from `createRootScope` in './scope'; it needs no page.
 *
 * Icons: <ion-icon name="filter-outline">; a template names the ones it uses once, beside its imports:
 * addIcons({ filterOutline }), from 'ionicons/icons'.
 *
 * No lit expressions as children of ion-input, ion-textarea, ion-searchbar or ion-select: those elements move
 * their children about. A plain <input> with `field` needs none of them.
 */
export { type ChoiceOptions, choice, chosenIn, onOff, pills, type SwitchOptions } from './choice';
export { type DropdownOptions, dropdown, type Entry } from './dropdown';
export { checked, type EntryOptions, entry, named, type StepperOptions, stepper } from './entry';
export { type FieldOptions, field } from './field';
export { filtered, listAged, listEnd, type Press, sheet } from './filter';
export { inView, swipe } from './gestures';
export { addIcons } from './icon';
export { type EndlessOptions, endlessList, pullToRefresh } from './lists';
export { longList } from './longList';
export { cleanMarkup, markup } from './markup';
export {
  barButton,
  type PlaceholderKind,
  placeholder,
  screens,
  type TitleBarOptions,
  titleBar,
} from './parts';
export {
  type DayOptions,
  dayField,
  narrowed,
  type Period,
  type PeriodOptions,
  period,
  shownDay,
  usualPeriod,
} from './period';
export { chosen, scrollStopped } from './scrolling';
export { sentenceCase } from './sentenceCase';
export { type DrawerOptions, drawer, type SlideBoxOptions, slideBox } from './sliding';
export { type SortHead, type Sorting, sortHeads } from './sortHeads';
export { beginning, type OutcomeKind, type OutcomeOptions, outcome, steps } from './steps';
export { facts, pair, type SummaryOptions, summary } from './summary';
export type * from './types';
