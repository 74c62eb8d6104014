import { beforeEach, describe, expect, test, vi } from 'vitest';
import { takeFailures } from '../../../tests/setup';
import { Constants, resetRenamedConstants } from '../../Common/constants';
import { Global } from '../../Common/Global';
import { fn_User } from '../../Common/User';
import { CreateOrderEntryRequest } from '../../communicator/orderMessage';
import type { fn_OrderEntryRequest } from '../../communicator/orderRequest';
import { fn_ExchManager } from '../exchange/manager';
import { type OrderDetailValues, orderDetails } from './orderDetails';
import { CalculateDiscQty, orderTypeCode, productCode } from './requestCodes';
import { attemptOrder } from './sendOrder';

const SHARE: Partial<OrderDetailValues> = {
  SelOperation: 'BUY',
  SelExchange: 'NSE',
  SelInstrument: 'EQUITIES',
  SelSymbol: 'ABCIND',
  SelSeries: 'EQ',
  MarketSegmentId: 1,
  MapMarketSegmentId: 1,
  SelToken: '22',
  SelMarketLot: '1',
  SelPriceTick: '5',
  SelDecimalloc: '100',
  SelOrderTypes: 'RL',
  SelValidity: 'DAY',
  SelProduct: 'DELIVERY',
  SelQty: '100',
  SelDiscQty: '',
  SelPrice: '101.50',
  SelTriggerPrice: Number.NaN,
  SelProdPer: '',
  IsSpread: '0',
  ModifyFlag: false,
  GatewayOrderNo: '',
};

const QUOTE: Partial<OrderDetailValues> = {
  BuyPrice: '100.00',
  SellPrice: '100.50',
  MPLTP: '100.25',
  MPClosePrice: '99',
  MPLowPr: '95',
  MPHighPr: '105',
};

const BOOK_ROW: Partial<OrderDetailValues> = {
  ModifyFlag: false,
  CancelFlag: true,
  GatewayOrderNo: '900012',
  ClientOrderNumber: '17',
  ExchangeOrderNo: '1100000007',
  OrderTime: '1331548200',
  ParticipantID: ' ',
  MapMarketSegmentId: ' ',
  SelMPMFFlag: ' ',
  IsSpread: false,
  AMOID: '',
};

const BRACKET: Partial<OrderDetailValues> = {
  ...QUOTE,
  SelProduct: 'BRACKET ORDER',
  SelProdPer: '1.00',
  MPOrderType: 'SL',
  MPPrice: '',
  SLOrderPrice: 0,
  SLTriggerPrice: '95',
  ProfitOrderPrice: '102',
  MPLimitPriceLowRange: 94,
  MPLimitPriceHighRange: 99,
  TrailingSL: true,
  SLJumpPrice: '0.50',
};

let manager: fn_ExchManager;

beforeEach(() => {
  resetRenamedConstants();
  Global.dConfigMaster = Object.create(null);
  Global.User = Object.assign(new fn_User(), {
    LoginAllowedVal: '1$2$3$33',
    ExchangeAllowedVal: '1$2$3$33',
    ClientOrderNumber: 41,
    UserId: 'ASHA01',
    QCToken: 'T1',
    NSEEQParticipantID: '',
    NSXParticipantID: 'FII7',
    BSEPartType: 'CLI',
  });
  manager = new fn_ExchManager();
  Global.ExchManager = manager;
});

const fill = (...parts: Partial<OrderDetailValues>[]): fn_OrderEntryRequest | undefined =>
  manager.FillOrderRequest(orderDetails(Object.assign({}, SHARE, ...parts)));

const stopLoss = { SelOrderTypes: 'SL', SelTriggerPrice: 101 };
const marginPlus = { SelProduct: 'MARGINPLUS', MPOrderType: 'SL', MPPrice: '', MPActualLowPr: 99.5 };
const bid = { SelExchange: 'NSE-OTS', MarketSegmentId: 33, SelProduct: 'OFS', SelPrice: '0' };

