import { Global } from '../../Common/Global';
import { sameId } from '../../Common/numbers';
import { segmentSet } from '../../Common/segments';
import { headlineOf } from '../../Trading/news/newsText';
import { newsTime } from '../../Trading/news/newsTime';
import type { fn_Scrip } from '../../Trading/scrips/scrip';
import { AccordService, type RowOf } from './accord';
import { dayText } from './figures';
import type { NewsItem, NewsKind, NewsVendor } from './news';

declare module '../../Common/Global' {
  interface GlobalState {
    /** The vendor's codes of commodities, asked for once a run. */
    CommodityMaster?: readonly RowOf<'getCommodityFINCode'>[];
  }
}

const SECTIONS: Readonly<Record<NewsKind, readonly [section: number, part: number]>> = {
  Hotstocks: [4, 38],
  'Opening Bell': [4, 40],
  'Midday Review': [4, 41],
  'Closing Bell': [4, 42],
  'Other Market': [6, 12],
  'Corporate News': [7, 15],
  'Market Pulse': [5, 56],
  Economy: [5, 23],
  'FII Position': [9, 22],
  'Global Markets': [4, 27],
  'Current Affairs & Politics': [5, 11],
  'Derivatives News': [4, 47],
  'MF News': [2, 3],
  'Commodity News': [3, 5],
  'IPO News': [1, 2],
  'IPO Analysis': [1, 1],
  'Currency News': [9, 53],
};

const PAGE_SIZE = 10;
const BSE_CASH = 3;

const COMMODITIES = segmentSet('MCX_DERIVATIVES', 'NCDEX_DERIVATIVES');
const CURRENCIES = segmentSet('NSX_DERIVATIVES', 'BSECDX_DERIVATIVES', 'MSX_DERIVATIVES');

const readNews = (row: RowOf<'getNews'>): NewsItem => ({
  ...headlineOf(row.Heading),
  caption: row.Caption,
  time: newsTime(row.Newsdate, row.NewsTime),
  text: row.Details ?? '',
  newsid: row.newsid,
});

async function ofCurrencies(): Promise<NewsItem[]> {
  const [section, part] = SECTIONS['Currency News'];
  return (await AccordService.getNews({ section, part, pageNo: 1 })).map(readNews);
}

async function ofCommodity(symbol: string): Promise<NewsItem[]> {
  if (!Global.CommodityMaster?.length) Global.CommodityMaster = await AccordService.getCommodityFINCode();
  const commodity = Global.CommodityMaster.find(
    ({ CommodityName }) => CommodityName?.toUpperCase() === symbol,
  );
  const { CommodityID } = commodity ?? {};
  return CommodityID ? (await AccordService.getCommodityNews({ CommodityID })).map(readNews) : [];
}

/** The vendor's code of the company: a share of BSE is found by its number, any other scrip by its symbol. */
async function findCode({ Symbol: name, ScripDet }: fn_Scrip): Promise<string | undefined> {
  const number = sameId(ScripDet.MktSegId, BSE_CASH) ? ScripDet.Token : undefined;
  const companies = await AccordService.getFINCode({ text: number ?? name });
  return companies.find(({ SCRIPCODE, SYMBOL }) => sameId(SCRIPCODE, number) || SYMBOL === name)?.FINCODE;
}

async function ofCompany(scrip: fn_Scrip): Promise<NewsItem[]> {
  const FINCode = await findCode(scrip);
  if (!FINCode) return [];
  const rows = await AccordService.getCompanyNews({ FINCode, pageNo: 1 });
  return rows.map(({ newsid, News_Head, News_Body = '', News_date }) => ({
    ...headlineOf(News_Head),
    time: dayText(News_date),
    text: News_Body,
    newsid,
  }));
}

export const accordNews: NewsVendor = {
  async ofMarkets(kind, pageNo) {
    const [section, part] = SECTIONS[kind];
    const rows = await AccordService.getNews({ section, part, pageNo, pageSize: PAGE_SIZE });
    return { records: rows.map((row) => ({ ...readNews(row), kind })), isLast: rows.length < PAGE_SIZE };
  },
  ofScrip(scrip) {
    const { MktSegId } = scrip.ScripDet;
    if (COMMODITIES.has(MktSegId)) return ofCommodity(scrip.Symbol);
    return CURRENCIES.has(MktSegId) ? ofCurrencies() : ofCompany(scrip);
  },
  async textOf({ newsid, kind }) {
    if (!newsid) return '';
    const [section, part] = kind ? SECTIONS[kind] : [];
    const [row] = await AccordService.getNews({ newsid, section, part, pageNo: 1, pageSize: 1 });
    return row?.Details ?? '';
  },
};
