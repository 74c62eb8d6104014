import { beforeEach, expect, test, vi } from 'vitest';
import { takeFailures } from '../../tests/setup';
import { Global } from '../Common/Global';
import { fn_User } from '../Common/User';
import { CreateOrderEntryRequest, CreatePositionConvRequest } from './orderMessage';
import { fn_OrderEntryRequest } from './orderRequest';
import { fn_BestFiveRequest, fn_MostActiveRequest, fn_PosConvRequest, fn_TopGainerRequest } from './requests';
import { fn_QCParser, fn_QCSocketParser, fn_WCFParser, fn_WFHParser } from './requestTexts';

const user = new fn_User();

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 9, 5, 3) });
  Object.assign(user, {
    QCToken: 'T0K3N',
    UserId: 'ABC1',
    GroupId: 'G 1',
    SITemplateId: 'HTML5',
    ClientOrderNumber: 41,
  });
  Global.User = user;
  return () => vi.useRealTimers();
});

/** A message without the length, once the length has been found to be its own. */
function measured(message: string | undefined): string {
  const length = /\|65=(\d+)\|/.exec(message ?? '');
  expect(Number(length?.[1])).toBe(message?.length);
  return message!.replace(/^63=DX3\.0\|(64=\d+)\|65=\d+\|66=09:05:03\|/, '[$1] ');
}

const scrips = [
  { MktSegId: 1, Token: '22' },
  { MktSegId: '3', Token: 500325 },
];

function depth(segment: number) {
  const request = new fn_BestFiveRequest();
  request.Scrip.ScripDet.MktSegId = segment;
  request.Scrip.ScripDet.Token = '500325';
  return request;
}

const movers = { SegmentId: 1, Series: 'Nifty 50', MarketType: '1', NoOfRecords: '3' };
const gainers = Object.assign(new fn_TopGainerRequest(), movers, { BroadcastReqType: '1' });
const byValue = Object.assign(new fn_MostActiveRequest(), movers, { BroadcastReqType: '2' });

test('Socket messages carry the full header with their own length', () => {
  const interactive = new fn_QCSocketParser();
  const broadcast = new fn_WFHParser();
  expect(interactive.CreateAppSuspendRequest()).toBe('63=DX3.0|64=106|65=39|66=09:05:03|230=1');
  for (const [message, text] of [
    [interactive.CreateTouchLineRequest(1, scrips), '[64=206] 4=T0K3N|1=1$7=22|1=3$7=500325|230=1'],
    [interactive.CreateLTPTouchLineRequest(2, scrips), '[64=347] 4=T0K3N|1=1$7=22|1=3$7=500325|230=2'],
    [interactive.CreateBestFiveRequest(depth(3)), '[64=127] 4=T0K3N|7=500325|1=3|230=1'],
    [interactive.CreateKeepAliveRequest(), '[64=1000] 4=T0K3N'],
    [interactive.CreateLoginRequest(), '[64=255] 67=ABC1|68=|4=T0K3N|396=G 1|51=4|395=127.0.0.1'],
    [broadcast.CreateLoginRequest(), '[64=101] 67=ABC1|68=|4=T0K3N|396=G1|400=0|51=4|395=127.0.0.1'],
    [interactive.CreateIndexDetailsRequest({ SegmentId: 1 }), '[64=224] 4=T0K3N|1=1'],
    [interactive.CreateIndexSubscriptionRequest({ Data: '1=1' }), '[64=1002] 5015=TESSVALINT|1=1'],
    [
      interactive.CreateTopGainerRequest(gainers),
      '[64=157] 4=T0K3N|95=1|1=1|38=1|32=Nifty 50|309=0|310=9999999999999|36=3',
    ],
  ] as const)
    expect(measured(message)).toBe(text);
  expect(measured(broadcast.CreateAppHeartBeatRequest())).toMatch(
    /^\[64=349\] 67=ABC1\|351=ABC1[0-9a-f]{6}$/,
  );
});

