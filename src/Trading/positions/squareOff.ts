import { alert } from '../../Common/alerts';
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { tagValue } from '../../Common/text';
import type { Figure } from '../../communicator/records';
import { scripOrderText } from '../helpers/orderEntryText';
import type { fn_NetPosition } from './position';
import { CheckMarketAllowed, type CombinedPosition, type PositionType, readParts } from './readPositions';

/** Under this tag the form hears of which type the position is. */
const POSITION_TYPE = 5023;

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
  return position.Net_Qty === 0 ? 'No quantity available to square off' : undefined;
}

/** The order that closes so much of it. */
export function closingText(position: fn_NetPosition, quantity: number, LTP = position.LTP): string {
  const { offers } = position;
  return scripOrderText(position.ScripDetail, {
    BuySell: quantity > 0 ? 'SELL' : 'BUY',
    Qty: Math.abs(quantity),
    SellPrice: offers.sell,
    BuyPrice: offers.buy,
    BuyQty: '',
    SellQty: '',
    DiscQty: position.disclosed,
    ProductType: position.Product_Type,
    PageSource: Constants.C_V_NETPOSITION_PAGENO,
    LTP,
  });
}

/** The same with what the form needs to read again what is left when the order is sent. */
export const closingOrder = (
  position: fn_NetPosition,
  type: PositionType,
  quantity = position.Net_Qty,
): string => `${closingText(position, quantity)}|${tagValue(POSITION_TYPE, type)}`;

/** One order closes what lies on one exchange; what lies on several takes one for each, on a screen of its own. */
export async function openClosing(position: fn_NetPosition, type: PositionType): Promise<void> {
  const { State } = ScenaGlobal;
  if (!position.IsCombined) {
    await State.openWith('Main.OrderEntry', closingOrder(position, type));
    return;
  }
  const records = await readParts(position, type);
  if (!records?.length) alert('Square Off not allowed');
  else await State.openWith('Main.BulkOrderEntry', handedOver(records, position, type));
}

/** What the bulk order screen is opened with. */
export interface BulkOrders {
  /** The position itself: it is read again before anything is sent. */
  Position: CombinedPosition;
  /** The records of the exchanges on which something may be closed. */
  CombinedData: readonly string[];
  PositionType: PositionType;
  SelectedRowLTP: Figure;
}

const handedOver = (
  records: string[],
  { SegmentId, Token, Product_Type, LTP }: fn_NetPosition,
  type: PositionType,
): BulkOrders => ({
  Position: { SegmentId, Token, Product_Type },
  CombinedData: CheckMarketAllowed(records),
  PositionType: type,
  SelectedRowLTP: LTP,
});
