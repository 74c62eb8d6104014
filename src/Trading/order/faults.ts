import { Global } from '../../Common/Global';
import { messageText } from '../../Common/text';
import type { PriceField } from './formEvents';
import type { fn_OrderEntryViewModel as Order } from './model';
import type { Entered } from './orderDetails';

/** What the last check has found wrong, for the fields where the client can mend it. */

export type FaultyField = 'SelQty' | 'SelDiscQty' | PriceField;

export type Faults = Partial<Record<FaultyField, { text: string; value: Entered }>>;

/** The checks have names of their own for the fields, some with a number behind. */
const FIELDS: Readonly<Record<string, FaultyField | undefined>> = {
  Quantity: 'SelQty',
  DiscQty: 'SelDiscQty',
  Price: 'SelPrice',
  TriggerPrice: 'SelTriggerPrice',
  ProfitOrderPrice: 'SelProfitOrderPrice',
  SLJumpPrice: 'SelSLJumpPrice',
  LTPJumpPrice: 'SelLTPJumpPrice',
};

function isOfLeg(order: Order, text: string): boolean {
  const limits = ['TSVK347', 'TSVK348'].map((code) => messageText(Global.dMsgMaster, code));
  return order.isMarginPlus || text.includes('SL Price') || limits.includes(text);
}

/** Both legs have a price and a trigger, under one name each. */
function fieldOf(order: Order, name: string, text: string): FaultyField | undefined {
  const field = FIELDS[name.replace(/\d$/, '')];
  if (!order.hasSecondLeg) return field;
  if (field === 'SelTriggerPrice') return 'SelMPTriggerPrice';
  return field === 'SelPrice' && isOfLeg(order, text) ? 'SelMPPrice' : field;
}

export function readFaults(order: Order): Faults {
  const faults: Faults = {};
  for (const [name, lines] of Object.entries(Global.Validations.errorList.items)) {
    for (const line of String(lines).split('<br>')) {
      const text = line.trim();
      const field = text && fieldOf(order, name, text);
      if (field) faults[field] ??= { text, value: order[field] };
    }
  }
  return faults;
}

/** Nothing as soon as the client has entered something else. */
export function faultOf(this: Order, field: FaultyField): string | undefined {
  const fault = this.faults[field];
  return fault && fault.value === this[field] ? fault.text : undefined;
}
