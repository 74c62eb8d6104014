import { Constants } from '../Common/constants';
import { guarded } from '../Common/failures';
import { SHARE_SEGMENTS } from '../Common/segments';
import { lotSegments } from '../Common/segmentTerms';
import { TagTable } from './fields';
import { TRADED } from './messageCodes';
import {
  GetErrorMessage,
  GetFillDesc,
  GetLegIndicatorText,
  GetOrderStatus,
  GetRequestType,
  GetScripDesc,
  orderTypeWords,
  productWords,
  validityWords,
} from './notificationWords';
import { completeNumbers } from './orderNumbers';
import { ConvertToRsDL } from './prices';
import { fn_OnlineResponse } from './records';
import { GetExchangeName } from './segments';
import { messageTime } from './times';

export type OrderEvent = 'order' | 'trade' | 'stopLossTrigger';

/** Segments whose orders disclose a quantity; those of `IN_LOTS` disclose lots. */
const IN_SHARES: ReadonlySet<number> = new Set([
  ...SHARE_SEGMENTS,
  Constants.C_V_NSE_DERIVATIVES,
  Constants.C_V_BSE_DERIVATIVES,
  Constants.C_V_NSEL_DERIVATIVES,
  Constants.C_V_NSEL_SPOT,
]);

const IN_LOTS: ReadonlySet<number> = new Set(lotSegments('notices'));

const REFUSED: ReadonlySet<string> = new Set(['9', '10', '11', '15']);

/** Segment, token, symbol, series, expiry, strike price, option type, instrument and locator. */
const CONTRACT = [1, 7, 31, 32, 33, 34, 35, 43, 399];

const fields = new TagTable();

/** Several orders may be under way: each message belongs to one. */
export function nameOrder(record: fn_OnlineResponse, message: TagTable): void {
  record.ClientOrderNumber = message.keptValue(10);
  record.GatewayOrderNo = message.keptValue(28);
  record.ExchangeOrderNo = message.keptValue(18);
  record.RequestType = message.keptValue(22) || message.keptValue(23);
  record.Token = message.keptValue(7).trim();
  completeNumbers(record, message.value(368));
}

/** Nothing where the message names none. */
export function changedPosition(message: TagTable): fn_OnlineResponse['Position'] {
  const MktSegId = message.whole(1);
  if (!(MktSegId > 0)) return undefined;
  const text = (tag: number) => message.keptValue(tag).trim();
  return { MktSegId, Token: text(7), Symbol: text(31), Product: text(368) };
}

/** An order response, a trade or a stop-loss trigger as one line for the client. */
export function ProcessOrdResp(text: string, event: OrderEvent): fn_OnlineResponse | undefined {
  return guarded('ProcessOrdResp', 'QCParser', undefined, () => {
    fields.read(text);
    // A market order is answered twice; this is the answer to leave out.
    if (fields.has(457)) return undefined;
    const code = fields.value(64);
    const side = fields.number(11) === 1 ? 'BUY' : 'SELL';
    const order = new Order();
    const record = new fn_OnlineResponse();
    record.MsgCode = code;
    record.MsgData = event === 'trade' ? order.tradeText() : order.orderText(event);
    record.MsgTime = order.time;
    record.MsgCategory = (code === TRADED ? 'TRADE' : 'ORDER') + side;
    record.OrderSide = side;
    if (event === 'trade') {
      record.Quantity = fields.whole(12) || 0;
      record.TradeNumber = fields.keptValue(25);
      record.Position = changedPosition(fields);
    } else {
      record.SubMsgCategory = fields.value(20);
      record.OrderQuantity = fields.whole(12) || 0;
      record.isStopLoss = order.isStopLoss;
    }
    record.Terms = order.terms;
    record.isRefusal = REFUSED.has(record.SubMsgCategory);
    record.Reason = GetErrorMessage(fields.wholeField(19)).trim();
    nameOrder(record, fields);
    return record;
  });
}

/** The message's values that several parts of the text need. */
class Order {
  readonly segment = fields.whole(1);
  readonly type = orderTypeWords(fields.number(72), GetExchangeName(this.segment));
  readonly time = ['', '0'].includes(fields.value(66)) ? '' : messageTime(fields.value(66));
  readonly price = this.rupees(14, '0');
  readonly validity = fields.whole(16);
  readonly validityText = validityWords(this.segment, this.validity);
  readonly number = fields.has(18) ? `Order no ${fields.value(18)}` : '';
  readonly product = fields.value(368);
  readonly leg = fields.value(471);
  readonly inDollars =
    this.segment === Constants.C_V_DGCX_DERIVATIVES || this.segment === Constants.C_V_BFX_DERIVATIVES;
  readonly scrip = GetScripDesc({
    segmentId: this.segment,
    instrument: SHARE_SEGMENTS.has(this.segment) ? 'EQUITIES' : fields.value(43) || 'EQUITIES',
    token: fields.value(7),
    symbol: fields.value(31),
    series: fields.has(32) ? fields.value(32) : undefined,
    expiry: fields.value(33).toUpperCase(),
    strike: this.rupees(34),
    optionType: fields.value(35),
  });

