import { Constants } from '../../Common/constants';
import { inIndia, readExpiry } from '../../Common/dates';
import { numberOr, readNumber } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import type { fn_OrderEntryViewModel as Order } from './model';

/** Until which day a good-till-date order may stay, and which day is proposed. */

function inDays(days: number): Date {
  const now = inIndia();
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + days);
}

const later = (a: Date, b: Date): Date => (a > b ? a : b);

export function FillGTDDays(this: Order): void {
  // also after a look at another validity
  const { Validity, GTD } = this.OEJSONData;
  const left = this.ModifyFlag && Validity === this.gtdValidity ? readNumber(GTD) : undefined;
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
