import { expect, test } from 'vitest';
import { ALL, fn_EDISRequestSummaryViewModel, OPEN, type Ordered } from './summary';

type Row = [isin: string, total: number | string, today: number, approved: number, price?: number | string];

const LIMITS = {
  UserTranCount: 1,
  MaxTranCount: 10,
  Singletrans: '1,000,000',
  PerDayTransactionvalue: 5_000_000,
  ValueUtilized: 0,
  DPCheck: 1,
};

function summaryOf(rows: Row[], { order, limits = {} }: { order?: Ordered; limits?: object } = {}) {
  const sent: [string, unknown][][] = [];
  const summary = new fn_EDISRequestSummaryViewModel({
    order,
    changed: () => {},
    authorise: async (chosen) => void sent.push(chosen.map((row) => [row.sISINCode, row.nEDISQty])),
  });
  summary.BindRequestSummaryData({
    DPQtyTable: rows.map(([isin, TotalFreeQty, TodayFreeQty, ApprovedQuantity, ClosePrice = 10]) => ({
      sISINCode: ` ${isin} `,
      sSecurityDesc: isin,
      TotalFreeQty,
      TodayFreeQty,
      ApprovedQuantity,
      ClosePrice,
    })),
    EDISCDSLValidation: [{ ...LIMITS, ...limits }],
  });
  const shown = () => summary.arryReqDataToDisplay.map((row) => `${row.sISINCode} ${row.nEDISQty}`);
  return { summary, sent, shown };
}

test('What is left to authorise is chosen; the rest shows under "All", and cannot be', () => {
  const { summary, shown } = summaryOf([
    ['FULL', 100, 0, 100],
    ['NEW', '1,100', 30, 20],
  ]);
  expect(shown()).toEqual(['NEW 1050']);
  summary.ClickedRadioBtn(ALL);
  expect(shown()).toEqual(['FULL 0', 'NEW 1050']);
  expect(summary.arryReqDataToDisplay.map((row) => row.boolIsCBDisabled)).toEqual([true, false]);
  summary.SelectAllRecords(true);
  expect(summary.chosen).toHaveLength(1);
  summary.ClickedRadioBtn(OPEN);
  expect(shown()).toEqual(['NEW 1050']);
});

test('An order is never authorised for fewer shares than it needs', async () => {
  const { summary, sent, shown } = summaryOf(
    [
      ['OTHER', 10, 0, 0],
      ['OWN', 100, 10, 5],
    ],
    { order: { ISIN: 'OWN', quantity: 50 } },
  );
  expect(shown()).toEqual(['OWN 85', 'OTHER 10']);
  const [own, other] = summary.arryReqDataToDisplay;
  summary.SelectAllRecords(false);
  expect(summary.chosen).toEqual([own]);
  for (const [entered, wrong] of [
    // what was bought or authorised today may leave with another order
    ['49', 'eDIS quantity can not less than order quantity.'],
    ['', 'eDIS quantity can not be zero or blank for selected scrip.'],
    ['86', 'eDIS quantity should be less than equal to DP quantity.'],
  ]) {
    own!.nEDISQty = entered;
    await summary.Authenticate();
    expect([own!.wrong, sent]).toEqual([wrong, []]);
  }
  own!.nEDISQty = '50';
  summary.SelectSingleRecord(other!, true);
  await summary.Authenticate();
  expect(sent).toEqual([
    [
      ['OWN', 50],
      ['OTHER', 10],
    ],
  ]);
});

test('An order for more than lies at the depository needs all that is left there', () => {
  const { summary } = summaryOf([['OWN', 30, 10, 5]], { order: { ISIN: 'OWN', quantity: 25 } });
  expect(summary.chosen).toMatchObject([{ nEDISQty: 15, least: 15 }]);
});

test('A share without a name stands there under its ISIN', () => {
  const { summary } = summaryOf([]);
  const shares = { TotalFreeQty: 5, sSecurityDesc: null };
  summary.BindRequestSummaryData({
    DPQtyTable: [
      { ...shares, sISINCode: 'A' },
      { ...shares, sISINCode: null },
    ],
  });
  expect(summary.chosen.map((row) => row.sSecurityDesc)).toEqual(['A']);
});

test.each([
  [{ UserTranCount: 10 }, 'count', 'Number of transaction limit reached.'],
  [{ Singletrans: 130 }, 'request', 'Single transaction limit reached.'],
  [{ PerDayTransactionvalue: 1000, ValueUtilized: '900.50' }, 'day', 'Daily transaction limit reached.'],
] as const)('The limits of the day hold: %o', async (limits, fault, text) => {
  const { summary, sent } = summaryOf(
    [
      ['A', 1, 0, 0, 99.999],
      ['B', 3, 0, 0, '10.50'],
    ],
    { limits },
  );
  expect([summary.intRequestValue, summary.faults[fault]]).toEqual([131, undefined]);
  await summary.Authenticate();
  expect([summary.faults[fault], sent]).toEqual([text, []]);
});
