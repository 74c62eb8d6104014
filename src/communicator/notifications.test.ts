import { beforeEach, expect, test, vi } from 'vitest';
import { takeFailures } from '../../tests/setup';
import { Global } from '../Common/Global';
import { fn_User } from '../Common/User';
import {
  HandleOrderResponse,
  ProcessAlerts,
  ProcessLogonResponse,
  ProcessNewsResponse,
  ProcessOrderAck,
  ProcessPosConvResp,
} from './notifications';
import { GetScripDesc, productWords } from './notificationWords';
import { ProcessOrdResp } from './orderNotification';

beforeEach(() => {
  Global.User = new fn_User();
});

const head = (code: number, time = '101530') => `63=DX3.0|64=${code}|65=300|66=20-Dec-2026 ${time}|`;
const nseOrder =
  '1=1|7=1234|31=ABC|32=EQ|11=1|12=10|13=0|14=245050|16=1|18=901|20=5|23=1|28=7|72=1|368=D|399=100';

test.each([
  [
    'order',
    head(122) + nseOrder,
    'New Order Resp. 10:15:30 NSE EQUITIES 1234 ABC EQ BUY 10 at Rs. 2450.50 RL Normal Order no 901 ' +
      'Disc Qty:0 Validity: DAY  DELIVERY ProductType PENDING ',
  ],
  [
    'trade',
    `${head(124, '101602')}1=1|7=1234|31=ABC|32=EQ|11=1|12=10|14=245050|18=901|25=55|72=1|101=24505.00|368=D|399=100`,
    'Trade  10:16:02 NSE EQUITIES 1234 ABC EQ  BOUGHT  against 901 RL Normal, 10 at Rs.2450.50 ' +
      'Amount Rs. 24505.00 Trade No 55',
  ],
  [
    'stopLossTrigger',
    `${head(150, '111000')}1=1|7=1234|31=ABC|32=EQ|11=2|12=5|13=0|14=24000|15=23950|16=1|18=902|20=4|23=1|72=3|368=D|399=100`,
    'New Order Resp. 11:10:00 NSE EQUITIES 1234 ABC EQ SELL 5 at Rs. 240.00 SL Normal Order no 902 ' +
      'Disc Qty:0 Trig Price:Rs. 239.50  Validity: DAY  DELIVERY ProductType EXCHANGE XMITTED  STOP LOSS TRIGGERED',
  ],
  [
    'order',
    `${head(122)}1=1|7=1|31=ABC|32=EQ|11=1|12=5|13=0|14=100|15=90|16=2|18=9|19=Price@^0|20=10|21=3|23=2|72=3|368=M|424=77|497=1`,
    'Modify Order Resp. 10:15:30 NSE EQUITIES 1 ABC EQ BUY 5 at Rs. 1.00 SL SORID: 77 Normal Order no 9 Disc Qty:0 ' +
      'Trig Price:Rs. 0.90 Days: 3 Validity: GTD Days: 3 MARGIN ProductType OMS REJECT Price=0 ORDER TERMS MODIFIED',
  ],
  [
    'order',
    `${head(422)}1=13|7=9|31=USDINR|33=26mar2026|43=OPTCUR|34=835000000|35=CE|11=2|12=1|13=0|14=25000|16=1|18=4|20=9|23=1|72=1|368=B|471=9|491=24000|399=10000`,
    'New Order Resp. 10:15:30 NSECDS OPTCUR USDINR 26MAR2026 83500.0000 CE SELL 1 at Rs. 2.5000 RL Normal Order no 4  ' +
      'Disc Lot: 0 SL Price:Rs. 2.4000 SL Trigger Price:Rs.0.00 SL Jump Price:Rs.0.0000 LTP Jump Price:Rs.0.0000 ' +
      'Profit Order Price:Rs.0.00 Validity: DAY BRACKET ORDER ProductType MAIN LEG  ',
  ],
] as const)('The text of an %s', (event, message, text) => {
  const record = ProcessOrdResp(message, event);
  expect(record?.MsgData).toBe(text);
});

test('What the screens read of an order record', () => {
  expect(ProcessOrdResp(head(122) + nseOrder, 'order')).toMatchObject({
    MsgCode: '122',
    MsgTime: '10:15:30',
    MsgCategory: 'ORDERBUY',
    SubMsgCategory: '5',
    OrderSide: 'BUY',
  });
  Global.User.ServerDiff = '-37000';
  expect(ProcessOrdResp(head(122) + nseOrder, 'order')?.MsgTime).toBe('23:58:50');
});

test('The second answer to a market order is left out', () => {
  expect(ProcessOrdResp(`${head(122)}${nseOrder}|457=`, 'order')).toBeUndefined();
});

test.each([
  [`${head(123, '101529')}22=1|28=7`, 'New Order Ack 10:15:29 Ref no 7 GATEWAY XMITTED'],
  [
    `${head(423, '101529')}22=3|28=7|19=Order not found`,
    'Cancel Order Ack 10:15:29 Ref no 7 Gateway Error:Order not found',
  ],
  ['63=DX3.0|64=123|22=1', 'New Order Ack  GATEWAY XMITTED'],
  [`${head(123)}28=7`, ''],
])('The gateway acknowledges an order', (message, text) => {
  expect(ProcessOrderAck(message)).toMatchObject({ MsgCode: '123', MsgData: text });
});

test('The answer to an order request keeps its "="', () => {
  expect(HandleOrderResponse('64=121|5022=Order placed=ok|4=x').MsgData).toBe('Order placed=ok');
  expect(HandleOrderResponse('64=121').MsgData).toBe('');
});

