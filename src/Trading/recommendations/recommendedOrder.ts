import { tellNoAnswer } from '../../Common/alerts';
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { tagValues } from '../../Common/text';
import { scripOrderText } from '../order/orderEntryText';
import { loadContracts } from '../scrips/contracts';
import { checkTerms, type Recommendation } from './terms';

/**
 * What opens order entry for a recommendation. Without its contract the client is told why there is nothing, unless he
 * has gone on: elsewhere he would read "Try again" of what he does there.
 */
export async function recommendedOrder(
  advice: Recommendation,
  isAwaited = () => true,
): Promise<string | undefined> {
  const { side, segment, token, id, price, stopLoss, target } = checkTerms(advice);
  const scrips = await loadContracts([{ MktSegId: Number(segment), Token: token }]);
  if (!isAwaited()) return undefined;
  if (!scrips) {
    tellNoAnswer();
    return undefined;
  }
  const scrip = scrips[0];
  if (!scrip) {
    Global.ToastMessage.showToastMessage('This contract cannot be traded now.');
    return undefined;
  }
  const order = scripOrderText(scrip, {
    BuySell: side,
    SellPrice: 0,
    BuyPrice: 0,
    PageSource: Constants.C_V_RECOMMENDATION_PAGE,
    LTP: 0,
    ClosePrice: 0,
  });
  const terms = [
    ['recommendation', id],
    ['recommendedPrice', price],
    ['recommendedStop', stopLoss],
    ['recommendedTarget', target],
  ] as const;
  const known = terms.flatMap(([tag, value]) => (value === undefined ? [] : [[tag, value] as const]));
  return known.length > 0 ? `${order}|${tagValues(known)}` : order;
}
