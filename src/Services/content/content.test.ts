import { beforeEach, expect, test } from 'vitest';
import { Global } from '../../Common/Global';
import { useDevice } from '../../device';
import { FakeDevice } from '../../device/fake';
import { fn_Scrip, scripKey } from '../../Trading/scrips/scrip';
import { AccordService } from './accord';
import { accordCounts } from './accordMarkets';
import { accordNews } from './accordNews';
import { QUERIES as ACCORD } from './accordQueries';
import { CMOTSService } from './cmots';
import { QUERIES as CMOTS } from './cmotsQueries';
import { financialRatios } from './companies';
import { type IssueStage, shareIssues } from './issues';
import type { Word } from './reader';
import { scanned } from './scanners';

const phone = new FakeDevice();
const asked: string[] = [];
const lines: string[] = [];
let reply: unknown;
let status = 200;

beforeEach(() => {
  asked.length = lines.length = 0;
  status = 200;
  phone.get = async (address) => {
    asked.push(address);
    return { status, content: reply };
  };
  useDevice(phone);
  Global.dConfigMaster['CMOT_REPORTS_PAGESIZE'] = '10';
  Global.CMOTApiBaseURL =
    Global.CMOTScreenerApiBaseURL =
    Global.CMOTHealthCheckApiBaseURL =
      'https://cmots.test/';
  Global.CMOTApiURLSuffix = '?responsetype=json&apikey=SECRET';
  Global.CMOTLogWritting = Global.AccordLogWritting = true;
  Global.AccordApiEQBaseURL = 'equity/';
  Global.AccordApiDERVBaseURL = 'derivatives/';
  Global.AccordApiCOMMBaseURL = 'commodities/';
  Global.AccordApiCompanyBaseURL = 'company/';
  Global.AccordApiNewsBaseURL = 'news/';
  Global.AccordApiURLSuffix = Global.AccordApiNewsApiSuffix = 'token=SECRET';
  Global.LogManager!.WriteCMOTLog = (line = '') => void lines.push(line);
});

type Client = Record<string, (words: Record<string, Word>) => Promise<unknown[]>>;
const cases = (table: string) =>
  table
    .trim()
    .split('\n')
    .map((line) => line.trim().split('  '))
    .map(([name = '', words = '', ...rest]) => ({
      name,
      words: words === '-' ? {} : Object.fromEntries(new URLSearchParams(words)),
      rest,
    }));

