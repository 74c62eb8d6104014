import { formatDate, readExpiry } from '../../Common/dates';
import { numberOr, sameId } from '../../Common/numbers';
import { GetExchangeName } from '../../Common/segments';
import { AccordService } from './accord';
import { columnsOf } from './figures';
import { CASH, COMMODITIES, quoteOf, type VendorScrip } from './quotes';

/** What the rows of the vendor of quotes and news call each field of a quote. */
const NAMES = columnsOf(
  ['share', 'contract', 'commodity', 'index'],
  `
  LUT           updtime    UPDTIME      Traddate   UpdTime
  OpenPrice     OPEN       OPENPRICE    open_price OPEN
  HighPrice     High       HIGHPRICE    high       HIGH
  LowPrice      LOW        LOWPRICE     Low        LOW
  ClosePrice    PREV_CLOSE CLOSEPRICE   Prev_Price PREV_CLOSE
  LTP           CLOSE      Nseltp       ltp        CLOSE
  BuyQty        BuyQty     BBUYQTY      -          -
  BuyPrice      BuyPrice   BBUYPRICE    -          -
  SellQty       SellQty    BSELLQTY     -          -
  SellPrice     SellPrice  BSELLPRICE   -          -
  Volume        VOLUME     TTRDQTY      volume     VOLUME
  NetChangeInRs CHANGE     FaOdiff      Change     CHANGE
  PercNetChange PER_CHANGE FaOchange    Per_change PER_CHANGE
  LifeTimeHigh  52WeekHigh -            -          -
  LifeTimeLow   52WeekLow  -            -          -
  OI            -          OPENINTEREST OI         -
  PercOpenInt   -          chgOpenInt   OI_change  -
  Value         VALUE      -            value      VALUE
`,
);

/** The price of a scrip or the value of an index that he knows. It rejects when he does not answer. */
export async function accordQuote({ MktSegId, FINCode, AccordIndexCode, scrip }: VendorScrip) {
  const segment = Number(MktSegId);
  const exchange = GetExchangeName(segment);
  if (CASH.includes(segment)) {
    if (numberOr(FINCode, 0) > 0) {
      const rows = await AccordService.getEQPriceFeeds({ FINCode });
      const own = rows.find((row) => String(row['EXCHANGE']).toUpperCase() === exchange);
      return quoteOf(own, NAMES.share);
    }
    const codes = { [`${exchange}Index`]: `${AccordIndexCode},` };
    const rows = await AccordService.getIndexQuotes({ market: exchange.toLowerCase(), ...codes });
    const own = rows.find((row) => sameId(row['INDEX_CODE'], AccordIndexCode));
    return quoteOf(own, NAMES.index);
  }
  const { InstrumentName: instrument, Symbol: symbol, StrikePrice, OptionType } = scrip ?? {};
  const lastDay = readExpiry(scrip?.ExpiryDate ?? '');
  const expiry = lastDay && formatDate(lastDay, 'yyyy.mm.dd');
  if (COMMODITIES.includes(segment)) {
    const [row] = await AccordService.getCommodityPriceFeeds({ exchange, symbol, expiry });
    return quoteOf(row, NAMES.commodity);
  }
  const option = numberOr(StrikePrice, 0) > 0 ? { strike: StrikePrice, optionType: OptionType } : {};
  const [row] = await AccordService.getFAOPriceFeeds({ instrument, symbol, expiry, ...option });
  return quoteOf(row, NAMES.contract);
}

/** The shares of an index, with their prices under the names that the other vendor has for them. */
export async function accordMembers(AccordIndexCode: string | undefined) {
  const rows = await AccordService.getIndexConstituents({ AccordIndexCode });
  return rows.map((row) => ({ ...row, Price: row.CLOSE_PRICE, prevclosePrice: row.PREVCLOSE }));
}

/** How many of them rose, fell and stayed. */
export async function accordCounts(AccordIndexCode: string | undefined) {
  const tables = await AccordService.getIndexAdvanceDecline({ AccordIndexCode });
  const [Advances, Declines, NoChange] = tables.map(({ TotalRows = '0' }) => TotalRows);
  return { Advances, Declines, NoChange };
}
