import { beforeEach, expect, test, vi } from 'vitest';
import { takeFailures } from '../../../tests/setup';
import { storeIn } from '../../Common/fixture';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { fn_User } from '../../Common/User';
import { createRootScope } from '../../framework/scope';
import type { ScreenScope } from '../../framework/types';
import { fn_HoldingViewViewModel } from './holdings';
import { fn_Holding, totalsOf } from './holdingValue';
import { fn_MyPortfolioModel } from './portfolio';

const scope = createRootScope((_operation, error) => {
  throw error;
});

/** What the services answer, by method, and what they were asked. */
let answers: Record<string, string>;
let asked: Record<string, string>;

beforeEach(() => {
  storeIn(new Map());
  answers = {};
  asked = {};
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    const method = address.split('/').pop()!;
    asked[method] = JSON.parse(body).strRequest;
    return Response.json({ ResponseStatus: true, ResponseString: answers[method] ?? '' });
  });
  Global.User = Object.assign(new fn_User(), { UserId: 'ASHA01', UserName: 'M/S ABC', QCToken: 'TOKEN' });
  Global.ExchManager = null;
});

const settled = () => new Promise((done) => setTimeout(done, 10));

const place = (Free: number, Block = 0) => ({ Avail: Free + Block, Block, Free });
const details = {
  ISIN: 'INE001',
  ScripName: 'ABC',
  segment: '1',
  Token: '22',
  LTP: '101.50',
  ClosePrice: '100',
  BuyAvgPrice: '100',
  DP: place(10),
  Pool: place(0),
  SAR: place(0),
  Today: place(0),
};

test.each([
  ['a gain', {}, { MarketValue: 1015, PurchaseValue: 1000, MTM: 15, todaysGL: 15 }],
  ['a price in groups', { LTP: '1,234.50' }, { MarketValue: 12345 }],
  ['pledged shares', { DP: place(4, 6) }, { MarketValue: 406, PurchaseValue: 400 }],
  ['an unknown cost', { BuyAvgPrice: 'NA' }, { MarketValue: 1015, PurchaseValue: undefined, MTM: undefined }],
  [
    'no price',
    { LTP: 0, ClosePrice: 0 },
    { MarketValue: undefined, PurchaseValue: undefined, todaysGL: undefined },
  ],
  ['no trade yet today', { LTP: '0.00' }, { MarketValue: 1000, PurchaseValue: 1000, MTM: 0, todaysGL: 0 }],
])('A holding with %s', (_name, changes, expected) => {
  expect(new fn_Holding({ ...details, ...changes })).toMatchObject(expected);
});

test.each([
  ['has its own price', 'NA', 10, 1100, 110],
  ['is blended with what was there', '100', 4, 440, 104],
  ['says nothing of shares whose cost nobody knows', 'NA', 4, 440, undefined],
  ['counts no more than is left', '100', 20, 2200, 110],
])('What was bought today %s', (_name, BuyAvgPrice, quantity, value, average) => {
  expect(new fn_Holding({ ...details, BuyAvgPrice }, { quantity, value }).BuyAvgPrice).toBe(average);
});

test('The gain on top leaves out what has no cost', () => {
  const rows = [new fn_Holding(details), new fn_Holding({ ...details, LTP: 20, BuyAvgPrice: 'NA' })];
  const { TotalMarketValue, TotalPurchaseValue, TotalMTM } = totalsOf(rows);
  expect([TotalMarketValue, TotalPurchaseValue, TotalMTM]).toEqual([1215, 1000, 15]);
});

const own = (sISINNo: string, more = {}) => ({
  sISINNo,
  sScripName: sISINNo,
  nAvailDPBalanceQty: 10,
  nLTP: 5,
  MktSegId: '1',
  Token: '22',
  ...more,
});
const stock = (isin: string, more = {}) => ({
  1: 1,
  5001: isin,
  5002: isin,
  5005: 10,
  5032: 3,
  8: 5,
  ...more,
});

