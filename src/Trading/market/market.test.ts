import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { forgetSession } from '../../Common/atSessionEnd';
import { inIndia } from '../../Common/dates';
import { Global } from '../../Common/Global';
import { fn_HashTable } from '../../Common/HashTable';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { fn_User } from '../../Common/User';
import { fn_MultiTouchLineResponse, fn_OnlineResponse } from '../../communicator/records';
import { fn_MostActiveRequest, fn_TopGainerRequest } from '../../communicator/requests';
import { createRootScope } from '../../framework/scope';
import type { ScreenScope } from '../../framework/types';
import { fn_Scrip, scripKey } from '../scrips/scrip';
import { DashboardCards } from './cards';
import { fn_ExchangeTimeModel } from './exchangeTimes';
import { fn_MyHoldingModel } from './holdingsCard';
import { tr_IndexViewDetailsModel } from './indexDetails';
import { fn_IndexDetails, indexScrip, momentText, timeOfValue } from './indexRow';
import { fn_DefaultIndicesModel } from './indexStrip';
import { confirmedRecord, fn_LastVisted, isUnconfirmed, rememberVisit } from './lastVisited';
import { aimRequest, isOfKind } from './moversRequest';
import { Scanner } from './scanners';

let scope: ScreenScope;
let stored: Record<string, unknown>;
/** These answers of a server have no status that anybody may rely on. */
const WITHOUT_STATUS = ['GetUserAlertSummary', 'GetIndexDetails'];
/** What the server answers, by method, and what it was asked; a slash ends what is bound to a session. */
let answers: Record<string, string>;
let asked: Record<string, string>;

beforeEach(() => {
  scope = createRootScope((_operation, error) => {
    throw error;
  });
  stored = {};
  answers = {};
  asked = {};
  const store = (key: string, value: unknown) => {
    stored[key] = value;
  };
  ScenaGlobal.LocalStorage = {
    get: (key: string) => String(stored[key] ?? ''),
    set: store,
    getObject: (key: string) => structuredClone(stored[key]),
    setObject: store,
  } as never;
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    const method = address.split('/').pop()!;
    const { strRequest, strQCToken } = JSON.parse(body);
    asked[method] = strQCToken === undefined ? strRequest : `${strRequest}/`;
    const ResponseStatus = !WITHOUT_STATUS.includes(method);
    return Response.json({ ResponseStatus, ResponseString: answers[method] ?? '' });
  });
  Global.User = Object.assign(new fn_User(), { UserId: 'ASHA01', GroupId: 'HO', SITemplateId: 'T1' });
});

const settled = () => new Promise((done) => setTimeout(done, 10));

/** A client of these market segments, who may see the mapped ones on this device. */
function logIn(markets: number[], mappedHere = 0): void {
  const ClientfacilityDic = new fn_HashTable<never>();
  ClientfacilityDic.Add('MOBILE', { nBitValue: '1', nAllowedSegment: mappedHere } as never);
  Object.assign(Global.User, { QCToken: 'TOKEN', BlockTemplateId: 101, ClientfacilityDic });
  const ExchangeAllowed = new fn_HashTable();
  for (const market of markets) ExchangeAllowed.Add(market, 'ON');
  Global.ExchManager = { ExchangeAllowed, LoginAllowed: new fn_HashTable() } as never;
}

const index = (name: string, token: string, mapped: number) =>
  `1$Y$${name}$${token}$${mapped}$${name}$30$18$2$NSE$9`;

