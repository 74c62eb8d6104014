import { Constants } from '../../Common/constants';
import { sameId } from '../../Common/numbers';
import { isExitOf, type OrderRow } from './orderRecord';
import { countsAsPending, wordOfStatus } from './orderStatus';
import { orderInWords, outcomeInWords } from './orderWords';

const MAIN = Constants.C_V_BRACKET_MAIN_LEG_INDICATOR;
const STOPS = [Constants.C_V_BRACKET_SL_LEG_INDICATOR, Constants.C_V_BRACKET_SL_RESV_LEG_INDICATOR];
const OVER = [Constants.C_S_ORDERSTATUS_BOCOMPLETED_TEXT, Constants.C_S_ORDERSTATUS_BOCONVERTED_TEXT];

const isStop = ({ LegIndicator }: OrderRow) => STOPS.some((leg) => sameId(leg, LegIndicator));

/**
 * The legs of a bracket order end each other, and an exit or a conversion ends them all. What his client reads of one
 * that has ended otherwise; nothing while another leg stands in its place.
 */
export function lossOf(
  leg: OrderRow,
  book: readonly OrderRow[],
  traded: (row: OrderRow) => number,
): string | undefined {
  const legs = book.filter(({ BracketOrderId }) => BracketOrderId === leg.BracketOrderId);
  const main = legs.find(({ LegIndicator }) => sameId(LegIndicator, MAIN));
  if (!main || OVER.includes(main.bracketOrderStatus.trim())) return undefined;
  if (legs.some((row) => isExitOf(main, row) && wordOfStatus(row.Status) !== 'Rejected')) return undefined;
  const others = legs.filter((row) => row !== main);
  const closed = others.reduce((sum, row) => sum + traded(row), 0);
  if (leg === main) return closed > 0 ? undefined : outcomeInWords(leg, traded(leg));
  const isReplaced = others.some((row) => isStop(row) === isStop(leg) && countsAsPending(row.Status));
  if (traded(main) <= closed || isReplaced) return undefined;
  return `${isStop(leg) ? 'Stop loss' : 'Target'} cancelled: ${orderInWords(leg)}. Your position stands without it.`;
}