/** Query, what it is given, its path, and where its rows stand; "-" where the vendor does not say. */
const OF_COMPANIES = cases(`
  getEQPriceFeeds  exchange=nse&CMOTCode=476  Get-Quote-Details/nse/476  getquotedetailslist.getquotedetails
  getFAOPriceFeeds  instrument=FUTSTK&symbol=M%26M&expiry=28MAR2024&optionType=CE&strike=150.5  FNO-Get-Quotes/FUTSTK/M%26M/28MAR2024/CE/150.5  getfosummarylist.getfosummary
  getCommodityPriceFeeds  exchange=mcx&symbol=M%26M&expiry=28MAR2024  Commodity-GetQuotes/mcx/M%26M/28MAR2024  GetQuotesList.GetQuotes
  getCurrencyPriceFeeds  instrument=FUTSTK&symbol=M%26M&expiry=28MAR2024&strike=150.5&optionType=CE  Currency-Get-Quotes/FUTSTK/M%26M/28MAR2024/150.5/CE/-  GetQuotesList.GetQuotes
  getIndicesPriceFeeds  exchange=nse&CMOTIndexCode=123  Index-Details/nse/123  stocklist.stock
  getEQTopGainners  exchange=nse  Equity-Top-Gainers/nse/-/-/10  TopGainersList.TopGainers
  getFNOTopGainners  -  FNO-Top-Gainers/futstk/-/-/10  topgainersList.topgainers
  getCommodityTopGainners  exchange=mcx  Commodity-Top-Gainers/mcx/-/-/-/-/10  TopGainersList.TopGainers
  getEQTopLosers  exchange=nse  Equity-Top-Losers/nse/-/-/10  TopLosersList.TopLosers
  getFNOTopLosers  -  FNO-Top-Losers/futstk/-/-/10  toplosersList.toplosers
  getCommodityTopLosers  exchange=mcx  Commodity-Top-Losers/mcx/-/-/-/-/10  TopLosersList.TopLosers
  getCurrencyTopGainerLosers  kind=gainer  Currency-Future-Option-Gain-Loss/futcur/gainer/10  FutureOptionGainLossList.FutureOptionGainLoss
  getEQMASByVolume  exchange=nse  Equity-Most-Active-Volume/nse/-/-/10  MostActiveVolumeList.MostActiveVolume
  getFNOMASByVolume  -  Most-Active-Securities-Volume/futstk/-/-/10  MostActiveSecuritiesVolumeList.MostActiveSecuritiesVolume
  getCommodityMASByVolume  exchange=mcx  commodity-volume-toppers/mcx/-/-/-/volume%20desc/10  VolumeToppersList.VolumeToppers
  getEQMASByValue  exchange=nse  Equity-Most-Active-Value/nse/-/-/10  MostActiveValueList.MostActiveValue
  getFNOMASByValue  -  Most-Active-Securities-Value/futstk/-/-/10  MostActiveSecuritiesValueList.MostActiveSecuritiesValue
  getCommodityMASByValue  exchange=mcx  commodity-value-toppers/mcx/-/-/-/-/10  ValueToppersList.ValueToppers
  getCurrencyMAS  kind=gainer  Currency-Active-Future-Option/FUTCUR/gainer/10  ActiveFutureOptionList.ActiveFutureOption
  getFNOTopGainnersForScreener  instrument=FUTSTK  FNO-Top-Gainers/FUTSTK/-/futstk/-/-/10  topgainersList.topgainers
  get52WeekHighForScreener  exchange=nse  ALL-High/nse/year/-/-/10  stocklist.stock
  get52WeekLowForScreener  exchange=nse  ALL-Low/nse/year/-/-/10  stocklist.stock
  getVolumeGainersForScreener  exchange=nse  Equity-Volume-Gainers/nse/-/-/10  VolumeGainersList.VolumeGainers
  getOpenGapUpForScreener  exchange=nse  5-percentage-Open-Gap-Up/nse/-/10  OpenGapUpList.OpenGapUp
  getOpenGapDownForScreener  exchange=nse  5-percentage-Open-Gap-Down/nse/-/10  OpenGapDownList.OpenGapDown
  getPositiveRunnersForScreener  exchange=nse  Positive-Runners-Stocks-3-Days/nse/-/-/10  PositiveRunnersStockList.PositiveRunnersStock
  getNegativeRunnersForScreener  exchange=nse  Negative-Runners-Stocks-3-Days/nse/-/-/10  NegativeRunnersStockList.NegativeRunnersStock
  getTopDividendYieldScreener  -  Top-Dividend-Yield/-/-/10  TopDividendYieldList.TopDividendYield
  getNearestToBookValueScreener  -  nearest-to-book-value/-/-/-/10  NearestToBookValueList.NearestToBookValue
  getFIIHoldingUpwardTrendScreener  -  FII-Holding-Upward-Trend/-/10  FIIHoldingUpwardTrendList.FIIHoldingUpwardTrend
  getTurnaroundCompaniesQoQScreener  -  Turnaround-Companies-Qtr-on-Qtr/-/10  TurnaroundCompaniesQtrList.TurnaroundCompaniesQtr
  getTurnaroundCompaniesYoYScreener  -  turnaround-companies-yr-on-yr/-/10  TurnaroundCompaniesYrList.TurnaroundCompaniesYr
  getCAGRNetProfitScreener  period=5Y  CAGR-of-Adjusted-Net-Profit/5Y/-/10  CAGROfAdjustedNetProfitList.CAGROfAdjustedNetProfit
  getCAGRNetSalesScreener  period=5Y  CAGR-of-Adjusted-Net-Sales/5Y/-/10  CAGROfAdjustedNetSalesList.CAGROfAdjustedNetSales
  getAnnouncements  exchange=nse&pageNo=2  Announcement/nse/2/10  nseannoucementlist.nseannoucement
  getForthComingResults  pageNo=2  Forthcoming-results/2/10  ForthcomingResultlist.ForthcomingResult
  getChangeOfName  -  Change-of-Name/  changeofnamelist.changeofname
  getDelistedShares  pageNo=2  De-Listed-Shares/2/10  delistedsharelist.delistedshare
  getCACalendar  period=week&type=Dividend&pageNo=2  Corporate-Action-Calander/week/Dividend/2/10  CorporateActionCalanderList.CorporateActionCalander
  getBulkDeals  exchange=nse&fromDate=07-Nov-2018&toDate=08-Nov-2018  Bulk-Deals/nse/07-Nov-2018/08-Nov-2018/10  stocklist.stock
  getBlockDeals  exchange=nse&fromDate=07-Nov-2018&toDate=08-Nov-2018  Block-Deals/nse/07-Nov-2018/08-Nov-2018/10  stocklist.stock
  getBookCloser  pageNo=2  Book-Closer/-/-/-/2/-  BookCloserList.BookCloser
  getAGM  pageNo=2  AGM/-/-/-/2/10  AGMList.AGM
  getEGM  pageNo=2  EGM/-/-/-/2/10  EGMList.EGM
  getBoardMeeting  pageNo=2  BoardMeeting/-/-/-/2/10  BoardMeetingList.BoardMeeting
  getMergerDemergers  -  Merger-Demergers/-/-/-  MergerDemergerslist.MergerDemergers
  getDividend  -  Dividend/-/-/-/10  -
  getBonus  -  Bonus/-/-/-/10  -
  getSplits  -  Splits/-/-/-/10  -
  getRights  -  rights/-/-/-/10  -
  getResults  -  Results/-/-/-/10  -
  getBuyBack  -  Buy-Back/-/-/-  -
  getAdvanceBonus  -  Advance-Bonus  -
  getCompanyBackground  CMOTCode=476&section=4  compbackground/476/4  compbackgroundlist.compbackground
  getCompanyBoardOfDirectors  CMOTCode=476  Board-Of-Directors/476/-/-  boardOfdirectorslist.boardOfdirectors
  getCompanyChangeOfName  CMOTCode=476  Change-of-Name-Companywise/476  namechangelist
  getCompanySectorInfo  CMOTCode=476  company-listing-information/476  ListingInformationlist2.ListingInformation2
  getCompanyResults  resultType=Half-Yearly&CMOTCode=476&records=6&type=C  Half-Yearly-Results/476/6/C  -
  getCompanyBalanceSheet  CMOTCode=476&type=C  BalanceSheet/476/C  BalanceSheetlist.balancesheet
  getCompanyProfitLoss  CMOTCode=476&type=C  proftandloss/476/C  proftandlosslist.proftandloss
  getCompanyFinancialRatio  CMOTCode=476&type=C  FinancialRatio/476/C  FinancialRatiolist.FinancialRatio
  getFinancialRatio  CMOTCode=476  FinancialRatio/476  FinancialRatiolist.FinancialRatio
  getShareHoldingPattern  CMOTCode=476  shareholdingpattern-brief/476  shareholdinglist.shareholding
  getShareHoldingPatternDetail  CMOTCode=476  shareholdingpatternsummary/476  shareholdingpatterndetails.shareholdingpattern
  getShareHoldingPatternSummary  CMOTCode=476  MoreThanOnePer_Shareholdingpatternsummary/476  MoreThanOnePerShreholdPattSummaryList.MoreThanOnePerShreholdPattSummary
  getCompanyMFHolding  CMOTCode=476&noOfRecs=20  company-wise-mf-holdings/476/20  CompanyWiseHoldingList.CompanyWiseHolding
  getHealthScore  CMOTCode=476  HealthTotalScore/476  CompanyList.Company
  getScripWiseNews  CMOTCode=476  ScriptWiseNews/476/10  ScriptWiseNewsList.ScriptWiseNews
  getIndexInfo  exchange=nse  indices-info/nse  -
  getIndexConstituents  exchange=nse&CMOTGroup=7  Index-Constituents/nse/7/100  stocklist.stock
  getAdvancesDeclines  exchange=nse  AdvancesDeclines/nse  stocklist.stock
  getPutCallRatio  symbol=M%26M&expdate=28MAR2024  Pull-Call-Ratio/M%26M/28MAR2024/  putcallratioList.putcallratio
  getOIvsVolume  -  OI-Volume/-/-/-/-/10  -
  getPremiumDiscount  -  premium-discount/-/-/10  -
  getForex  -  Forex  -
  getOtherMarketsData  -  Other-markets-data  -
  getWorldIndices  -  World-Indices  worldindiceslist.worldindices
  getSectorList  -  Sector-List/-/-  SectorList.Sector
  getSectorWiseNews  pageNo=2  Sector-Wise-News/-/2/10  SectorNewsList.SectorNews
  getSectorWiseNewsDetails  newsID=8%201%2F2  Sector-Wise-News-details/8%201%2F2  SectorNewsDetailsList.SectorNewsDetails
  getMFInvestment  -  MF-Investment  mfinvestmentlist.mfinvestment
  getFIIInvestment  -  FII-Investment  fiiinvestmentlist.fiiinvestment
  getDIIInvestment  -  DII-Investment  Diiinvestmentlist.Diiinvestment
  getMFHouse  -  Fund-House/-/-  amclist.amc
  getMFCategory  -  Category/-/-  schemescategorylist.category
  getMFSchemeMaster  MFHouseCode=12&MFSchemeCode=31&PageIndex=1&PageSize=10  Scheme-Master/12/31/1/10  schemelist.scheme
  getMFSchemeHolding  MFSchemeCode=31  MF-Scheme-Holding/31  schemelist
  getMFSchemeNAVDetails  MFSchemeCode=31  Scheme-NAV-Details/-/-/31/10  schemelist.scheme
  getMFSchemePerformance  -  Scheme-Performance/-/-/-/Oneweek/desc/10/-/-  schemelist.scheme
  getMFDividendDetails  -  Dividend-Details/-/-/-/10  schemelist.scheme
  getClosedIPO  pageNo=2  Closed-IPO/2/5  companylist.company
  getOpenIPO  pageNo=2  Open-IPOs/2/5  companylist.company
  getForthComingIPO  pageNo=2  ForthComing-IPOs/2/5  companylist.company
  getClosedFPO  pageNo=2  Closed-FPO/2/5  companylist.company
  getOpenFPO  pageNo=2  Open-FPO/2/5  companylist.company
  getForthComingFPO  pageNo=2  ForthComing-FPO/2/5  companylist.company
  getOFS  type=open  OFS/open/10  -
`);

