/*
 * Holds small, working uses of the screen parts, each a function that returns a template from
 * sample data. The examples share one mutable `state` object and one `holdings` array, so a choice
 * made in one shows in another: the side picked in `filter` decides what `hidden` draws, and the
 * error that `submit` sets through `save` appears in `form`. Handlers change that shared data and
 * draw nothing themselves. The templates read it afresh whenever they are called, so a change
 * becomes visible with the next draw.
 */
import { html, type TemplateResult } from 'lit-html';
import { ScenaGlobal } from '../../src/Common/ScenaGlobal';
import { fn_Scrip } from '../../src/communicator/scrip';
import { gain } from '../../src/directives/gain';
import { validNumber } from '../../src/directives/inputFilters';
import { orderState } from '../../src/directives/orderState';
import { leg, oneOpen, onward, record, records, titled } from '../../src/directives/record';
import { scripDetail } from '../../src/directives/scripDetail';
import { tickAll, ticked } from '../../src/directives/ticked';
import {
  barButton,
  checked,
  choice,
  drawer,
  dropdown,
  entry,
  facts,
  field,
  filtered,
  listEnd,
  named,
  narrowed,
  onOff,
  outcome,
  pair,
  period,
  pills,
  placeholder,
  sheet,
  sortHeads,
  stepper,
  steps,
  summary,
  titleBar,
} from '../../src/framework';
import type { ScreenScope } from '../../src/framework/types';
import { inLakhs, percentOf, rupees, signed, signedRupees } from '../../src/Trading/scrips/amounts';
import { FormatNumber } from '../../src/Trading/scrips/prices';
import { scripKey, TradingGlobal } from '../../src/Trading/tradingMethods';

/** Drawn by the gallery, with its own text beside it: what stands between two empty lines is one example. */
export type Example = (scope: ScreenScope) => TemplateResult;

/**
 * Builds a scrip from layers, where a later one wins: the series 'NA' unless `fields` names
 * another, then `fields`, then the key. `ScripDet` comes last so that `fields` can't replace it.
 * The second argument of `scripKey` is 1 for every scrip, so two scrips of one segment get the
 * same key. That is why the examples tell their rows apart by `Symbol` and not by `ScripDet`.
 */
const scrip = (segment: number, fields: Partial<fn_Scrip>): fn_Scrip =>
  TradingGlobal.TradingMethods.FormatScripDisplayName(
    Object.assign(new fn_Scrip(), { Series: 'NA' }, fields, { ScripDet: scripKey(segment, 1) }),
  );
/**
 * Replaces the default series with 'EQ'. Just the symbol varies, so shares made here must have
 * different names wherever a list uses the symbol as its key.
 */
const share = (name: string) =>
  scrip(1, { Symbol: name, Series: 'EQ', ExchangeName: 'NSE', InstrumentName: 'EQUITIES' });
/**
 * Keeps the default series 'NA', as no series is given. The two spreads have no key in common and
 * add up to one flat object.
 */
const NIFTY = scrip(2, {
  ...{ Symbol: 'NIFTY', ExchangeName: 'NSE', InstrumentName: 'OPTIDX' },
  ...{ ExpiryDate: '26MAR2026', StrikePrice: '24800.00', OptionType: 'CE' },
});

/**
 * Starts in the order that `state.sorting` announces, by value and falling: 147,717.50, then
 * 130,408.00, then 53,489.25. Nothing sorts the rows before the first draw, so a new row belongs
 * in its right place here, or the heads will disagree with the list until someone sorts it. The
 * last row has lost money, which gives the list a negative gain to show.
 */
const holdings = [
  { scrip: share('ABCIND'), quantity: 50, average: 2610, last: 2954.35 },
  { scrip: share('OMEGABNK'), quantity: 80, average: 1512.4, last: 1630.1 },
  { scrip: share('PRISMGLAS'), quantity: 45, average: 1204, last: 1188.65 },
];
/**
 * Taken from the data itself, so a field added to the rows above is known to the helpers below
 * without a second declaration.
 */
type Holding = (typeof holdings)[number];
/**
 * What the holding would fetch at the last price: 50 at 2,954.35 make 147,717.50.
 */