describe('The indices at the top', () => {
  const GOLD = '2$N$1=5$7=411$31=GOLD$43=FUTCOM$33=05Feb2027$34=-1$399=0$504=476';
  const load = async (answer: string) => {
    answers['LoadBlockIndices'] = answer;
    const strip = new fn_DefaultIndicesModel(scope);
    strip.Activate();
    await settled();
    strip.Deactivate();
    return strip;
  };

  test('are those that a client may see, and the choices of the ticker', async () => {
    logIn([1, 5], 1 + 16);
    const choices: unknown[] = ['old'];
    scope['DefaultIndices'] = choices;
    const strip = await load([index('SENSEX', '1', 8), index('Nifty 50', '26000', 1), '', GOLD].join('|'));
    expect(asked['LoadBlockIndices']).toBe('5015=T1|397=101');
    expect(strip.IDXScripList.map(({ ScripDetail }) => ScripDetail.Symbol)).toEqual(['Nifty 50', 'GOLD']);
    expect(strip.IDXScripList[1]!.ScripDetail).toMatchObject({
      ExpiryDate: '05FEB2027',
      DecimalLocator: '100',
      ScripDet: { CMOTCode: '476' },
    });
    expect(choices).toMatchObject([
      { ScripDetail: { Symbol: 'Nifty 50' } },
      { ScripDetail: { Symbol: 'GOLD' } },
    ]);
    expect(asked['GetIndicesAdvDecline']).toBe('5015=T1|1=1$7=Nifty 50|/');
  });

  test('are five at the most, and never a message of the server', async () => {
    ScenaGlobal.MarketDataService = { sendIndexInfoRequest: vi.fn() } as never;
    const six = Array.from({ length: 6 }, (_, place) => index(`Index ${place}`, String(place), 1));
    expect((await load(six.join('|'))).IDXScripList).toHaveLength(5);
    expect(asked['LoadBlockIndices']).toBe('5015=T1|397=104');
    expect((await load('Service is not available')).IDXScripList).toHaveLength(0);
  });

  test('are asked for again as long as there are none', async () => {
    ScenaGlobal.MarketDataService = { sendIndexInfoRequest: vi.fn() } as never;
    const strip = new fn_DefaultIndicesModel(scope);
    for (const [ResponseStatus, ResponseString, state, rows] of [
      [false, 'Try later', 'failed', 0],
      [true, '', 'empty', 0],
      [true, index('Nifty 50', '26000', 1), 'shown', 1],
    ] as const) {
      vi.stubGlobal('fetch', async () => Response.json({ ResponseStatus, ResponseString }));
      strip.Activate();
      await settled();
      strip.Deactivate();
      expect([strip.List.state, strip.IDXScripList.length]).toEqual([state, rows]);
    }
  });
});

test.each([
  ['Nifty 50', ['24843.36', '24789.60', '0.00']],
  ['India VIX', ['24843.3600', '24789.6000', '0.0000']],
])('Values of %s have its decimals', (IndexName, values) => {
  const row = new fn_IndexDetails(indexScrip({ IndexName, Token: '26000', SegmentId: 1 }));
  const quote = { LTP: '24843.36', ClosePrice: 24812, OpenPrice: 24789.6, HighPrice: '' };
  row.take(Object.assign(new fn_MultiTouchLineResponse(), quote));
  expect([row.LTP, row.OpenPrice, row.HighPrice]).toEqual(values);
});

test('Members of an index that come after a login are asked for again', async () => {
  ScenaGlobal.MarketDataService = { sendIndexInfoRequest: vi.fn(), sendTouchLineRequest: vi.fn() } as never;
  answers['GetIndexConstituentsDetails'] = '22|ABCIND|||NA|EQ|EQUITIES||1|5|100$No more scrips';
  const model = new tr_IndexViewDetailsModel(scope);
  const open = () => model.Activate({ IndexName: 'Nifty 50', Token: '26000', SegmentId: 1 });
  void open();
  Global.User = Object.assign(new fn_User(), Global.User);
  await settled();
  expect(model.IndicesList).toHaveLength(1);
  expect(asked['GetIndexDetails']).toBe('5015=T1|5026=1|31=|5006=HTML5');
  expect(model.counts).toBeUndefined();
  model.IndicesList[0]!.price('100.00', '100.00', 2);
  expect(model.counts).toEqual({ advances: 0, declines: 0, unchanged: 1 });
  model.Deactivate();
  for (const requests of [1, 0]) {
    delete asked['GetIndexConstituentsDetails'];
    void open();
    await settled();
    expect(Object.keys(asked).filter((method) => method === 'GetIndexConstituentsDetails')).toHaveLength(
      requests,
    );
    model.Deactivate();
  }
});

