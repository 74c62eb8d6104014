/*
 * Serves company data under /cmots/ from fixed rows and computed figures, and turns a symbol into
 * the code that such a request carries. A code is a position in the list of equity scrips plus a
 * constant, so giving one out and reading it back both rest on the same filter over world.scrips.
 * The path picks the kind of content, the company and a type that sets the scale of the
 * statements. A request without content ends as null in the answer.
 */
import {
  json,
  type PageRequest,
  type Pages,
  refusal,
  reply,
  type Scrip,
  type ServiceMethods,
  type World,
} from '../types';

const FIRST_CODE = 4001;

/**
 * The order of world.scrips decides the codes: a scrip that passes this filter and is put in front
 * of others shifts the codes of those behind it.
 */
const companies = (world: World): Scrip[] =>
  world.scrips.filter(({ segment, instrument }) => segment === 1 && instrument === 'EQUITIES');

/** The vendor knows companies by numbers of its own; an index or a commodity has none. */
function codeOf(world: World, symbol: string | undefined): string {
  // The third company has place 2 and so the code 4003. An unknown symbol gives place -1, which
  // must not reach the sum, as 4000 would look like a code.
  const place = companies(world).findIndex((scrip) => scrip.symbol === symbol);
  return place < 0 ? '' : String(FIRST_CODE + place);
}

/**
 * Newest first. The position is also the column by which a statement shrinks its figures: with
 * size 4100, the second caption in the second period is 4100 / 2 / 1.05 = 1952.38.
 */
const QUARTERS = ['202509', '202506', '202503', '202412'];

/** One member for each period, as the vendor writes its statements. */
const statement = (prefix: string, size: number, captions: readonly string[]) =>
  captions.map((caption, row) => ({
    COLUMNNAME: caption,
    ...Object.fromEntries(
      QUARTERS.map((period, column) => [
        `${prefix}${period}`,
        (size / (row + 1) / (1 + column / 20)).toFixed(2),
      ]),
    ),
  }));

function content({ path, world }: PageRequest) {
  const [, , kind = '', code = '', section, last] = path.split('/').map(decodeURIComponent);
  // An empty code becomes -4001 and a word becomes NaN; neither is an index, so company is
  // undefined.
  const company = companies(world)[Number(code) - FIRST_CODE];
  // With two parts after the code the second is the type, with one part that one is: a path ending
  // in 4001/C has no last, so section gives the type and size is 5200.
  const type = last ?? section;
  const size = type === 'C' ? 5200 : 4100;
  switch (kind) {
    case 'compbackground':
      // Other kinds do not look at company, so they answer for an unknown code as well.
      if (!company) return undefined;
      return section === '4'
        ? { compbackgroundlist: { compbackground: [{ stk_name: 'NSE' }, { stk_name: 'Mumbai' }] } }
        : {
            compbackgroundlist: {
              compbackground: [
                {
                  hse_s_name: company.company.split(' ')[0],
                  ind_l_name: 'Diversified',
                  inc_dt: '12 Mar 1984',
                  auditor: 'Rao & Mehta',
                  ho_add1: '14 Harbour Road',
                  ho_city: 'Mumbai',
                  ho_pin: '400001',
                  ho_tel1: '022-40001000',
                  reg_name: 'Coastal Registry Ltd',
                  reg_add1: '2 Mill Lane',
                  reg_add2: 'Hyderabad',
                },
              ],
            },
          };
    case 'Board-Of-Directors':
      return {
        boardOfdirectorslist: {
          recordcount: 2,
          boardOfdirectors: [
            { DirectorName: 'Meera Rao', DirectorDesignation: 'Chair' },
            { DirectorName: 'Arun Nair', DirectorDesignation: 'Managing director' },
          ],
        },
      };
    case 'company-listing-information':
      return { ListingInformationlist2: { ListingInformation2: { sect_name: 'Industrials' } } };
    // What one holder gains from period to period the last one loses, so the four shares of a row
    // add up to 100.
    case 'shareholdingpattern-brief':
      return {
        shareholdinglist: {
          recordcount: QUARTERS.length,
          shareholding: QUARTERS.map((yrc, place) => ({
            yrc,
            co_code: code,
            PromoterHolding: 50.4,
            FIIHolding: 21 + place / 4,
            MutualFundHolding: 9.5,
            Others: 19.1 - place / 4,
          })),
        },
      };
    case 'Quarterly-Results':
      return {
        quarterlrsltlist: { quarterlrslt: statement('Year', size, ['Net sales', 'Expenses', 'Net profit']) },
      };
    // Half-years and years keep the quarters' period keys and differ in scale alone: twice the
    // size here, four times for a year.
    case 'Half-Yearly-Results':
      return {
        HalfYearlylist: { HalfYearly: statement('Year', 2 * size, ['Net sales', 'Expenses', 'Net profit']) },
      };
    case 'Yearly-Results':
      return {
        Yearlylist: { YearlyResult: statement('Year', 4 * size, ['Net sales', 'Expenses', 'Net profit']) },
      };
    case 'BalanceSheet':
      return {
        BalanceSheetlist: {
          recordcount: 3,
          balancesheet: statement('y', 9 * size, ['Total assets', 'Reserves', 'Loans']),
        },
      };
    case 'proftandloss':
      return {
        proftandlosslist: {
          recordcount: 3,
          proftandloss: statement('y', 4 * size, ['Income', 'Expenditure', 'Profit after tax']),
        },
      };
    case 'FinancialRatio':
      return {
        FinancialRatiolist: {
          FinancialRatio: QUARTERS.map((yrc, place) => ({
            yrc,
            ReturnOnEquity: 14.2 - place,
            DebtToEquity: 0.42,
            CurrentRatio: 1.3,
          })),
        },
      };
    case 'company-wise-mf-holdings':
      return {
        CompanyWiseHoldingList: {
          CompanyWiseHolding: [
            { SchemeName: 'Harbour Large Cap Fund', PercentHeld: '1.24', Quantity: '1204000' },
            { SchemeName: 'Monsoon Growth Fund', PercentHeld: '0.81', Quantity: '790500' },
          ],
        },
      };
    case 'Pull-Call-Ratio':
      return {
        putcallratioList: {
          putcallratio: [
            {
              Symbol: code,
              PutOI: 120400,
              CallOI: 150500,
              TotOI: 270900,
              PCRatioOI: 0.8,
              PutQty: 40100,
              CallQty: 61200,
              TotQty: 101300,
              PCRatioQty: 0.66,
            },
          ],
        },
      };
    default:
      return undefined;
  }
}

/**
 * JSON drops a member that is undefined; null keeps data in the answer.
 */
export const pages: Pages = {
  'GET /cmots/*': (request) => json({ response: { data: content(request) ?? null } }),
};

/**
 * A request without a symbol is refused, while a symbol without a code gets an empty reply.
 */
export const methods: ServiceMethods = {
  'TradingJSONWCF.svc/GetCMOTCodeFromTokenSymbol': ({ fields, world }) =>
    fields['31'] ? reply(codeOf(world, fields['31'])) : refusal(),
};
