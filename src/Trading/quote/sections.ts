import { Global } from '../../Common/Global';
import { fixed, numberOr } from '../../Common/numbers';
import { CMOTSService } from '../../Services/content/cmots';
import { type NewsItem, newsVendor } from '../../Services/content/news';
import type { ContentRecord } from '../../Services/content/reader';
import { hasContent } from '../../Services/content/vendors';
import { getAlphaMonth } from '../scrips/dates';
import type { fn_Scrip } from '../scrips/scrip';
import type { ResultsKind, StatementType } from './content';

export interface Table {
  heads: readonly string[];
  rows: readonly (readonly string[])[];
}

/** What a section shows; it has one of these, or several. */
export interface SectionContent {
  facts?: readonly (readonly [label: string, value: string])[];
  tables?: readonly Table[];
  /** A statement with a column for each of its periods, of which two are compared. */
  statement?: { periods: readonly { Name: string; Value: string }[]; rows: readonly ContentRecord[] };
  news?: readonly NewsItem[];
}

export interface Wish {
  code: string;
  scrip: fn_Scrip;
  type: StatementType;
  kind: ResultsKind;
}

export interface SectionKind {
  name: string;
  hasTypes?: true;
  hasKinds?: true;
  /** It needs the vendor's code of the company. */
  needsCode?: false;
  load(wish: Wish): Promise<SectionContent | undefined>;
}

const text = (record: ContentRecord, name: string): string => String(record[name] ?? '').trim();

const figure = (value: unknown, decimals = 2): string => fixed(numberOr(value, 0), decimals);

/** The parts that are there, as one line. */
const line = (from: ContentRecord, ...names: string[]): string =>
  names
    .map((name) => text(from, name))
    .filter(Boolean)
    .join(', ');

/** "202303" as "MAR 2023". */
const period = (digits: string): string =>
  `${getAlphaMonth(Number(digits.slice(4, 6)) - 1)} ${digits.slice(0, 4)}`;

const ADDRESSES = 2;
const LISTINGS = 4;

async function overview({ code: CMOTCode }: Wish): Promise<SectionContent | undefined> {
  const [addresses, people, listings, sectors] = await Promise.all([
    CMOTSService.getCompanyBackground({ CMOTCode, section: ADDRESSES }),
    CMOTSService.getCompanyBoardOfDirectors({ CMOTCode }),
    CMOTSService.getCompanyBackground({ CMOTCode, section: LISTINGS }),
    CMOTSService.getCompanySectorInfo({ CMOTCode }),
  ]);
  if ([addresses, people, listings, sectors].every((rows) => rows.length === 0)) return undefined;
  const company = addresses[0] ?? {};
  const phone = text(company, 'ho_tel1');
  const exchanges = listings.map((each) => text(each, 'stk_name'));
  return {
    facts: [
      ['Group', text(company, 'hse_s_name')],
      ['Industry', text(company, 'ind_l_name')],
      ['Sector', text(sectors[0] ?? {}, 'sect_name')],
      ['Incorporated', text(company, 'inc_dt')],
      ['Auditor', text(company, 'auditor')],
      ['Listed on', exchanges.map((name) => (name === 'Mumbai' ? 'Mumbai (BSE)' : name)).join(', ')],
      [
        'Head office',
        [line(company, 'ho_add1', 'ho_add2', 'ho_add3', 'ho_city', 'ho_pin'), phone && `Tel: ${phone}`]
          .filter(Boolean)
          .join(', '),
      ],
      ['Registrar', line(company, 'reg_name', 'reg_add1', 'reg_add2', 'reg_add3', 'reg_add4')],
    ],
    tables: [
      {
        heads: ['Management', ''],
        rows: people.map((each) => [text(each, 'DirectorName'), text(each, 'DirectorDesignation')]),
      },
    ],
  };
}

async function shareHolding({ code: CMOTCode }: Wish) {
  const rows = await CMOTSService.getShareHoldingPattern({ CMOTCode });
  const parts = [
    ['Promoters', 'PromoterHolding'],
    ['Foreign institutions', 'FIIHolding'],
    ['Mutual funds', 'MutualFundHolding'],
    ['Others', 'Others'],
  ] as const;
  return columns(
    rows.map((row) => period(text(row, 'yrc'))),
    parts.map(([label, name]) => [label, ...rows.map((row) => figure(row[name]))]),
  );
}

/** The newest three periods stand side by side: a phone holds no more. */
const MOST_PERIODS = 3;