test('Last visited scrips: newest first, each once, none that has expired or may not be seen', () => {
  logIn([1, 2], 3);
  const today = inIndia();
  const expiry = (days: number) => {
    const [, month, day, year] = new Date(today.getTime() + days * 86_400_000).toDateString().split(' ');
    return `${day}${month!.toUpperCase()}${year}`;
  };
  const entry = (name: string, segment: number, ExpiryDate = 'NA') => ({
    ScripDet: scripKey(segment, name.length),
    Symbol: name,
    InstrumentName: 'EQUITIES',
    ExpiryDate,
  });
  const [a, hidden, old, now, b] = [
    entry('A', 1),
    entry('HID', 3),
    entry('YESTER', 2, expiry(-1)),
    entry('TODAY', 2, expiry(0)),
    entry('BB', 1),
  ] as const;
  stored['LastVisited'] = [a, { Symbol: 'broken' }, hidden, old, now, entry('a', 1), b];
  Global.dConfigMaster['CLRA_LASTVISIT_CNT'] = '3';
  const card = new fn_LastVisted(scope);
  card.Activate();
  card.Deactivate();
  expect(card.MWScripList.map(({ ScripDetail }) => ScripDetail.Symbol)).toEqual(['BB', 'a', 'TODAY']);
  expect(stored['LastVisited']).toMatchObject([now, { Symbol: 'a' }, b]);
});

test('Last visited scrips are what the broker has made of them overnight; without an answer they stay', async () => {
  logIn([1, 5], 1 + 16);
  forgetSession();
  delete Global.dConfigMaster['CLRA_LASTVISIT_CNT'];
  ScenaGlobal.State = { loadHere: (load: () => unknown) => load() } as never;
  const showAlert = vi.fn();
  Global.Popup = { showAlert } as never;
  const entry = (Token: number, name: string, ISIN: string, MktSegId = 1) => ({
    ScripDet: { ...scripKey(MktSegId, Token), CMOTCode: `C${Token}`, FINCode: `F${Token}` },
    CMOTCode: `C${Token}`,
    ISIN,
    Symbol: name,
    InstrumentName: 'EQUITIES',
    MarketLot: '10',
  });
  stored['LastVisited'] = [
    entry(1, 'RENAMED', 'INE1'),
    entry(2, 'OLDCO', 'INE2'),
    entry(3, 'GONE', 'INE3'),
    entry(4, 'SPLIT', 'INE4'),
    { ...entry(5, 'GOLD', '', 5), InstrumentName: 'FUTCOM' },
  ];
  const card = new fn_LastVisted(scope);
  const open = async () => {
    card.Deactivate();
    card.Activate();
    // as soon as he taps
    void card.isStillOffered(card.MWScripList[0]!, 'BUY');
    await settled();
    return card.MWScripList.map(({ ScripDetail: { Symbol: name, MarketLot } }) => `${name} ${MarketLot}`);
  };
  const asBefore = ['GOLD 10', 'SPLIT 10', 'GONE 10', 'OLDCO 10', 'RENAMED 10'];
  expect(await open()).toEqual(asBefore);
  const record = (token: number, name: string, isin: string, segment = 1) =>
    `1=${segment}$7=${token}$31=${name}$43=${segment === 1 ? 'EQUITIES' : 'FUTCOM'}$34=-1$47=100$399=100$426=${isin}|`;
  answers['GetDeviceWatchListDetails'] =
    record(1, 'NEWNAME', 'INE1') +
    record(2, 'OTHERCO', 'INE9') +
    record(4, 'SPLIT', 'INE5') +
    record(5, 'GOLD', '', 16);
  // he taps the other company while the answer is on its way
  expect(await card.isStillOffered(card.MWScripList[3]!, 'BUY')).toBe(false);
  expect(showAlert.mock.calls.join()).toContain("OLDCO can't be opened from here");
  expect(await open()).toEqual(['GOLD 100', 'SPLIT 100', 'NEWNAME 100']);
  expect(stored['LastVisited']).toMatchObject([
    { Symbol: 'NEWNAME', CMOTCode: 'C1', ScripDet: { CMOTCode: 'C1', FINCode: 'F1' } },
    { Symbol: 'OLDCO' },
    { Symbol: 'GONE' },
    { Symbol: 'SPLIT' },
    { Symbol: 'GOLD' },
  ]);

  // once a session, and he finds the other company by its own name
  asked = {};
  rememberVisit(Object.assign(new fn_Scrip(), entry(2, 'OTHERCO', 'INE9')));
  expect(await open()).toEqual(['OTHERCO 10', 'GOLD 100', 'SPLIT 100', 'NEWNAME 100']);
  expect(asked).toEqual({});
  forgetSession(true);
  await open();
  expect(Object.keys(asked)).toEqual(['GetDeviceWatchListDetails']);
});

