import { Constants } from '../../Common/constants';
import { readEach } from '../../Common/failures';
import { numberOr, sameId } from '../../Common/numbers';
import type { fn_Scrip } from '../scrips/scrip';
import { sameSecurity } from '../scrips/security';
import { GetProductTypeValue, isExitOf } from './orderCodes';
import type { OrderRow } from './orderRecord';
import { countsAsPending, isByBroker, wordOfStatus } from './orderStatus';
import { orderInWords, outcomeInWords } from './orderWords';
import { fn_NetPosition } from './position';
import { DAILY, readPositions } from './readPositions';
import { lineOf } from './shownLine';
import { isUnshown } from './unshown';

const MAIN = Constants.C_V_BRACKET_MAIN_LEG_INDICATOR;
const STOPS = [Constants.C_V_BRACKET_SL_LEG_INDICATOR, Constants.C_V_BRACKET_SL_RESV_LEG_INDICATOR];
const OVER = [Constants.C_S_ORDERSTATUS_BOCOMPLETED_TEXT, Constants.C_S_ORDERSTATUS_BOCONVERTED_TEXT];
const MARGIN_PLUS = 'MP';

const isMain = ({ LegIndicator }: OrderRow): boolean => sameId(LegIndicator, MAIN);

/** What protects a position. */
function kindOf({ isBracketOrder, LegIndicator, Product_Type, Order_Type }: OrderRow) {
  if (isBracketOrder) return STOPS.some((leg) => sameId(leg, LegIndicator)) ? 'Stop loss' : 'Target';
  const isStop = GetProductTypeValue(Product_Type) === MARGIN_PLUS && Order_Type.startsWith('SL');
  return isStop ? 'Stop loss' : undefined;
}

/** What is held, once it shows all that was traded where one of these was lost. */
export async function heldWithout(lost: readonly OrderRow[]): Promise<fn_NetPosition[] | undefined> {
  const protecting = lost.filter((row) => kindOf(row) && !isMain(row));
  if (protecting.length === 0) return [];
  const records = await readPositions(DAILY);
  const lines = protecting.map(({ ScriptName: { ScripDet }, Product_Type }) =>
    lineOf(ScripDet.MktSegId, ScripDet.Token, GetProductTypeValue(Product_Type)),
  );
  if (!records || isUnshown(({ line }) => lines.includes(line))) return undefined;
  return readEach('heldWithout', 'Positions', records, (record) => new fn_NetPosition(record));
}

/**
 * The legs of a bracket order end each other, and an exit or a conversion ends them all; a broker cancels them also where
 * he closes the position himself. What the client reads of an order that has ended otherwise.
 */
export function lossOf(
  leg: OrderRow,
  book: readonly OrderRow[],
  traded: (row: OrderRow) => number,
  held: readonly fn_NetPosition[],
): string | undefined {
  const kind = kindOf(leg);
  if (!kind) return undefined;
  const legs = book.filter((row) => leg.isBracketOrder && row.BracketOrderId === leg.BracketOrderId);
  const main = legs.find(isMain);
  if (main === leg) {
    const isOpened = legs.some((row) => row !== main && traded(row) > 0);
    return isOpened || isByBroker(leg.Status) ? undefined : outcomeInWords(leg, traded(leg));
  }
  const isLeft = main && legs.some((row) => isExitOf(main, row) && wordOfStatus(row.Status) !== 'Rejected');
  if (isLeft || OVER.includes(main?.bracketOrderStatus.trim() ?? '')) return undefined;
  const isThere = (scrip: fn_Scrip, product: string) =>
    product === leg.Product_Type && sameSecurity(scrip, leg.ScriptName);
  const open = sum(
    held.filter((each) => !each.IsCombined && isThere(each.ScripDetail, each.Product_Type)),
    ({ ordered }) => ordered.quantity,
  );
  /** Also by the legs of other orders. */
  const covered = sum(
    book.filter((row) => kindOf(row) === kind && isWaiting(row) && isThere(row.ScriptName, row.Product_Type)),
    ({ Buy_Sell, Pending_Qty }) => numberOr(Pending_Qty, 0) * (Buy_Sell === 'SELL' ? 1 : -1),
  );
  const uncovered = open - covered;
  if ((leg.Buy_Sell === 'SELL' ? uncovered : -uncovered) <= 0) return undefined;
  return `${kind} cancelled: ${orderInWords(leg)}. Your position stands without it.`;
}

const isWaiting = ({ Status }: OrderRow): boolean => countsAsPending(Status);

const sum = <Item>(items: readonly Item[], amount: (item: Item) => number): number =>
  items.reduce((all, item) => all + amount(item), 0);
