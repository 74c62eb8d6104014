import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { isIncomplete } from '../../Services/content/vendorToken';
import { confirmedRecord, isUnconfirmed } from '../market/lastVisited';
import { NOT_ALLOWED, ORDER_ERROR } from '../rules/refusals';
import type { fn_Scrip, Id } from '../scrips/scrip';
import { type OrderEntryValues, scripOrderText } from './orderEntryText';

/** What a client can do with a scrip of any list. */
export type ScripAction = 'BUY' | 'SELL' | 'quote' | 'chart';

/** The part of a list's row that other screens take over. */
export interface PricedScrip {
  ScripDetail: fn_Scrip;
  LTP: Id;
  ClosePrice: Id;
  BuyPrice?: Id;
  SellPrice?: Id;
}

/** A scrip that was opened from a list: the quote screen goes on to its neighbours. */
export interface ListedScrip extends fn_Scrip {
  isMultiScrip?: boolean;
  /** All scrips of the list; this record is one of them. */
  MultiScrip?: readonly fn_Scrip[];
  SelectedIndex?: number;
  /** What the list has shown: quote and chart start from it. */
  LTP?: Id;
  ClosePrice?: Id;
}

/**
 * Opens order entry, the quote or the chart from a row. The quote can go through `list`, the rows as they
 * stand. Orders start from the best offer of the other side; rows without offers from their last price.
 */
export async function openWithScrip(
  action: ScripAction,
  row: PricedScrip,
  list?: readonly PricedScrip[],
): Promise<boolean> {
  if (Global.User.QCToken === '' && (action === 'BUY' || action === 'SELL')) {
    Global.Popup.showConfirmAction();
    return false;
  }
  if (isIncomplete(row.ScripDetail)) return openNamed(action, row);
  switch (action) {
    case 'quote':
      return open('Main.QuoteDetails', list ? listed(row, list) : priced(row));
    case 'chart':
      return open('Main.Chart', priced(row));
    default:
      return openOrder(action, row);
  }
}

/** The broker knows more of some scrips than the list that shows them. */
async function openNamed(action: ScripAction, row: PricedScrip): Promise<boolean> {
  const ScripDetail = await ScenaGlobal.State.loadHere(async () => {
    const { awaitRecord } = await import('../../Services/content/vendorScrip');
    return awaitRecord(row.ScripDetail);
  });
  return ScripDetail ? openWithScrip(action, { ...row, ScripDetail }) : false;
}

const open = (screen: string, parameter: unknown) => ScenaGlobal.State.openWith(screen, parameter);

const priced = ({ ScripDetail, LTP, ClosePrice }: PricedScrip): ListedScrip => ({
  ...ScripDetail,
  LTP,
  ClosePrice,
});

/** A copy carries the list: the rows' own records must not hold each other. */
function listed(row: PricedScrip, list: readonly PricedScrip[]): ListedScrip {
  const scrip = priced(row);
  const MultiScrip = list.map((other) => (other === row ? scrip : other.ScripDetail));
  return Object.assign(scrip, { isMultiScrip: true, MultiScrip, SelectedIndex: list.indexOf(row) });
}

/** Sends a guest to the login, and tells a client who may not trade in the segment of the scrip. */
export function mayOrder({ ScripDet }: Pick<fn_Scrip, 'ScripDet'>): boolean {
  if (Global.User.QCToken === '') Global.Popup.showConfirmAction();
  else if (Global.CommonMethods.IsLoginAllowed(ScripDet.MktSegId)) return true;
  else Global.Popup.showAlert(ORDER_ERROR, NOT_ALLOWED);
  return false;
}

/** Opens order entry for a scrip, as the broker has it now. */
export async function openOrderOf(scrip: fn_Scrip, terms: Partial<OrderEntryValues>): Promise<boolean> {
  if (!mayOrder(scrip)) return false;
  const now = isUnconfirmed(scrip) ? await confirmedRecord(scrip) : scrip;
  return now ? open('Main.OrderEntry', scripOrderText(now, terms)) : false;
}

function openOrder(side: 'BUY' | 'SELL', row: PricedScrip): Promise<boolean> {
  const { ScripDetail: scrip, LTP, ClosePrice } = row;
  const offerOrLast = (offer?: Id) => (numberOr(offer, 0) > 0 ? offer : LTP);
  return openOrderOf(scrip, {
    BuySell: side,
    SellPrice: offerOrLast(row.SellPrice),
    BuyPrice: offerOrLast(row.BuyPrice),
    PageSource: Global.Constants.C_V_MARKETWATCH_PAGENO,
    LTP,
    ClosePrice,
  });
}
