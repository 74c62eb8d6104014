import { formatDate, inIndia } from '../../Common/dates';
import { Global } from '../../Common/Global';
import { readBookedOrder } from './bookedOrder';
import { bookScrip } from './bookScrip';
import { GetValdDesc } from './orderCodes';
import type { OrderRow } from './orderRecord';
import { bookedProduct } from './productNames';

/** An order that lives for days, as it stands on the last of them. */
export interface TillDateRow extends OrderRow {
  /** "--" where the server gives none. */
  GTD_Ord_Id: string;
  /** What has become of the order of the day; `Status` is that of the whole. */
  ordStatus: string;
  QtyExe: string;
  QtyCancelled: string;
  PreviousTradedQty: string;
  /** Its last day. */
  OrderDate: string;
}

/** The fields before the order's own list. */
const LEAST_FIELDS = 24;
/** The last item of that list that names the order. */
const ORDER_ID = 45;

const ON_ITS_WAY = ['FROZEN', 'OMS XMITTED'];

/** What names it in the book. */
export const tillDateKey = ({ GTD_Ord_Id, orderGatewayID }: TillDateRow): string =>
  GTD_Ord_Id === '--' ? `gateway ${orderGatewayID}` : GTD_Ord_Id;

function lastDay(days: string): string {
  const count = Number.parseInt(days, 10);
  if (Number.isNaN(count)) return '--';
  const day = inIndia();
  day.setDate(day.getDate() + count);
  return formatDate(day, 'dd-mmm-yyyy').toUpperCase();
}

/** Throws where the record says too little to stand for an order. */
export function readTillDateRow(record: string): TillDateRow {
  const values = record.split('|');
  const list = values.at(-1)!;
  const items = list.split(',');
  if (values.length <= LEAST_FIELDS || items.length <= ORDER_ID)
    throw new Error(`A till-date order of ${values.length} fields and ${items.length} items`);
  const received = (position: number) => values[position] ?? '';
  const shown = (position: number) => received(position) || '--';
  const item = (position: number) => items[position] || '--';

  const order = { ...readBookedOrder(list), days: items[44] ?? '' };
  const scrip = bookScrip(received(23), order);
  const { MktSegId, MapMktSegId } = scrip.ScripDet;
  const validity = items[43] ? GetValdDesc(MktSegId, Number.parseInt(items[43], 10)) : '';
  const isActive =
    items[38] === 'ACTIVE' &&
    !ON_ITS_WAY.includes(received(6)) &&
    Global.CommonMethods.IsAllowedClientFacility(Global.DeviceType, MapMktSegId);
  return {
    ModifyFlag: received(0),
    CancelFlag: received(1),
    exitOptFlag: '',
    posConvFlag: '',
    Buy_Sell: received(2) === 'B' ? 'BUY' : 'SELL',
    ScriptName: scrip,
    Qty: item(39),
    Price: shown(5),
    Status: item(38),
    ordStatus: shown(6),
    Pending_Qty: item(40),
    QtyExe: item(41),
    QtyCancelled: item(42),
    PreviousTradedQty: item(46),
    Exc_Ord_No: shown(8),
    GTD_Ord_Id: item(ORDER_ID),
    Product_Type: bookedProduct(shown(9)),
    Trigger_Price: shown(10),
    Order_Type: shown(11),
    Time: shown(12),
    Reason: received(13),
    Dis_Qty: shown(14),
    Validity: validity || '--',
    Order_Date: shown(17),
    OrderDate: lastDay(order.days),
    Initiated_From: shown(19),
    Modified_From: shown(20),
    ScriptData: { ...order, validity },
    orderGatewayID: order.gatewayNumber,
    isPending: isActive,
    isOMXXmitted: false,
    isBracketOrder: false,
    bracketOrderStatus: '',
    BracketOrderId: order.BracketOrderId,
    LegIndicator: order.LegIndicator,
    LegIndicatorText: '',
    BracketOrderData: [],
  };
}