function columns(periods: readonly string[], rows: readonly string[][]): SectionContent | undefined {
  if (periods.length === 0) return undefined;
  const shown = MOST_PERIODS + 1;
  return {
    tables: [{ heads: ['', ...periods].slice(0, shown), rows: rows.map((row) => row.slice(0, shown)) }],
  };
}

/** Each period is a member of the rows, named by a prefix and six digits. */
function statement(rows: readonly ContentRecord[], prefix: string): SectionContent | undefined {
  const [first] = rows;
  if (!first) return undefined;
  const periods = Object.keys(first)
    .filter((name) => name.startsWith(prefix) && /^\d{6}$/.test(name.slice(prefix.length)))
    .map((name) => ({ Name: period(name.slice(prefix.length)), Value: name }));
  return periods.length > 0 ? { statement: { periods, rows } } : undefined;
}

const RECORDS: Record<ResultsKind, number> = { Quarterly: 12, 'Half-Yearly': 6, Yearly: 3 };

async function ratios({ code: CMOTCode, type }: Wish) {
  const rows = await CMOTSService.getCompanyFinancialRatio({ CMOTCode, type });
  const names = Object.keys(rows[0] ?? {}).filter((name) => name !== 'yrc' && name !== 'co_code');
  return columns(
    rows.map((row) => period(text(row, 'yrc'))),
    names.map((name) => [inWords(name), ...rows.map((row) => figure(row[name]))]),
  );
}

/** The vendor has no captions for these: "ReturnOnEquity" is read as "Return on equity". */
function inWords(name: string): string {
  const words = name
    .replaceAll('_', ' ')
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .toLowerCase();
  return words.charAt(0).toUpperCase() + words.slice(1);
}

async function funds({ code: CMOTCode }: Wish): Promise<SectionContent | undefined> {
  const rows = await CMOTSService.getCompanyMFHolding({ CMOTCode, noOfRecs: 20 });
  const names = Object.keys(rows[0] ?? {})
    .filter((name) => !/code/i.test(name))
    .slice(0, MOST_PERIODS);
  if (names.length === 0) return undefined;
  return {
    tables: [{ heads: names.map(inWords), rows: rows.map((row) => names.map((name) => text(row, name))) }],
  };
}

async function putCallRatio({ scrip }: Wish): Promise<SectionContent | undefined> {
  const [row] = await CMOTSService.getPutCallRatio({ symbol: scrip.Symbol, expdate: scrip.ExpiryDate });
  if (!row) return undefined;
  return {
    tables: [
      {
        heads: ['', 'Open interest', 'Quantity'],
        rows: [
          ['Puts', figure(row['PutOI'], 0), text(row, 'PutQty')],
          ['Calls', figure(row['CallOI'], 0), text(row, 'CallQty')],
          ['Total', figure(row['TotOI'], 0), text(row, 'TotQty')],
          ['Put call ratio', figure(row['PCRatioOI']), figure(row['PCRatioQty'])],
        ],
      },
    ],
  };
}

const PUT_CALL_RATIO: SectionKind = { name: 'Put call ratio', needsCode: false, load: putCallRatio };

const OF_COMPANIES: readonly SectionKind[] = [
  { name: 'Company overview', load: overview },
  { name: 'Share holding pattern', load: shareHolding },
  {
    name: 'Results',
    hasTypes: true,
    hasKinds: true,
    load: async ({ kind: resultType, code: CMOTCode, type }) =>
      statement(
        await CMOTSService.getCompanyResults({ resultType, CMOTCode, records: RECORDS[resultType], type }),
        'Year',
      ),
  },
  {
    name: 'Balance sheet',
    hasTypes: true,
    load: async ({ code: CMOTCode, type }) =>
      statement(await CMOTSService.getCompanyBalanceSheet({ CMOTCode, type }), 'y'),
  },
  {
    name: 'Profit & loss',
    hasTypes: true,
    load: async ({ code: CMOTCode, type }) =>
      statement(await CMOTSService.getCompanyProfitLoss({ CMOTCode, type }), 'y'),
  },
  { name: 'Financial ratios', hasTypes: true, load: ratios },
  { name: 'Mutual fund holding', load: funds },
];

const NEWS: SectionKind = {
  name: 'News',
  needsCode: false,
  load: async ({ scrip }) => {
    const news = await (await newsVendor()).ofScrip(scrip.Symbol, Number(scrip.ScripDet.MktSegId));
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