test('Who looks at a scrip waits a while for the broker, who orders it always: then he gets what is so now', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  logIn([1], 1);
  forgetSession();
  ScenaGlobal.State = { loadHere: (load: () => unknown) => load() } as never;
  const showAlert = vi.fn();
  Global.Popup = { showAlert } as never;
  const entry = (Token: number, name: string, ISIN: string) => ({
    ScripDet: scripKey(1, Token),
    ...{ ISIN, Symbol: name, InstrumentName: 'EQUITIES' },
  });
  stored['LastVisited'] = [entry(1, 'RENAMED', 'INE1'), entry(2, 'OLDCO', 'INE2')];
  let answer = (_text: string) => {};
  const reply = new Promise<string>((come) => {
    answer = come;
  });
  vi.stubGlobal('fetch', async () => Response.json({ ResponseStatus: true, ResponseString: await reply }));
  const card = new fn_LastVisted(scope);
  card.Activate();
  const [old, renamed] = card.MWScripList.map((row) => ({ row, scrip: row.ScripDetail }));
  const looks = [card.isStillOffered(old!.row, 'quote'), card.isStillOffered(renamed!.row, 'chart')];
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await Promise.all(looks)).toEqual([true, true]);

  const orders = [old!, renamed!].map(({ scrip }) => (isUnconfirmed(scrip) ? confirmedRecord(scrip) : scrip));
  await vi.advanceTimersByTimeAsync(10_000);
  const record = (token: number, name: string, isin: string) =>
    `1=1$7=${token}$31=${name}$43=EQUITIES$34=-1$47=100$399=100$426=${isin}|`;
  answer(record(1, 'NEWNAME', 'INE1') + record(2, 'OTHERCO', 'INE9'));
  await vi.advanceTimersByTimeAsync(10);
  const [gone, now] = await Promise.all(orders);
  expect(gone).toBeUndefined();
  expect(showAlert.mock.calls.join()).toContain("OLDCO can't be opened from here");
  expect(now).toMatchObject({ Symbol: 'NEWNAME' });
  card.Deactivate();
});

test('Where the broker says nothing of a scrip, only who orders from its quote or chart waits for him again', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  logIn([1], 1);
  forgetSession();
  ScenaGlobal.State = { loadHere: (load: () => unknown) => load() } as never;
  const entry = () => ({ ScripDet: scripKey(1, 1), Symbol: 'ABCIND', InstrumentName: 'EQUITIES' });
  stored['LastVisited'] = [entry()];
  vi.stubGlobal('fetch', () => new Promise((_, fail) => setTimeout(fail, 40_000)));
  const card = new fn_LastVisted(scope);
  card.Activate();
  const [row] = card.MWScripList;
  const look = card.isStillOffered(row!, 'quote');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await look).toBe(true);
  const quoted = { ...row!.ScripDetail };
  const order = card.isStillOffered(row!, 'SELL');
  await vi.advanceTimersByTimeAsync(45_000);
  expect(await order).toBe(true);
  const inWatchList = Object.assign(new fn_Scrip(), entry());
  expect([quoted, row!.ScripDetail, inWatchList].map(isUnconfirmed)).toEqual([true, false, false]);
  card.Deactivate();
});

test('Holdings: a refusal is no empty portfolio, and the value of the day does not grow old', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  logIn([1], 1);
  const held = (value: number) => ({
    ResponseStatus: true,
    ResponseString: `|||v=${value}|t=-5|||||||1=1$7=22$31=ABCIND$43=EQUITIES$34=-1`,
  });
  const replies = [
    { ResponseStatus: false, ResponseString: 'Try later' },
    held(100),
    held(200),
    held(300),
    held(400),
  ];
  vi.stubGlobal('fetch', async (address: string) =>
    Response.json(
      address.endsWith('GetMyHoldingScriptForApps') ? replies.shift() : { ResponseStatus: false },
    ),
  );
  const card = new fn_MyHoldingModel(scope);
  const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
  const visit = async () => {
    card.Activate();
    await pass(10);
    card.Deactivate();
  };
  const aWhile = Global.Constants.C_I_TIMER_PERIOD_IN_MILLISEC;
  await visit();
  expect(card.List.state).toBe('failed');
  await visit();
  expect(card).toMatchObject({ CurrentValue: 100, TodaysChange: -5 });
  card.hideShowButton(card.MWScripList[0]!);
  await visit();
  expect(card.CurrentValue).toBe(100);
  await pass(aWhile);
  card.Activate();
  await pass(10);
  expect(card.CurrentValue).toBe(200);
  await pass(aWhile);
  expect(card.CurrentValue).toBe(300);
  card.Deactivate();
  await pass(aWhile);
  expect(replies).toHaveLength(1);
  expect(card.MWScripList).toMatchObject([{ Visible: true, ScripDetail: { Symbol: 'ABCIND' } }]);
});