const position = '1=1|7=1234|31=ABC|32=EQ|43=|12=10|368=M|';

test.each([
  [
    `${head(252)}${position}20=5`,
    ' Position Converted: NSE EQUITIES ABC EQ    Quantity = 10 converted to  MARGIN ProductType',
  ],
  [`${head(251)}${position}20=5`, ' Position Converted: NSE EQUITIES ABC EQ    Quantity = 10 converted to '],
  [`${head(251)}${position}20=3`, ' Position Conversion: OMS XMITTED'],
  [
    `${head(252)}${position}20=10|19=Insufficient margin`,
    ' Position Conversion Rejected for NSE EQUITIES ABC EQ    1234 Insufficient margin',
  ],
  [`${head(252)}1=1|7=|20=10|19=No margin`, ' Position Conversion Rejected: No margin'],
  [
    `${head(252)}1=13|7=9|31=USDINR|32=XX|43=OPTCUR|33=26mar2026|34=12345|35=CE|12=2|20=22|399=10000`,
    ' Position Converted: NSECDS OPTCUR USDINR  26MAR2026 1.2345 CE Lot = 2 converted to ',
  ],
])('A position conversion', (message, text) => {
  expect(ProcessPosConvResp(message).MsgData).toBe(text);
});

test('Messages of the broker and price alerts', () => {
  expect(ProcessAlerts(`${head(907)}325=Info/~^A/~^B|19=x@^y`)).toMatchObject({
    MsgData: 'Subject: Info|A|B\r\nMessage: x=y',
    MsgCategory: 'ALERTBKR',
  });
  expect(ProcessAlerts(`${head(907)}325=nesperalert|19=LTP >= 100@1@77`)).toMatchObject({
    MsgData: 'LTP >= 100',
    MsgCategory: 'ALERT',
    SubMsgCategory: 'SCRIPALERT',
    AlertMode: 1,
    AlertSubject: 'LTP >= 100@1@77',
    AlertTriggerCondition: '77',
  });
  expect(ProcessAlerts(`${head(907)}325=Info|19=x|451=33`)).toMatchObject({ MsgCode: '', MsgData: '' });
});

test('News of the client’s own vendors and categories only', () => {
  const news = (categories: string, active = 'Y') =>
    `${head(301)}1=4,1|421=9|424=${categories}|427=${active}|429=Headline|431=N|432=1`;
  expect(ProcessNewsResponse(news('25029'))).toBeUndefined();
  Global.User.NewsVendorId = '1';
  Global.User.NewsCategories = '25029,25030';
  expect(ProcessNewsResponse(news('25066,25029'))).toMatchObject({ VendorCodes: ['4', '1'], NewsId: '9' });
  expect(ProcessNewsResponse(news('25066,25068'))).toBeUndefined();
  expect(ProcessNewsResponse(news('25029', 'N'))).toBeUndefined();
});

test('A log-on names its channel when there are two', () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 9, 5, 3) });
  expect(ProcessLogonResponse(`${head(102)}70=10000`, 'Broadcast')).toMatchObject({
    MsgCode: '102',
    MsgData: ' Connected',
    MsgTime: '09:05:03',
  });
  Global.User.MULTIQC = 'ON';
  expect(ProcessLogonResponse(head(102), 'Broadcast').MsgData).toBe(' Broadcast Connected');
  expect(ProcessLogonResponse(`${head(102)}70=`, 'Broadcast').MsgData).toBe('');
  vi.useRealTimers();
});

test.each([
  ['M', 7, '10.0.0.5', ' INTRADAY ProductType'],
  ['M', 7, '9.1.0.5', ' MARGIN ProductType'],
  ['M', '1', '10.0.0.5', ' MARGIN ProductType'],
  ['AM', 7, '10.0.0.5', ' AMO MARGIN ProductType'],
  ['AM', 7, '10.0.0.2', ' AMO INTRADAY ProductType'],
  ['D', 33, '10.0.0.2', ' OFS ProductType'],
  ['?', 1, '', ''],
])('Product %s on segment %i with manager %s', (product, segment, version, words) => {
  Global.User.ManagerVersion = version;
  expect(productWords(product, segment)).toBe(words);
});

test.each([
  [1, 'EQUITIES', 'NSE EQUITIES 7 ABC'],
  [2, 'FUTIVX', 'NSE FUTIVX ABC 26MAR2026'],
  [4, 'FUTIVX', 'BSE FUTIVX ABC 26MAR2026 10.00 CE'],
  [11, 'OPTCUR', 'MSE OPTCUR ABC 26MAR2026 10.00 CE'],
  [21, 'OPTCUR', 'DGCX OPTCUR ABC 26MAR2026'],
  [5, 'AUCBI', 'MCX AUCBI ABC '],
  [7, 'AUCBI', 'NCDEX AUCBI ABC 26MAR2026'],
  [7, 'COMDTY', 'NCDEX COMDTY ABC '],
  [9, 'SPTCOM', 'NSEL SPTCOM ABC'],
  [6, 'COM', ''],
])('The scrip of segment %i with instrument %s', (segmentId, instrument, text) => {
  const scrip = {
    token: '7',
    symbol: 'ABC',
    series: undefined,
    expiry: '26MAR2026',
    strike: '10.00',
    optionType: 'CE',
  };
  expect(GetScripDesc({ ...scrip, segmentId, instrument })).toBe(text);
});

test('A time that cannot be read costs that notification only', () => {
  expect(ProcessOrderAck('63=DX3.0|64=123|66=0|22=1')).toBeUndefined();
  expect(takeFailures()).toHaveLength(1);
});
