import { rupees } from '../practice/records';
import type { Scrip, World } from '../practice/types';
import { type OrderEntryValues, orderEntryText } from '../src/Trading/helpers/orderEntryText';

export function findScrip({ scrips }: World, wanted: Partial<Scrip>): Scrip {
  const names = Object.keys(wanted) as (keyof Scrip)[];
  const scrip = scrips.find((each) => names.every((name) => each[name] === wanted[name]));
  if (!scrip) throw new Error(`No scrip ${JSON.stringify(wanted)}`);
  return scrip;
}

/** The text with which a watch list opens order entry; other screens say more. */
export function orderText(world: World, scrip: Scrip, more: Partial<OrderEntryValues> = {}): string {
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
