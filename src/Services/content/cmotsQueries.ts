/**
 * Every question to the content vendor of companies and markets: its path, and where the rows stand in the answer,
 * as list and row. Where only the path is known, all lists of the answer are read.
 */
export const QUERIES = {
  // prices
  getEQPriceFeeds: ['Get-Quote-Details/{exchange}/{CMOTCode}', 'getquotedetailslist.getquotedetails'],
  getFAOPriceFeeds: [
    'FNO-Get-Quotes/{instrument}/{symbol}/{expiry}/{optionType}/{strike}',
    'getfosummarylist.getfosummary',
  ],
  getCommodityPriceFeeds: ['Commodity-GetQuotes/{exchange}/{symbol}/{expiry}', 'GetQuotesList.GetQuotes'],
  getCurrencyPriceFeeds: [
    'Currency-Get-Quotes/{instrument}/{symbol}/{expiry}/{strike}/{optionType}/-',
    'GetQuotesList.GetQuotes',
  ],
  getIndicesPriceFeeds: ['Index-Details/{exchange}/{CMOTIndexCode}', 'stocklist.stock'],

  // what moves most
  getEQTopGainners: ['Equity-Top-Gainers/{exchange}/{group=-}/{sector=-}/10', 'TopGainersList.TopGainers'],
  getFNOTopGainners: ['FNO-Top-Gainers/futstk/-/-/10', 'topgainersList.topgainers'],
  getCommodityTopGainners: ['Commodity-Top-Gainers/{exchange}/-/-/-/-/10', 'TopGainersList.TopGainers'],
  getEQTopLosers: ['Equity-Top-Losers/{exchange}/{group=-}/{sector=-}/10', 'TopLosersList.TopLosers'],
  getFNOTopLosers: ['FNO-Top-Losers/futstk/-/-/10', 'toplosersList.toplosers'],
  getCommodityTopLosers: ['Commodity-Top-Losers/{exchange}/-/-/-/-/10', 'TopLosersList.TopLosers'],
  getCurrencyTopGainerLosers: [
    'Currency-Future-Option-Gain-Loss/futcur/{kind}/10',
    'FutureOptionGainLossList.FutureOptionGainLoss',
  ],
  getEQMASByVolume: [
    'Equity-Most-Active-Volume/{exchange}/{group=-}/{sector=-}/10',
    'MostActiveVolumeList.MostActiveVolume',
  ],
  getFNOMASByVolume: [
    'Most-Active-Securities-Volume/futstk/-/-/10',
    'MostActiveSecuritiesVolumeList.MostActiveSecuritiesVolume',
  ],
  getCommodityMASByVolume: [
    'commodity-volume-toppers/{exchange}/-/-/-/volume%20desc/10',
    'VolumeToppersList.VolumeToppers',
  ],
  getEQMASByValue: [
    'Equity-Most-Active-Value/{exchange}/{group=-}/{sector=-}/10',
    'MostActiveValueList.MostActiveValue',
  ],
  getFNOMASByValue: [
    'Most-Active-Securities-Value/futstk/-/-/10',
    'MostActiveSecuritiesValueList.MostActiveSecuritiesValue',
  ],
  getCommodityMASByValue: ['commodity-value-toppers/{exchange}/-/-/-/-/10', 'ValueToppersList.ValueToppers'],
  getCurrencyMAS: [
    'Currency-Active-Future-Option/FUTCUR/{kind}/10',
    'ActiveFutureOptionList.ActiveFutureOption',
  ],

  // screeners
  getFNOTopGainnersForScreener: [
    'FNO-Top-Gainers/{instrument}/{sector=-}/futstk/-/-/10',
    'topgainersList.topgainers',
  ],
  get52WeekHighForScreener: ['ALL-High/{exchange}/year/{index=-}/{sector=-}/10', 'stocklist.stock'],
  get52WeekLowForScreener: ['ALL-Low/{exchange}/year/{index=-}/{sector=-}/10', 'stocklist.stock'],
  getVolumeGainersForScreener: [
    'Equity-Volume-Gainers/{exchange}/{index=-}/{sector=-}/10',
    'VolumeGainersList.VolumeGainers',
  ],
  getOpenGapUpForScreener: ['5-percentage-Open-Gap-Up/{exchange}/{sector=-}/10', 'OpenGapUpList.OpenGapUp'],
  getOpenGapDownForScreener: ['5-percentage-Open-Gap-Down/{exchange}/-/10', 'OpenGapDownList.OpenGapDown'],
  getPositiveRunnersForScreener: [
    'Positive-Runners-Stocks-3-Days/{exchange}/{index=-}/{sector=-}/10',
    'PositiveRunnersStockList.PositiveRunnersStock',
  ],
  getNegativeRunnersForScreener: [
    'Negative-Runners-Stocks-3-Days/{exchange}/-/-/10',
    'NegativeRunnersStockList.NegativeRunnersStock',
  ],
  getTopDividendYieldScreener: [
    'Top-Dividend-Yield/{group=-}/{sectorCode=-}/{noOfRecs=pageSize}',
    'TopDividendYieldList.TopDividendYield',
  ],
  getNearestToBookValueScreener: [
    'nearest-to-book-value/{exchange=-}/{group=-}/{sectorCode=-}/{noOfRecs=pageSize}',
    'NearestToBookValueList.NearestToBookValue',
  ],
  getFIIHoldingUpwardTrendScreener: [
    'FII-Holding-Upward-Trend/{sectorCode=-}/{noOfRecs=pageSize}',
    'FIIHoldingUpwardTrendList.FIIHoldingUpwardTrend',
  ],
  getTurnaroundCompaniesQoQScreener: [
    'Turnaround-Companies-Qtr-on-Qtr/{sectorCode=-}/{noOfRecs=pageSize}',
    'TurnaroundCompaniesQtrList.TurnaroundCompaniesQtr',
  ],
  getTurnaroundCompaniesYoYScreener: [
    'turnaround-companies-yr-on-yr/{sectorCode=-}/{noOfRecs=pageSize}',
    'TurnaroundCompaniesYrList.TurnaroundCompaniesYr',
  ],
  getCAGRNetProfitScreener: [
    'CAGR-of-Adjusted-Net-Profit/{period}/{sectorCode=-}/{noOfRecs=pageSize}',
    'CAGROfAdjustedNetProfitList.CAGROfAdjustedNetProfit',
  ],
  getCAGRNetSalesScreener: [
    'CAGR-of-Adjusted-Net-Sales/{period}/{sectorCode=-}/{noOfRecs=pageSize}',
    'CAGROfAdjustedNetSalesList.CAGROfAdjustedNetSales',
  ],

  // announcements and events
  getAnnouncements: [
    'Announcement/{exchange}/{pageNo}/10',
    '{exchange}annoucementlist.{exchange}annoucement',
  ],
  getForthComingResults: [
    'Forthcoming-results/{pageNo}/{noOfRecs=pageSize}',
    'ForthcomingResultlist.ForthcomingResult',
  ],
  getChangeOfName: ['Change-of-Name/', 'changeofnamelist.changeofname'],
  getDelistedShares: ['De-Listed-Shares/{pageNo}/{noOfRecs=pageSize}', 'delistedsharelist.delistedshare'],
  getCACalendar: [
    'Corporate-Action-Calander/{period}/{type}/{pageNo}/{noOfRecs=pageSize}',
    'CorporateActionCalanderList.CorporateActionCalander',
  ],
  getBulkDeals: ['Bulk-Deals/{exchange}/{fromDate}/{toDate}/{noOfRecs=pageSize}', 'stocklist.stock'],
  getBlockDeals: ['Block-Deals/{exchange}/{fromDate}/{toDate}/{noOfRecs=pageSize}', 'stocklist.stock'],
  getBookCloser: [
    'Book-Closer/{CMOTCode=-}/{fromDate=-}/{toDate=-}/{pageNo}/{noOfRecs=-}',
    'BookCloserList.BookCloser',
  ],
  getAGM: ['AGM/{CMOTCode=-}/{fromDate=-}/{toDate=-}/{pageNo}/{noOfRecs=pageSize}', 'AGMList.AGM'],
  getEGM: ['EGM/{CMOTCode=-}/{fromDate=-}/{toDate=-}/{pageNo}/{noOfRecs=pageSize}', 'EGMList.EGM'],
  getBoardMeeting: [
    'BoardMeeting/{CMOTCode=-}/{fromDate=-}/{toDate=-}/{pageNo}/{noOfRecs=pageSize}',
    'BoardMeetingList.BoardMeeting',
  ],
  getMergerDemergers: [
    'Merger-Demergers/{CMOTCode=-}/{fromDate=-}/{toDate=-}',
    'MergerDemergerslist.MergerDemergers',
  ],
  getDividend: ['Dividend/{CMOTCode=-}/{fromDate=-}/{toDate=-}/{noOfRecs=pageSize}'],
  getBonus: ['Bonus/{CMOTCode=-}/{fromDate=-}/{toDate=-}/{noOfRecs=pageSize}'],
  getSplits: ['Splits/{CMOTCode=-}/{fromDate=-}/{toDate=-}/{noOfRecs=pageSize}'],
  getRights: ['rights/{CMOTCode=-}/{fromDate=-}/{toDate=-}/{noOfRecs=pageSize}'],
  getResults: ['Results/{CMOTCode=-}/{fromDate=-}/{toDate=-}/{noOfRecs=pageSize}'],
  getBuyBack: ['Buy-Back/{CMOTCode=-}/{fromDate=-}/{toDate=-}'],
  getAdvanceBonus: ['Advance-Bonus'],

  // one company
  getCompanyBackground: ['compbackground/{CMOTCode}/{section}', 'compbackgroundlist.compbackground'],
  getCompanyBoardOfDirectors: ['Board-Of-Directors/{CMOTCode}/-/-', 'boardOfdirectorslist.boardOfdirectors'],
  getCompanyChangeOfName: ['Change-of-Name-Companywise/{CMOTCode}', 'namechangelist'],
  getCompanySectorInfo: [
    'company-listing-information/{CMOTCode}',
    'ListingInformationlist2.ListingInformation2',
  ],
  getCompanyResults: ['{resultType}-Results/{CMOTCode}/{records}/{type}'],
  getCompanyBalanceSheet: ['BalanceSheet/{CMOTCode}/{type}', 'BalanceSheetlist.balancesheet'],
  getCompanyProfitLoss: ['proftandloss/{CMOTCode}/{type}', 'proftandlosslist.proftandloss'],
  getCompanyFinancialRatio: ['FinancialRatio/{CMOTCode}/{type}', 'FinancialRatiolist.FinancialRatio'],
  getFinancialRatio: ['FinancialRatio/{CMOTCode}', 'FinancialRatiolist.FinancialRatio'],
  getShareHoldingPattern: ['shareholdingpattern-brief/{CMOTCode}', 'shareholdinglist.shareholding'],
  getShareHoldingPatternDetail: [
    'shareholdingpatternsummary/{CMOTCode}',
    'shareholdingpatterndetails.shareholdingpattern',
  ],
  getShareHoldingPatternSummary: [
    'MoreThanOnePer_Shareholdingpatternsummary/{CMOTCode}',
    'MoreThanOnePerShreholdPattSummaryList.MoreThanOnePerShreholdPattSummary',
  ],
  getCompanyMFHolding: [
    'company-wise-mf-holdings/{CMOTCode}/{noOfRecs}',
    'CompanyWiseHoldingList.CompanyWiseHolding',
  ],
  getHealthScore: ['HealthTotalScore/{CMOTCode}', 'CompanyList.Company'],
  getScripWiseNews: ['ScriptWiseNews/{CMOTCode}/{noOfRecs=pageSize}', 'ScriptWiseNewsList.ScriptWiseNews'],

  // markets and sectors
  getIndexInfo: ['indices-info/{exchange}'],
  getIndexConstituents: ['Index-Constituents/{exchange}/{CMOTGroup}/100', 'stocklist.stock'],
  getAdvancesDeclines: ['AdvancesDeclines/{exchange}', 'stocklist.stock'],
  getPutCallRatio: ['Pull-Call-Ratio/{symbol}/{expdate}/', 'putcallratioList.putcallratio'],
  getOIvsVolume: ['OI-Volume/{instrument=-}/{order=-}/{symbol=-}/-/{noOfRecs=pageSize}'],
  getPremiumDiscount: ['premium-discount/{type=-}/{instrument=-}/{noOfRecs=pageSize}'],
  getForex: ['Forex'],
  getOtherMarketsData: ['Other-markets-data'],
  getWorldIndices: ['World-Indices', 'worldindiceslist.worldindices'],
  getSectorList: ['Sector-List/-/-', 'SectorList.Sector'],
  getSectorWiseNews: [
    'Sector-Wise-News/{sectorCode=-}/{pageNo}/{noOfRecs=pageSize}',
    'SectorNewsList.SectorNews',
  ],
  getSectorWiseNewsDetails: ['Sector-Wise-News-details/{newsID}', 'SectorNewsDetailsList.SectorNewsDetails'],

  // funds and public issues
  getMFInvestment: ['MF-Investment', 'mfinvestmentlist.mfinvestment'],
  getFIIInvestment: ['FII-Investment', 'fiiinvestmentlist.fiiinvestment'],
  getDIIInvestment: ['DII-Investment', 'Diiinvestmentlist.Diiinvestment'],
  getMFHouse: ['Fund-House/-/-', 'amclist.amc'],
  getMFCategory: ['Category/-/-', 'schemescategorylist.category'],
  getMFSchemeMaster: [
    'Scheme-Master/{MFHouseCode}/{MFSchemeCode}/{PageIndex}/{PageSize}',
    'schemelist.scheme',
  ],
  getMFSchemeHolding: ['MF-Scheme-Holding/{MFSchemeCode}', 'schemelist'],
  getMFSchemeNAVDetails: [
    'Scheme-NAV-Details/{MFHouseCode=-}/{MFCategoryCode=-}/{MFSchemeCode}/{noOfRecs=pageSize}',
    'schemelist.scheme',
  ],
  getMFSchemePerformance: [
    'Scheme-Performance/{MFAMCCode=-}/{MFCategoryCode=-}/{MFSchemeCode=-}/{Performance=Oneweek}/{sortOrder=desc}/{noOfRecs=pageSize}/-/-',
    'schemelist.scheme',
  ],
  getMFDividendDetails: [
    'Dividend-Details/{MFFundCode=-}/{MFSchemeCode=-}/{MFCategoryCode=-}/{noOfRecs=pageSize}',
    'schemelist.scheme',
  ],
  getClosedIPO: ['Closed-IPO/{pageNo}/{noOfRecs=5}', 'companylist.company'],
  getOpenIPO: ['Open-IPOs/{pageNo}/{noOfRecs=5}', 'companylist.company'],
  getForthComingIPO: ['ForthComing-IPOs/{pageNo}/{noOfRecs=5}', 'companylist.company'],
  getClosedFPO: ['Closed-FPO/{pageNo}/{noOfRecs=5}', 'companylist.company'],
  getOpenFPO: ['Open-FPO/{pageNo}/{noOfRecs=5}', 'companylist.company'],
  getForthComingFPO: ['ForthComing-FPO/{pageNo}/{noOfRecs=5}', 'companylist.company'],
  getOFS: ['OFS/{type}/{noOfRecs=pageSize}'],
} as const satisfies Record<string, readonly [path: string, rows?: string]>;

