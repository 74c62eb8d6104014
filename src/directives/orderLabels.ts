import { Constants } from '../Common/constants';
import { sameId } from '../Common/numbers';
import { SHARE_SEGMENTS } from '../Common/segments';
import type { fn_Scrip } from '../communicator/scrip';
import type { OrderDetailValues } from '../Trading/order/orderDetails';
import { groupDigits } from '../Trading/scrips/prices';
import { inWords } from '../Trading/scrips/termWords';

export { inWords };

type Sided = Pick<Partial<OrderDetailValues>, 'SelOperation' | 'SelProduct' | 'ModifyFlag'>;

/** Of a margin-plus order its stop loss can be changed, which is written with the side of the first leg. */
export const changesStopLoss = ({ SelProduct, ModifyFlag }: Sided): boolean =>
  ModifyFlag === true && SelProduct === Constants.C_S_PRODUCTTYPE_MP_TEXT;

export const sideOf = (order: Sided): 'Buy' | 'Sell' => {
  const isSell = order.SelOperation === 'SELL';
  return isSell === changesStopLoss(order) ? 'Buy' : 'Sell';
};

/** What a client sells costs him nothing. */
export const costLabel = (side: 'Buy' | 'Sell'): string =>
  side === 'Sell' ? 'Estimated value' : 'Estimated cost';

export const sideWord = (side: string | undefined): 'Buy' | 'Sell' => (side === 'SELL' ? 'Sell' : 'Buy');

/** "1,20,000.50" */
export const shownPrice = (price: unknown): string => groupDigits(String(price ?? ''));

export const isNone = (amount: unknown): boolean => !amount || sameId(amount, 0) || Number(amount) === 0;

/** The product beside the name of a share; a contract needs the whole line. */
export const productNote = (row: { ScriptName: fn_Scrip; Product_Type: string }): string | undefined =>
  SHARE_SEGMENTS.has(Number(row.ScriptName.ScripDet.MktSegId)) ? inWords(row.Product_Type) : undefined;
