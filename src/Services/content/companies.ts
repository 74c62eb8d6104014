import { fixed, readNumber } from '../../Common/numbers';
import { getAlphaMonth } from '../../Trading/scrips/dates';
import type { fn_Scrip } from '../../Trading/scrips/scrip';
import { CMOTSService } from './cmots';
import type { ContentRecord } from './reader';

export interface Table {
  heads: readonly string[];
  rows: readonly (readonly string[])[];
}

/** Figures of a company; they have one of these, or several. */
export interface CompanyFigures {
  facts?: readonly (readonly [label: string, value: string])[];
  tables?: readonly Table[];
  /** A statement with a column for each of its periods, of which two are compared. */
  statement?: {
    periods: readonly string[];
    rows: readonly { caption: string; figures: Readonly<Record<string, string>> }[];
  };
}

export type StatementType = 'Standalone' | 'Consolidated';
export type ResultsKind = 'Quarterly' | 'Half-Yearly' | 'Yearly';

/** What is asked for: the company by the vendor's code. */
export interface CompanyWish {
  code: string;
  type: StatementType;
  kind: ResultsKind;
}

type Answer = Promise<CompanyFigures | undefined>;

const text = (record: ContentRecord, name: string): string => String(record[name] ?? '').trim();

const figure = (value: unknown, decimals = 2): string => {
  const number = readNumber(value);
  return number === undefined ? '–' : fixed(number, decimals);
};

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

export async function overview({ code: CMOTCode }: CompanyWish): Answer {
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

export async function shareHolding({ code: CMOTCode }: CompanyWish) {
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

function columns(periods: readonly string[], rows: readonly string[][]): CompanyFigures | undefined {
  if (periods.length === 0) return undefined;
  const shown = MOST_PERIODS + 1;
  return {
    tables: [{ heads: ['', ...periods].slice(0, shown), rows: rows.map((row) => row.slice(0, shown)) }],
  };
}

const TYPES: Record<StatementType, string> = { Standalone: 'S', Consolidated: 'C' };
const RECORDS: Record<ResultsKind, number> = { Quarterly: 12, 'Half-Yearly': 6, Yearly: 3 };

/** Each period is a member of the rows, named by a prefix and six digits. */
function statement(rows: readonly ContentRecord[], prefix: string): CompanyFigures | undefined {
  const periods = Object.keys(rows[0] ?? {})
    .filter((name) => name.startsWith(prefix) && /^\d{6}$/.test(name.slice(prefix.length)))
    .map((name) => [period(name.slice(prefix.length)), name] as const);
  if (periods.length === 0) return undefined;
  const names = new Set(periods.map(([, name]) => name));
  const captionOf = (row: ContentRecord) =>
    Object.entries(row).find(
      ([name, value]) => !names.has(name) && typeof value === 'string' && Number.isNaN(Number(value)),
    )?.[1];
  return {
    statement: {
      periods: periods.map(([shown]) => shown),
      rows: rows.map((row) => ({
        caption: String(captionOf(row) ?? ''),
        figures: Object.fromEntries(periods.map(([shown, name]) => [shown, String(row[name] ?? '')])),
      })),
    },
  };
}

export const results = async ({ kind: resultType, code: CMOTCode, type }: CompanyWish): Answer =>
  statement(
    await CMOTSService.getCompanyResults({
      resultType,
      CMOTCode,
      records: RECORDS[resultType],
      type: TYPES[type],
    }),
    'Year',
  );

export const balanceSheet = async ({ code: CMOTCode, type }: CompanyWish): Answer =>
  statement(await CMOTSService.getCompanyBalanceSheet({ CMOTCode, type: TYPES[type] }), 'y');

export const profitAndLoss = async ({ code: CMOTCode, type }: CompanyWish): Answer =>
  statement(await CMOTSService.getCompanyProfitLoss({ CMOTCode, type: TYPES[type] }), 'y');

export async function financialRatios({ code: CMOTCode, type }: CompanyWish) {
  const rows = await CMOTSService.getCompanyFinancialRatio({ CMOTCode, type: TYPES[type] });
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

export async function fundHoldings({ code: CMOTCode }: CompanyWish): Answer {
  const rows = await CMOTSService.getCompanyMFHolding({ CMOTCode, noOfRecs: 20 });
  const names = Object.keys(rows[0] ?? {})
    .filter((name) => !/code/i.test(name))
    .slice(0, MOST_PERIODS);
  if (names.length === 0) return undefined;
  return {
    tables: [{ heads: names.map(inWords), rows: rows.map((row) => names.map((name) => text(row, name))) }],
  };
}

/** Of the options on one underlying that end on the same day. */
export async function putCallRatio(scrip: fn_Scrip): Answer {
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
