// No screen uses this yet: the quantity that a new order begins with, as the client prefers.
import { Constants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import type { Field } from '../../Common/text';
import type { Entered } from '../order/orderDetails';
import { countsLots } from './lotSizes';
import { askForScrip, symbolFields } from './scripLookup';

export interface QuotedContract {
  segmentId: Entered<SegmentId>;
  instrument: string;
  symbol: string;
  series: string;
  expiry: string;
  strike: Entered;
  optionType: string;
  marketLot: Entered;
  last: Entered;
  close: Entered;
  /** What the other side of the market offers. */
  buyQuantity: Entered;
  sellQuantity: Entered;
}

/**
 * The quantity that the client's preferences propose: for an amount of money, for a number of lots, or all
 * that the best counter price offers. 0 where there is nothing to compute it from.
 */
export async function SetPreferences(
  contract: QuotedContract,
  side: string,
  quantityOption: number,
): Promise<number> {
  const { segmentId, marketLot } = contract;
  const lot = numberOr(marketLot, 0);
  switch (quantityOption) {
    case Constants.C_V_QTYCOUNTERTOUCHLINEBASED:
      return numberOr(side === 'BUY' ? contract.sellQuantity : contract.buyQuantity, 0);
    case Constants.C_V_QTYLOTBASED:
      return preferredAmount(contract) * (countsLots(segmentId) ? 1 : lot);
    case Constants.C_V_QTYVALUEBASED: {
      const price = numberOr(contract.last, 0) || numberOr(contract.close, 0);
      if (!(price > 0 && lot > 0)) return 0;
      const lots = preferredAmount(contract) / price / lot;
      return countsLots(segmentId) ? Math.trunc(lots / (await unitsInLot(contract))) : Math.trunc(lots) * lot;
    }
    default:
      return 0;
  }
}

function preferredAmount({ segmentId, instrument }: QuotedContract): number {
  const preference = Global.User.OrderPrefDic?.getItem(String(segmentId));
  return numberOr(preference?.[isOption(instrument) ? 'nQtyForOptions' : 'nQtyForFutures'], 0);
}

const isOption = (instrument: string) => instrument.startsWith('OPT');

/** Commodity contracts price another unit than they trade: the scrip's record holds both factors. */
function unitsInLot(contract: QuotedContract): Promise<number> {
  const { instrument, series, expiry, strike, optionType } = contract;
  const fields = symbolFields(contract.segmentId, instrument, contract.symbol);
  return new Promise((resolve) => {
    const ask = (method: string, ...more: Field[]): void =>
      askForScrip(
        method,
        [...fields, ...more],
        (reply) => resolve(reply.ResponseStatus ? unitsOf(reply.ResponseString.split('|')) : 1),
        () => resolve(1),
      );
    if (isOption(instrument))
      ask(
        'LoadScripDetailsForOptions',
        ['expiry', expiry],
        ['strike', strike ?? ''],
        ['optionType', optionType],
      );
    else if (instrument === 'EQUITIES') ask('LoadScripDetailsForEQ', ['series', series]);
    else ask('LoadScripDetailsForFutures', ['expiry', expiry]);
  });
}

function unitsOf(record: readonly string[]): number {
  const factor = (position: number) => numberOr(record[position], 0) || 1;
  const c = Constants;
  const priced = factor(c.ScripStorePriceNumerator) / factor(c.ScripStorePriceDenominator);
  return priced * (factor(c.ScripStoreGenNumerator) / factor(c.ScripStoreGenDenominator));
}
