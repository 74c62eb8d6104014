import { Global } from '../../Common/Global';
import { enteredNumber } from '../../Common/numbers';
import { isOfShares } from '../../Common/segments';
import { fetchDeviceScrips } from '../watchlist/deviceList';
import { readDeviceScrips } from '../watchlist/scripTexts';
import { EnteredTerms } from './contractTerms';
import type { OrderFields } from './fields';
import type { fn_OrderEntryViewModel as Order } from './model';
import { SENT as WAS_SENT } from './openResult';
import { exchanges } from './session';

/**
 * When a session is renewed beneath the form, its screen is built anew, with a model of the new session; also when
 * the client comes back to the form from elsewhere. What he has entered goes over, as far as the session offers it.
 */

type Member = keyof OrderFields;

/** A contract that was chosen by hand; any other comes with the text that opened the form. */
const CONTRACT = [
  'SelSymbol',
  'SelSeries',
  'ArrSeries',
  'SelExpire',
  'ArrExpire',
  'SelStrikePrice',
  'ArrStrikePrice',
  'SelOptionType',
  'ArrOptionType',
  'SelToken',
  'SelMarketLot',
  'SelPriceTick',
  'SelDecimalloc',
  'IsSpread',
  'FIILimit',
  'NRILimit',
  'SPOS',
  'Scrip',
] as const satisfies readonly Member[];

const QUANTITY = ['SelQty', 'isQtyEntered'] as const satisfies readonly Member[];

const PRICE = ['limitPrice', 'isPriceEntered', 'IsPopulatePrice'] as const satisfies readonly Member[];

const TERMS: readonly Member[] = [
  ...(Object.keys(new EnteredTerms()) as (keyof EnteredTerms)[]),
  'SelMargin',
  'OrdEntDetailsVisible',
];

const ASK_AGAIN = 'Your session was renewed. Nothing was sent: check the order, and confirm it again.';
/** What the client reads over a form that has sent an order, until he sends another. */
const SENT = {
  underWay: 'Your order is on its way. See the order book before you send another.',
  done: WAS_SENT,
  unknown: 'It is not known whether your order was sent. See the order book before you send it again.',
  refused: '',
};
const NOT_OFFERED =
  'Your session was renewed, and something that you had chosen is no longer offered. Check the order.';

/** What stands over the form. An answer that comes while the client reads changes it. */
export function leftNote({ sentBefore: sent, renewalNote, unsure }: Order): string {
  const isRead = sent?.isTold && renewalNote !== '';
  return (sent && !isRead && SENT[sent.end ?? 'underWay']) || renewalNote || unsure;
}

export interface LeftEntry {
  client: string;
  order: Order;
  wasAsked: boolean;
}

/** Runs before the form ends. */
export function leaveEntry(order: Order, wasAsked: boolean): LeftEntry {
  return { client: Global.User.UserId, order, wasAsked };
}

/** For the form that takes the place of the one that was left. */
export function resumeEntry(order: Order, entry: LeftEntry): void {
  if (entry.client !== Global.User.UserId || !order.isSegmentAllowed) return;
  const { order: before, wasAsked } = entry;
  const sent = before.sent ?? before.sentBefore;
  order.sentBefore = sent;
  if (wasAsked) order.renewalNote = ASK_AGAIN;
  // one tap must not buy the same once more; a change that is sent twice is still the same change
  if (sent?.end === 'done' && !sent.isTold && !order.changesOrder) {
    order.sentBefore = { ...sent, isTold: true };
    // the form was opened with all that he had then
    if (order.closesPosition)
      order.SelQty = exchanges().FillQuantity(order.MarketSegmentId, order.SelMarketLot);
    awaitPrice(order);
    return;
  }
  if (order.isManual && !chooseContract(order, before)) {
    order.renewalNote = NOT_OFFERED;
    return;
  }
  if (order.hasBuySell) order.OnOperationChange(before.SelOperation);
  const isOffered = chooseTerms(order, before);
  copy(order, before, QUANTITY);
  if (before.isPriceEntered || order.changesOrder) copy(order, before, PRICE);
  else awaitPrice(order);
  if (isOffered) copy(order, before, TERMS);
  else order.renewalNote = NOT_OFFERED;
  if (order.isMarginPlus && !order.changesOrder && hasStartPrice(before)) order.SelMPPrice = '';
  // the client's prices are newer than those of the recommendation
  order.OEJSONData.recommended = undefined;
}