test.each(OF_COMPANIES)(
  '$name asks for its path, and reads no, one and many rows',
  async ({ name, words, rest }) => {
    const [path, place] = rest;
    const [listName = '', rowName = 'row'] = (place === '-' ? 'list' : place!).split('.');
    const answer = (recordcount: string, rows: unknown) => ({
      response: { data: { [listName]: { recordcount, [rowName]: rows } } },
    });
    const ask = () => (CMOTSService as unknown as Client)[name]!(words);
    reply = answer('1', { a: '1' });
    expect(await ask()).toEqual([{ a: '1' }]);
    expect(asked).toEqual([`https://cmots.test/${path}?responsetype=json&apikey=SECRET`]);
    reply = answer('2', [{ a: '1' }, { a: '2' }]);
    expect(await ask()).toEqual([{ a: '1' }, { a: '2' }]);
    reply = { response: { data: {} } };
    expect(await ask()).toEqual([]);
  },
);

/** Query, what it is given, and what the service and method are asked. */
const OF_QUOTES = cases(`
  getEQPriceFeeds  FINCode=100325  company/GetQuoteFinder?FinCode=100325
  getFAOPriceFeeds  instrument=FUTSTK&symbol=M%26M&expiry=28MAR2024  derivatives/GetQuotes?InstName=FUTSTK&Symbol=M%26M&ExpDate=28MAR2024&OptType=&StkPrice=
  getCommodityPriceFeeds  exchange=mcx&symbol=M%26M&expiry=28MAR2024  commodities/GetQuotes_Live?Exch=mcx&Cat=&Symbol=M%26M&ExpDate=28MAR2024
  getIndexQuotes  -  equity/GetSectoralIndices?param1=&param2=&BSEIndex=&NSEIndex=
  getIndexConstituents  AccordIndexCode=12  equity/GetAdvanceDeclineDetails?Exchg=&Group=&IndexCode=12&PageNo=1&Pagesize=100&SortExpression=&SortDirection=
  getGlobalIndices  -  equity/GetWorldIndices_Selected?opt=indxyz1&IndexId=
  getFINCode  text=M%26M  company/GetCompanyListfull?SearchTxt=M%26M
  getCommodityFINCode  -  commodities/GEtCommaster?
  getEQPriceChart  type=1&exchange=nse&FINCode=100325  equity/GetNSEBSESingleGraph?Type=1&STK=nse&FinCode=100325
  getFAOPriceChart  type=1&exchange=nse  equity/GetNSEBSESingleGraph?Type=1&STK=nse
  getEQTopGainnerLoser  exchange=nse&type=Gain  equity/GetGainersAndLosers?Exchange=nse&Group=&Type=Gain&Indices=&Option=&Period=Daily&PageNo=1&Pagesize=10&SortExpression=&SortDirect=
  getFNOTopGainnerLoser  type=G  derivatives/GetMarketWatch?InstName=FUT&Symbol=&ExpDate=&OptType=&Rtype=G&Top=&PageNo=1&PageSize=10
  getCommodityGainnerLoser  exchange=mcx&type=G  commodities/GetReports_Live?Exch=mcx&Cat=&Top=&PageNo=1&Pagesize=10&SortExpression=G&SortDirection=Desc
  getEQMostActiveByValue  exchange=nse  equity/ShowValueToppers?Exchg=nse&Group=&IndexCode=&Top=&Option=&PageNo=1&Pagesize=10&SortExpression=&SortDirection=
  getEQMostActiveByVolume  exchange=nse  equity/ShowVolumeToppers?Exchg=nse&Group=&IndexCode=&Top=&Option=&PageNo=1&Pagesize=10&SortExpression=&SortDirection=
  getFNOMostActive  type=val  derivatives/GetMarketWatch?InstName=FUT&Symbol=&ExpDate=&OptType=&Rtype=val&Top=&PageNo=1&PageSize=10
  getCommodityMostActive  exchange=mcx&type=val  commodities/GetReports_Live?Exch=mcx&Cat=&Top=&PageNo=1&Pagesize=10&SortExpression=val&SortDirection=Desc
  getNews  pageNo=2  news/GetNewsSection?Top=&FromDate=&ToDate=&Fincode=&SecId=&SubSecId=&PageNo=2&PageSize=10&NewsID=
  getCompanyNews  pageNo=2&FINCode=100325  news/GetNewCompanyNews?Top=&SortExpression=&SortDirection=&Period=1year&PageNo=2&PageSize=10&Fincode=100325
  getCommodityNews  CommodityID=201  news/GetCommodityNews?Top=&Newsid=&PageNo=1&PageSize=10&SortExpression=&SortDirection=&Fincode=201
`);