describe('the order request', () => {
  test.each<[string, Partial<OrderDetailValues>[], Partial<fn_OrderEntryRequest>]>([
    [
      'a new limit order',
      [],
      {
        OrderSide: 'BUY',
        MarketSegID: 1,
        TokenNo: '22',
        OrderType: 1,
        Qty: 100,
        DiscQty: 0,
        Price: '101.50',
        TriggerPrice: '',
        ProductType: 'D',
        Validity: 1,
        COL: 1,
        DecimalLocator: 100,
        ClientOrderNumber: 42,
        GatewayOrderNo: '',
        ModifyFlag: false,
        CancelFlag: '',
        IsGTD: false,
        ParticipantIDTag: 60,
        ParticipantID: '',
      },
    ],
    [
      'a market order within the day range',
      [QUOTE, { SelPrice: '0.00', SelProdPer: '5' }],
      { OrderType: 2, Price: 105 },
    ],
    [
      'a market sell',
      [QUOTE, { SelPrice: '0.00', SelProdPer: '2', SelOperation: 'SELL' }],
      { OrderType: 2, Price: 98.5 },
    ],
    [
      'a market sell where the exchange knows no protection',
      [QUOTE, { SelPrice: '0.00', SelProdPer: '', SelOperation: 'SELL' }],
      { OrderType: 2, Price: 100 },
    ],
    [
      'a market sell whose protection is smaller than the spread',
      [QUOTE, { BuyPrice: '98.00', SelPrice: '0.00', SelProdPer: '2', SelOperation: 'SELL' }],
      { OrderType: 2, Price: 96.05 },
    ],
    [
      'a stop-loss order at market carries its trigger',
      [QUOTE, stopLoss, { SelPrice: 0 }],
      { OrderType: 4, Price: 101, TriggerPrice: 101 },
    ],
    [
      'a scrip that knows no spreads',
      [QUOTE, { SelPrice: '0', IsSpread: '' }],
      { OrderType: 2, Price: 100.5 },
    ],
    ['a spread of the second kind', [stopLoss, { IsSpread: '2', SelPrice: '-0.50' }], { OrderType: 3 }],
    ['numbers as books write them', [{ SelQty: '1,500', SelDiscQty: '1,000' }], { Qty: 1500, DiscQty: 1000 }],
    [
      'cancel on logout, for day orders only',
      [{ SelCOL: true, MarketSegmentId: 2, SelProduct: 'INTRADAY' }],
      { COL: 2, ProductType: 'M' },
    ],
    [
      'cancel on logout with another validity',
      [{ SelCOL: true, SelValidity: 'IOC' }],
      { COL: 1, Validity: 4 },
    ],
    [
      'a modification keeps its numbers',
      [BOOK_ROW, { ModifyFlag: true, CancelFlag: undefined, SelPrice: '102' }],
      { ModifyFlag: true, GatewayOrderNo: '900012', ClientOrderNumber: '17', Price: '102' },
    ],
    [
      "an institution's change on currencies, whose participant no book tells",
      [BOOK_ROW, { ModifyFlag: true, CancelFlag: undefined, MarketSegmentId: 13, ParticipantID: '' }],
      { ParticipantIDTag: 60, ParticipantID: 'FII7' },
    ],
    [
      'the cancellation of a market order, which knows no quotes',
      [BOOK_ROW, { SelPrice: '0.00', SelDecimalloc: '0', SelPriceTick: '' }],
      { CancelFlag: true, OrderType: 2, Price: 0, DecimalLocator: 100, ExchangeOrderNo: '1100000007' },
    ],
    [
      'an equity good-till-date order',
      [{ SelValidity: 'GTD1', SelDay: 30, IsGTD: true }],
      { Validity: 11, Days: 30, IsGTD: true },
    ],
    [
      'the same by its plain name, on BSE for a participant',
      [{ SelValidity: 'GTD', MarketSegmentId: '3', SelExchange: 'BSE' }],
      { Validity: 11, ParticipantIDTag: 404, ParticipantID: 'CLI' },
    ],
    ['good till date on derivatives', [{ SelValidity: 'GTD', MarketSegmentId: 4 }], { Validity: 2 }],
    [
      'a bracket order with its legs',
      [BRACKET],
      {
        ProductType: 'B',
        Price: '101.50',
        SLOrderType: 4,
        SLOrderPrice: 94.05,
        SLTriggerPrice: '95',
        ProfitOrderPrice: '102',
        TrailingSL: true,
        SLJumpPrice: '0.50',
        LTPJumpPrice: '',
      },
    ],
    [
      'a bracket at market stays a tick below its profit',
      [BRACKET, { SelPrice: 0, ProfitOrderPrice: '100.80' }],
      { Price: 100.75 },
    ],
    [
      'the exit of a bracket names the price of the square-off',
      [BRACKET, BOOK_ROW, { SLOrderPrice: '94.50', ProfitOrderPrice: undefined }],
      { CancelFlag: true, MPBasePrice: 99.5, SLOrderPrice: '94.50' },
    ],
    [
      'the exit of a bracket without quotes',
      [
        BRACKET,
        BOOK_ROW,
        { BuyPrice: '', SellPrice: '', MPLTP: '', MPClosePrice: '', MPLowPr: '', MPHighPr: '' },
      ],
      { MPBasePrice: '0' },
    ],
    [
      'a margin-plus order at market',
      [marginPlus, { MPLTP: 0, MPClosePrice: 250, MPDPRFlag: 1, MPBasePrice: 7, SelPrice: 0 }],
      {
        ProductType: 'MP',
        OrderType: 4,
        Price: 99.5,
        MPMFFlag: '1',
        MPFirstLegPrice: 250,
        MPBasePrice: 0,
        MPExpiryValue: '-1',
      },
    ],
    [
      'its stop loss, moved to the market, keeps the end of the range at which it sells',
      [marginPlus, BOOK_ROW, { SelPrice: 0, ModifyFlag: true, CancelFlag: undefined, MPActualHighPr: 110 }],
      { Price: 99.5 },
    ],
    ['a bid without a price', [bid], { Price: '0', SelMargin: '' }],
    [
      'a bid at the cut-off of an issue with a set price',
      [bid, { ChkCutOff: true, hasCutOff: true, IsCutOffAllowed: '1', IsSetPrice: '1', SetPrice: '210.00' }],
      { Price: 210 },
    ],
  ])('%s', (_case, parts, expected) => {
    expect(fill(...parts)).toMatchObject(expected);
  });

  test('new orders are numbered one after the other, others keep their number', () => {
    const numbers = [fill(), fill(), fill(BOOK_ROW)].map((request) => request?.ClientOrderNumber);
    expect(numbers).toEqual([42, 43, '17']);
    expect(Global.User.ClientOrderNumber).toBe(43);
  });

  test('first-leg price of margin plus on NMCE', () => {
    Global.dConfigMaster['MARGINPLUS_PROTPERC'] = '2';
    const firstLeg = (side: string, low: number, high: number) =>
      fill(marginPlus, {
        SelExchange: 'NMCE',
        SelOperation: side,
        MPPrice: '99',
        MPLTP: 100,
        MPLowPr: low,
        MPHighPr: high,
      })?.MPFirstLegPrice;
    expect([firstLeg('BUY', 95, 105), firstLeg('SELL', 95, 105), firstLeg('BUY', 95, 101)]).toEqual([
      102, 98, 101,
    ]);
  });
});