test('Each share is listed once, wherever it is told of; a second record of it stands alone', async () => {
  answers['FetchMyHoldingDetails'] = JSON.stringify({
    HoldingData: [own('DEPOSITORY'), own('BOTH')],
    StockViewData: [stock('BOTH'), stock('BROKER'), stock('BOTH', { 5005: 0 })],
    DPBank: [{ DPBank: 'SIB' }],
  });
  const model = new fn_HoldingViewViewModel(scope);
  await model.Initialize();
  expect(model.List.rows.map(({ ScripName, TotalFree }) => [ScripName, TotalFree])).toEqual([
    ['BOTH', 13],
    ['DEPOSITORY', 10],
    // of that bank's clients the broker knows no depository account
    ['BROKER', 3],
    ['BOTH', 3],
  ]);
  // a "/" would have ended the request before the session's token
  expect(asked['FetchMyHoldingDetails']).toContain('|M-S ABC|CALYRA|');
  model.DestroyView();
});

test('A part of the shares is shown, and its sum stands nowhere', async () => {
  answers['FetchMyHoldingDetails'] = JSON.stringify({ HoldingData: [own('ABC')], StockViewData: null });
  const model = new fn_HoldingViewViewModel(scope);
  await model.Initialize();
  expect([model.List.rows.length, model.isKnown]).toEqual([1, false]);
  answers['FetchMyHoldingDetails'] = JSON.stringify({ HoldingData: [own('ABC')], StockViewData: [] });
  await model.RefreshMyHoldingData();
  expect(model.isKnown).toBe(true);
  model.DestroyView();
});

/** As the trading service writes a position: 20 bought for 2,000.00. */
const position = (segment: number, token: string, product = 'DELIVERY') => {
  const contract = `NSE,EQUITIES,DELTA,EQ,,,,${product},1,5,100,100,100,1,${token},20,0`;
  return `|20|100.00|100.00|0.00|${product}|2000.00|0.00|20|0|100.00|0.00|2000.00||100|${segment}|${token}|EQUITIES|1|1|1|1|1|${contract}|0|20|1|22`;
};
const settings = JSON.stringify({ Table: [{ nInteropPreferredCCL: 1, nCombinedSegmentId: 521 }] });

test.each([
  ['on the preferred exchange', { 1: 1, 7: 22 }, 120],
  ['on another one', { 1: 8, 7: 5001 }, 120],
  ['on all of them together', { 1: 521, 7: 22 }, 120],
  ['where it was not bought, under the same name', { 1: 512, 7: 77 }, 120],
  ['where it was not bought, under another one', { 1: 512, 7: 77, 5001: 'OTHER' }, 140],
])(
  'What was bought today on two exchanges has its part in the cost of a share %s',
  async (_, place, average) => {
    answers['LoadInteropConfiguration'] = settings;
    answers['GetNetPositionCalyrApp'] = [
      position(521, '22'),
      position(8, '5001'),
      position(8, '5001', 'MARGIN'),
    ].join('$');
    const share = stock('INE001', {
      5001: 'DELTA',
      5005: 20,
      5032: 0,
      5043: '140.00',
      5013: 20,
      5011: 20,
      ...place,
    });
    answers['FetchMyHoldingDetails'] = JSON.stringify({
      HoldingData: [],
      StockViewData: [share],
      DPBank: [],
    });
    const model = new fn_HoldingViewViewModel(scope);
    await model.Initialize();
    expect(model.List.rows.map(({ BuyAvgPrice }) => BuyAvgPrice)).toEqual([average]);
    model.DestroyView();
  },
);

test('Who holds a share on two exchanges, and has bought on one of them, paid for it once', async () => {
  answers['LoadInteropConfiguration'] = settings;
  answers['GetNetPositionCalyrApp'] = position(8, '5001');
  const share = { 5001: 'DELTA', 5032: 0, 5043: '90.00' };
  answers['FetchMyHoldingDetails'] = JSON.stringify({
    HoldingData: [],
    StockViewData: [
      stock('INE001', { ...share, 1: 1, 7: 22, 5005: 40 }),
      stock('INE001', { ...share, 1: 8, 7: 5001, 5005: 0, 5011: 20, 5013: 20 }),
    ],
    DPBank: [],
  });
  const model = new fn_HoldingViewViewModel(scope);
  await model.Initialize();
  expect(model.List.rows.map(({ PurchaseValue }) => PurchaseValue)).toEqual([3600, 2000]);
  model.DestroyView();
});

