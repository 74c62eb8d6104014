import { Constants } from '../../Common/constants';
import { daysBetween, formatDate, inIndia, readExpiry } from '../../Common/dates';
import { numberOr, readNumber } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import type { fn_OrderEntryViewModel as Order } from './model';
import type { OrderDetailValues } from './orderDetails';

/** Until which day a good-till-date order may stay, and which day is proposed. */

function inDays(days: number): Date {
  const now = inIndia();
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + days);
}

/** What requests carry in the place of a day: how many are left until then. Below 0 it is over. */
export function daysUntil(day: Date): number {
  const today = inDays(0);
  return day < today ? -daysBetween(today, day) : daysBetween(today, day);
}

/** The day is what the client has confirmed: it does not move when he does so over midnight. */
export function withDaysLeft(
  order: Readonly<fn_OrderEntryRequest>,
  { LastDay }: Partial<OrderDetailValues>,
): Readonly<fn_OrderEntryRequest> {
  return LastDay ? { ...order, Days: daysUntil(LastDay) } : order;
}

/** Why the client is asked once more; empty while the order still has a day to stand. */
export function dayIsOver(order: Order): string {
  const { LastDay } = order.dcOrderDetails.items;
  if (!LastDay || daysUntil(LastDay) >= 0) return '';
  order.FillGTDDays();
  return `The order was to stand until ${formatDate(LastDay, 'dd mmm yyyy')}, which is over.`;
}

const later = (a: Date, b: Date): Date => (a > b ? a : b);

export function FillGTDDays(this: Order): void {
  // also after a look at another validity
  const { Validity, GTD } = this.OEJSONData;
  const isSame = this.ModifyFlag && Validity === this.gtdValidity;
  const standing = this.asItStood?.SelDate;
  const left = isSame ? (standing ? daysUntil(standing) : readNumber(GTD)) : undefined;
  const today = inDays(0);
  const latest = inDays(numberOr(Constants.C_S_GTD_MAX_DAYS, 0));
  if (this.isOnCash) {
    const proposed = this.ModifyFlag ? (left ?? 0) : numberOr(Constants.C_S_GTD_DEFAULT_DAYS, 0);
    this.SelDate = inDays(proposed);
    // an order that stands can be kept longer, not shorter
    const from = this.ModifyFlag ? this.SelDate : today;
    this.datePickerObj = { from, to: later(from, latest) };
  } else {
    const last = later(today, readExpiry(this.SelExpire) ?? latest);
    this.SelDate = left === undefined ? last : inDays(left);
    this.datePickerObj = { from: today, to: last };
  }
}

export function OpenDatePicker(this: Order): void {
  if (!this.datePickerObj) return;
  ScenaGlobal.DatePicker({
    ...this.datePickerObj,
    date: this.SelDate,
    callback: (day) => {
      if (day) this.SelDate = day;
      this.ContextCtrl?.refresh();
    },
  });
}
