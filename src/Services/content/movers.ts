import { formatDate, readMoment } from '../../Common/dates';
import { logFailure } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { numberOr } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import { fn_MostActiveResponse, fn_TopGainerResponse } from '../../communicator/records';
import type { MoversRequest } from '../../communicator/requests';
import type { MarketChoice } from '../../Trading/market/moversRequest';
import { fn_Scrip, keepVendorCode, scripKey } from '../../Trading/scrips/scrip';
import { CMOTSService } from './cmots';
import { columnsOf, type Names, priceText } from './figures';
import type { ContentRecord } from './reader';
import { vendorToken } from './vendorToken';

/** What the rows of the vendor of companies and markets call each figure. */
const NAMES: Record<string, Names | undefined> = columnsOf(
  ['EQUITIES', 'FUTSTK', 'FUTCOM', 'FUTCUR'],
  `
  TradedPrice    close_price LTP     closeprice lasttrdprice
  PrevClosePrice prevclose   PrevLtp prevclose  prevprice
  PercentChanged perchg      FaOchg  change     perchange
  NetChangeInRs  netchg      FaOdiff diff       pricediff
  OpenPrice      open_price  -       openprice  openprice
  HighPrice      high_price  -       hprice     highprice
  LowPrice       low_price   -       lprice     lowprice
  Value          val_traded  Value   trdval     tradedvalue
`,
);

interface Asked {
  exchange: string;
  segment: SegmentId;
  /** Where it is left out a vendor gives as many as he likes. */
  rows: number | undefined;
}
type Ask = (asked: Asked) => Promise<ContentRecord[]>;
/** Gainers and losers, then the most active by volume and by value. */
type Lists = Record<'TGLRES' | 'MASRES', readonly [Ask, Ask]>;

/** Who lists what moves most. */
export interface MoversVendor {
  /** By instrument. */
  lists: Readonly<Record<string, Lists | undefined>>;
  names(instrument: string, topic: keyof Lists): Names | undefined;
}

const BSE_CASH = 3;
const groupOf = (segment: SegmentId) => (segment === BSE_CASH ? 'A' : 'nifty');

const LISTS: MoversVendor['lists'] = {
  EQUITIES: {
    TGLRES: [
      ({ exchange, segment }) => CMOTSService.getEQTopGainners({ exchange, group: groupOf(segment) }),
      ({ exchange, segment }) => CMOTSService.getEQTopLosers({ exchange, group: groupOf(segment) }),
    ],
    MASRES: [
      ({ exchange, segment }) => CMOTSService.getEQMASByVolume({ exchange, group: groupOf(segment) }),
      ({ exchange, segment }) => CMOTSService.getEQMASByValue({ exchange, group: groupOf(segment) }),
    ],
  },
  FUTSTK: {
    TGLRES: [() => CMOTSService.getFNOTopGainners(), () => CMOTSService.getFNOTopLosers()],
    MASRES: [() => CMOTSService.getFNOMASByVolume(), () => CMOTSService.getFNOMASByValue()],
  },
  FUTCOM: {
    TGLRES: [
      ({ exchange }) => CMOTSService.getCommodityTopGainners({ exchange }),
      ({ exchange }) => CMOTSService.getCommodityTopLosers({ exchange }),
    ],
    MASRES: [
      ({ exchange }) => CMOTSService.getCommodityMASByVolume({ exchange }),
      ({ exchange }) => CMOTSService.getCommodityMASByValue({ exchange }),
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
const cmotsMovers: MoversVendor = { lists: LISTS, names: (instrument) => NAMES[instrument] };

const textOf = (row: ContentRecord, ...names: string[]): string =>
  names.map((name) => String(row[name] ?? '').trim()).find((text) => text !== '') ?? '';

type Market = Pick<MarketChoice, 'MarketSegmentId' | 'InstrName'>;

/** The vendors know shares by codes of their own, and contracts by their description; they give no token. */
export function scripOf(
  row: ContentRecord,
  { MarketSegmentId, InstrName }: Market,
  exchange: string,
): fn_Scrip {
  const scrip = new fn_Scrip();
  scrip.Symbol = textOf(
    row,
    ...['symbol', 'Symbol', 'SYMBOL', 'CompanyName', 'CompanyLongName', 'co_name', 'S_NAME'],
  );
  scrip.ExchangeName = exchange;
  scrip.InstrumentName = textOf(row, 'InstName', 'instrumentname') || InstrName;
  const expiry = textOf(row, 'ExpDate', 'exp_date', 'expdate', 'expirydate');
  const lastDay = readMoment(expiry);
  scrip.ExpiryDate = (lastDay ? formatDate(lastDay, 'ddmmmyyyy') : expiry.replaceAll('-', '')).toUpperCase();
  const strike = textOf(row, 'StrikePrice', 'strikeprice');
  scrip.StrikePrice = numberOr(strike, 0) > 0 ? strike : 'NA';
  scrip.OptionType = textOf(row, 'OptType', 'optiontype');
  const code = InstrName === 'EQUITIES' ? textOf(row, 'co_code') : '';
  scrip.ScripDet = scripKey(MarketSegmentId, vendorToken(code || `${scrip.Symbol} ${scrip.ExpiryDate}`));
  scrip.Token = scrip.ScripDet.Token;
  keepVendorCode(scrip, code);
  const FINCode = textOf(row, 'FINCODE');
  Object.assign(scrip.ScripDet, FINCode && { FINCode });
  if (!scrip.Symbol || !(code || FINCode || expiry)) throw new Error('A row names no scrip');
  return scrip;
}

function moverOf(row: ContentRecord, market: MarketChoice, exchange: string, names: Names = []) {
  const PriceFormat = market.InstrName === 'FUTCUR' ? 4 : 2;
  const figures: Record<string, string> = {};
  for (const [figure, name] of names) figures[figure] = priceText(row[name], PriceFormat);
  const isUp = Number(figures['TradedPrice']) > Number(figures['PrevClosePrice']);
  return {
    ...figures,
    ScripDetail: scripOf(row, market, exchange),
    ChangeMarketIndicator: isUp ? '+' : '-',
    Volume: textOf(row, 'vol_traded', 'Qty', 'volume', 'VOLUME', 'Volume'),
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

/** Asks a vendor for what moves most. The list comes on its topic, as the broker's own does. */
export async function askForMovers(
  topic: keyof Lists,
  request: MoversRequest,
  market: MarketChoice,
  exchange: string,
  { lists, names } = cmotsMovers,
): Promise<void> {
  try {
    // some brokers' lists for guests call the futures of shares just that
    const InstrName = market.InstrName === 'FUTURES' ? 'FUTSTK' : market.InstrName;
    const ask = lists[InstrName]![topic][request.BroadcastReqType === 2 ? 1 : 0];
    const most = Number(request.NoOfRecords) > 0 ? Number(request.NoOfRecords) : undefined;
    const found = await ask({ exchange, segment: market.MarketSegmentId, rows: most });
    const rows = readable(found.slice(0, most), (row) =>
      moverOf(row, { ...market, InstrName }, exchange, names(InstrName, topic)),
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
