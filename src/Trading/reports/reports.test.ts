import { expect, onTestFinished, test, vi } from 'vitest';
import { takeFailures } from '../../../tests/setup';
import { Global } from '../../Common/Global';
import { fn_User } from '../../Common/User';
import { device } from '../../device';
import type { ScreenScope } from '../../framework/types';
import { fn_LedgerReport } from './ledger';
import { fn_MutualFundReports } from './mutualFunds';
import { fn_GlobalReports } from './profitAndLoss';
import { dayText, figure, financialYear, readDay } from './values';

test.each([
  ['2026-03-31', '2025-2026'],
  ['2026-04-01', '2026-2027'],
  ['2027-02-15', '2026-2027'],
])('On %s it is the financial year %s', (day, name) => {
  expect(financialYear(new Date(`${day}T12:00:00`)).name).toBe(name);
});

test('Days and figures of the back office in all their forms', () => {
  const day = new Date(2026, 3, 5).getTime();
  for (const text of ['2026-04-05T00:00:00', '05/04/2026', '5-4-2026'])
    expect(readDay(text)?.getTime()).toBe(day);
  expect([readDay('soon'), figure('1,234.50'), figure('0.00'), figure(undefined)]).toEqual([
    undefined,
    1234.5,
    0,
    0,
  ]);
});

test.each(['Asia/Kolkata', 'America/New_York', 'Pacific/Auckland'])(
  'A midnight of the back office is the same day in %s',
  (place) => {
    vi.stubEnv('TZ', place);
    onTestFinished(() => void vi.unstubAllEnvs());
    const midnight = Date.parse('2026-04-05T00:00:00+05:30');
    expect(dayText(readDay(`/Date(${midnight})/`))).toBe('05 Apr,2026');
  },
);

test('The newest entry of a ledger stands first, also within a day; one without a day comes last', async () => {
  const entries = [
    ['soon', 'JV1'],
    ['2026-04-05', 'BL1'],
    ['2026-04-06', 'BL2'],
    ['2026-04-06', 'PY3'],
  ].map(([DDTOFTRAN, CVOUCHER]) => ({ DDTOFTRAN, CVOUCHER, CDRCR: 'D', NDAMOUNT: '10.00' }));
  backOfficeTells(entries);
  const ledger = new fn_LedgerReport({ refresh: () => {} } as ScreenScope);
  await ledger.fetch();
  const vouchers = () => ledger.shown.map(({ voucher }) => voucher);
  expect(vouchers()).toEqual(['PY3', 'BL2', 'BL1', 'JV1']);
  ledger.sorting.rises = true;
  ledger.sort();
  expect(vouchers()).toEqual(['BL1', 'BL2', 'PY3', 'JV1']);
});

const backOfficeTells = (rows: object[]) => {
  const content = JSON.stringify({ Status: 'true', result: JSON.stringify(rows) });
  vi.spyOn(device, 'askJson').mockResolvedValue({ status: 200, content });
  Global.User = new fn_User();
  Global.BQApiServiceUrl = 'https://books.test/';
};

test.each([
  ['a lot of 1,250 units, counted as one', [1, 337500, 270, 270.3], -375],
  ['the same, counted in units', [1250, 337500, 270, 270.3], -375],
  ['a sold lot', [-2, -172830, 86.415, 86.4025], -25],
  ['shares', [25, 23110, 924.4, 911], 335],
  ['shares that were not listed the day before', [25, 23110, 924.4, 0], 0],
])('What the day has brought for %s', async (_, [NNETQTY, NMARKETVALUE, NMARKET, NPRVCLOSEPRICE], gain) => {
  backOfficeTells([{ NNETQTY, NMARKETVALUE, NMARKET, NPRVCLOSEPRICE }]);
  const report = new fn_GlobalReports({ refresh: () => {} } as ScreenScope);
  await report.fetch();
  expect([report.shown[0]?.DaysGain, report.totals.today]).toEqual([gain, gain]);
});

test('The balance after an entry stands on its side of the books', async () => {
  const entry = { CDRCR: 'D', NDAMOUNT: '10.00', NRUNNINGBALANCE: '0' };
  backOfficeTells([
    { ...entry, NDRRUNNING: '-120.50', NCRRUNNING: '0' },
    { ...entry, NDRRUNNING: '0', NCRRUNNING: '80.25' },
  ]);
  const ledger = new fn_LedgerReport({ refresh: () => {} } as ScreenScope);
  await ledger.fetch();
  expect(ledger.List.rows.map(({ balance }) => balance)).toEqual([-120.5, 80.25]);
});

