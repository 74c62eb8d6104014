import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { sameId } from '../../Common/numbers';
import type { fn_Scrip } from '../scrips/scrip';
import { type BookedOrder, readBookedOrder } from './bookedOrder';
import { bookScrip } from './bookScrip';
import { EXIT_LEG } from './orderCodes';
import { bookedProduct } from './productNames';

/** One order, or one leg of a bracket order. An empty field is shown as "--". */
export interface OrderRow {
  /** What the server allows; an empty text forbids it. */
  ModifyFlag: string;
  CancelFlag: string;
  exitOptFlag: string;
  posConvFlag: string;

  Buy_Sell: 'BUY' | 'SELL';
  ScriptName: fn_Scrip;
  Qty: string;
  Price: string;
  /** As the server names it. */
  Status: string;
  Pending_Qty: string;
  Exc_Ord_No: string;
  Product_Type: string;
  Trigger_Price: string;
  Order_Type: string;
  Time: string;
  /** Why it was refused; may be empty. */
  Reason: string;
  Dis_Qty: string;
  Validity: string;
  Order_Date: string;
  Initiated_From: string;
  Modified_From: string;

  ScriptData: BookedOrder;
  /** It names the order for as long as it lives. */
  orderGatewayID: string;
  /** It can still be changed; of a bracket order also through its legs. */
  isPending: boolean;
  /** It can still be cancelled: also on its way to the exchange. */
  isOMXXmitted: boolean;

  isBracketOrder: boolean;
  bracketOrderStatus: string;
  BracketOrderId: string;
  LegIndicator: string;
  LegIndicatorText: string;
  /** The other legs, below their main leg. */
  BracketOrderData: OrderRow[];
}

const OPEN = ['PENDING', 'AMO SUBMITTED'];
const ON_ITS_WAY = 'OMS XMITTED';
const MAIN_LEG = Constants.C_V_BRACKET_MAIN_LEG_INDICATOR;

const LEGS: Readonly<Record<string, string | undefined>> = {
  [MAIN_LEG]: Constants.C_S_BRACKET_MAIN_LEG_INDICATOR,
  [Constants.C_V_BRACKET_SL_LEG_INDICATOR]: Constants.C_S_BRACKET_SL_LEG_INDICATOR,
  [Constants.C_V_BRACKET_PROFIT_LEG_INDICATOR]: Constants.C_S_BRACKET_PROFIT_LEG_INDICATOR,
  [EXIT_LEG]: 'Exit Leg',
  [Constants.C_V_BRACKET_SL_RESV_LEG_INDICATOR]: Constants.C_S_BRACKET_SL_RESV_LEG_INDICATOR,
  [Constants.C_V_BRACKET_PROFIT_RESV_LEG_INDICATOR]: Constants.C_S_BRACKET_PROFIT_RESV_LEG_INDICATOR,
};

/** "9" is the main leg. */
export const getLegIndicatortext = (leg: string): string => LEGS[leg] ?? '';

/** The fields that every record has; the list of the order's own comes last, wherever that is. */
const LEAST_FIELDS = 29;

/** Throws where the record says too little to stand for an order. */
export function readOrderRow(record: string): OrderRow {
  const values = record.split('|');
  if (values.length < LEAST_FIELDS) throw new Error(`An order of ${values.length} fields`);
  const received = (position: number) => values[position] ?? '';
  const shown = (position: number) => received(position) || '--';
  const order = readBookedOrder(values.at(-1)!);
  const scrip = bookScrip(received(25), order);
  const status = received(8);
  const product = bookedProduct(received(11));
  const isBracketOrder = product === Constants.C_S_PRODUCTTYPE_BRACKET_ORDER_TXT;
  const { CommonMethods, DeviceType } = Global;
  const isAllowed = CommonMethods.IsAllowedClientFacility(DeviceType, scrip.ScripDet.MapMktSegId);
  const isPending = isAllowed && OPEN.includes(status);
  return {
    ModifyFlag: received(0),
    CancelFlag: received(1),
    exitOptFlag: received(2),
    posConvFlag: received(3),
    Buy_Sell: received(4) === 'B' ? 'BUY' : 'SELL',
    ScriptName: scrip,
    Qty: shown(6),
    Price: shown(7),
    Status: shown(8),
    Pending_Qty: shown(9),
    Exc_Ord_No: shown(10),
    Product_Type: product || '--',
    Trigger_Price: shown(12),
    Order_Type: shown(13),
    Time: shown(14),
    Reason: received(15),
    Dis_Qty: shown(16),
    Validity: shown(17),
    Order_Date: shown(19),
    Initiated_From: shown(21),
    Modified_From: shown(22),
    ScriptData: order,
    orderGatewayID: order.gatewayNumber,
    isPending,
    isOMXXmitted: !isBracketOrder && (isPending || (isAllowed && status === ON_ITS_WAY)),
    isBracketOrder,
    bracketOrderStatus: received(28),
    BracketOrderId: order.BracketOrderId,
    LegIndicator: order.LegIndicator,
    LegIndicatorText: getLegIndicatortext(order.LegIndicator),
    BracketOrderData: [],
  };
}

/** The orders of a book, each bracket order with its legs. A leg without its main leg before it is left out. */
export function withLegs(rows: readonly OrderRow[]): OrderRow[] {
  const mainLegs = new Map<string, OrderRow>();
  return rows.filter((row) => {
    if (!row.isBracketOrder) return true;
    if (sameId(row.LegIndicator, MAIN_LEG)) {
      mainLegs.set(row.BracketOrderId, row);
      return true;
    }
    const main = mainLegs.get(row.BracketOrderId);
    if (main) addLeg(main, row);
    return false;
  });
}

/** A bracket order is pending as long as one of its legs is, until it is left: then its position can be kept. */
function addLeg(main: OrderRow, leg: OrderRow): void {
  main.BracketOrderData.push(leg);
  main.isPending ||= leg.isPending;
  if (!sameId(leg.LegIndicator, EXIT_LEG)) return;
  main.isPending = false;
  if (leg.isPending) main.posConvFlag = 'True';
}

/** What a client may do with an order now. */
export const canModify = (row: OrderRow): boolean => row.ModifyFlag !== '' && row.isPending;
export const canCancel = (row: OrderRow): boolean =>
  row.CancelFlag !== '' && (row.isPending || row.isOMXXmitted);
export const canExit = (row: OrderRow): boolean => row.isBracketOrder && row.exitOptFlag !== '';
export const canConvert = (row: OrderRow): boolean => row.isBracketOrder && row.posConvFlag !== '';
