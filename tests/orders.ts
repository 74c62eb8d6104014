/*
 * Joins a scrip of the test world to the order screens and the order desk. A scrip is looked up by
 * its properties, then either turned into the text that opens order entry or sent to the desk as
 * numbered fields. Both paths take their prices from the world's current quote. Placing an order
 * needs a logged-in session and returns once the desk lists the order with a settled status.
 */
import type { Order } from '../practice/orders/order';
import { rupees } from '../practice/records';
import { orders } from '../practice/services/orders';
import type { Fields, Message, Scrip, World } from '../practice/types';
import { type OrderEntryValues, orderEntryText } from '../src/Trading/order/orderEntryText';

/**
 * Every given property must match exactly, and the first match wins, so an empty object finds the
 * first scrip.
 */
export function findScrip({ scrips }: World, wanted: Partial<Scrip>): Scrip {
  const names = Object.keys(wanted) as (keyof Scrip)[];
  const scrip = scrips.find((each) => names.every((name) => each[name] === wanted[name]));
  if (!scrip) throw new Error(`No scrip ${JSON.stringify(wanted)}`);
  return scrip;
}

/** The text with which a watch list opens order entry; other screens say more. */
export function orderText(world: World, scrip: Scrip, more: Partial<OrderEntryValues> = {}): string {
  // Only the first bid and ask are used; an empty side gives price 0.
  const { last, bids, asks } = world.quote(scrip);
  return orderEntryText({
    BuySell: 'BUY',
    ExchName: scrip.exchange,
    InstName: scrip.instrument,
    Symbol: scrip.symbol,
    Series: scrip.series || 'NA',
    ExpDate: scrip.expiry || 'NA',
    StrikePrice: scrip.strike ? rupees(scrip, scrip.strike) : 'NA',
    OptionType: scrip.optionType || 'NA',
    MarketLot: scrip.lot,
    Qty: '',
    PriceTick: scrip.tick,
    SellPrice: rupees(scrip, asks[0]?.price ?? 0),
    BuyPrice: rupees(scrip, bids[0]?.price ?? 0),
    DecimalLocator: scrip.locator,
    MktSegID: scrip.segment,
    TokenNo: scrip.token,
    PageSource: 1,
    LTP: rupees(scrip, last),
    ...more,
  });
}

/** Far apart: the application goes on from the last one that it hears of. */
let lastNumber = 5000;

/** An order of the client who is logged in, as another device of his would place it: ten shares at the last price. */
export async function placeOrder(world: World, scrip: Scrip, given: Fields = {}): Promise<Order> {
  const desk = orders(world);
  const session = [...world.sessions].at(-1)!;
  lastNumber += 100;
  // `given` is spread last, so it can replace any field, the client number too.
  const fields: Fields = {
    64: '121',
    22: '1',
    1: String(scrip.segment),
    7: scrip.token,
    43: scrip.instrument === 'EQUITIES' ? '' : scrip.instrument,
    31: scrip.symbol,
    32: scrip.series,
    33: scrip.expiry,
    34: String(scrip.strike),
    35: scrip.optionType,
    47: String(scrip.lot),
    48: String(scrip.tick),
    10: String(lastNumber),
    59: session.account.userId,
    11: '1',
    12: '10',
    13: '0',
    14: String(world.quote(scrip).last),
    16: '1',
    72: '1',
    368: 'D',
    ...given,
  };
  // Read back from the fields, because `given` may have replaced `lastNumber`.
  const clientNumber = fields['10'];
  desk.take({ fields, session } as Message);
  // Looks every 5 ms for at most 10 s. Any status but 'OMS XMITTED' ends the wait.
  for (const end = Date.now() + 10_000; Date.now() < end; ) {
    const order = desk.orders.find((each) => each.clientNumber === clientNumber);
    if (order && order.status !== 'OMS XMITTED') return order;
    await new Promise((done) => setTimeout(done, 5));
  }
  throw new Error(`The order never arrived: ${JSON.stringify(fields)}`);
}
