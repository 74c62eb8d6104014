import { Global } from '../../Common/Global';
import { segmentSet } from '../../Common/segments';
import { AccordService, type RowOf } from '../../Services/content/accord';
import { dayText } from '../../Services/content/figures';
import { CURRENCY_NEWS, readNews } from './marketNews';
import type { NewsItem } from './newsItem';
import { headlineOf } from './newsText';

declare module '../../Common/Global' {
  interface GlobalState {
    /** The vendor's codes of commodities, asked for once a run. */
    CommodityMaster?: readonly RowOf<'getCommodityFINCode'>[];
  }
}

const COMMODITIES = segmentSet('MCX_DERIVATIVES', 'NCDEX_DERIVATIVES');
const CURRENCIES = segmentSet('NSX_DERIVATIVES', 'BSECDX_DERIVATIVES', 'MSX_DERIVATIVES');

/** News of the company, commodity or currency behind a scrip, the newest first. It rejects without an answer. */
export async function newsOfScrip(symbol: string, segment: number): Promise<NewsItem[]> {
  if (COMMODITIES.has(segment)) return newsOfCommodity(symbol);
  if (CURRENCIES.has(segment))
    return (await AccordService.getNews({ ...CURRENCY_NEWS, pageNo: 1 })).map(readNews);
  return newsOfCompany(symbol);
}

async function newsOfCommodity(symbol: string): Promise<NewsItem[]> {
  if (!Global.CommodityMaster?.length) Global.CommodityMaster = await AccordService.getCommodityFINCode();
  const commodity = Global.CommodityMaster.find(
    ({ CommodityName }) => CommodityName?.toUpperCase() === symbol,
  );
  const { CommodityID } = commodity ?? {};
  return CommodityID ? (await AccordService.getCommodityNews({ CommodityID })).map(readNews) : [];
}

async function newsOfCompany(symbol: string): Promise<NewsItem[]> {
  const companies = await AccordService.getFINCode({ text: symbol });
  const FINCode = companies.find(({ SYMBOL }) => SYMBOL === symbol)?.FINCODE;
  if (!FINCode) return [];
  const rows = await AccordService.getCompanyNews({ FINCode, pageNo: 1 });
  return rows.map(({ newsid, News_Head, News_Body = '', News_date }) => ({
    ...headlineOf(News_Head),
    time: dayText(News_date),
    text: News_Body,
    newsid,
  }));
}

/** The text of an item whose list has left it out. */
export async function GetNewsDetails({ newsid, section, part }: NewsItem): Promise<string> {
  if (!newsid) return '';
  const [row] = await AccordService.getNews({ newsid, section, part, pageNo: 1, pageSize: 1 });
  return row?.Details ?? '';
}