test.each<[string, Partial<OrderDetailValues>[], string]>([
  [
    'new',
    [],
    '64=121|471=0|1=1|4=T1|7=22|72=1|11=1|12=100|13=0|14=10150|15=0|16=1|59=ASHA01|368=D|22=1|43=|31=ABCIND|32=EQ|33=|34=0|35=|47=1|48=5|254=0|60=|10=42|462=0|486=0|9014=|5015=HTML5',
  ],
  [
    'modified',
    [BOOK_ROW, { ModifyFlag: true, CancelFlag: undefined, SelPrice: '102' }],
    '64=121|471=0|1=1|4=T1|7=22|72=1|11=1|12=100|13=0|14=10200|15=0|16=1|59=ASHA01|18=1100000007|368=D|22=2|43=|31=ABCIND|32=EQ|33=|34=0|35=|47=1|48=5|254=1331548200|60=|28=900012|10=17|462=0|486=0|9014=|5015=HTML5',
  ],
  [
    'cancelled',
    [BOOK_ROW],
    '64=121|471=0|1=1|4=T1|7=22|72=1|11=1|12=100|13=0|14=10150|15=0|16=1|59=ASHA01|18=1100000007|368=D|22=3|43=|31=ABCIND|32=EQ|33=|34=0|35=|47=1|48=5|254=1331548200|60=|28=900012|10=17|462=0|486=0|9014=|5015=HTML5',
  ],
  [
    'a bracket',
    [BRACKET],
    '64=421|471=|1=1|4=T1|7=22|72=1|11=1|12=100|13=0|14=10150|15=0|16=1|59=ASHA01|368=B|22=1|43=|31=ABCIND|32=EQ|33=|34=0|35=|47=1|48=5|254=0|60=|10=42|458=|459=|460=0|461=|463=0|498=4|491=9405|492=9500|493=10200|489=50|490=0|494=|496=|497=|462=0|486=100|9014=|5015=HTML5',
  ],
  [
    'good till date',
    [{ SelValidity: 'GTD1', SelDay: 30, IsGTD: true }],
    '64=521|1=1|4=T1|7=22|72=1|11=1|12=100|13=0|14=10150|15=0|16=11|21=30|59=ASHA01|368=D|22=1|43=|31=ABCIND|32=EQ|33=|34=0|35=|47=1|48=5|254=0|60=|10=42|462=0|486=0|9014=|5015=HTML5',
  ],
])('the whole message of an order that is %s', (_case, parts, message) => {
  expect(CreateOrderEntryRequest(fill(...parts)!)).toBe(message);
});