const worth = ({ quantity, last }: Holding) => quantity * last;
/**
 * Negative when the last price is below the average: 45 × (1,188.65 − 1,204) is −690.75.
 */
const won = ({ quantity, average, last }: Holding) => quantity * (last - average);
/**
 * Adds up one figure over all holdings, from 0, so an empty list gives 0. `sum(worth)` is
 * 331,614.75 and `sum(won)` is 25,942.75. Nothing is stored: `total` works the sums out at each
 * draw, and the order of the rows doesn't matter to them.
 */
const sum = (each: (holding: Holding) => number) => holdings.reduce((total, row) => total + each(row), 0);

/**
 * Lives as long as the page and belongs to no single example. `dates` serves both the period in
 * `filter` and the line in `narrowing`, so both get the same object. Months count from 0, so the
 * period runs from 1 to 10 March 2026. `installments` is text because an input edits it, and it
 * starts at '3', below the minimum, so that saving without a change shows the error. Some helpers
 * get this object together with the name of a key, so renaming a key means changing those texts
 * too.
 */
const state = {
  side: 'Sell',
  kinds: ['Bills'] as string[],
  segment: 'Equity',
  research: false,
  dates: { from: new Date(2026, 2, 1), to: new Date(2026, 2, 10) },
  sorting: { by: 'value', rises: false },
  installments: '3',
  product: 'Delivery',
  wrong: '',
  ticks: new Set<string>(),
};

/**
 * `state.segment` holds one of these texts and not its place in the list, so a changed text here
 * must be changed there as well.
 */
const SEGMENTS = ['Equity', 'Equity future', 'Equity option', 'Currency future', 'Commodity option'];

/**
 * Takes no arguments: it reads `state.sorting`, which must therefore be up to date before the
 * call. Whatever `by` holds other than 'gain' sorts by value. The array is sorted in place, so the
 * rows of `ticks`, which reads the same array, change their order too. The factor −1 turns the
 * comparison round for a falling order.
 */
const sortRows = () => {
  const figure = (row: Holding) => (state.sorting.by === 'gain' ? won(row) : worth(row));
  holdings.sort((a, b) => (figure(a) - figure(b)) * (state.sorting.rises ? 1 : -1));
};
/**
 * Resets the side alone; the chosen entries and the dates stay as they are. Both `hidden` and the
 * sheet in `filter` run it, and afterwards `hidden` draws an empty template.
 */
const showAll = () => {
  state.side = 'All';
};
/**
 * Checks, and leaves its verdict in `state.wrong`, where an empty text means no error. Both ends
 * count as right, so 6 and 60 pass and the initial '3' doesn't. An empty input becomes 0 and
 * letters become NaN, and both are refused, since each comparison with NaN is false. A later good
 * value clears the earlier error.
 */
const save = () => {
  const isRight = Number(state.installments) >= 6 && Number(state.installments) <= 60;
  state.wrong = isRight ? '' : 'Between 6 and 60';
};

/** The bar over a screen: `titleBar` with `barButton`, and `steps` on a way of several */
export const bar: Example = () =>
  titleBar('Parts', {
    end: barButton('Filter', 'filter-outline', () => ScenaGlobal.Handles.drawer('filter')?.open()),
    below: steps(['General', 'Frequency', 'Review', 'Done'], 1),
  });

/** What a filter hides, and the way back: `filtered` */
export const hidden: Example = () =>
  state.side === 'All'
    ? html``
    : filtered(`Only ${state.side.toLowerCase()} orders are shown`, { text: 'Show all', run: showAll });

/** An order that opens, one at a time: `record` with `oneOpen`, `scripDetail`, `orderState`, `facts` */
export const order: Example = (scope) =>
  html`<div class="card" role="list">
    ${record({
      side: 'Buy',
      name: scripDetail(share('ABCIND'), { note: 'Delivery' }),
      figure: orderState('Pending'),
      note: '100 at 2,950.00',
      ...oneOpen(scope, 'openOrder', 1),
      opened: () =>
        html`${facts(['Order type', 'Limit'], ['Validity', 'Day'], ['Pending', '100'], ['Order no.', '41278806'])}
          <div class="actions"><button>Modify</button><button>Cancel</button><button>Activity</button></div>`,
    })}
    ${record({
      side: 'Sell',
      name: scripDetail(NIFTY),
      figure: orderState('Part executed'),
      note: '75 of 150 at 126.30',
      ...oneOpen(scope, 'openOrder', 2),
      opened: () => facts(['Order type', 'Market']),
    })}
  </div>`;