test.each(OF_QUOTES)(
  '$name asks its service, and reads no, one and many rows',
  async ({ name, words, rest }) => {
    const ask = () => (AccordService as unknown as Client)[name]!(words);
    const [method, query] = rest[0]!.split('?');
    reply = { Table: { a: '1' } };
    expect(await ask()).toEqual([{ a: '1' }]);
    expect(asked).toEqual([`${method}?token=SECRET${query && `&${query}`}`]);
    reply = { Table: [{ a: '1' }, { a: '2' }] };
    expect(await ask()).toEqual([{ a: '1' }, { a: '2' }]);
    reply = {};
    expect(await ask()).toEqual([]);
  },
);

test('No query is left out above', () => {
  expect(OF_COMPANIES.map(({ name }) => name).sort()).toEqual(Object.keys(CMOTS).sort());
  const ofQuotes = [...OF_QUOTES.map(({ name }) => name), 'getIndexAdvanceDecline'];
  expect(ofQuotes.sort()).toEqual(Object.keys(ACCORD).sort());
});

test('A list has no more rows than it counts, except for news of sectors', async () => {
  reply = {
    response: { data: { stocklist: { recordcount: '1', stock: [{ Group: '7' }, { Group: '8' }] } } },
  };
  expect(await CMOTSService.getAdvancesDeclines({ exchange: 'nse' })).toEqual([{ Group: '7' }]);
  reply = { response: { data: { SectorNewsList: { recordcount: '0', SectorNews: { sno: '7' } } } } };
  expect(await CMOTSService.getSectorWiseNews({ pageNo: 1 })).toEqual([{ sno: '7' }]);
});

