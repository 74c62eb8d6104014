/*
 * Builds the flat list of screens and headings from which the application menu is made. Entries
 * are tied together by ids alone: a screen under a heading carries the heading's `menuId` as its
 * `parent`. Three helpers fill in what entries of one sort have in common: `fixed` for the top of
 * the side menu, `group` for a heading with its screens, and `hidden` for screens that are opened
 * from elsewhere. A few entries are written out in full because they stand alone, without a
 * heading. It all runs once, when the module loads.
 */
import type { MenuEntry } from '../types';

/** Screens that others open; the side menu does not show them. */
const hidden = (
  name: string,
  template: string,
  controller: string,
  more: Partial<MenuEntry> = {},
): MenuEntry => ({
  state: `Main.${name}`,
  name,
  template,
  controller,
  shown: false,
  menuId: `h-${name}`,
  ...more,
});

/** Entries that stand first in the side menu, in this order. */
const fixed = (sequence: number, entry: Omit<MenuEntry, 'level'>): MenuEntry => ({
  ...entry,
  level: 0,
  sequence,
});

/**
 * One screen of a group, given by position to keep the tables below short. The state is written
 * without its `Main.` prefix, which `group` adds. Leaving out the last element leaves `mode`
 * undefined, and the menu record then carries 0 instead of 1 in that column.
 */
type Item = [state: string, name: string, template: string, controller: string, mode?: 'client'];

/**
 * Shared by the calls of `group`, so ids depend on the order of those calls: Trading gets 100,
 * Funds 200 and Help, the seventh, 700. A group put in between moves the ids of those after it.
 * Numeric ids written by hand must stay clear of these blocks, as 10 to 13, 20 to 22 and 1023 do.
 */
let nextId = 100;

/** A heading of the side menu with its screens. */
function group(name: string, icon: string, items: Item[]): MenuEntry[] {
  // Taken before the counter moves on, since the heading and its screens both need this value.
  const menuId = String(nextId);
  // The step leaves room for 99 screens under a heading; a hundredth would get the id of the next
  // heading.
  nextId += 100;
  // A state has to do without blanks and signs, so `Holdings and reports` becomes
  // `Main.GroupHoldingsandreports`. Two headings that differ in nothing but such characters would
  // end up with the same state.
  const heading = name.replace(/\W/g, '');
  // The heading comes first and has no template or controller, as it opens no screen of its own.
  // Positions count from 0, hence the 1 that is added: under Trading, with id 100, order entry
  // gets 101 and the voice command, the seventh, 107. Without it the first screen would share the
  // id of its heading.
  return [
    { state: `Main.Group${heading}`, name, icon, template: '', controller: '', menuId, hasChildren: true },
    ...items.map(([state, label, template, controller, mode], position) => ({
      state: `Main.${state}`,
      name: label,
      template,
      controller,
      mode,
      parent: menuId,
      menuId: String(Number(menuId) + position + 1),
    })),
  ];
}

/**
 * State and label of each news page. They share one template and one controller, so the state is
 * what tells them apart. As the fifth group they get the ids 501 to 511 in this order; a page
 * added at the end leaves the others' ids as they are.
 */
const news: [string, string][] = [
  ['HotStocks', 'Hot stocks'],
  ['OpeningBell', 'Opening bell'],
  ['MiddayReview', 'Midday review'],
  ['ClosingBell', 'Closing bell'],
  ['OtherMarket', 'Other markets'],
  ['CorporateNews', 'Corporate news'],
  ['MarketPulse', 'Market pulse'],
  ['Economy', 'Economy'],
  ['FIIPosition', 'FII position'],
  ['GlobalMarkets', 'Global markets'],
  ['CurrentAffairs', 'Current affairs'],
];

/**
 * The array is evaluated from top to bottom, which also sets the order in which groups draw their
 * ids. Entries outside `fixed` have no level or sequence and are sent with 1 and 0. States must
 * differ even where screens are shared: `Main.MOrderBook` and the hidden `Main.OrderBook` use the
 * same template and controller. For the symbol look-up the extra argument replaces the name alone,
 * while state and id still come from `SymbolLookUp`.
 */