/** Legs under an order, and why one was refused: `leg`, the class `reason` */
export const legs: Example = () =>
  html`<div class="card" role="list">
    ${record({
      side: 'Buy',
      name: scripDetail(share('OMEGABNK'), { note: 'Bracket' }),
      figure: orderState('Executed'),
      note: '80 at 1,629.60',
      below: [
        leg('Profit leg', 'Sell 80 at 1,662.00', orderState('Pending')),
        leg('Stop loss leg', 'Sell 80 at 1,604.00', orderState('Cancelled')),
      ],
    })}
    ${record({
      side: 'Buy',
      name: scripDetail(share('DELTACO'), { note: 'Delivery' }),
      figure: orderState('Rejected'),
      note: '500 at 412.80',
      below: html`<p class="reason">₹18,240.00 more is needed for this order.</p>`,
    })}
  </div>`;

/** The large figure on top: `summary` with `pair`, `gain`, `rupees`, `signedRupees`, `percentOf`, `inLakhs` */
export const total: Example = () =>
  summary({
    label: 'Portfolio value',
    figure: rupees(sum(worth)),
    below: html`${pair(
      ['Total gain', gain(sum(won), signedRupees(sum(won))), gain(sum(won), percentOf(sum(won), sum(worth)))],
      ['Today', gain(-120.5, signedRupees(-120.5)), gain(-120.5, percentOf(-120.5, sum(worth)))],
    )}${facts(['Stocks', FormatNumber(sum(worth), 2)], ['Volume', inLakhs(1840000)], ['Margin', '0.00'])}
      <div class="actions"><button>Add money</button><button>Withdraw</button></div>`,
  });

/** A row that leads on: `onward` */
export const further: Example = () =>
  html`<section class="card">
    ${onward({ name: 'Orders', about: '2 pending · 5 executed', figure: 7, open: () => {} })}
  </section>`;

/** A list, however long, with heads that sort it: `records`, `sortHeads`, `signed` */
export const list: Example = (scope) =>
  records(
    holdings,
    (row) =>
      record({
        name: scripDetail(row.scrip, { note: `${row.quantity} at ${FormatNumber(row.average, 2)}` }),
        figure: FormatNumber(worth(row), 2),
        note: gain(won(row), `${signed(won(row))} (${percentOf(won(row), row.quantity * row.average)})`),
        ...oneOpen(scope, 'openHolding', row.scrip.Symbol),
        // The open row is remembered by its symbol and not by its place, so it stays the same
        // holding when `sortRows` moves the rows. It has the name 'openHolding', apart from the
        // 'openOrder' of the orders, so opening a row here doesn't close one there.
        opened: () =>
          html`<div class="actions"><button class="buy">Buy</button><button class="sell">Sell</button></div>`,
      }),
    sortHeads(
      state.sorting,
      [
        { Name: 'Gain', Value: 'gain' },
        { Name: 'Value', Value: 'value' },
      ],
      sortRows,
    ),
  );

/** A next page that is missing: `listEnd` */
export const missing: Example = () =>
  listEnd('The next rows could not be loaded', { text: 'Try again', run: () => {} });

/** Many values, and a period on one line: `pills`, `narrowed` */
export const narrowing: Example = () =>
  html`${pills({
    label: 'Search in',
    values: SEGMENTS,
    chosen: state.segment,
    choose: (segment) => {
      state.segment = segment;
    },
  })}
  ${narrowed(state.dates, () => {})}`;