test('Where only the path is known all lists are read, each as far as it counts', async () => {
  const currencies = { recordcount: '1', currency: [{ name: 'USD' }, { name: 'old' }] };
  const crosses = { recordcount: '1', cross: { name: 'EURUSD' } };
  const metals = [{ name: 'GOLD' }, { name: 'SILVER' }];
  reply = { response: { data: { note: 'closed', currencies, crosses, none: { recordcount: '0' }, metals } } };
  expect(await CMOTSService.getForex()).toEqual([{ name: 'USD' }, { name: 'EURUSD' }, ...metals]);
  const results = { resultType: 'Yearly', CMOTCode: '476', records: 3, type: 'C' };
  expect(await CMOTSService.getCompanyResults(results)).toEqual([{ name: 'USD' }]);
});

test('The members of an index stand in three tables, of which any may be missing', async () => {
  reply = { Table: [{ SYMBOL: 'UP' }], Table1: [{ TotalRows: '1' }], Table4: { SYMBOL: 'SAME' } };
  expect(await AccordService.getIndexConstituents({ AccordIndexCode: '12' })).toEqual([
    { SYMBOL: 'UP' },
    { SYMBOL: 'SAME' },
  ]);
  expect(await accordCounts('12')).toEqual({ Advances: '1', Declines: '0', NoChange: '0' });
});