test('Free money that the service leaves out is not known: nobody reads that he has none', async () => {
  answers['LoadInteropConfiguration'] = settings;
  answers['FetchMyHoldingDetails'] = JSON.stringify({ HoldingData: [own('ABC')], StockViewData: [] });
  const value = async (FundsAvailable: string | null) => {
    answers['GetMyPortfolio'] = JSON.stringify({ PortfolioData: [{ FundsAvailable }] });
    const model = new fn_MyPortfolioModel(scope as unknown as ScreenScope);
    model.Load();
    await vi.waitFor(() => expect([model.Summary.state, model.DPHVModel.isKnown]).toEqual(['shown', true]));
    const { PortfolioValue } = model;
    model.fn_DestroyView();
    return PortfolioValue;
  };
  expect([await value('1,000.00'), await value(null), await value('')]).toEqual([1050, undefined, undefined]);
});

test('While nobody knows what was bought today, it has no cost, and the list says so', async () => {
  answers['GetNetPositionCalyrApp'] = 'The positions are being settled';
  const shares = [stock('OLD', { 5043: '4.00' }), stock('NEW', { 5043: '4.00', 5011: 3 })];
  answers['FetchMyHoldingDetails'] = JSON.stringify({ HoldingData: [], StockViewData: shares, DPBank: [] });
  const model = new fn_HoldingViewViewModel(scope);
  await model.Initialize();
  expect(model.List.rows.map(({ BuyAvgPrice }) => BuyAvgPrice)).toEqual([4, undefined]);
  expect([model.List.page?.missing, model.isKnown]).toEqual(['costs', false]);
  expect(takeFailures()).toHaveLength(1);
  model.DestroyView();
});

test.each([
  ['on one exchange', 1],
  ['on all of them together', 521],
])('He sells the bond that he holds %s, not the share of its name', async (_, segment) => {
  const openWith = vi.fn(async () => true);
  ScenaGlobal.State = { openWith } as never;
  ScenaGlobal.Progress = { showLoader: vi.fn(), hideLoader: vi.fn() } as never;
  answers['GetScripDetailsCalyra'] =
    '22|ABC|XX|-1|01Jan1980|EQ|EQUITIES|Abc Ltd|1|5|100|INE001||0|0|0|0|0|0|1||1|1|1|1|1|';
  const record = (segment: number, isin: string, series: string) =>
    `1=${segment}$7=23$31=ABC$32=${series}$34=-1$43=EQUITIES$47=1$48=5$399=100$426=${isin}|`;
  answers['GetDeviceWatchListDetails'] = record(8, 'INE777', 'A') + record(1, 'INE002', 'N5');
  const model = new fn_HoldingViewViewModel(scope);
  const bond = new fn_Holding({ ...details, ScripName: 'ABC', ISIN: 'INE002', segment, Token: '23' });
  await model.OpenOrderEntry(bond, 'SELL');
  expect(openWith).toHaveBeenCalledWith(
    'Main.OrderEntry',
    expect.stringMatching(/\|32=N5\|.*\|1=1\|.*\|7=23\|/),
  );
  model.DestroyView();
});

test.each([
  ['on one exchange', 1, 'ABC'],
  ['on all of them together', 521, 'ABC'],
  ['of a company that his depository names in full', 1, 'ABC LTD.'],
  ['of one that has another symbol', 1, 'ABLE BRICK CO LTD'],
])(
  'Who still holds shares %s under the ISIN that they had before a split can order them',
  async (_, segment, ScripName) => {
    const openWith = vi.fn(async () => true);
    ScenaGlobal.State = { openWith } as never;
    ScenaGlobal.Progress = { showLoader: vi.fn(), hideLoader: vi.fn() } as never;
    answers['GetScripDetailsCalyra'] =
      '22|ABC|XX|-1|01Jan1980|EQ|EQUITIES|Able Brick Ltd|1|5|100|INE001||0|0|0|0|0|0|1||1|1|1|1|1|';
    answers['GetDeviceWatchListDetails'] =
      '1=1$7=22$31=ABC$32=EQ$34=-1$43=EQUITIES$47=1$48=5$399=100$426=INE001|';
    const model = new fn_HoldingViewViewModel(scope);
    await model.OpenOrderEntry(new fn_Holding({ ...details, ScripName, ISIN: 'INE000', segment }), 'SELL');
    expect(openWith).toHaveBeenCalledWith('Main.OrderEntry', expect.stringMatching(/\|1=1\|.*\|7=22\|/));
    model.DestroyView();
  },
);

