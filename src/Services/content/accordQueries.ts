const MOVERS =
  'InstName=FUT&Symbol=&ExpDate=&OptType=&Rtype={type}&Top=&PageNo=1&PageSize={rows=10}' as const;
const REPORTS =
  'Exch={exchange}&Cat=&Top=&PageNo=1&Pagesize={rows=10}&SortExpression={type}&SortDirection=Desc' as const;
const BREADTH =
  'Exchg=&Group=&IndexCode={AccordIndexCode}&PageNo=1&Pagesize=100&SortExpression=&SortDirection=' as const;
const TOPPERS =
  'Exchg={exchange}&Group=&IndexCode={index=}&Top=&Option=&PageNo=1&Pagesize={rows=10}&SortExpression=&SortDirection=' as const;

export type Query = readonly [
  service: 'equity' | 'derivatives' | 'commodities' | 'company' | 'news',
  method: string,
  query: string,
  tables?: string,
];

/**
 * Every question to the content vendor of quotes and news: the service that answers it, its method and its query.
 * The rows stand in the table "Table", or in those that are named.
 */
export const QUERIES = {
  // prices
  getEQPriceFeeds: ['company', 'GetQuoteFinder', 'FinCode={FINCode}'],
  getFAOPriceFeeds: [
    'derivatives',
    'GetQuotes',
    'InstName={instrument}&Symbol={symbol}&ExpDate={expiry}&OptType={optionType=}&StkPrice={strike=}',
  ],
  getCommodityPriceFeeds: [
    'commodities',
    'GetQuotes_Live',
    'Exch={exchange}&Cat=&Symbol={symbol}&ExpDate={expiry}',
  ],
  getIndexQuotes: [
    'equity',
    'GetSectoralIndices',
    'param1={market=}&param2=&BSEIndex={BSEIndex=}&NSEIndex={NSEIndex=}',
    'Table Table1',
  ],

  // indices and codes
  // those that rise, those that fall, and the others
  getIndexConstituents: ['equity', 'GetAdvanceDeclineDetails', BREADTH, 'Table Table2 Table4'],
  // how many each of those are
  getIndexAdvanceDecline: ['equity', 'GetAdvanceDeclineDetails', BREADTH, 'Table1 Table3 Table5'],
  getGlobalIndices: ['equity', 'GetWorldIndices_Selected', 'opt=indxyz1&IndexId='],
  getFINCode: ['company', 'GetCompanyListfull', 'SearchTxt={text}'],
  getCommodityFINCode: ['commodities', 'GEtCommaster', ''],
  getEQPriceChart: ['equity', 'GetNSEBSESingleGraph', 'Type={type}&STK={exchange}&FinCode={FINCode}'],
  getFAOPriceChart: ['equity', 'GetNSEBSESingleGraph', 'Type={type}&STK={exchange}'],

  // what moves most
  getEQTopGainnerLoser: [
    'equity',
    'GetGainersAndLosers',
    'Exchange={exchange}&Group=&Type={type}&Indices={index=}&Option=&Period=Daily&PageNo=1&Pagesize={rows=10}&SortExpression=&SortDirect=',
  ],
  getFNOTopGainnerLoser: ['derivatives', 'GetMarketWatch', MOVERS],
  getCommodityGainnerLoser: ['commodities', 'GetReports_Live', REPORTS],
  getEQMostActiveByValue: ['equity', 'ShowValueToppers', TOPPERS],
  getEQMostActiveByVolume: ['equity', 'ShowVolumeToppers', TOPPERS],
  getFNOMostActive: ['derivatives', 'GetMarketWatch', MOVERS],
  getCommodityMostActive: ['commodities', 'GetReports_Live', REPORTS],

  // news
  getNews: [
    'news',
    'GetNewsSection',
    'Top=&FromDate=&ToDate=&Fincode=&SecId={section=}&SubSecId={part=}&PageNo={pageNo}&PageSize={pageSize=10}&NewsID={newsid=}',
  ],
  getCompanyNews: [
    'news',
    'GetNewCompanyNews',
    'Top=&SortExpression=&SortDirection=&Period=1year&PageNo={pageNo}&PageSize={pageSize=10}&Fincode={FINCode}',
  ],
  getCommodityNews: [
    'news',
    'GetCommodityNews',
    'Top=&Newsid=&PageNo=1&PageSize=10&SortExpression=&SortDirection=&Fincode={CommodityID}',
  ],
} as const satisfies Record<string, Query>;

/** The members of the rows that screens read. */
export interface RowNames {
  getIndexAdvanceDecline: 'TotalRows';
  getIndexConstituents: 'SYMBOL' | 'S_NAME' | 'FINCODE' | 'CLOSE_PRICE' | 'PREVCLOSE' | 'VOLUME' | 'PERCHG';
  getGlobalIndices: 'PRICE' | 'PREVIOUS' | 'CONTINENT';
  getFINCode: 'SYMBOL' | 'SCRIPCODE' | 'FINCODE';
  getCommodityFINCode: 'CommodityName' | 'CommodityID';
  getNews: 'newsid' | 'Heading' | 'Details' | 'Newsdate' | 'NewsTime' | 'Caption';
  getCompanyNews: 'newsid' | 'News_Head' | 'News_Body' | 'News_date';
  getCommodityNews: 'Heading' | 'Details' | 'Newsdate' | 'Caption';
}
