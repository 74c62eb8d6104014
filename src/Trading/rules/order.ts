import { Constants } from '../../Common/constants';
import { decimalPlaces, enteredNumber, fixed, type Paise, priceUnits, sameId } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import type { Entered, OrderDetails, OrderDetailValues } from '../order/orderDetails';
import { GetPriceFormatter, GetPriceFormatterFromDecimalLocator } from '../scrips/prices';
import type { OrderProfile } from './orderProfiles';

/** What the checks know besides the order. */
export interface Setting {
  profile: OrderProfile;
  /** Status text of the special pre-open session, "-" where none has arrived. */
  specialPreOpen: string;
}

export type CheckedOrder = ReturnType<typeof readOrder>;

/** The order as the checks see it, each value read once: in amounts nothing entered is 0, no number is NaN. */
export function readOrder(details: OrderDetails, profile: OrderProfile) {
  const { items } = details;
  const text = (key: keyof OrderDetailValues): string => String(items[key] ?? '');
  const number = (key: keyof OrderDetailValues): number => enteredNumber(items[key]);
  const flag = (key: keyof OrderDetailValues): boolean => items[key] === true;

  const instrument = text('SelInstrument');
  const product = text('SelProduct');
  const isMarginPlus = product === Constants.C_S_PRODUCTTYPE_MP_TEXT;
  const isBracket = !profile.bids && product === Constants.C_S_PRODUCTTYPE_BRACKET_ORDER_TXT;
  const quantityCaption = profile.caption(instrument);
  const price = number('SelPrice');
  const segment = items.MarketSegmentId;
  const locator = number('SelDecimalloc') || profile.locator;
  const tickInPaise = locator === 100 && !profile.rupeeTicks?.some((id) => sameId(id, segment));

  return {
    instrument,
    symbol: text('SelSymbol'),
    series: text('SelSeries'),
    expiry: text('SelExpire'),
    strike: text('SelStrikePrice'),
    optionType: text('SelOptionType'),
    segment,
    mappedSegment: items.MapMarketSegmentId,
    hasToken: text('SelToken') !== '',

    side: text('SelOperation'),
    orderType: text('SelOrderTypes'),
    validity: text('SelValidity'),
    /** A number where order entry counted them from a date. */
    days: items.SelDay ?? '',
    keepsLastDay: flag('KeepsLastDay'),
    isModification: flag('ModifyFlag'),
    isEquityGtd: flag('IsGTD'),
    product,
    isMarginPlus,
    isBracket,
    /** Margin-plus and bracket orders carry a stop-loss leg. */
    hasSecondLeg: isBracket || (isMarginPlus && !profile.bids),

    quantity: readAmount(items.SelQty),
    disclosed: readAmount(items.SelDiscQty),
    marketLot: text('SelMarketLot'),
    lot: readAmount(items.SelMarketLot).whole,
    quantityCaption,
    disclosedCaption: `Disc${quantityCaption}`,

    price,
    /** What the other legs are measured against: 0 for an order at market. */
    limitPrice: price || 0,
    triggerPrice: number('SelTriggerPrice'),
    protection: number('SelProdPer'),
    locator,
    decimals: GetPriceFormatterFromDecimalLocator(locator),
    tick: readAmount(items.SelPriceTick).whole,
    tickInPaise,
    tickText: tickInPaise ? text('SelPriceTick') : rupees(number('SelPriceTick'), locator, Number(segment)),

    marketStatus: text('MarketStatus'),
    isPreOpenScrip: sameId(items.POS, 1),
    isSpecialPreOpenScrip: sameId(items.SPOS, 1),

    /** The stop loss of a margin-plus or bracket order. */
    leg: {
      caption: isBracket ? 'SL Price' : 'Price',
      orderType: text('MPOrderType'),
      price: number('MPPrice'),
      triggerPrice: number('MPTriggerPrice'),
      priceRange: [items.MPLimitPriceLowRange, items.MPLimitPriceHighRange] as const,
      triggerRange: [items.MPTriggerPriceLowRange, items.MPTriggerPriceHighRange] as const,
      anyTriggerRange: items.MPTriggerPriceAnyRange ?? ([undefined, undefined] as const),
      /** A number where the order stands and its ranges are not known; 0 where no price is known either. */
      firesAt: items.LegFiresAt,
      /** The legs then lie around the market. */
      closesPosition: flag('IsFirstLegDone'),
      keepsTrigger: flag('KeepsStopTrigger'),
      /** What a stop loss at market gets as its limit. */
      limitAtMarket:
        number('SLOrderPrice') || number(text('SelOperation') === 'BUY' ? 'MPLowPr' : 'MPHighPr'),
      /** 1 asks for a limit price, 3 for a market price. */
      tradingMode: items.MPTradingAllowed,
      isAllowed: flag('MPSuccessFailure'),
      lastPrice: number('MPLTP'),
      underlyingPrice: number('UnderlyingLTP'),
    },
    bracket: {
      isTrailing: flag('TrailingSL'),
      slJump: number('SLJumpPrice'),
      ltpJump: number('LTPJumpPrice'),
      profitPrice: number('ProfitOrderPrice'),
      profitRange: [items.ProfitPriceLowRange, items.ProfitPriceHighRange] as const,
      /** Bits for what a modification changes. */
      modifiedTerms: items.BOModifyTerms,
    },
    /** An offer for sale; 0 is no floor and no cap. */
    bid: {
      atCutOff: flag('ChkCutOff'),
      offersCutOff: sameId(items.IsCutOffAllowed, 1) && flag('hasCutOff'),
      floor: number('FloorPrice'),
      cap: number('CapPrice'),
    },
  };
}

export type Amount = ReturnType<typeof readAmount>;

function readAmount(entered: Entered) {
  const text = String(entered ?? '');
  const value = enteredNumber(entered);
  return {
    value,
    /** NaN for an empty field: what was not entered is no multiple of anything and above nothing. */
    whole: text.trim() === '' ? Number.NaN : Math.trunc(value),
    holdsPoint: text.includes('.'),
  };
}

/** Whole, also where prices are shown with fewer decimals: a tick of 0.0025 is none of 0.00. */
function rupees(units: Paise, locator: number, segment: SegmentId): string {
  const amount = units / locator;
  return fixed(amount, Math.max(GetPriceFormatter(locator, segment), decimalPlaces(amount)));
}

/** Without a scrip there is no tick and no lot to compare with. */
export function isOffTick(order: CheckedOrder, price: number): boolean {
  return order.hasToken && priceUnits(price, order.locator) % order.tick !== 0;
}

const NO_LOT = '999999999';

export function isOffLot(order: CheckedOrder, amount: Amount): boolean {
  return order.hasToken && order.marketLot !== NO_LOT && amount.whole % order.lot !== 0;
}

export function hasTooManyDecimals(order: CheckedOrder, price: number): boolean {
  return decimalPlaces(price) > order.decimals;
}