test('A token that has gone to another company leads to no order for its shares', async () => {
  const [openWith, told] = [vi.fn(), vi.fn()];
  ScenaGlobal.State = { openWith } as never;
  ScenaGlobal.Progress = { showLoader: vi.fn(), hideLoader: vi.fn() } as never;
  Global.Popup = { showAlert: (_title: unknown, text: unknown) => told(text) } as never;
  answers['GetScripDetailsCalyra'] =
    '22|NEWCO|XX|-1|01Jan1980|EQ|EQUITIES|New Co Ltd|1|5|100|INE001||0|0|0|0|0|0|1||1|1|1|1|1|';
  answers['GetDeviceWatchListDetails'] = '1=1$7=22$31=NEWCO$32=EQ$43=EQUITIES$426=INE001|';
  const model = new fn_HoldingViewViewModel(scope);
  await model.OpenOrderEntry(new fn_Holding({ ...details, ISIN: 'INE000' }), 'SELL');
  expect(openWith).not.toHaveBeenCalled();
  expect(told).toHaveBeenCalledWith('Script details not available');
  model.DestroyView();
});

test('What lies on all exchanges together has the live price of the one where the broker lists it', async () => {
  const asked: unknown[] = [];
  const end = Global.pubsub.subscribe('LTLREQ', (_, { OperationType, ScripList }) => {
    for (const { MktSegId, Token } of ScripList) asked.push([OperationType, Number(MktSegId), String(Token)]);
  });
  answers['GetDeviceWatchListDetails'] =
    '1=1$7=24$31=OTHER$32=EQ$426=INE999|1=8$7=24$31=ABC$32=A$426=INE024|';
  answers['FetchMyHoldingDetails'] = JSON.stringify({
    HoldingData: [],
    StockViewData: [stock('INE024', { 1: 521, 7: 24 })],
    DPBank: [],
  });
  const model = new fn_HoldingViewViewModel(scope);
  await model.Initialize();
  await vi.waitFor(() => expect(asked).toContainEqual([1, 3, '24']));
  const Scrip = { MktSegId: 3, Token: '24' };
  Global.pubsub.publish('MTLRES', { Scrip, LTP: '7.00', ClosePrice: '5.00' } as never);
  await vi.waitFor(() => expect(model.Totals.TotalMarketValue).toBe(91));
  model.DestroyView();
  Global.pubsub.unsubscribe(end);
});

test('An answer about a share opens no order when the client has gone on, and he waits for none', async () => {
  const openWith = vi.fn(async () => true);
  const hideLoader = vi.fn();
  ScenaGlobal.State = { openWith } as never;
  ScenaGlobal.Progress = { showLoader: vi.fn(), hideLoader } as never;
  const scrip = '22|ABC|XX|-1|01Jan1980|EQ|EQUITIES|Abc Ltd|1|5|100|INE001||0|0|0|0|0|0|1||1|1|1|1|1|';
  answers['GetScripDetailsCalyra'] = scrip;
  const holding = new fn_Holding(details);
  const model = new fn_HoldingViewViewModel(scope);
  await model.OpenOrderEntry(holding, 'SELL');
  expect(openWith).toHaveBeenCalledWith('Main.OrderEntry', expect.stringMatching(/^11=SELL\|.*\|12=10\|/));
  await model.OpenOrderEntry(new fn_Holding({ ...details, ScripName: 'AB/CD LTD' }), 'BUY');
  expect(asked['GetScripDetailsCalyra']).toMatch(/\|AB\|EQUITY\|CASH\|22$/);
  openWith.mockClear();
  hideLoader.mockClear();
  const late = model.OpenOrderEntry(holding, 'SELL');
  model.DestroyView();
  expect(hideLoader).toHaveBeenCalledOnce();
  await late;
  await settled();
  expect(openWith).not.toHaveBeenCalled();
});