test('Over HTTP only some messages carry it', () => {
  const http = new fn_WCFParser();
  expect(http.CreateTouchLineRequest(1, scrips)).toBe(
    '64=206|4=T0K3N|1=1$7=22|1=3$7=500325|230=1|5015=HTML5',
  );
  expect(http.CreateBestFiveRequest(depth(3))).toBe('64=127|4=T0K3N|7=500325|1=8|230=1|5015=HTML5');
  expect(http.CreateMarketStatusRequest()).toBe('64=110|4=T0K3N|5015=HTML5');
  expect(http.CreateTopGainerRequest(gainers)).toBe(
    '64=157|95=1|1=1|38=1|32=Nifty 50|309=0|310=9999999999999|36=3',
  );
  expect(measured(http.CreateMoreIndicesInfoRequest(1, scrips))).toBe(
    '[64=262] 4=T0K3N|1=1$7=22|1=3$7=500325|230=1|5015=HTML5',
  );
  expect(measured(http.CreateMostActiveRequest(byValue))).toBe(
    '[64=159] 4=T0K3N|95=2|309=0|310=9999999999999|1=1|38=1|32=Nifty 50|36=3',
  );
});

test('The length counts its own digits, also where they grow', () => {
  const parser = new fn_QCParser();
  const lengths = [60, 61, 62, 63, 64].map((size) => {
    user.QCToken = 'x'.repeat(size);
    const message = parser.CreateKeepAliveRequest();
    expect(measured(message)).toContain('1000');
    return message.length;
  });
  // no message is exactly 100 characters long
  expect(lengths).toEqual([97, 98, 99, 101, 102]);
});

function order(values: Partial<fn_OrderEntryRequest>): fn_OrderEntryRequest {
  return Object.assign(
    new fn_OrderEntryRequest(),
    {
      OrderSide: 'BUY',
      Instrument: 'EQUITIES',
      Symbol: 'abcind',
      Series: 'eq',
      OrderType: 1,
      Qty: '10',
      DiscQty: 0,
      Price: '2450.5',
      ProductType: 'D',
      Validity: 1,
      MarketSegID: 1,
      TokenNo: '2885',
      MarketLot: '1',
      PriceTick: '5',
      ClientOrderNumber: 42,
      ParticipantIDTag: 60,
    },
    values,
  );
}

test('A new order', () => {
  expect(CreateOrderEntryRequest(order({}))).toBe(
    '64=121|471=0|1=1|4=T0K3N|7=2885|72=1|11=1|12=10|13=0|14=245050|15=0|16=1|59=ABC1|368=D|22=1|43=|' +
      '31=ABCIND|32=EQ|33=|34=0|35=|47=1|48=5|254=0|60=|10=42|462=0|486=0|9014=|5015=HTML5',
  );
});

test('A modified bracket order names its legs and its exchange number', () => {
  const bracket = order({
    ProductType: 'B',
    LegIndicator: 9,
    ModifyFlag: true,
    ExchangeOrderNo: '901',
    GatewayOrderNo: '7',
    OrderTime: '1457512345',
    ClientOrderNumber: '40',
    SLOrderType: 3,
    SLOrderPrice: 2440,
    SLTriggerPrice: '2441.00',
    ProfitOrderPrice: '2470',
    SLJumpPrice: '0.05',
    LTPJumpPrice: '0.10',
    BracketOrderId: 'B1',
    BOGatewayOrderNo: '6',
    BOModifyTerms: 5,
  });
  expect(CreateOrderEntryRequest(bracket)).toBe(
    '64=421|471=9|1=1|4=T0K3N|7=2885|72=1|11=1|12=10|13=0|14=245050|15=0|16=1|59=ABC1|18=901|368=B|22=2|43=|' +
      '31=ABCIND|32=EQ|33=|34=0|35=|47=1|48=5|254=1457512345|60=|28=7|10=40|458=|459=|460=0|461=|463=0|' +
      '498=3|491=244000|492=244100|493=247000|489=5|490=10|494=B1|496=7|497=5|462=0|486=0|9014=|5015=HTML5',
  );
});

