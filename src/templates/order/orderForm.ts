import { informationCircleOutline } from 'ionicons/icons';
import { html, nothing, type TemplateResult } from 'lit-html';
import { formatDate } from '../../Common/dates';
import { validNumber } from '../../directives/inputFilters';
import { inWords, shownPrice, sideWord } from '../../directives/orderLabels';
import { replaced } from '../../directives/replaced';
import { addIcons, choice, dropdown, entry, field, onOff, stepper } from '../../framework';
import {
  type fn_OrderEntryViewModel,
  type NoteOf,
  type PriceBand,
  type PriceField,
  passedEnd,
  priceBandOf,
} from '../../Trading/order';
import { FormatNumber, reachesThousands } from '../../Trading/scrips/prices';
import './orderForm.css';

addIcons({ informationCircleOutline });

type Order = fn_OrderEntryViewModel;

/**
 * The fields of an order, for order entry and for every dialog that edits one. What the exchange's rules switch
 * off is not there; what belongs to an order that is changed stands as text.
 */
export const orderFields = (order: Order): TemplateResult => html`
  <section class="card order-fields">${quantity(order)}${mainPrice(order)}${triggerPrice(order)}${choices(order)}</section>
  ${order.hasSecondLeg ? secondLeg(order) : nothing}
  ${details(order)}
`;

const fixedRow = (label: string, value: unknown) => entry(label, html`<strong>${value}</strong>`);

const info = (order: Order, subject: NoteOf, label: string) =>
  html`<button type="button" class="info" aria-label="About ${label}" @click=${() => order.ShowNote(subject)}>
    <ion-icon name="information-circle-outline"></ion-icon>
  </button>`;

function quantity(order: Order): TemplateResult {
  const label = order.countsLots ? 'Lots' : 'Quantity';
  if (!order.hasQty) return fixedRow(label, order.SelQty);
  const lot = order.countsLots ? `1 lot is ${order.SelMarketLot}` : `Lot ${order.SelMarketLot}`;
  return entry(label, quantityStepper(order, 'SelQty', label), {
    note: Number(order.SelMarketLot) > 1 && lot,
    wrong: order.faultOf('SelQty'),
  });
}

const quantityStepper = (order: Order, member: 'SelQty' | 'SelDiscQty', label: string) =>
  stepper(
    { label: label.toLowerCase(), step: (direction) => order.AddSubQty(member, direction) },
    html`<input
      inputmode="numeric"
      maxlength="8"
      autocomplete="off"
      aria-label=${label}
      @focus=${replaced}
      ${field(order, member, {
        ...validNumber(0),
        changed: () => member === 'SelQty' && order.OnQtyChange(),
        left: () => order.SelPriceOnLostFocus(),
      })}
    />`,
  );

interface PriceOptions {
  note?: unknown;
  below?: unknown;
  changed?: () => void;
  left: () => void;
}

const price = (
  order: Order,
  label: string,
  member: PriceField,
  { note, below, changed, left }: PriceOptions,
) => {
  const hasThousands = reachesThousands(Number(order.MarketSegmentId), order.SelInstrument);
  return entry(
    label,
    stepper(
      { label: label.toLowerCase(), step: (direction) => order.AddSubPrice(member, direction) },
      html`<input
        inputmode="decimal"
        maxlength="12"
        placeholder="–"
        autocomplete="off"
        aria-label=${label}
        @focus=${replaced}
        ${field(order, member, { ...validNumber(order.Precision, false, hasThousands), changed, left })}
      />`,
    ),
    { note, below, wrong: order.faultOf(member) },
  );
};

function mainPrice(order: Order): unknown {
  if (!order.hasPrice) return nothing;
  return price(order, 'Price', 'SelPrice', {
    below: limits(order),
    changed: () => order.OnPriceChange(),
    left: () => order.SelPriceOnLostFocus(),
  });
}

/** "Tick 0.05 · 1,425.80 to 1,742.60"; large letters leave room for the prices alone. */
function limits(order: Order): unknown {
  const { SelPriceTick, SelDecimalloc, Precision } = order;
  const passed = passedEnd(order);
  if (passed)
    return html`<span class="wrong" role="alert"
      ><span class="spare">Outside today's band · </span>${bandText(passed, Precision)}</span
    >`;
  const size = Number(SelPriceTick) / SelDecimalloc;
  const tick = size > 0 ? `Tick ${FormatNumber(size, Precision)}` : '';
  const band = bandText(priceBandOf(order), Precision);
  return tick && band ? html`<span class="spare">${tick} · </span>${band}` : tick || band;
}

export function bandText([low, high]: PriceBand, decimals: number): string {
  const shown = (price: number) => FormatNumber(price, decimals);
  if (low > 0 && high > 0) return `${shown(low)} to ${shown(high)}`;
  if (low > 0) return `${shown(low)} or more`;
  return high > 0 ? `${shown(high)} or less` : '';
}

const triggerPrice = (order: Order) =>
  order.hasTriggerPrice
    ? price(order, 'Trigger price', 'SelTriggerPrice', { left: () => order.FormatPriceFields() })
    : nothing;