describe('An order belongs to the market in which it was checked', () => {
  test.each([
    ['as it was confirmed before the close', { MarketStatus: 'Open' }, 'D'],
    ['as it is, when nobody has looked', {}, 'AD'],
    ['to cancel an order of the day after the close', { CancelFlag: true }, 'D'],
  ])('%s', (_case, details, code) => {
    vi.spyOn(manager, 'GetMktStatus').mockReturnValue('AMO');
    expect(fill(details)?.ProductType).toBe(code);
  });
});

test.each([
  ['no side', { SelOperation: '' }],
  ['no segment', { MarketSegmentId: '' }],
])('An order with %s makes none', (_case, missing) => {
  expect(attemptOrder(orderDetails({ ...SHARE, ...missing }))).toBeUndefined();
  expect(takeFailures()).toMatchObject([{ operation: 'FillOrderRequest()', source: 'tr_ExchManager' }]);
});

test.each([
  ['RL', '', 'EQUITIES', '', '0', 2],
  ['RL', 0, 'AUCTSO', '', '0', 11],
  ['RL MKT', '101.5', 'EQUITIES', '', '0', 1],
  ['SL', '99', 'EQUITIES', 'MARGINPLUS', '0', 4],
  ['SL', '99', 'EQUITIES', 'DELIVERY', '0', 3],
  ['SL', 0, 'EQUITIES', '', '', 0],
  ['SL', undefined, 'FUTSTK', '', '1', 4],
  ['CA', 0, 'EQUITIES', '', '0', 11],
])('order type %s at %s for %s, %s, spread %s: %i', (text, price, instrument, product, isSpread, code) => {
  expect(orderTypeCode(text, price, instrument, product, '1', isSpread)).toBe(code);
});

describe('product codes', () => {
  test.each([
    ['MARGIN', 'Open', 1, 'M'],
    ['MARGIN', 'AMO', 1, 'AM'],
    ['INTRADAY', 'Open', 1, ''],
    ['INTRADAY', 'Open', 16, 'M'],
    ['CARRYFORWARD', 'Open', '16', 'D'],
    ['CARRYFORWARD', 'AMO', 2, 'AD'],
    ['OFS', 'Open', 33, 'M'],
    ['MTF', 'AMO', 1, 'MF'],
    ['UNKNOWN', 'Open', 1, ''],
  ])('%s while %s on segment %s: %s', (product, status, segment, code) => {
    expect(productCode(product, status, segment)).toBe(code);
  });

  test('a login that gives two products one name', () => {
    Constants.C_S_PRODUCTTYPE_MARGIN_TEXT = 'INTRADAY';
    expect([1, 2].map((segment) => productCode('INTRADAY', 'Open', segment))).toEqual(['M', 'M']);
  });
});

test.each(['GTC', 'GTD', 'GTT'])(
  'Till-date orders of shares go out as such, also when the broker calls them %s',
  (name) => {
    Constants.C_S_VALUE_EQUITY_GTD = name;
    expect(fill({ SelValidity: name, SelDay: 30 })).toMatchObject({ Validity: 11, Days: 30 });
  },
);

test.each([
  [1, '100', 'EQUITIES', 0],
  [1, '40', 'EQUITIES', 40],
  [19, '', 'FUTCOM', 100],
  [19, '150', 'FUTCOM', 100],
  [5, '40', 'AUCBI', 0],
  [5, '40', 'FUTCOM', 40],
  [33, '40', 'EQUITIES', 0],
  [6, '40', 'SPOT', 40],
])('on segment %i, %s of 100 %s shown are sent as %i', (segment, disclosed, instrument, sent) => {
  expect(CalculateDiscQty('100', disclosed, segment, instrument)).toBe(sent);
});