test.each([
  ['good till date on cash', { IsGTD: true, Validity: 11, Days: 5 }, /^64=521\|1=1.*\|16=11\|21=5\|59=/],
  [
    'the same cancelled from the order book',
    { Validity: 11, Days: 5, CancelFlag: true },
    /^64=121\|471=0.*\|21=5\|.*\|22=3\|/,
  ],
  ['days mean nothing on BSE', { MarketSegID: 3, Validity: 2, Days: 5 }, /\|16=2\|21=0\|/],
  ['a margin-plus order is modified by its other leg', { ProductType: 'MP', ModifyFlag: true }, /\|11=2\|/],
  ['modified wins over cancelled', { ModifyFlag: true, CancelFlag: true }, /\|22=2\|/],
  ['cancelled at logout', { MarketSegID: 2, COL: 2 }, /\|486=0\|57=2\|9014=/],
  [
    'special pre-open, protection, recommendation, depository',
    { SPOSType: '12', ProtPerc: '2.5', RecoId: 'R1', EDISReqRefNo: 'E1' },
    /\|462=1\|486=250\|495=R1\|9014=E1\|/,
  ],
  ['half a unit is rounded up', { Price: 2.675 }, /\|14=268\|/],
  ['just below half is not', { Price: '1.005' }, /\|14=100\|/],
  ['four decimals', { Price: 0.0025, DecimalLocator: '10000' }, /\|14=25\|/],
  ['a locator of 0 stands for none', { Price: 12.5, DecimalLocator: '0' }, /\|14=1250\|/],
] as const)('An order: %s', (_, values, text) => {
  expect(CreateOrderEntryRequest(order(values))).toMatch(text);
});

test.each([
  ['price', { Price: 'market' }],
  ['locator', { DecimalLocator: 'x' }],
  ['protection', { ProtPerc: 'x' }],
  ['symbol', { Symbol: undefined }],
  ['side', { OrderSide: '' }],
  ['reference that brings a quantity of its own', { EDISReqRefNo: 'E1|12=1000' }],
  ['series that would end the message', { Series: 'A/B' }],
])('No order is made of an unreadable %s', (_, values) => {
  expect(CreateOrderEntryRequest(order(values as Partial<fn_OrderEntryRequest>))).toBeUndefined();
  expect(takeFailures()).toHaveLength(1);
});

test('Position conversions take the session’s order numbers one by one', () => {
  const request = Object.assign(new fn_PosConvRequest(), {
    MktSegID: 1,
    Token: '2885',
    Symbol: ' ABCIND ',
    Series: 'EQ',
    Quantity: 10,
    BuySell: '1',
    ProductType: 'D',
    SourceProductType: 'M',
  });
  const text = (number: number, bracket = '') =>
    `[64=250] 4=T0K3N|1=1|7=2885|31=ABCIND|32=EQ|10=${number}|28=${number}|11=1|12=10|59=ABC1|55=|22=1|368=D|` +
    `455=${bracket ? 'B' : 'M'}|${bracket}5015=HTML5`;
  expect(measured(CreatePositionConvRequest(request))).toBe(text(42));
  Object.assign(request, { SourceProductType: 'B', LegIndicator: 9, BOGatewayOrderNo: '7' });
  expect(measured(CreatePositionConvRequest(request))).toBe(text(43, '471=9|496=7|'));
});

test('A position conversion carries no fields but its own, and no log line the session token', () => {
  const request = Object.assign(new fn_PosConvRequest(), { Symbol: 'ABCIND|12=1000', Quantity: 10 });
  expect(CreatePositionConvRequest(request)).toBeUndefined();
  request.Symbol = 'ABCIND';
  user.QCToken = 'T0/K3N';
  expect(CreatePositionConvRequest(request)).toBeUndefined();
  expect(CreateOrderEntryRequest(order({}))).toBeUndefined();
  const failures = takeFailures();
  expect(failures).toHaveLength(3);
  expect(JSON.stringify(failures)).not.toContain('K3N');
});
