import { formatDate, readMoment } from '../../Common/dates';
import { numberOr } from '../../Common/numbers';
import { GetExchangeName, type SegmentId } from '../../Common/segments';
import { fn_MultiTouchLineResponse } from '../../communicator/records';
import type { fn_Scrip, Id } from '../../communicator/scrip';
import { CMOTSService } from './cmots';
import { columnsOf, type Names, priceText } from './figures';
import type { QuoteVendor } from './quoteVendors';
import type { ContentRecord } from './reader';

/** What the rows of the vendor of companies and markets call each field of a quote. */
const NAMES = columnsOf(
  ['share', 'contract', 'commodity', 'currency', 'index'],
  `
  LUT           UpdateTime       UpdTime      Trd_Date    updtime      tradetime
  OpenPrice     OpenPrice        OpenPrice    OpenPrice   openprice    dayopen
  HighPrice     HighPrice        HighPrice    HPrice      highprice    dayhigh
  LowPrice      LowPrice         LowPrice     LPrice      lowprice     daylow
  ClosePrice    OldPrice         ClosePrice   PrevClose   prevclose    prevclose
  LTP           Price            LTP          ClosePrice  lasttrdprice Currentprice
  BuyQty        BestBuyQuantity  BBuyQty      -           bbuyqty      -
  BuyPrice      BestBuyPrice     BBuyPrice    -           bbuyprice    -
  SellQty       BestSellQuantity BSellQty     -           bsellqty     -
  SellPrice     BestSellPrice    BSellPrice   -           bsellprice   -
  Volume        Volume           TTrdQty      Volume      totaltrdqty  Vol_Today
  NetChangeInRs PriceDifference  FaOdiff      Diff        pricediff    pricediff
  PercNetChange Change           FaOchange    Change      perchange    prechange
  LifeTimeHigh  FiftyTwoWeekHigh H52WPrice    -           -            -
  LifeTimeLow   FiftyTwoWeekLow  L52WPrice    -           -            -
  OI            -                OpenInterest OI          oi           -
  PercOpenInt   -                chgOpenInt   OIPerChange -            -
`,
);

const AS_SENT = new Set(['BuyQty', 'SellQty', 'Volume', 'OI', 'PercOpenInt', 'Value']);

/** The row as a quote of the live channel; nothing where it holds no price. */
export function quoteOf(
  row: ContentRecord | undefined,
  names: Names,
  decimals = 2,
): fn_MultiTouchLineResponse | undefined {
  if (!row) return undefined;
  const quote = new fn_MultiTouchLineResponse() as fn_MultiTouchLineResponse & ContentRecord;
  for (const [field, name] of names) {
    if (field === 'LUT') quote.LUT = channelTime(String(row[name] ?? ''));
    else quote[field] = AS_SENT.has(field) ? (row[name] ?? '') : priceText(row[name], decimals);
  }
  quote.PriceFormat = decimals;
  // as on the live channel: a price that there was not is none to count a change from
  if (Number(quote.ClosePrice) === 0) quote.ClosePrice = '';
  // one that says nothing must not take away the price that is shown
  const isPriced = Number(quote.LTP) > 0 || Number(quote.ClosePrice) > 0;
  return isPriced && quote.LTP !== '' ? quote : undefined;
}

/** Of some prices only the day is told, of others only the time of day: those stay what they are. */
function channelTime(text: string): string {
  const moment = readMoment(text);
  if (!moment) return text;
  const hasTime = formatDate(moment, 'HHMMss') !== '000000';
  return formatDate(moment, hasTime ? 'ddmmyyyy HHMMss' : 'dd-mm-yyyy');
}

/** What the vendors need to know of a scrip. */
export interface VendorScrip {
  MktSegId: Id<SegmentId>;
  CMOTCode?: Id;
  CMOTIndexCode?: string;
  AccordIndexCode?: string;
  FINCode?: string;
  scrip?: Pick<fn_Scrip, 'InstrumentName' | 'Symbol' | 'ExpiryDate' | 'StrikePrice' | 'OptionType'>;
}

type Answer = Promise<fn_MultiTouchLineResponse | undefined>;

const NSE_DERIVATIVES = 2;
export const CASH: readonly number[] = [1, 3];
export const COMMODITIES: readonly number[] = [5, 7];

/** The price of a scrip that the vendor knows. It rejects when the vendor does not answer. */
export const askQuote: Record<QuoteVendor, (scrip: VendorScrip) => Answer> = {
  async cmots({ MktSegId, CMOTCode, CMOTIndexCode, scrip }) {
    const segment = Number(MktSegId);
    const exchange = GetExchangeName(segment).toLowerCase();
    if (CASH.includes(segment)) {
      if (numberOr(CMOTCode, 0) > 0)
        return quoteOf((await CMOTSService.getEQPriceFeeds({ exchange, CMOTCode }))[0], NAMES.share);
      return quoteOf((await CMOTSService.getIndicesPriceFeeds({ exchange, CMOTIndexCode }))[0], NAMES.index);
    }
    const {
      InstrumentName = '',
      Symbol: symbol = '',
      ExpiryDate: expiry,
      StrikePrice,
      OptionType,
    } = scrip ?? {};
    if (COMMODITIES.includes(segment))
      return quoteOf(
        (await CMOTSService.getCommodityPriceFeeds({ exchange, symbol, expiry }))[0],
        NAMES.commodity,
      );
    const isOption = numberOr(StrikePrice, 0) > 0;
    const words = { instrument: InstrumentName.toLowerCase(), symbol: symbol.toLowerCase(), expiry };
    if (segment === NSE_DERIVATIVES) {
      const [strike, optionType] = isOption ? [StrikePrice, OptionType] : ['0', 'XX'];
      return quoteOf(
        (await CMOTSService.getFAOPriceFeeds({ ...words, strike, optionType }))[0],
        NAMES.contract,
      );
    }
    const [strike, optionType] = isOption ? [StrikePrice, OptionType] : ['-', '-'];
    return quoteOf(
      (await CMOTSService.getCurrencyPriceFeeds({ ...words, strike, optionType }))[0],
      NAMES.currency,
      4,
    );
  },

  accord: async (scrip) => (await import('./accordMarkets')).accordQuote(scrip),
};