test('On the first day of a financial year the money brought forward is still there', async () => {
  backOfficeTells([{ CDRCR: 'AO', NCAMOUNT: '402626.95', NRUNNINGBALANCE: '402626.95' }]);
  const ledger = new fn_LedgerReport({ refresh: () => {} } as ScreenScope);
  await ledger.fetch();
  expect([ledger.shown, ledger.account?.value]).toEqual([[], 402626.95]);
});

test.each<[string, object, number | undefined]>([
  ['the whole year', {}, 80],
  ['receipts alone', { kinds: new Set(['Transfers']) }, 80],
  ['a month that is over', { period: { from: new Date(2020, 3, 1), to: new Date(2020, 3, 30) } }, undefined],
  ['the commodity book', { SelectedReport: 'commodity' }, undefined],
])('Whose first answer is of %s reads as his balance what he has now', async (_, chosen, balance) => {
  backOfficeTells([
    { CDRCR: 'C', NCAMOUNT: '100', NRUNNINGBALANCE: '100', CVOUCHER: 'RE1' },
    { CDRCR: 'D', NDAMOUNT: '20', NRUNNINGBALANCE: '80', CVOUCHER: 'BL2' },
  ]);
  const ledger = new fn_LedgerReport({ refresh: () => {} } as ScreenScope);
  Object.assign(ledger, chosen);
  await ledger.fetch();
  ledger.SelectedReport = 'equity';
  expect(ledger.accountNow?.value).toBe(balance);
});

test('A report that is refused tells no sums', async () => {
  const content = JSON.stringify({ Status: 'false', result: 'The books are closed.' });
  backOfficeTells([]);
  vi.spyOn(device, 'askJson').mockResolvedValue({ status: 200, content });
  const ledger = new fn_LedgerReport({ refresh: () => {} } as ScreenScope);
  await ledger.fetch();
  expect([ledger.List.page?.refusal, ledger.isKnown, ledger.account]).toEqual([
    'The books are closed.',
    false,
    undefined,
  ]);
});

test('Words that refuse one fund report late stand at no other one', async () => {
  const answers = new Map<string, (status: number, content?: object) => void>();
  vi.spyOn(device, 'askJson').mockImplementation(async (address) => {
    const method = address.split('.svc/')[1]!.split('/')[0]!;
    const isReport = ['MFTransactionV2', 'PAllocationV2'].includes(method);
    if (!isReport) return { status: 200, content: { Status: 'True', Passkey: 'key', CID: 'C1' } };
    return new Promise((resolve) => {
      answers.set(method, (status, content) => resolve({ status, content }));
    });
  });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  Object.assign(Global, { MF_BID: 'B1', MFBOReportsURL: 'https://funds.test/', dConfigMaster: {} });
  const funds = new fn_MutualFundReports({ refresh: () => {} } as ScreenScope);
  await funds.logIn();
  funds.show('return');
  funds.show('asset');
  answers.get('PAllocationV2')!(500);
  await vi.waitFor(() => expect(funds.List.state).toBe('failed'));
  answers.get('MFTransactionV2')!(200, { Status: 'False', ServiceMSG: 'No scheme has a return yet' });
  await new Promise((done) => setTimeout(done));
  expect([funds.reportRefusal, funds.refusal]).toEqual(['', '']);
  expect(takeFailures()).toHaveLength(1);
});

test('A partner who refuses the summary still tells the reports', async () => {
  vi.spyOn(device, 'askJson').mockImplementation(async (address) => {
    const refuses = address.includes('dbSnapshotV2');
    const MFTransactionDetail = [{ SchemeName: 'Banyan', CurrentValue: 10 }];
    const good = { Status: 'True', Passkey: 'key', CID: 'C1', MFTransactionDetail };
    return { status: 200, content: refuses ? { Status: 'False', ServiceMSG: 'Closed' } : good };
  });
  Object.assign(Global, { MF_BID: 'B1', MFBOReportsURL: 'https://funds.test/', dConfigMaster: {} });
  const funds = new fn_MutualFundReports({ refresh: () => {} } as ScreenScope);
  await funds.logIn();
  expect([funds.state, funds.summaryRefusal]).toEqual(['in', 'Closed']);
  funds.show('holding');
  await vi.waitFor(() => expect(funds.List.rows.map(({ name }) => name)).toEqual(['Banyan']));
});