export const menu: MenuEntry[] = [
  fixed(1, {
    state: 'Main.MarketMain',
    name: 'Markets',
    icon: 'stats-chart',
    template: 'MarketMain',
    controller: 'MarketMainCtrl',
    cached: true,
    menuId: '10',
  }),
  fixed(2, {
    state: 'Main.WatchList',
    name: 'Watch lists',
    icon: 'eye',
    template: 'WatchList',
    controller: 'WatchListCtrl',
    cached: true,
    menuId: '11',
  }),
  fixed(3, {
    state: 'Main.MOrderBook',
    name: 'Orders',
    icon: 'receipt',
    template: 'OrderBook',
    controller: 'OrderBookCtrl',
    mode: 'client',
    menuId: '12',
  }),
  fixed(4, {
    state: 'Main.MyPortfolio',
    name: 'Portfolio',
    icon: 'briefcase',
    template: 'MyPortfolio',
    controller: 'MyPortfolio',
    mode: 'client',
    menuId: '13',
  }),
  ...group('Trading', 'swap-horizontal', [
    ['OrderEntry', 'Order entry', 'OrderEntry', 'OrderEntryCtrl', 'client'],
    ['NetPosition', 'Net position', 'NetPosition', 'NetPositionCtrl', 'client'],
    ['TradeBook', 'Trade book', 'TradeBook', 'TradeBookCtrl', 'client'],
    ['GTDOrderBook', 'GTD order book', 'GTDOrderBook', 'GTDOrderBookCtrl', 'client'],
    ['SystematicOrderEntry', 'Systematic order entry', 'SysOrderEntry', 'SysOrderEntryCtrl', 'client'],
    ['SystematicOrderBook', 'Systematic order book', 'SysOrderBook', 'SysOrderBookCtrl', 'client'],
    ['VoiceCommand', 'Voice command', 'VoiceCommand', 'VoiceCommandCtrl', 'client'],
  ]),
  ...group('Funds', 'wallet', [
    ['FundsView', 'Funds view', 'FundsView', 'RptFVCtrl', 'client'],
    ['TransferFunds', 'Transfer funds', 'TransferFunds', 'TFCtrl', 'client'],
    ['Ledger', 'Ledger', 'Ledger', 'LedgerCtrl', 'client'],
  ]),
  ...group('Holdings and reports', 'document-text', [
    ['StockView', 'Holdings', 'StockView', 'RptSVCtrl', 'client'],
    ['DP', 'DP gateway', 'DP', 'DPCtrl', 'client'],
    ['GlobalReports', 'Profit and loss', 'GlobalReports', 'GlobalReportsCtrl', 'client'],
    ['MutualFund', 'Mutual funds', 'MutualFund', 'MutualFundCtrl', 'client'],
    ['UltiDel', 'Delivery report', 'UltiDel', 'UltiDelCtrl', 'client'],
    ['TransferFundLinks', 'Back-office reports', 'TransferFundLinks', 'TransferFundLinksCtrl', 'client'],
  ]),
  {
    state: 'Main.eDISAuthentication',
    name: 'eDIS authentication',
    icon: 'shield-checkmark',
    template: 'EDISRequestSummary',
    controller: 'EDISRequestSummaryCtrl',
    mode: 'client',
    menuId: '1023',
  },
  ...group('Research', 'bulb', [
    ['Notification', 'Notifications', 'Notification', 'CtrlNotification'],
    ['Messages', 'Messages', 'Messages', 'MessagesCtrl', 'client'],
    ['Alerts', 'Price alerts', 'AlertLog', 'AlertLogCtrl', 'client'],
    ['Scanner', 'Scanners', 'Scanner', 'ScannerCtrl'],
    ['NewsEvents', 'News & events band', 'NewsEvents', 'NewsEventsCtrl'],
    ['BulkBlockDeals', 'Bulk and block deals', 'BulkBlockDeals', 'BulkBlockDealsCtrl'],
    ['FIIActivity', 'Investment details', 'FIIActivity', 'FIIActivityCtrl'],
    ['IPOWatch', 'IPO watch', 'CMOTIPOWatch', 'CMOTIPOWatchCtrl'],
    ['FPOWatch', 'FPO watch', 'CMOTFPOWatch', 'CMOTFPOWatchCtrl'],
  ]),
  ...group(
    'News',
    'newspaper',
    news.map(([state, name]): Item => [state, name, 'News', 'NewsCtrl']),
  ),
  ...group('Tools', 'calculator', [
    ['OptionValueCal', 'Option value', 'OptionValueCal', 'OptionValueCalCtrl'],
    ['FairValueCal', 'Fair value of futures', 'FairValueCal', 'FairValueCalCtrl'],
    ['MarketStatus', 'Market status', 'MarketStatus', 'MarketStatusCtrl', 'client'],
    ['ExchangeTime', 'Exchange timings', 'ExchangeTime', 'ExchangeTimeCtrl'],
    ['SSO', 'Partner sites', 'SSO', 'SSOCtrl', 'client'],
  ]),
  {
    state: 'Main.Offers',
    name: 'Offers',
    icon: 'pricetag',
    template: 'Offer',
    controller: 'OfferCtrl',
    menuId: '20',
  },
  {
    state: 'Main.BigSavings',
    name: 'Savings',
    icon: 'pricetags',
    template: '',
    controller: '',
    menuId: '22',
  },
  {
    state: 'Main.Preferences',
    name: 'Preferences',
    icon: 'settings',
    template: 'Preferences',
    controller: 'PreferencesCtrl',
    menuId: '21',
  },
  ...group('Help', 'help-circle', [
    ['About', 'About us', 'AboutUs', 'Aboutctrl'],
    ['BranchLocator', 'Branch locator', 'BranchLoc', 'BranchLocCtrl'],
    ['MembershipDetails', 'Memberships', 'MembershipDetails', 'MembershipDetailsCtrl'],
    ['Otherlinks', 'Exchange links', 'Otherlinks', 'OtherlinksCtrl'],
    ['ClickToCall', 'Call us', '', ''],
    ['QuickVideo', 'Watch a tour', '', ''],
    ['Feedback', 'Send feedback', '', ''],
    ['RateUs', 'Rate this application', '', ''],
    ['SharethisApp', 'Share this application', '', ''],
  ]),
  hidden('QuickTour', 'WalkThrough', 'WalkThroughCtrl'),
  hidden('Login', 'Login', 'LoginCtrl'),
  hidden('ForgotPassword', 'ForgotPassword', 'ForgetPasswordCtrl'),
  hidden('ChangePassword', 'Login', 'LoginCtrl'),
  hidden('GuestLogin', 'GuestLogin', 'GuestLoginCtrl'),
  hidden('GuestSignUp', 'GuestSignUp', 'GuestLoginCtrl'),
  hidden('CreateAccount', 'CreateAccount', 'GuestLoginCtrl'),
  hidden('GuestForgotPassword', 'GuestForgotPassword', 'GuestLoginCtrl'),
  hidden('OrderResult', 'OrderResult', 'OrderResultCtrl', { mode: 'client' }),
  hidden('OrderBook', 'OrderBook', 'OrderBookCtrl', { mode: 'client' }),
  hidden('BulkOrderEntry', 'BulkOrderEntry', 'BulkOrderEntryCtrl', { mode: 'client' }),
  hidden('GTDSummary', 'GTDSummary', 'GTDSummaryCtrl', { mode: 'client' }),
  hidden('SysOBModification', 'SysOrderModification', 'SysOrderEntryCtrl', { mode: 'client' }),
  hidden('AvailableVoiceCmd', 'AvailableVoiceCmd', 'AvailableVoiceCmdCtrl', { mode: 'client' }),
  hidden('QuoteDetails', 'QuoteDetails', 'QuoteDetailsCtrl'),
  hidden('Chart', 'Chart', 'ChartCtrl'),
  hidden('Index', 'Index', 'IndexCtrl'),
  hidden('SymbolLookUp', 'SymbolLookUp', 'LookUpCtrl', { name: 'Find a scrip' }),
  hidden('Network', 'NetworkError', 'Networkctrl'),
  hidden('Market', 'Market', 'MarketCtrl'),
];
