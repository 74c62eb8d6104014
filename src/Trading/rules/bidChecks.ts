import { fixed, priceUnits } from '../../Common/numbers';
import { isInstitution } from '../order/orderForm';
import type { Report } from './contracts';
import type { CheckedOrder, Setting } from './order';

export function checkBidSide(order: CheckedOrder, report: Report, { profile }: Setting): void {
  if (profile.bids && order.side === 'SELL') report('Symbol', 'Sell order not allowed for this segment');
}

export function checkBid(order: CheckedOrder, report: Report, { profile }: Setting): void {
  if (!profile.bids) return;
  const series = order.series.toUpperCase();
  if (series === 'IS' && order.price === 0) report('Price', 'Market order not allowed for this series');
  if (series === 'RS' && isInstitution()) report('Series', 'RS series not allowed for this client');
  if (order.bid.atCutOff) return;
  if (order.bid.offersCutOff && order.price === 0)
    report('Price', 'Kindly enter a valid Price or select cut Off option for Market/Cut-Off Order');
  checkPriceBand(order, report);
}

function checkPriceBand(order: CheckedOrder, report: Report): void {
  const units = (price: number): number => priceUnits(price, order.locator);
  const price = units(order.limitPrice);
  const floor = units(order.bid.floor);
  const cap = units(order.bid.cap);
  if (price === 0) {
    report('Price', 'Market orders allowed only for CutOff');
  } else if ((floor !== 0 && price < floor) || (cap !== 0 && price > cap)) {
    report('Price', `Kindly enter price ${allowedBand(order.bid.floor, order.bid.cap)}`);
  }
}

function allowedBand(floor: number, cap: number): string {
  if (floor !== 0 && cap !== 0) return `between ${fixed(floor, 2)} and ${fixed(cap, 2)}`;
  return floor !== 0 ? `above ${fixed(floor, 2)}` : `below ${fixed(cap, 2)}`;
}