/** Rows of a form: `entry` with `dropdown`, `stepper` and `field`; `onOff` */
export const form: Example = () =>
  html`<section class="card">
    ${entry('Product', dropdown(state, 'product', { data: ['Delivery', 'Intraday'].map((Name) => ({ Name, Value: Name })), label: 'Product' }))}
    ${entry(
      'Installments',
      stepper(
        {
          label: 'installments',
          step: (direction) => {
            state.installments = String(Number(state.installments) + direction);
          },
        },
        html`<input inputmode="numeric" aria-label="Installments" ${field(state, 'installments', validNumber(0))} />`,
      ),
      { note: 'Min: 6 Max: 60', wrong: state.wrong },
    )}
    ${onOff(state, 'research', { label: 'Research' })}
  </section>`;

/** Rows with a tick: `ticked`, `tickAll`, `titled` */
export const ticks: Example = () =>
  html`<div class="card" role="list">
    ${tickAll(state.ticks.size, holdings.length, (all) => {
      state.ticks = new Set(all ? holdings.map((row) => row.scrip.Symbol) : []);
    })}
    ${holdings.map(({ scrip: { Symbol: name }, quantity }) =>
      ticked({
        label: name,
        name: titled(name, `DP qty ${quantity} · Approved qty 0`),
        isTicked: state.ticks.has(name),
        tick: (isTicked) => {
          state.ticks[isTicked ? 'add' : 'delete'](name);
        },
        end: html`<input class="input figure" inputmode="numeric" aria-label="Quantity of ${name}" value=${quantity} ?disabled=${!state.ticks.has(name)} />`,
        wrong: name === 'OMEGABNK' && state.ticks.has(name) ? 'At most 60' : '',
      }),
    )}
  </div>`;

/** How a payment or an order ended: `outcome` */
export const ending: Example = () =>
  outcome({
    kind: 'unknown',
    title: 'Not known yet',
    text: "Your bank hasn't said whether it paid. Look at your funds before you pay again.",
    about: [['Amount', '₹25,009.00']],
  });

/** Nothing yet, and nothing at all: `placeholder` */
export const nothing: Example = () =>
  html`<div class="card">${placeholder('loading')}</div>
    <div class="card">${placeholder('empty', 'No trades today')}</div>`;

/** The drawer of the filter above: `drawer` with `sheet`, `period`, `named`, `choice` */
export const filter: Example = () =>
  drawer({
    handle: 'filter',
    side: 'bottom',
    title: 'Filter orders',
    // The handle 'filter' joins three places: this drawer, the button in `bar` that opens it and
    // the last button here that closes it. Each choice is written to `state` as it is made, so
    // closing the drawer any other way doesn't undo it. A side replaces the one before, while
    // entries toggle: from ['Bills'], choosing 'JV' gives ['Bills', 'JV'], and choosing 'Bills'
    // again leaves ['JV']. The list is replaced by a new one each time, not changed in place. The
    // 4 on the button is fixed text, not a count.
    content: () =>
      sheet(
        html`${period(state.dates, { latest: new Date(2026, 2, 10) })}
        ${named(
          'Side',
          choice({
            label: 'Side',
            values: ['All', 'Buy', 'Sell'],
            chosen: state.side,
            choose: (side) => {
              state.side = side;
            },
          }),
        )}
        ${named(
          'Entries',
          choice({
            label: 'Entries',
            values: ['Bills', 'Transfers', 'JV'],
            chosen: state.kinds,
            choose: (kind) => {
              state.kinds = state.kinds.includes(kind)
                ? state.kinds.filter((other) => other !== kind)
                : [...state.kinds, kind];
            },
          }),
        )}`,
        { text: 'Show all', run: showAll },
        { text: 'Show 4', run: () => ScenaGlobal.Handles.drawer('filter')?.close() },
      ),
  });

/** What it costs, and the button that the screen is for, which leads to the first error: `checked` */
export const submit: Example = () =>
  html`<div class="order-submit">
    <span><small>Each month</small><strong>₹2,954.35</strong></span>
    <button class="main" @click=${checked(save)}>Save the plan</button>
  </div>`;

/** Buy and sell at the foot: the class `trade` */
export const trade: Example = () =>
  html`<div class="trade"><button class="main buy">Buy</button><button class="main sell">Sell</button></div>`;