/**
 * Whatever has opened the form may be of yesterday, and an exchange changes lots overnight. Who gets out waits for no word
 * of that: no more leaves than he holds. Nor does who orders single shares, which count the same in any lot.
 */
export function renewLot(order: Order): Promise<void> {
  const asked = askForLot(order).then(() => {
    if (order.lotAsked === asked) order.lotAsked = undefined;
  });
  const isSingle = isOfShares(order.MarketSegmentId) && enteredNumber(order.SelMarketLot) <= 1;
  if (!order.closesPosition && !isSingle) order.lotAsked = asked;
  return asked;
}

async function askForLot(order: Order): Promise<void> {
  const isWanted = order.whileContractIsShown();
  const { MarketSegmentId, SelToken, SelMarketLot: before } = order;
  if (MarketSegmentId === undefined || !SelToken) return;
  const text = await fetchDeviceScrips([{ MktSegId: MarketSegmentId, Token: SelToken }]);
  const [now] = readDeviceScrips(text ?? '');
  if (!now || !isWanted()) return;
  const [lot, earlier] = [enteredNumber(now.MarketLot), enteredNumber(before)];
  const hasChanged = lot > 0 && earlier > 0 && lot !== earlier;
  if (!hasChanged) return;
  order.SelMarketLot = now.MarketLot;
  order.renewalNote = `One lot is ${now.MarketLot} now, and was ${before}. Check the quantity.`;
  order.isNoteLate = true;
  // what stands there for a "Yes" was reckoned with the old one
  order.isChecked = false;
  order.ContextCtrl?.['closeModal']?.();
  order.ContextCtrl?.refresh();
}

function copy(order: Order, before: Order, members: readonly Member[]): void {
  for (const member of members) Object.assign(order, { [member]: before[member] });
}

/** What the market had when the form was opened is no price of today. */
function awaitPrice(order: Order): void {
  if (order.isManual) order.IsPopulatePrice = true;
  if (order.IsPopulatePrice) order.limitPrice = '';
  order.LTP = '';
}

/** The stop loss of a margin-plus order begins at the price that the market had. */
const hasStartPrice = ({ isPriceEntered, SelMPPrice, firstLegPrice }: Order): boolean =>
  !isPriceEntered && SelMPPrice !== '' && SelMPPrice === firstLegPrice;

function chooseContract(order: Order, before: Order): boolean {
  if (!order.ArrExchange.includes(before.SelExchange)) return false;
  order.SelExchange = before.SelExchange;
  order.OnExchangeChange();
  if (!order.ArrInstruments.includes(before.SelInstrument)) return false;
  order.SelInstrument = before.SelInstrument;
  order.OnInstrumentChange();
  copy(order, before, CONTRACT);
  // the answer to a question of the old session is lost
  order.OnSelSymbolChange();
  return true;
}

/** In the order in which one choice sets the next. False when one of them is not offered any longer. */
function chooseTerms(order: Order, before: Order): boolean {
  const choose = (
    member: 'SelProduct' | 'SelOrderTypeMod' | 'SelValidity' | 'SelMPOrderTypeMod',
    offered: readonly string[],
    chosen: () => void,
  ): boolean => {
    if (order[member] === before[member]) return true;
    if (!offered.includes(before[member])) return false;
    order[member] = before[member];
    chosen();
    return true;
  };
  const types = (each: readonly { Value: string }[]) => each.map(({ Value }) => Value);
  const isOffered =
    choose('SelProduct', order.ArrProductTypes, () => order.OnProductTypeChange()) &&
    choose('SelOrderTypeMod', types(order.tempproductype), () => order.OnOrderTypesChange()) &&
    choose('SelValidity', order.ArrValidity, () => order.OnValidityChange()) &&
    choose('SelMPOrderTypeMod', types(order.OrderTypesData), () => order.OnMPOrderType());
  if (isOffered && order.SelTrailingSL !== before.SelTrailingSL) {
    order.SelTrailingSL = before.SelTrailingSL;
    order.OnSelTrailingSLChange();
  }
  return isOffered;
}