  orderText(event: OrderEvent): string {
    return [
      GetRequestType(fields.value(23), fields.value(64)),
      IN_SHARES.has(this.segment) ? this.inShares() : IN_LOTS.has(this.segment) ? this.inLots() : '',
      productWords(this.product, this.segment),
      GetLegIndicatorText(this.product, this.leg),
      ` ${GetOrderStatus(fields.value(20))}${GetErrorMessage(fields.wholeField(19))}`,
      fields.value(497) === '1' ? ' ORDER TERMS MODIFIED' : '',
      event === 'stopLossTrigger' ? ' STOP LOSS TRIGGERED' : '',
    ].join('');
  }

  tradeText(): string {
    const side = fields.number(11) === 2 ? ' SOLD ' : ' BOUGHT ';
    const amount = fields.value(101);
    return [
      `Trade  ${this.time} ${this.scrip} ${side} against ${fields.value(18)} ${this.type} Normal, `,
      fields.value(12),
      this.inDollars ? ` at $ ${this.price} Amount $ ${amount}` : ` at Rs.${this.price} Amount Rs. ${amount}`,
      this.smartOrder(),
      ` Trade No ${fields.value(25)}`,
    ].join('');
  }

  get terms(): NonNullable<fn_OnlineResponse['Terms']> {
    const contract = CONTRACT.map((tag) => `${tag}=${fields.value(tag)}`).join('$');
    return { contract, price: this.price, trigger: this.rupees(15), type: this.type };
  }

  private inShares(): string {
    const days = this.validityText === 'GTD' ? `Days: ${fields.value(21)}` : '';
    return [
      `${this.opening()} at Rs. ${this.price} ${this.type}`,
      this.smartOrder(),
      ` Normal ${this.number} `,
      this.disclosed(),
      this.isStopLoss ? ` Trig Price:Rs. ${this.rupees(15)} ${days}` : '',
      this.isBracketMain ? `${this.bracketPrices()} ${days}` : '',
      this.validityText === '' ? '' : ` Validity: ${this.validityText} ${days}`,
      this.validity === 6 ? ` Fill: ${GetFillDesc(this.segment, this.validity)}` : '',
    ].join('');
  }

  private inLots(): string {
    const disclosed =
      this.segment === Constants.C_V_NMCE_DERIVATIVES ? '' : `  Disc Lot: ${fields.value(13)}`;
    const trigger = this.rupees(15);
    return [
      `${this.opening()} at ${this.inDollars ? '$' : 'Rs.'} ${this.price} ${this.type}`,
      ` Normal ${this.number}${disclosed}`,
      this.isStopLoss ? (this.inDollars ? ` Trig Price: $ ${trigger}` : ` Trig Price:Rs. ${trigger}`) : '',
      this.isBracketMain ? this.bracketPrices() : '',
      ` Validity: ${this.validityText}`,
    ].join('');
  }

  private opening(): string {
    const side = fields.number(11) === 2 ? 'SELL' : 'BUY';
    return `${this.time} ${this.scrip} ${side} ${fields.value(12)}`;
  }

  private disclosed(): string {
    if (this.segment !== Constants.C_V_MSX_CASH) return `Disc Qty:${fields.value(13)}`;
    return ['1', '2'].includes(fields.value(416)) ? '' : `Disc Lot:${fields.value(13)}`;
  }

  private smartOrder(): string {
    const id = fields.value(424);
    return id === '' || id === '0' ? '' : ` SORID: ${id}`;
  }

  get isStopLoss(): boolean {
    return this.type === 'SL' || this.type === 'SL MKT';
  }

  private get isBracketMain(): boolean {
    return this.product === 'B' && this.leg === '9';
  }

  private bracketPrices(): string {
    return [
      ` SL Price:Rs. ${this.rupees(491)}`,
      ` SL Trigger Price:Rs.${this.rupees(492)}`,
      ` SL Jump Price:Rs.${this.rupees(489, '0')}`,
      ` LTP Jump Price:Rs.${this.rupees(490, '0')}`,
      ` Profit Order Price:Rs.${this.rupees(493)}`,
    ].join('');
  }

  private rupees(tag: number, missing = ''): string {
    return ConvertToRsDL(fields.value(tag) || missing, fields.value(399), this.segment);
  }
}
