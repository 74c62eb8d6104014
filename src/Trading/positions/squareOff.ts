import { alert } from '../../Common/alerts';
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { tagValues } from '../../Common/text';
import type { Figure } from '../../communicator/records';
import type { fn_NetPosition } from '../known/position';
import {
  CheckMarketAllowed,
  type CombinedPosition,
  NOT_READ,
  type PositionType,
  readParts,
} from '../known/readPositions';
import { scripOrderText } from '../order/orderEntryText';
import { noteSeen } from './closing';
import { type Held, readable } from './held';

export const hasOwnExit = ({ Product_Type }: Pick<fn_NetPosition, 'Product_Type'>): boolean =>
  [Constants.C_S_PRODUCTTYPE_MP_TEXT, Constants.C_S_PRODUCTTYPE_BRACKET_ORDER_TXT].includes(Product_Type);

export const NO_ACTION =
  'You are currently not allowed to convert the position/square off for this Product Type';

/** Why an order can't close it; nothing when one can. */
export function closingRefusal(position: fn_NetPosition): string | undefined {
  if (hasOwnExit(position)) return NO_ACTION;
  if (position.IsCombined) return undefined;
  const { InstrumentName, ScripDet } = position.ScripDetail;
  if (!Global.CommonMethods.IsLoginAllowed(ScripDet.MktSegId))
    return 'You are currently not allowed to square off for this Product Type';
  if (InstrumentName.startsWith('AUC')) return 'Square off not allowed';
  return position.ordered.quantity === 0 ? 'No quantity available to square off' : undefined;
}

/** The order that closes so much of it. */
export function closingText(position: fn_NetPosition, quantity: number, LTP = position.LTP): string {
  const { offers, ordered } = position;
  return scripOrderText(position.ScripDetail, {
    BuySell: quantity > 0 ? 'SELL' : 'BUY',
    Qty: Math.abs(quantity),
    SellPrice: offers.sell,
    BuyPrice: offers.buy,
    BuyQty: '',
    SellQty: '',
    DiscQty: position.disclosed,
    ProductType: ordered.product,
    TokenNo: ordered.token,
    PageSource: Constants.C_V_NETPOSITION_PAGENO,
    LTP,
  });
}

/** The same with what the form needs to read again what is left when the order is sent. */
const closingOrder = (position: fn_NetPosition, type: PositionType, quantity: number): string =>
  `${closingText(position, quantity)}|${tagValues([
    ['positionType', type],
    ['position', position.Whole],
  ])}`;

/**
 * One order closes what lies on one exchange; what lies on several takes one for each, on a screen of its own.
 * `isWanted` says whether the client still waits for it.
 */
export async function openClosing(
  position: fn_NetPosition,
  type: PositionType,
  held: Held,
  isWanted: () => boolean,
): Promise<void> {
  const { State } = ScenaGlobal;
  if (!position.IsCombined) {
    const quantity = held.closable(position);
    noteSeen(held);
    if (quantity === 0) alert(HELD_AGAINST);
    else await State.openWith('Main.OrderEntry', closingOrder(position, type, quantity));
    return;
  }
  const records = await readParts(position, type);
  if (!isWanted()) return;
  if (!records) alert(NOT_READ);
  else if (records === 'refused' || records.length === 0) alert('Square Off not allowed');
  else await State.openWith('Main.BulkOrderEntry', handedOver(records, position, type));
}

/** To close it here would open it anew. */
const HELD_AGAINST = 'With what you hold of it on other exchanges, nothing is open here.';

/** What the bulk order screen is opened with. */
export interface BulkOrders {
  /** The position itself: it is read again before anything is sent. */
  Position: CombinedPosition;
  /** The records of the exchanges on which something may be closed. */
  CombinedData: readonly string[];
  /** Those on which it lies, but he may not trade. */
  NotAllowed: readonly string[];
  PositionType: PositionType;
  SelectedRowLTP: Figure;
}

const handedOver = (
  records: string[],
  { SegmentId, Token, Product_Type, Whole, LTP }: fn_NetPosition,
  type: PositionType,
): BulkOrders => {
  const CombinedData = CheckMarketAllowed(records);
  const others = records.filter((record) => !CombinedData.includes(record)).flatMap(readable);
  return {
    Position: { SegmentId, Token, Product_Type, Whole },
    CombinedData,
    NotAllowed: others
      .filter(({ AllowedNetQty }) => AllowedNetQty !== 0)
      .map(({ ScripDetail }) => ScripDetail.ExchangeName),
    PositionType: type,
    SelectedRowLTP: LTP,
  };
};
