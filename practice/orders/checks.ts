/*
 * Decides whether an order may pass, answering with undefined if so and otherwise with a reason
 * the client can read. `contractProblem` compares the raw fields of a request with the scrip found
 * for them, and `orderProblem` puts an order through its checks one after the other until one
 * objects. Nothing is stored or changed here: the market state, the quote and the time are read
 * from the world at each call, so the same order may pass now and fail later.
 */
import { lastCloseOf } from '../hours';
import { rupees } from '../records';
import { marketState } from '../services/market';
import { endOfContract } from '../time';
import type { Fields, Scrip, World } from '../types';
import {
  type Cover,
  countsLots,
  isAfterMarket,
  isStopLoss,
  type Order,
  OrderType,
  type Side,
  tradeValue,
} from './order';

const CASH = [1, 3, 15, 17];
const SPOT = [6, 8, 10];
const OFFERS = 33;
const LARGEST_VALUE = 1_000_000_000;

/** A token must belong to the contract that the client saw. */
export function contractProblem(fields: Fields, scrip: Scrip | undefined): string | undefined {
  if (!scrip) return `Unknown scrip ${fields['1']}/${fields['7']}`;
  // A missing field counts as empty, and "26 Mar 2026" becomes "26MAR2026". Only the client's text
  // is changed, so the scrip's own must already be in this form.
  const plain = (text = '') => text.replaceAll(' ', '').toUpperCase();
  // Series, expiry and option fields count only where the scrip has them. The strike is compared
  // as a number, so "2500.00" equals 2500.
  const isSame =
    plain(fields['31']) === scrip.symbol &&
    plain(fields['43']) === (scrip.instrument === 'EQUITIES' ? '' : scrip.instrument) &&
    (!scrip.series || plain(fields['32']) === scrip.series) &&
    (!scrip.expiry || plain(fields['33']) === scrip.expiry) &&
    (!scrip.optionType || plain(fields['35']) === scrip.optionType) &&
    (!scrip.optionType || Number(fields['34']) === scrip.strike);
  return isSame ? undefined : `Token ${scrip.token} is ${scrip.symbol} ${scrip.expiry}, not this contract`;
}

/** Why the order management refuses an order; undefined when it passes. */
export function orderProblem(world: World, order: Order): string | undefined {
  // The first reason found is the answer, so the order of the checks decides which one a client
  // sees when several apply.
  return (
    segmentProblem(world, order) ??
    quantityProblem(order) ??
    priceProblem(world, order) ??
    coverProblem(order)
  );
}

function productsOf({ segment }: Scrip): string[] {
  if (segment === OFFERS) return ['M'];
  return CASH.includes(segment)
    ? ['M', 'D', 'MF', 'MP', 'PT', 'B', 'AM', 'AD']
    : ['M', 'D', 'MP', 'B', 'AM', 'AD'];
}

function segmentProblem(world: World, order: Order): string | undefined {
  const { scrip, product } = order;
  if (SPOT.includes(scrip.segment) || scrip.instrument === 'INDEX') return 'This instrument takes no orders';
  const state = marketState(world, scrip.segment);
  // an exchange may stay open longer
  const end = state === '1' ? endOfContract(scrip.expiry) : lastCloseOf(scrip);
  if (end <= world.now()) return 'This contract has expired';
  if (!productsOf(scrip).includes(product)) return `No product "${product}" on this segment`;
  if (state === '5' || (state === '2' && !isAfterMarket(order))) return 'The market is closed';
  // One that already stands as AMO SUBMITTED passes outside state '2' as well; any other
  // after-market order is refused there.
  if (state !== '2' && order.status !== 'AMO SUBMITTED' && isAfterMarket(order)) return 'The market is open';
  return undefined;
}