type Meeting = 'co_name' | 'announcementdate' | 'gmdate' | 'bcloserstartdate' | 'bcloserenddate';
type Deal = 'Date' | 'ScripName' | 'ClientName' | 'BuySell' | 'QuantityShares' | 'AveragePrice';
type Issue =
  | 'lname'
  | 'LNAME'
  | 'Lname'
  | 'OPENDATE'
  | 'CLOSDATE'
  | 'NOSHISSUED'
  | 'IssueSize'
  | 'PARVALUE'
  | 'MULTIPLES'
  | 'ISSUEPRICE'
  | 'ISSUEPRI2'
  | 'MIN_APPLN'
  | 'ISSUETYPE'
  | 'IssueType'
  | 'RATING1'
  | 'TOTAL'
  | 'LISTPRICE'
  | 'LISTSTEXCH'
  | 'LISTDATE'
  | 'TOT_EQTY'
  | 'OBJECTDET';
type Yearly = 'CompanyName' | 'co_name' | 'co_code' | 'Price' | 'chg';
type Best = 'bbuy_qty' | 'bbuy_price' | 'bsell_qty' | 'bsell_price';
type Runner =
  | 'co_code'
  | 'gapupperc'
  | 'change'
  | 'perchg'
  | 'open_price'
  | 'high_price'
  | 'todaylow'
  | 'prevclose'
  | Best;
