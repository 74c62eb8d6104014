/*
 * Builds the rows behind a company's pages: background, directors, holdings, results, balance
 * sheet and ratios. No table of figures is stored: statement() derives one from a base amount and
 * its captions, and size() picks that base by the type asked for. Most answers need nothing from
 * the world, while compbackground must first find the company. The functions get the world first
 * and then the parts of the question by position.
 */
import { type Answers, companyOf, list, type Row } from './answer';

/**
 * Newest first, and the place in this list counts as age: statement() divides by 1 + column / 20,
 * so 5200.00 in the first period becomes 4952.38 in the second. In the holdings, what place / 4
 * adds to FIIHolding it takes from Others, which keeps the sum at 100.
 */
const QUARTERS = ['202509', '202506', '202503', '202412'];

/** One member for each period, as the vendor writes its statements. */
const statement = (prefix: string, size: number, captions: readonly string[]) =>
  captions.map(
    (caption, row): Row => ({
      COLUMNNAME: caption,
      ...Object.fromEntries(
        QUARTERS.map((period, column) => [
          `${prefix}${period}`,
          (size / (row + 1) / (1 + column / 20)).toFixed(2),
        ]),
      ),
    }),
  );

/**
 * A type other than 'C', or none, gets the smaller base.
 */
const size = (type: string) => (type === 'C' ? 5200 : 4100);
/**
 * The type is the third text after the world here, but the second for BalanceSheet and
 * proftandloss. With factor 4 and type 'C' the newest column reads 20800.00, 10400.00 and 6933.33.
 */
const results = (place: string, factor: number) => (_: unknown, __: string, ___: string, type: string) =>
  list(place, statement('Year', factor * size(type), ['Net sales', 'Expenses', 'Net profit']));

/** Figures, owners and people of a company. */
export const companyAnswers: Answers = {
  compbackground(world, code, section) {
    const company = companyOf(world, code!);
    // An unknown code gives no answer at all, which differs from a list without rows.
    if (!company) return undefined;
    if (section === '4')
      return list('compbackgroundlist.compbackground', [{ stk_name: 'NSE' }, { stk_name: 'Mumbai' }]);
    return list('compbackgroundlist.compbackground', [
      {
        hse_s_name: company.company.split(' ')[0]!,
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
    ]);
  },
  'Board-Of-Directors': () =>
    list('boardOfdirectorslist.boardOfdirectors', [
      { DirectorName: 'Meera Rao', DirectorDesignation: 'Chair' },
      { DirectorName: 'Arun Nair', DirectorDesignation: 'Managing director' },
    ]),
  'company-listing-information': () =>
    list('ListingInformationlist2.ListingInformation2', [{ sect_name: 'Industrials' }]),
  'shareholdingpattern-brief': (_, code) =>
    list(
      'shareholdinglist.shareholding',
      QUARTERS.map((yrc, place) => ({
        yrc,
        co_code: code!,
        PromoterHolding: 50.4,
        FIIHolding: 21 + place / 4,
        MutualFundHolding: 9.5,
        Others: 19.1 - place / 4,
      })),
    ),
  'Quarterly-Results': results('quarterlrsltlist.quarterlrslt', 1),
  'Half-Yearly-Results': results('HalfYearlylist.HalfYearly', 2),
  'Yearly-Results': results('Yearlylist.YearlyResult', 4),
  BalanceSheet: (_, __, type) =>
    list(
      'BalanceSheetlist.balancesheet',
      statement('y', 9 * size(type!), ['Total assets', 'Reserves', 'Loans']),
    ),
  // The same multiple as Yearly-Results, so Income here agrees with Net sales there for the same
  // type and period.
  proftandloss: (_, __, type) =>
    list(
      'proftandlosslist.proftandloss',
      statement('y', 4 * size(type!), ['Income', 'Expenditure', 'Profit after tax']),
    ),
  FinancialRatio: () =>
    list(
      'FinancialRatiolist.FinancialRatio',
      QUARTERS.map((yrc, place) => ({
        yrc,
        ReturnOnEquity: 14.2 - place,
        DebtToEquity: 0.42,
        CurrentRatio: 1.3,
      })),
    ),
  'company-wise-mf-holdings': () =>
    list('CompanyWiseHoldingList.CompanyWiseHolding', [
      { SchemeName: 'Harbour Large Cap Fund', PercentHeld: '1.24', Quantity: '1204000' },
      { SchemeName: 'Monsoon Growth Fund', PercentHeld: '0.81', Quantity: '790500' },
    ]),
  'Pull-Call-Ratio': (_, symbol) =>
    list('putcallratioList.putcallratio', [
      {
        Symbol: symbol!,
        PutOI: 120400,
        CallOI: 150500,
        TotOI: 270900,
        PCRatioOI: 0.8,
        PutQty: 40100,
        CallQty: 61200,
        TotQty: 101300,
        PCRatioQty: 0.66,
      },
    ]),
};