test('Holdings that come when somebody else has logged in are not shown as his', async () => {
  logIn([1], 1);
  answers['GetMyHoldingScriptForApps'] = '|||v=1|t=1|||||||1=1$7=22$31=ABCIND$43=EQUITIES$34=-1';
  const card = new fn_MyHoldingModel(scope);
  card.Activate();
  Global.MWScripList.clear();
  Global.User = new fn_User();
  await settled();
  card.Deactivate();
  expect([card.MWScripList, Global.MWScripList.getItem(300)]).toEqual([[], undefined]);
});

test('Cards: texts of the server stay texts, and a later load drops an earlier one', async () => {
  logIn([]);
  stored['LastLoggedOutTime'] = '41';
  answers = {
    GetUserFundsSummary: '<i>Daily|-1,000$',
    GetUserAlertSummary: '4|1|1|2',
    GetDashbordCard: 'News|x|Title^^42',
  };
  const cards = new DashboardCards(scope);
  cards.load();
  cards.load();
  await settled();
  expect([...cards.InfoData].sort((a, b) => (a.title < b.title ? -1 : 1))).toEqual([
    { title: 'ALERTS INFO', data: 'You currently have 2 Triggered Alerts.' },
    {
      title: 'FUNDS INFO',
      data: 'You currently have -\u2060₹1,000 (<b>&#60;i&#62;Daily</b>) in your account.',
    },
    { title: 'Title', data: 'News' },
  ]);
  expect(asked['GetDashbordCard']).toBe('397=ASHA01|5004=HO|5015=T1|logout=41|1000=R');
  expect(stored['LastLoggedOutTime']).toBe('42');
});

test('A card counts an alert that is reached while the client looks at it, in its place', async () => {
  logIn([]);
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  answers = { GetUserFundsSummary: 'Daily|100$', GetUserAlertSummary: '4|1|1|1', GetDashbordCard: 'a||b^42' };
  const cards = new DashboardCards(scope);
  await cards.load();
  const titles = cards.InfoData.map(({ title }) => title);
  cards.follow();
  answers['GetUserAlertSummary'] = '4|0|1|2';
  Global.pubsub.deliver('OLRES', Object.assign(new fn_OnlineResponse(), { MsgCode: '907' }));
  await vi.advanceTimersByTimeAsync(5000);
  expect(cards.InfoData.map(({ title }) => title)).toEqual(titles);
  expect(cards.InfoData).toContainEqual({
    title: 'ALERTS INFO',
    data: 'You currently have 2 Triggered Alerts.',
  });
  cards.leave();
});

test('Funds that change while the cards load stand there once', async () => {
  logIn([]);
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  answers = { GetUserFundsSummary: 'Daily|100$', GetUserAlertSummary: '4|1|1|1', GetDashbordCard: 'a||b^42' };
  const answer = fetch;
  let arrive = () => {};
  const late = new Promise<void>((settle) => {
    arrive = settle;
  });
  const onTheWay = vi.fn(answer).mockImplementationOnce((...request) => late.then(() => answer(...request)));
  vi.stubGlobal('fetch', onTheWay);
  const cards = new DashboardCards(scope);
  const loaded = cards.load();
  cards.follow();
  await vi.advanceTimersByTimeAsync(10);
  Global.pubsub.deliver('OLRES', Object.assign(new fn_OnlineResponse(), { MsgCode: '121' }));
  await vi.advanceTimersByTimeAsync(5000);
  arrive();
  await loaded;
  expect(cards.InfoData.filter(({ title }) => title === 'FUNDS INFO')).toHaveLength(1);
  cards.leave();
});

