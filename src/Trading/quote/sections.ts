import { Global } from '../../Common/Global';
import {
  balanceSheet,
  type CompanyFigures,
  type CompanyWish,
  financialRatios,
  fundHoldings,
  overview,
  profitAndLoss,
  putCallRatio,
  results,
  shareHolding,
} from '../../Services/content/companies';
import { type NewsItem, newsVendor } from '../../Services/content/news';
import { hasContent } from '../../Services/content/vendors';
import type { fn_Scrip } from '../scrips/scrip';

/** What a section shows: figures or news. */
export interface SectionContent extends CompanyFigures {
  news?: readonly NewsItem[];
}

export interface SectionKind {
  name: string;
  hasTypes?: true;
  hasKinds?: true;
  /** It needs the vendor's code of the company. */
  needsCode?: false;
  load(wish: CompanyWish & { scrip: fn_Scrip }): Promise<SectionContent | undefined>;
}

const PUT_CALL_RATIO: SectionKind = {
  name: 'Put call ratio',
  needsCode: false,
  load: ({ scrip }) => putCallRatio(scrip),
};

const OF_COMPANIES: readonly SectionKind[] = [
  { name: 'Company overview', load: overview },
  { name: 'Share holding pattern', load: shareHolding },
  { name: 'Results', hasTypes: true, hasKinds: true, load: results },
  { name: 'Balance sheet', hasTypes: true, load: balanceSheet },
  { name: 'Profit & loss', hasTypes: true, load: profitAndLoss },
  { name: 'Financial ratios', hasTypes: true, load: financialRatios },
  { name: 'Mutual fund holding', load: fundHoldings },
];

const NEWS: SectionKind = {
  name: 'News',
  needsCode: false,
  load: async ({ scrip }) => {
    const news = await (await newsVendor()).ofScrip(scrip);
    return news.length > 0 ? { news } : undefined;
  },
};

/** Whether the broker offers news, and of which categories, he says for guests and for each client. */
function offersNews(): boolean {
  const { User, dConfigMaster: settings } = Global;
  if (!hasContent('news')) return false;
  return User.QCToken === ''
    ? settings['CLRA_NEWS_ALLOWED'] === 'ON' && Global.NewsCategories !== ''
    : settings['CONST_NEWS_ALLOWED'] === 'ON' && User.NewsCategories !== '';
}

/** An index has no company, and only options have a put call ratio. */
export function sectionsOf({ InstrumentName }: fn_Scrip): readonly SectionKind[] {
  const news = offersNews() ? [NEWS] : [];
  if (!hasContent('markets') || InstrumentName.includes('IDX')) return news;
  return [...news, ...OF_COMPANIES, ...(InstrumentName.startsWith('OPT') ? [PUT_CALL_RATIO] : [])];
}
