import { Constants } from '../../Common/constants';
import { enteredNumber, fixed, numberOr } from '../../Common/numbers';
import { lotSegments } from '../../Common/segmentTerms';
import { countsLots } from '../exchange/lotSizes';
import { askForScrip } from '../exchange/scripLookup';
import type { OrderFields } from './fields';
import type { fn_OrderEntryViewModel as Order } from './model';
import type { OrderDetailValues } from './orderDetails';

/**
 * What an order is worth, as it stands on the form or as it was checked; one at market by its last price. Text
 * that spells no number counts as 0. Empty while the factors of a contract that has some are asked for.
 */
export function estimatedCost(
  order: OrderFields,
  { SelQty, SelPrice }: Partial<Pick<OrderDetailValues, 'SelQty' | 'SelPrice'>>,
): string {
  const number = (value: unknown) => enteredNumber(value) || 0;
  const quantity = number(SelQty);
  const lot = number(order.SelMarketLot);
  const limit = number(SelPrice);
  const priced = number(order.PriceNumerator) / number(order.PriceDenominator);
  const general = number(order.GenNumerator) / number(order.GenDenominator);
  const inLots = order.isOn(...lotSegments('turnover'));
  const isNcdex = order.isOn(Constants.C_V_NCDEX_DERIVATIVES);
  if (order.lacksFactors && (inLots || isNcdex)) return '';
  if (inLots) return fixed(limit * quantity * priced * general * lot, 2);
  if (isNcdex) return fixed(limit * quantity * priced, 2);
  const price = limit || number(order.LTPVal);
  return fixed(price * quantity * (countsLots(order.MarketSegmentId) ? lot : 1), 2);
}

/** A multiplier of 0 stands for none. */
export const multiplier = (text: string | undefined): number => numberOr(text, 0) || 1;

export function GetEstimatedCostDetails(this: Order): void {
  if (!this.SelToken) return;
  const isWanted = this.whileContractIsShown();
  this.lacksFactors = true;
  this.ContextCtrl?.refresh();
  const fields = [
    ['segment', this.MarketSegmentId ?? ''],
    ['token', this.SelToken],
    ['instrument', this.SelInstrument],
    ['expiry', this.Scrip.ExpiryDate],
    ['symbol', this.SelSymbol],
  ] as const;
  askForScrip('LoadScripDetailsForEstimatedCost', fields, ({ ResponseStatus, ResponseString }) => {
    if (!isWanted() || !ResponseStatus) return;
    this.lacksFactors = false;
    const [, , ...factors] = ResponseString.split('|');
    this.PriceNumerator = multiplier(factors[0]);
    this.PriceDenominator = multiplier(factors[1]);
    this.GenNumerator = multiplier(factors[2]);
    this.GenDenominator = multiplier(factors[3]);
    this.ContextCtrl?.refresh();
  });
}
