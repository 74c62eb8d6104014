import { logFailure } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import { fn_MostActiveResponse, fn_TopGainerResponse } from '../../communicator/records';
import type { MoversRequest } from '../../communicator/requests';
import type { MarketChoice } from '../../Trading/market/moversRequest';
import { fn_Scrip, keepVendorCode, scripKey } from '../../Trading/scrips/scrip';
import { CMOTSService } from './cmots';
import { priceText } from './figures';
import type { ContentRecord } from './reader';
import { vendorToken } from './vendorToken';

/** What the vendor's rows of shares and of stock, commodity and currency futures call each figure. */
const NAMES = `
  TradedPrice    close_price LTP     closeprice lasttrdprice
  PrevClosePrice prevclose   PrevLtp prevclose  prevprice
  PercentChanged perchg      FaOchg  change     perchange
  NetChangeInRs  netchg      FaOdiff diff       pricediff
  OpenPrice      open_price  -       openprice  openprice
  HighPrice      high_price  -       hprice     highprice
  LowPrice       low_price   -       lprice     lowprice
  Value          val_traded  Value   trdval     tradedvalue
`
  .trim()
  .split('\n')
  .map((line) => line.trim().split(/ +/));

type Ask = (exchange: string, segment: SegmentId) => Promise<ContentRecord[]>;
/** Gainers and losers, then the most active by volume and by value. */
type Lists = Record<'TGLRES' | 'MASRES', readonly [Ask, Ask]>;

const BSE_CASH = 3;
const groupOf = (segment: SegmentId) => (segment === BSE_CASH ? 'A' : 'nifty');

const LISTS: Record<string, Lists | undefined> = {
  EQUITIES: {
    TGLRES: [
      (exchange, segment) => CMOTSService.getEQTopGainners({ exchange, group: groupOf(segment) }),
      (exchange, segment) => CMOTSService.getEQTopLosers({ exchange, group: groupOf(segment) }),
    ],
    MASRES: [
      (exchange, segment) => CMOTSService.getEQMASByVolume({ exchange, group: groupOf(segment) }),
      (exchange, segment) => CMOTSService.getEQMASByValue({ exchange, group: groupOf(segment) }),
    ],
  },
  FUTSTK: {
    TGLRES: [() => CMOTSService.getFNOTopGainners(), () => CMOTSService.getFNOTopLosers()],
    MASRES: [() => CMOTSService.getFNOMASByVolume(), () => CMOTSService.getFNOMASByValue()],
  },
  FUTCOM: {
    TGLRES: [
      (exchange) => CMOTSService.getCommodityTopGainners({ exchange }),
      (exchange) => CMOTSService.getCommodityTopLosers({ exchange }),
    ],
    MASRES: [
      (exchange) => CMOTSService.getCommodityMASByVolume({ exchange }),
      (exchange) => CMOTSService.getCommodityMASByValue({ exchange }),
    ],
  },
  FUTCUR: {
    TGLRES: [
      () => CMOTSService.getCurrencyTopGainerLosers({ kind: 'gainer' }),
      () => CMOTSService.getCurrencyTopGainerLosers({ kind: 'loser' }),
    ],
    MASRES: [
      () => CMOTSService.getCurrencyMAS({ kind: 'volume' }),
      () => CMOTSService.getCurrencyMAS({ kind: 'value' }),
    ],
  },
};
const KINDS = Object.keys(LISTS);

const textOf = (row: ContentRecord, ...names: string[]): string =>
  names.map((name) => String(row[name] ?? '').trim()).find((text) => text !== '') ?? '';

type Market = Pick<MarketChoice, 'MarketSegmentId' | 'InstrName'>;

/** The vendor knows shares by its own code, and contracts by their description; it gives no token. */
export function scripOf(
  row: ContentRecord,
  { MarketSegmentId, InstrName }: Market,
  exchange: string,
): fn_Scrip {
  const scrip = new fn_Scrip();
  scrip.Symbol = textOf(row, 'symbol', 'Symbol', 'CompanyName', 'CompanyLongName', 'co_name');
  scrip.ExchangeName = exchange;
  scrip.InstrumentName = textOf(row, 'InstName', 'instrumentname') || InstrName;
  const expiry = textOf(row, 'ExpDate', 'exp_date', 'expdate', 'expirydate');
  scrip.ExpiryDate = expiry.replaceAll('-', '').toUpperCase();
  const strike = textOf(row, 'StrikePrice', 'strikeprice');
  scrip.StrikePrice = numberOr(strike, 0) > 0 ? strike : 'NA';
  scrip.OptionType = textOf(row, 'OptType', 'optiontype');
  const code = InstrName === 'EQUITIES' ? textOf(row, 'co_code') : '';
  scrip.ScripDet = scripKey(MarketSegmentId, vendorToken(code || `${scrip.Symbol} ${scrip.ExpiryDate}`));
  scrip.Token = scrip.ScripDet.Token;
  keepVendorCode(scrip, code);
  if (!scrip.Symbol || !(code || expiry)) throw new Error('A row names no scrip');
  return scrip;
}

function moverOf(row: ContentRecord, market: MarketChoice, exchange: string) {
  const kind = KINDS.indexOf(market.InstrName) + 1;
  const PriceFormat = market.InstrName === 'FUTCUR' ? 4 : 2;
  const figures: Record<string, string> = {};
  for (const names of NAMES) figures[names[0]!] = priceText(row[names[kind]!], PriceFormat);
  const isUp = Number(figures['TradedPrice']) > Number(figures['PrevClosePrice']);
  return {
    ...figures,
    ScripDetail: scripOf(row, market, exchange),
    ChangeMarketIndicator: isUp ? '+' : '-',
    Volume: textOf(row, 'vol_traded', 'Qty', 'volume'),
    PriceFormat,
  };
}

/** One row that cannot be read does not take the others with it. */
export function readable<Row, T>(rows: readonly Row[], read: (row: Row) => T): T[] {
  return rows.flatMap((row) => {
    try {
      return [read(row)];
    } catch (error) {
      logFailure('getTopGainners', 'CMOTSService', error);
      return [];
    }
  });
}

/** Asks the vendor for what moves most. The list comes on its topic, as the broker's own does. */
export async function askForMovers(
  topic: keyof Lists,
  request: MoversRequest,
  market: MarketChoice,
  exchange: string,
): Promise<void> {
  try {
    const ask = LISTS[market.InstrName]![topic][request.BroadcastReqType === 2 ? 1 : 0];
    const found = await ask(exchange, market.MarketSegmentId);
    const most = Number(request.NoOfRecords);
    const rows = readable(found.slice(0, most > 0 ? most : found.length), (row) =>
      moverOf(row, market, exchange),
    );
    const about = {
      Request: request,
      SegmentId: String(market.MarketSegmentId),
      NoOfRecords: String(found.length),
    };
    if (topic === 'TGLRES')
      Global.pubsub.publish(
        topic,
        Object.assign(new fn_TopGainerResponse(), about, { ResponseType: '1', TopGainerData: rows }),
      );
    else
      Global.pubsub.publish(
        topic,
        Object.assign(new fn_MostActiveResponse(), about, { MostActiveData: rows }),
      );
  } catch {
    request.unanswered?.();
  }
}