test.each([
  [3, '500325', 'SearchTxt=500325', 'Fincode=7'],
  [1, '2885', 'SearchTxt=ABC', 'Fincode=8'],
])(
  'The company of a share of segment %i with number %s has its news',
  async (segment, number, search, code) => {
    reply = {
      Table: [
        { SYMBOL: 'ABCIND', SCRIPCODE: '2885', FINCODE: '6' },
        { SYMBOL: 'OLDNAME', SCRIPCODE: '500325', FINCODE: '7' },
        { SYMBOL: 'ABC', SCRIPCODE: '500999', FINCODE: '8' },
      ],
    };
    await accordNews.ofScrip(
      Object.assign(new fn_Scrip(), { Symbol: 'ABC', ScripDet: scripKey(segment, number) }),
    );
    expect(asked).toEqual([expect.stringContaining(search), expect.stringContaining(code)]);
  },
);

test('The key stands in no log line and no error', async () => {
  reply = {};
  status = 500;
  const questions = [
    () => CMOTSService.getForex(),
    () => AccordService.getFINCode({ text: 'ABC' }),
    () => AccordService.getNews({ pageNo: 1 }),
  ];
  const errors = await Promise.all(questions.map((ask) => ask().catch(String)));
  expect(errors).toEqual([
    'Error: getForex: status 500',
    'Error: getFINCode: status 500',
    'Error: getNews: status 500',
  ]);
  expect(lines).toEqual([
    'CMOT REQUEST : Function : getForex URL : https://cmots.test/Forex?responsetype=json&apikey=',
    'Accord REQUEST : Function : getFINCode URL : company/GetCompanyListfull?SearchTxt=ABC',
  ]);
});

test('Without an address nothing is sent: it would reach the application itself', async () => {
  Global.CMOTHealthCheckApiBaseURL = Global.AccordApiEQBaseURL = undefined;
  await expect(CMOTSService.getHealthScore({ CMOTCode: '476' })).rejects.toThrow('no content service');
  await expect(AccordService.getGlobalIndices()).rejects.toThrow('no content service');
  expect(asked).toEqual([]);
});

test.each<[stage: IssueStage, row: object, price: string, size: string | undefined]>([
  [
    'Open',
    { NOSHISSUED: '4200000', IssueSize: '210 Cr.', ISSUEPRICE: '95', ISSUEPRI2: '100' },
    '95.00 - 100.00',
    '42,00,000 shares aggregating up to Rs. 210 Cr.',
  ],
  ['Open', { NOSHISSUED: '0', IssueSize: '210 Cr.', ISSUEPRICE: '0', ISSUEPRI2: '0' }, '', 'Rs. 210 Cr.'],
  ['Closed', { NOSHISSUED: '4200000' }, '', '42,00,000 shares'],
  ['ForthComing', { MIN_APPLN: '0', PARVALUE: '0' }, '', undefined],
])('Of an issue (%s) nothing is told that is not known yet', async (stage, row, price, size) => {
  reply = { response: { data: { companylist: { company: { lname: 'Monsoon', ...row } } } } };
  const [issue] = await shareIssues('IPO', stage, 1);
  expect([issue!.price, issue!.facts]).toEqual([price, size ? [['Issue Size', size]] : []]);
});

test.each([
  ['Opened higher', { gapupperc: '5.2' }, 'Opened +5.20%'],
  ['Opened higher', {}, ''],
  ['Unusual volume', { vol_traded: '' }, ''],
])('A share in the list "%s" says why only where the vendor does', async (name, figures, note) => {
  const row = { co_code: '476', symbol: 'ABC', ...figures };
  expect(scanned(name, 1).read(row).note).toBe(note);
});

test('A ratio that the vendor does not know is no ratio of nought', async () => {
  const years = [
    { yrc: '202503', ReturnOnEquity: '12.5' },
    { yrc: '202403', ReturnOnEquity: '' },
  ];
  reply = { response: { data: { FinancialRatiolist: { FinancialRatio: years } } } };
  const ratios = await financialRatios({ code: '476', type: 'Standalone', kind: 'Yearly' });
  expect(ratios?.tables?.[0]?.rows).toEqual([['Return on equity', '12.50', '–']]);
});
