import { Global } from '../../Common/Global';
import { numberOr, readNumber } from '../../Common/numbers';
import type { SegmentId } from '../../Common/segments';
import type { Figure, fn_MultiTouchLineResponse } from '../../communicator/records';
import { InteropsExchText } from '../exchange/interoperability';
import type { Entered } from '../order/orderDetails';
import { FormatScripDescForMW } from '../scrips/descriptions';
import { CalculateMTM } from '../scrips/priceChanges';
import { fn_Scrip, type fn_ScripKey, scripKey } from '../scrips/scrip';
import { GetExpiryDate, GetInstrName, GetOptionType, GetSeries, GetStrikePrice } from '../scrips/scripFields';
import { GetMappedMarketSegmentId, GetMarketSegmentID, isCombinedMktSegId } from '../scrips/segments';
import { fn_MWData } from '../watchlist/priceRows';
import { GetGroupedSegement } from './groups';
import { bookedProduct } from './productNames';

/** What a client holds of one scrip in one product, with its live gain. Of what was sold there is less than nothing. */
export class fn_NetPosition extends fn_MWData {
  override LTP: Figure = '';
  /** In rupees; none before the first price. */
  MTM: number | undefined;

  readonly Net_Qty: number;
  readonly Buy_Qty: number;
  readonly Sell_Qty: number;
  readonly Buy_Value: number;
  readonly Sell_Value: number;
  readonly Net_Val: number;
  readonly Net_Price: string;
  readonly Avg_Buy_Pr: string;
  readonly Avg_Sell_Pr: string;
  /** As the trading service names it. */
  readonly Product_Type: string;

  /** Market id. A position that lies on several exchanges has the id that they share. */
  readonly SegmentId: SegmentId;
  readonly Token: string;
  readonly IsCombined: boolean;
  /** How much of it may be closed here. */
  readonly AllowedNetQty: number;
  /** Where a position that can lie on several exchanges is priced. */
  readonly Preferred: fn_ScripKey | undefined;
  readonly GroupedSegment: string;
  readonly ExchangeAllowed: boolean;
  readonly nRegLot: number;
  /** What an order that closes it says. A server may count its positions in units where its orders count lots. */
  readonly ordered: { readonly quantity: number; readonly product: string; readonly token: string };
  /** The best offers when the record was written. */
  readonly offers: { readonly buy: string; readonly sell: string };
  readonly disclosed: number;
  /** As the exchange writes it. */
  readonly series: string;

  private readonly multipliers: readonly [number, number, number, number];

  /** One record of the trading service. Throws at what is none. */
  constructor(record: string) {
    const fields = record.split('|');
    const text = (at: number) => fields[at]?.trim() ?? '';
    const amount = (at: number) => numberOr(text(at), 0);
    const data = text(23).split(',');
    const held = readHeld(fields);
    if (!held) throw new Error(`No position: ${record}`);

    const segment = held.SegmentId;
    const preferred = GetMarketSegmentID(numberOr(text(26), -1));
    const isCombined = isCombinedMktSegId(segment);
    const Preferred = preferred > 0 && numberOr(text(27), 0) > 0 ? scripKey(preferred, text(27)) : undefined;
    const lies = isCombined && Preferred ? Preferred : scripKey(segment, text(16));
    super(scripOf(data, lies, segment));

    this.Net_Qty = held.shown;
    this.Net_Price = text(2);
    this.Product_Type = held.Product_Type;
    this.Buy_Value = amount(6);
    this.Sell_Value = amount(7);
    this.Buy_Qty = amount(8);
    this.Sell_Qty = amount(9);
    this.Avg_Buy_Pr = text(10);
    this.Avg_Sell_Pr = text(11);
    this.Net_Val = amount(12);
    this.SegmentId = segment;
    this.Token = held.Token;
    this.IsCombined = isCombined;
    this.AllowedNetQty = amount(25);
    this.Preferred = Preferred;
    this.GroupedSegment = GetGroupedSegement(data[0], text(17));
    this.ExchangeAllowed = Global.CommonMethods.IsAllowedClientFacility(Global.DeviceType, text(15));
    this.nRegLot = amount(18);
    this.multipliers = [amount(21), amount(22), amount(19), amount(20)];
    this.ordered = {
      quantity: held.quantity,
      product: bookedProduct(data[7]!) || this.Product_Type,
      token: data[14]?.trim() || this.Token,
    };
    this.offers = { sell: data[10]!.trim(), buy: data[11]!.trim() };
    this.series = data[3]!.trim();
    this.disclosed = Math.abs(numberOr(data[16], 0));
    this.value();
  }