function quantityProblem({ scrip, quantity, disclosed, traded, price }: Order): string | undefined {
  if (!Number.isInteger(quantity) || quantity <= 0) return 'The quantity is no whole number above 0';
  // With a lot of 250, 500 passes and 300 doesn't, unless the scrip's quantity is itself counted
  // in lots.
  if (!countsLots(scrip) && quantity % scrip.lot !== 0) return `The quantity is no multiple of ${scrip.lot}`;
  // Matters for an order that is partly filled: with 40 traded, it can be cut to 41 but not to 40.
  if (quantity <= traded) return `${traded} have been traded already`;
  if (disclosed > quantity) return 'The disclosed quantity is above the quantity';
  if (tradeValue(scrip, quantity, price) > LARGEST_VALUE) return 'The order value is above the limit';
  return undefined;
}

function priceProblem(world: World, order: Order): string | undefined {
  const { scrip, type, price, trigger, validity, days, side, exchangeNumber } = order;
  const { lowerCircuit, upperCircuit } = world.quote(scrip);
  const needsPrice = type === OrderType.limit || type === OrderType.stopLimit;
  // Written as a negated range so that NaN, which fails every comparison, is refused too.
  if (!(type >= 1 && type <= 4) && !(type >= 8 && type <= 11)) return `Unknown order type ${type}`;
  if (!(validity >= 1 && validity <= 6) && validity !== 11) return `Unknown validity ${validity}`;
  if (validity === 11 && !(days > 0) && !exchangeNumber) return 'The order has no last day';
  if (needsPrice && !(price > 0)) return 'The order has no price';
  if (price % scrip.tick !== 0) return `The price is no multiple of the tick ${rupees(scrip, scrip.tick)}`;
  // A price of 0 stands for none and skips the range; both circuit prices themselves are allowed.
  if (price !== 0 && (price < lowerCircuit || price > upperCircuit))
    return `The price is outside the range ${rupees(scrip, lowerCircuit)} to ${rupees(scrip, upperCircuit)}`;
  if (!isStopLoss(order)) return undefined;
  if (!(trigger > 0)) return 'The order has no trigger price';
  if (trigger % scrip.tick !== 0) return `The trigger price is no multiple of the tick ${scrip.tick}`;
  // A buyer's limit must be at or above the trigger: with a trigger of 100, 101 passes and 99
  // doesn't. For a seller it is the reverse.
  if (type === OrderType.stopLimit && !concedes(side, price, trigger))
    return 'The trigger price lies on the wrong side of the price';
  return undefined;
}

/** A sell leg must lie below its main leg's price to limit a loss, and above it to take a profit. */
function coverProblem({ cover, side, price }: Order): string | undefined {
  // Only a leg on the main leg's side is checked; the legs that close it have the other side.
  if (!cover || cover.main.side !== side) return undefined;
  const closing: Side = side === 'B' ? 'S' : 'B';
  if (!(cover.trigger > 0)) return 'The stop loss has no trigger price';
  if (cover.price > 0 && !concedes(closing, cover.price, cover.trigger))
    return 'The stop loss price lies on the wrong side of its trigger price';
  // For a purchase at 100 a stop at 95 passes and one at 105 doesn't. Without a price there is
  // nothing to compare.
  if (price > 0 && !concedes(closing, cover.trigger, price)) return 'The stop loss would trigger at once';
  if (cover.main.product === 'B' && !takesProfit(cover, closing, price))
    return 'The profit price lies on the wrong side of the price';
  return undefined;
}

/**
 * The entry price comes first here, the reverse of the stop loss check, so the profit must lie on
 * the other side: for a purchase at 100, 110 passes and 95 doesn't. A profit price of 0 fails.
 */
const takesProfit = ({ profitPrice }: Cover, closing: Side, price: number) =>
  profitPrice > 0 && concedes(closing, price, profitPrice);

/** Whether a price gives the market at least as much as another: a buyer pays more, a seller takes less. */
const concedes = (side: Side, price: number, other: number) =>
  side === 'B' ? price >= other : price <= other;
