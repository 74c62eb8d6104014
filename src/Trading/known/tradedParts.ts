import type { fn_OnlineResponse } from '../../communicator/records';
import { inWords } from '../../communicator/requestEndings';
import { ResponseStore } from '../../communicator/responseStore';
import { contractInWords } from '../scrips/contractNames';
import { groupDigits } from '../scrips/prices';
import { bookOfClient, type KnownOrder, NEW, TRADED } from './knownOrders';

/** As the exchange has taken them, of orders whose trades are all known. */
const quantities = new WeakMap<KnownOrder, number>();

/** Who has read of the first part of an order reads with the next ones how much has traded by now. */
export function countParts(): void {
  ResponseStore.readFirst((record) => {
    const { order: numbers, OrderQuantity, RequestType, isRefusal, MsgCode, Quantity, isBooked } = record;
    if (!numbers) return;
    const order = bookOfClient().of(numbers);
    const isKnown = order.isCounted || RequestType === NEW;
    if (OrderQuantity > 0 && !isRefusal && isKnown) quantities.set(order, OrderQuantity);
    if (MsgCode === TRADED && !isBooked && order.traded > Quantity) record.Notice = inParts(order, record);
  });
}

/** "Bought 16 of 24 lots of GOLD 05 FEB'27 on MCX" */
function inParts(order: KnownOrder, { OrderSide, Position }: fn_OnlineResponse): string {
  const { sent, row, traded, isCounted } = order;
  const all = quantities.get(order) ?? (isCounted && row?.Qty);
  const parts = [traded, ...(all ? [all] : [])].map((part) => groupDigits(String(part)));
  const scrip = sent
    ? sent.ScripName || sent.Symbol
    : row
      ? contractInWords(row.ScriptName)
      : Position?.Symbol;
  const segment = sent?.MarketSegID ?? row?.ScriptName.ScripDet.MktSegId ?? Position?.MktSegId;
  return inWords(OrderSide === 'SELL' ? 'Sold' : 'Bought', parts.join(' of '), segment, scrip ?? '');
}