interface Choice {
  label: string;
  member: 'SelOrderTypeMod' | 'SelMPOrderTypeMod' | 'SelProduct' | 'SelValidity' | 'SelMargin';
  values: readonly string[];
  isOpen: boolean;
  chosen?: () => void;
}

/** A choice that the client does not have is told where the order already stands, else left out. */
function termChoice(order: Order, { label, member, values, isOpen, chosen }: Choice): unknown {
  const value = order[member];
  if (!isOpen) return order.isBound && value ? fixedRow(label, inWords(value)) : nothing;
  const choose = (next: string) => {
    if (next === order[member]) return;
    order[member] = next;
    chosen?.();
  };
  const named = values.map((each) => ({ Name: inWords(each), Value: each }));
  return entry(label, choice({ label, values: named, chosen: value, choose }));
}

const choices = (order: Order) => html`
  ${
    order.changesStopLoss
      ? nothing
      : termChoice(order, {
          label: 'Order type',
          member: 'SelOrderTypeMod',
          values: order.tempproductype.map(({ Value }) => Value),
          isOpen: order.hasOrderType,
          chosen: () => order.OnOrderTypesChange(),
        })
  }
  ${order.isBracket ? nothing : protection(order)}
  ${termChoice(order, {
    label: 'Product',
    member: 'SelProduct',
    values: order.ArrProductTypes,
    isOpen: order.hasProductType,
    chosen: () => order.OnProductTypeChange(),
  })}
  ${termChoice(order, {
    label: 'Validity',
    member: 'SelValidity',
    values: order.ArrValidity,
    isOpen: order.hasValidity,
    chosen: () => order.OnValidityChange(),
  })}
  ${lastDay(order)}
  ${order.hasMargin ? termChoice(order, { label: 'Margin', member: 'SelMargin', values: order.ArrMargin, isOpen: true }) : nothing}
  ${
    order.hasCutOff
      ? tick(order, 'Bid at the cut-off price', 'SelCutOff', { changed: () => order.OnSelCutOffChanges() })
      : nothing
  }
`;

const lastDay = (order: Order) =>
  order.hasDay && order.SelDate
    ? entry(
        'Valid until',
        html`<button type="button" class="dropdown" @click=${() => order.OpenDatePicker()}>
          ${formatDate(order.SelDate, 'dd mmm yyyy')}
        </button>`,
      )
    : nothing;

const protection = (order: Order) =>
  order.hasProdPer
    ? entry(
        html`Protection${order.ProtPercDisclaimer ? info(order, 'protection', 'protection') : nothing}`,
        html`<span class="percent"
          ><input
            class="input"
            inputmode="decimal"
            autocomplete="off"
            aria-label="Protection in per cent"
            @focus=${replaced}
            ${field(order, 'SelProdPer', { ...validNumber(2), left: () => order.fillProtection() })}
          />%</span
        >`,
        { note: 'How far from the market it may trade' },
      )
    : nothing;

interface TickOptions {
  changed?: () => void;
  about?: NoteOf;
}

const tick = (
  order: Order,
  label: string,
  member: 'SelCutOff' | 'SelCOL' | 'SelTrailingSL',
  { changed, about }: TickOptions = {},
) =>
  onOff(order, member, {
    label: html`${label}${about ? info(order, about, label.toLowerCase()) : nothing}`,
    changed,
  });

function range(order: Order, low: unknown, high: unknown): unknown {
  if (order.IsComputeMPRange || order.IsComputeMPOptionParams) return 'Waiting for a price …';
  const isAsked = order.ModifyFlag ? order.MPCount === 0 : order.lacksLegTerms;
  if (isAsked && order.EnbDisSubmit && !order.isLegUnanswered) return 'Asking the broker …';
  return Number(high) > 0 && `${shownPrice(low)} to ${shownPrice(high)}`;
}

/** The leg that closes what the order opens. */
function secondLeg(order: Order): TemplateResult {
  const left = () => order.SelMPTriggerPriceOnLostFocus();
  const closing = sideWord(order.SelBuySell === 'BUY' ? 'SELL' : 'BUY');
  return html`<section class="card order-fields">
    <div class="head">
      <h2>Stop loss <span class="muted">· ${closing}</span></h2>
      ${info(order, 'secondLeg', 'this product')}
    </div>
    ${legProblem(order)}
    ${termChoice(order, {
      label: 'Order type',
      member: 'SelMPOrderTypeMod',
      values: order.OrderTypesData.filter(({ Desc }) => Desc !== 'CA').map(({ Value }) => Value),
      isOpen: order.hasMPOrderType,
      chosen: () => order.OnMPOrderType(),
    })}
    ${
      order.hasMPTriggerPrice
        ? price(order, 'Trigger price', 'SelMPTriggerPrice', {
            note: range(order, order.MPTriggerPriceLowRange, order.MPTriggerPriceHighRange),
            left,
          })
        : nothing
    }
    ${
      order.hasMPPrice
        ? price(order, 'SL price', 'SelMPPrice', {
            note: range(order, order.MPLimitPriceLowRange, order.MPLimitPriceHighRange),
            left,
          })
        : nothing
    }
    ${order.isBracket ? bracket(order) : nothing}
  </section>`;
}

