import { formatDate, readExpiry, readMoment } from '../../Common/dates';
import { numberOr } from '../../Common/numbers';
import { GetExchangeName, type SegmentId } from '../../Common/segments';
import { fn_MultiTouchLineResponse } from '../../communicator/records';
import type { fn_Scrip, Id } from '../../communicator/scrip';
import { AccordService } from './accord';
import { CMOTSService } from './cmots';
import { priceText } from './figures';
import type { QuoteVendor } from './quoteVendors';
import type { ContentRecord } from './reader';

/**
 * Each field of a quote, and what the rows of the vendors call it: shares, contracts, commodities, currencies and
 * indices of the one, then shares, contracts and commodities of the other.
 */
const NAMES = `
  LUT           UpdateTime       UpdTime      Trd_Date    updtime      tradetime    updtime    UPDTIME      Traddate
  OpenPrice     OpenPrice        OpenPrice    OpenPrice   openprice    dayopen      OPEN       OPENPRICE    open_price
  HighPrice     HighPrice        HighPrice    HPrice      highprice    dayhigh      High       HIGHPRICE    high
  LowPrice      LowPrice         LowPrice     LPrice      lowprice     daylow       LOW        LOWPRICE     Low
  ClosePrice    OldPrice         ClosePrice   PrevClose   prevclose    prevclose    PREV_CLOSE CLOSEPRICE   Prev_Price
  LTP           Price            LTP          ClosePrice  lasttrdprice Currentprice CLOSE      Nseltp       ltp
  BuyQty        BestBuyQuantity  BBuyQty      -           bbuyqty      -            BuyQty     BBUYQTY      -
  BuyPrice      BestBuyPrice     BBuyPrice    -           bbuyprice    -            BuyPrice   BBUYPRICE    -
  SellQty       BestSellQuantity BSellQty     -           bsellqty     -            SellQty    BSELLQTY     -
  SellPrice     BestSellPrice    BSellPrice   -           bsellprice   -            SellPrice  BSELLPRICE   -
  Volume        Volume           TTrdQty      Volume      totaltrdqty  Vol_Today    VOLUME     TTRDQTY      volume
  NetChangeInRs PriceDifference  FaOdiff      Diff        pricediff    pricediff    CHANGE     FaOdiff      Change
  PercNetChange Change           FaOchange    Change      perchange    prechange    PER_CHANGE FaOchange    Per_change
  LifeTimeHigh  FiftyTwoWeekHigh H52WPrice    -           -            -            52WeekHigh -            -
  LifeTimeLow   FiftyTwoWeekLow  L52WPrice    -           -            -            52WeekLow  -            -
  OI            -                OpenInterest OI          oi           -            -          OPENINTEREST OI
  PercOpenInt   -                chgOpenInt   OIPerChange -            -            -          chgOpenInt   OI_change
  Value         -                -            -           -            -            VALUE      -            value
`
  .trim()
  .split('\n')
  .map((line) => line.trim().split(/ +/));

const KINDS = {
  share: 1,
  contract: 2,
  commodity: 3,
  currency: 4,
  index: 5,
  accordShare: 6,
  accordContract: 7,
  accordCommodity: 8,
};
type Kind = keyof typeof KINDS;

const AS_SENT = new Set(['BuyQty', 'SellQty', 'Volume', 'OI', 'PercOpenInt', 'Value']);

/** The row as a quote of the live channel; nothing where it holds no price. */
function quoteOf(row: ContentRecord | undefined, kind: Kind): fn_MultiTouchLineResponse | undefined {
  if (!row) return undefined;
  const quote = new fn_MultiTouchLineResponse() as fn_MultiTouchLineResponse & ContentRecord;
  const decimals = kind === 'currency' ? 4 : 2;
  for (const names of NAMES) {
    const [field, name] = [names[0]!, names[KINDS[kind]]!];
    if (name === '-') continue;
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
  FINCode?: string;
  scrip?: Pick<fn_Scrip, 'InstrumentName' | 'Symbol' | 'ExpiryDate' | 'StrikePrice' | 'OptionType'>;
}

type Answer = Promise<fn_MultiTouchLineResponse | undefined>;

const NSE_DERIVATIVES = 2;
const CASH: readonly number[] = [1, 3];
const COMMODITIES: readonly number[] = [5, 7];

/** The price of a scrip that the vendor knows. It rejects when the vendor does not answer. */
export const askQuote: Record<QuoteVendor, (scrip: VendorScrip) => Answer> = {
  async cmots({ MktSegId, CMOTCode, CMOTIndexCode, scrip }) {
    const segment = Number(MktSegId);
    const exchange = GetExchangeName(segment).toLowerCase();
    if (CASH.includes(segment)) {
      if (numberOr(CMOTCode, 0) > 0)
        return quoteOf((await CMOTSService.getEQPriceFeeds({ exchange, CMOTCode }))[0], 'share');
      return quoteOf((await CMOTSService.getIndicesPriceFeeds({ exchange, CMOTIndexCode }))[0], 'index');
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
        'commodity',
      );
    const isOption = numberOr(StrikePrice, 0) > 0;
    const words = { instrument: InstrumentName.toLowerCase(), symbol: symbol.toLowerCase(), expiry };
    if (segment === NSE_DERIVATIVES) {
      const [strike, optionType] = isOption ? [StrikePrice, OptionType] : ['0', 'XX'];
      return quoteOf((await CMOTSService.getFAOPriceFeeds({ ...words, strike, optionType }))[0], 'contract');
    }
    const [strike, optionType] = isOption ? [StrikePrice, OptionType] : ['-', '-'];
    return quoteOf(
      (await CMOTSService.getCurrencyPriceFeeds({ ...words, strike, optionType }))[0],
      'currency',
    );
  },

  async accord({ MktSegId, FINCode, scrip }) {
    const segment = Number(MktSegId);
    const exchange = GetExchangeName(segment);
    if (CASH.includes(segment)) {
      const rows = await AccordService.getEQPriceFeeds({ FINCode });
      const own = rows.find((row) => String(row['EXCHANGE']).toUpperCase() === exchange);
      return quoteOf(own, 'accordShare');
    }
    const { InstrumentName: instrument, Symbol: symbol, StrikePrice, OptionType } = scrip ?? {};
    const lastDay = readExpiry(scrip?.ExpiryDate ?? '');
    const expiry = lastDay && formatDate(lastDay, 'yyyy.mm.dd');
    if (COMMODITIES.includes(segment))
      return quoteOf(
        (await AccordService.getCommodityPriceFeeds({ exchange, symbol, expiry }))[0],
        'accordCommodity',
      );
    const option = numberOr(StrikePrice, 0) > 0 ? { strike: StrikePrice, optionType: OptionType } : {};
    const [row] = await AccordService.getFAOPriceFeeds({ instrument, symbol, expiry, ...option });
    return quoteOf(row, 'accordContract');
  },
};