test.each<[number, string, object, object]>([
  [
    1,
    'EQUITIES',
    { SegmentId: 1, MarketType: '1', Series: 'Nifty 50' },
    { MarketType: '1', Series: 'Nifty 50' },
  ],
  [2, 'OPTIONS', { SegmentId: 2, MarketType: '3', Series: 'Nifty 50' }, { MarketType: 'F' }],
  [8, 'SPOT', { SegmentId: 8, MarketType: '2', Series: '' }, { MarketType: '2' }],
  [13, 'OPTCUR', { MarketType: '3', MaxValue: '0' }, { MarketType: 'F', MaxValue: '0' }],
  [38, 'OPTCUR', { MarketType: 'F', MaxValue: '0' }, { MarketType: 'F', MaxValue: '0' }],
  [5, 'OPTFUT', { SegmentId: undefined, MarketType: '0' }, { SegmentId: undefined, MarketType: '0' }],
])('Movers of segment %i, %s', (MarketSegmentId, instrument, gainers, active) => {
  const market = { ExchangeDesc: '', InstrName: '', MarketSegmentId, MappedMarketSegmentId: 0 };
  const top = new fn_TopGainerRequest();
  aimRequest(top, market, instrument, '3');
  expect(top).toMatchObject(gainers);
  const most = new fn_MostActiveRequest();
  aimRequest(most, market, instrument, 'F');
  expect(most).toMatchObject(active);
});

test('A value of another day names the day, which is that of the exchange wherever the client is', () => {
  const zone = process.env.TZ;
  process.env.TZ = 'America/New_York';
  onTestFinished(() => {
    process.env.TZ = zone;
    vi.useRealTimers();
  });
  vi.useFakeTimers({ now: new Date('2026-03-10T09:30:20+05:30'), toFake: ['Date'] });
  const stamps = [
    '10-03-2026 | 09:30:15',
    '05032021 153002',
    '15:30:02 2021-03-05',
    '05-03-2021',
    '09:30:15',
    '',
  ];
  const times = stamps.map((stamp) => timeOfValue({ LUT: momentText(stamp) }));
  expect(times).toEqual(['09:30:15', '05 Mar 15:30', '05 Mar 15:30', '05 Mar', '09:30:15', '']);
});

test('Opening hours are fetched once, and asked for again when they did not come', async () => {
  const replies = ['Not now', '', 'NSE|09:15|15:30|15:45|08:59$MCX|09:00|23:30$'];
  const loadExchangeTimeDetails = vi.fn((replied) => replied({ ResponseString: replies.shift() }));
  ScenaGlobal.MarketDataService = { loadExchangeTimeDetails } as never;
  const open = () => {
    const model = new fn_ExchangeTimeModel();
    model.load(() => {});
    return model;
  };
  // a refusal does not say that there are none
  expect(open()).toMatchObject({ result: undefined, isEmpty: false });
  expect(open()).toMatchObject({ result: undefined, isEmpty: true });
  expect(open().result).toMatchObject([{ ExchName: 'NSE' }, { ExchName: 'MCX', AMOOpen: '' }]);
  expect(open().result).toBe(Global.MTimings);
  expect(loadExchangeTimeDetails).toHaveBeenCalledTimes(3);
});

test('A list of contracts shows those of the chosen name', () => {
  const contracts = ['FUTIDX', 'FUTSTK', 'OPTIDX', 'OPTSTK'];
  const under = (wanted: string) => contracts.filter((contract) => isOfKind(contract, wanted)).join(' ');
  expect(['FUTURES', 'FUTIDX', 'OPTIONS', 'OPTSTK'].map(under)).toEqual([
    'FUTIDX FUTSTK',
    'FUTIDX',
    'OPTIDX OPTSTK',
    'OPTSTK',
  ]);
});

test.each([
  ['a client of commodities', [5], 1 | 8 | 16, []],
  ['who gets the prices of NSE alone', [1, 2], 1 | 8 | 16, ['NSE']],
  ['who may see BSE alone on this device', [1, 3], 8, ['BSE']],
])('The scanners of %s', (_, markets, mappedHere, names) => {
  logIn(markets, mappedHere);
  Global.CMOTApiBaseURL = 'https://content.example/';
  const scanner = new Scanner(scope, {});
  expect(scanner.markets.map(({ Name }) => Name)).toEqual(names);
  expect(scanner.isOffered).toBe(names.length > 0);
});

test.each([
  ['NSE alone', 1, ['NSE']],
  ['commodities', 16, []],
])('The scanners of a guest to whom the broker shows %s', (_, mapped, names) => {
  ScenaGlobal.MarketDataService = { getGuestAllowedExchanges: () => mapped } as never;
  expect(new Scanner(scope, {}).markets.map(({ Name }) => Name)).toEqual(names);
});