  override get PricedScrip(): fn_ScripKey {
    return this.Preferred ?? this.ScripDetail.ScripDet;
  }

  /** One name for all exchanges together and for each of them: what one closes, the others no longer hold. */
  get Whole(): string {
    const { MktSegId, Token } = this.PricedScrip;
    return positionKey(MktSegId, Token, this.Product_Type);
  }

  /** The same one in a newer reply. */
  get Key(): string {
    return positionKey(this.SegmentId, this.Token, this.Product_Type);
  }

  override take({ LTP }: Pick<fn_MultiTouchLineResponse, 'LTP'>): void {
    this.LTP = LTP;
    this.value();
  }

  /** What is closed has its gain whatever the price. */
  private value(): void {
    const price = Number(this.LTP) || (this.Net_Qty === 0 ? 1 : 0);
    this.MTM = price
      ? CalculateMTM(
          this.Sell_Value,
          this.Net_Qty,
          price,
          this.nRegLot,
          ...this.multipliers,
          this.Buy_Value,
          this.PricedScrip.MapMktSegId,
        )
      : undefined;
  }
}

/** So much is held of what, as orders count it and as it is shown: the fields of a record, or nothing of what is none. */
export function readHeld(fields: readonly string[]) {
  const text = (at: number) => fields[at]?.trim() ?? '';
  const shown = readNumber(text(1));
  const data = text(23).split(',');
  if (shown === undefined || data.length < 13) return undefined;
  return {
    SegmentId: GetMarketSegmentID(numberOr(text(15), 0)),
    Token: text(16),
    Product_Type: bookedProduct(text(5)),
    quantity: readNumber(data[15]) ?? shown,
    shown,
  };
}

/** What names a position wherever it is spoken of. */
export const positionKey = (segment: Entered<SegmentId>, token: Entered, product: string): string =>
  `position ${segment} ${token} ${product}`;

/** What such a name is made of. */
export function readKey(key: string): { scrip: string; product: string } {
  const [, segment, token, ...product] = key.split(' ');
  return { scrip: `${segment} ${token}`, product: product.join(' ') };
}

function scripOf(data: readonly string[], key: fn_ScripKey, segment: SegmentId): fn_Scrip {
  const field = (place: number) => data[place]!.trim();
  const [exchange, instrument, locator] = [field(0), field(1), field(12)];
  const rules = GetMappedMarketSegmentId(segment);
  const scrip = new fn_Scrip();
  scrip.ScripDet = key;
  scrip.Token = key.Token;
  scrip.ExchangeName = exchange;
  scrip.Symbol = field(2);
  scrip.Series = GetSeries(field(3), rules);
  scrip.InstrumentName = GetInstrName(instrument, rules);
  scrip.ExpiryDate =
    instrument === 'COMDTY' ? 'NA' : GetExpiryDate(field(4), rules, scrip.InstrumentName).replaceAll(' ', '');
  scrip.DecimalLocator = locator === '0' ? '100' : locator;
  scrip.StrikePrice = GetStrikePrice(field(5), key.MapMktSegId, scrip.InstrumentName, locator);
  scrip.OptionType = GetOptionType(field(6));
  scrip.MarketLot = field(8);
  scrip.PriceTick = field(9);
  scrip.MWSecurityDesc = FormatScripDescForMW(scrip);
  if (isCombinedMktSegId(segment)) scrip.DisplayExchange = InteropsExchText(exchange);
  return scrip;
}