function legProblem(order: Order): unknown {
  if (order.isLegUnanswered)
    return html`<p class="reason wrong" role="status">
      No answer about this product.
      <button type="button" class="quiet" @click=${() => order.fn_CheckForMarginPlus()}>Try again</button>
    </p>`;
  if (order.waitsForOpening)
    return html`<p class="reason wrong" role="status">
      The market is closed. This product may be refused until it opens.
    </p>`;
  const isUnfit = order.isLegOffered && !order.MPSuccessFailure;
  return isUnfit
    ? html`<p class="reason wrong" role="status">These prices do not fit together.</p>`
    : nothing;
}

/** The price of the stop loss decides on the protection, which stands below it: above, it would move what is typed. */
function bracket(order: Order): TemplateResult {
  const left = (member: PriceField) => () => order.FormatLegPrice(member);
  return html`
    ${protection(order)}
    ${
      order.hasProfitOrderPrice
        ? price(order, 'Profit order price', 'SelProfitOrderPrice', {
            note: range(order, order.ProfitPriceLowRange, order.ProfitPriceHighRange),
            left: left('SelProfitOrderPrice'),
          })
        : nothing
    }
    ${
      order.TrailingSLAllowed && order.hasTrailingSL
        ? tick(order, 'Trailing stop loss', 'SelTrailingSL', {
            changed: () => order.OnSelTrailingSLChange(),
            about: 'trailingStopLoss',
          })
        : nothing
    }
    ${
      order.hasSLJumpPrice
        ? price(order, 'SL jump price', 'SelSLJumpPrice', { left: left('SelSLJumpPrice') })
        : nothing
    }
    ${
      order.hasLTPJumpPrice
        ? price(order, 'LTP jump price', 'SelLTPJumpPrice', { left: left('SelLTPJumpPrice') })
        : nothing
    }
  `;
}

/** Seldom needed, and therefore folded away. */
function details(order: Order): unknown {
  const isCancelled = order.hasCOL && order.hasCOLEnabled;
  if (!order.hasDiscQty && !isCancelled) return nothing;
  return html`<section class="card order-fields">
    <button
      type="button"
      class="quiet"
      aria-expanded=${order.OrdEntDetailsVisible}
      @click=${() => order.ViewOrdEntDetails()}
    >
      ${order.showDetails}
    </button>
    ${
      order.OrdEntDetailsVisible && order.hasDiscQty
        ? entry(
            order.countsLots ? 'Disclosed lots' : 'Disclosed quantity',
            quantityStepper(order, 'SelDiscQty', 'Disclosed quantity'),
            { note: 'What the market sees of the order', wrong: order.faultOf('SelDiscQty') },
          )
        : nothing
    }
    ${
      order.OrdEntDetailsVisible && isCancelled
        ? tick(order, 'Cancel when I log out', 'SelCOL', { about: 'cancelOnLogout' })
        : nothing
    }
  </section>`;
}

/** Where the client chooses the contract himself. */
export function contractChoice(order: Order): TemplateResult {
  const chooser = (label: string, member: ContractChoice, values: readonly string[], changed: () => void) => {
    if (values.length === 0) return nothing;
    const nameOf = (value: string) => (member === 'SelInstrument' ? inWords(value) : value);
    const data = values.map((Value) => ({ Name: nameOf(Value), Value }));
    return entry(label, dropdown(order, member, { data, changed, label }));
  };
  return html`<section class="card order-fields">
    ${chooser('Exchange', 'SelExchange', order.ArrExchange, () => order.OnExchangeChange())}
    ${chooser('Instrument', 'SelInstrument', order.ArrInstruments, () => order.OnInstrumentChange())}
    ${entry(
      'Symbol',
      html`<input
        class="input symbol"
        autocomplete="off"
        autocapitalize="characters"
        autocorrect="off" spellcheck="false"
        enterkeyhint="search"
        placeholder="Enter a symbol"
        aria-label="Symbol"
        @change=${(event: Event) => (event.target as HTMLInputElement).blur()}
        ${field(order, 'SelSymbol', {
          filter: (text) => text.toUpperCase().replace(/[/|=]/g, ''),
          changed: () => order.OnSymbolTyped(),
          left: () => order.OnSelSymbolChange(),
        })}
      />`,
      { note: order.lookUpNote },
    )}
    ${chooser('Series', 'SelSeries', order.ArrSeries, () => order.OnSelSeriesChanges())}
    ${chooser('Expiry', 'SelExpire', order.ArrExpire, () => order.OnExpireChange())}
    ${chooser('Strike price', 'SelStrikePrice', order.ArrStrikePrice, () => order.OnOptionChange())}
    ${chooser('Option type', 'SelOptionType', order.ArrOptionType, () => order.OnOptionChange())}
  </section>`;
}

type ContractChoice =
  'SelExchange' | 'SelInstrument' | 'SelSeries' | 'SelExpire' | 'SelStrikePrice' | 'SelOptionType';