type Mover =
  | 'symbol'
  | 'co_name'
  | 'co_code'
  | 'close_price'
  | 'prevclose'
  | 'netchg'
  | 'perchg'
  | 'vol_traded'
  | 'open_price'
  | 'high_price'
  | 'low_price';
type Investment =
  | 'EquityGrossPurchase'
  | 'DebtGrossPurchase'
  | 'EquityGrossSales'
  | 'DebtGrossSales'
  | 'EquityNetInvestment'
  | 'DebtNetInvestment'
  | 'EquityCumulativeNetInvestment'
  | 'DebtCumulativeNetInvestment';

/** The members of the rows that screens read. */
export interface RowNames {
  getEQTopGainners: Mover;
  getEQTopLosers: Mover;
  getVolumeGainersForScreener: Mover;
  get52WeekHighForScreener: Yearly | 'prev_NSE52WHigh' | 'prev_BSE52WHigh';
  get52WeekLowForScreener: Yearly | 'prev_NSE52WLow' | Best;
  getOpenGapUpForScreener: Runner | 'CompanyLongName' | 'lastprice';
  getOpenGapDownForScreener: Runner | 'CompanyLongName' | 'lastprice';
  getPositiveRunnersForScreener: Runner | 'symbol' | 'currprice';
  getNegativeRunnersForScreener: Runner | 'symbol' | 'currprice';
  getAnnouncements: 'co_code' | 'CompanyLongName' | 'Caption' | 'Date' | 'Memo';
  getForthComingResults: 'announcementdate' | 'co_code' | 'co_name' | 'isin' | 'resultdate';
  getChangeOfName: 'SourceDate' | 'co_code' | 'OldName' | 'NewName';
  getDelistedShares: 'DelistedDate' | 'EffectDate' | 'co_code' | 'CompanyName' | 'Reason';
  getCACalendar:
    | 'co_name'
    | 'co_code'
    | 'symbol'
    | 'remark'
    | 'AnnouncementDate'
    | 'Sector'
    | 'fv'
    | 'RecordDate'
    | 'recorddate'
    | 'DivDate'
    | 'DivAmount'
    | 'DivPer'
    | 'BonusDate'
    | 'BonusRatio'
    | 'SplitDate'
    | 'SplitRatio'
    | 'FVBefore'
    | 'FVAfter'
    | 'RightDate'
    | 'RightsRatio'
    | 'premium';
  getBulkDeals: Deal;
  getBlockDeals: Deal;
  getAGM: Meeting;
  getEGM: Meeting;
  getBoardMeeting: 'co_name' | 'announcementdate' | 'bmdate' | 'description';
  getIndexConstituents: 'co_code' | 'symbol' | 'Price' | 'prevclosePrice';
  getAdvancesDeclines: 'Group' | 'Advances' | 'Declines' | 'UnChanged';
  getSectorList: 'sect_code' | 'sect_name';
  getSectorWiseNews: 'sno' | 'heading' | 'caption' | 'date' | 'time' | 'sect_name';
  getSectorWiseNewsDetails: 'heading' | 'arttext';
  getFIIInvestment: 'FIIDate' | Investment;
  getDIIInvestment: 'tr_date' | 'buy_value' | 'sell_value' | 'net_value';
  getMFInvestment:
    | 'TransactionDate'
    | 'EquityGrossPurchase'
    | 'DebtGrossPurchase'
    | 'EquityGrossSale'
    | 'DebtGrossSale'
    | 'DebtGrossSales'
    | 'EquityNetPurchaseSales'
    | 'DebtNetPurchaseSales';
  getClosedIPO: Issue;
  getOpenIPO: Issue;
  getForthComingIPO: Issue;
  getClosedFPO: Issue;
  getOpenFPO: Issue;
  getForthComingFPO: Issue;
}
