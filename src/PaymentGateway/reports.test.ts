import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type PracticeBroker, startBroker } from '../../practice/broker';
import type { Books } from '../../practice/orders/books';
import { orders } from '../../practice/services/orders';
import { formatDate, inIndia } from '../Common/dates';
import { Global } from '../Common/Global';
import { fn_User } from '../Common/User';
import type { PopupService } from '../framework/types';
import {
  fn_FundWithdrawalCancellationModel,
  fn_LedgerReportViewModel,
  fn_PGFundsReportViewModel,
  SUCCESSFUL,
} from './reports';

let broker: PracticeBroker;
let books: Books;

beforeAll(async () => {
  // the same day here and there
  broker = await startBroker({ now: `${formatDate(inIndia(), 'yyyy-mm-dd')}T12:00:00+05:30` });
  const [account] = broker.world.accounts;
  books = orders(broker.world).books(account!);
  books.clear();
  books.post('Payment from HDFC Bank', 500_50);
  books.post('Payment from ICICI Bank', 20_00);
  Global.URL_PGDPWCF = `${broker.address}/PGDPJSONWCF.svc/`;
  Global.User = Object.assign(new fn_User(), { UserId: account!.userId, GroupId: account!.groupId });
  const yes = (_title: unknown, _text: unknown, agreed?: (() => void) | null) => {
    agreed?.();
    return { closed: Promise.resolve() };
  };
  Global.Popup = { showConfirm: yes } as unknown as PopupService;
});
afterAll(() => broker.stop());

const redrawn = () => {};

test('Payments are told by bank, and entries of the ledger by their amount', async () => {
  const payments = new fn_PGFundsReportViewModel(redrawn);
  payments.RadStatus = SUCCESSFUL;
  await payments.Initialize();
  expect(payments.List.rows.map((row) => row[1])).toEqual(['Payment from HDFC Bank']);

  const ledger = new fn_LedgerReportViewModel(redrawn);
  Object.assign(ledger, { isAbove: true, SelAmount: '1,00.5' });
  await ledger.fetch();
  expect(ledger.List.rows).toHaveLength(2);
  ledger.SelAmount = '100.5';
  await ledger.fetch();
  expect(ledger.List.rows.map((row) => row.at(-1))).toEqual(['500.50']);

  const sent = () => broker.received('GetLedgerReport').at(-1)!.text.split('|')[4];
  for (const [entered, amount] of [
    ['100.505', '100.505'],
    ['', '0'],
  ] as const) {
    ledger.SelAmount = entered;
    await ledger.fetch();
    expect(sent()).toBe(amount);
  }
});

test('A withdrawal is cancelled once, and only where the columns are known', async () => {
  books.withdraw(50_00, 'HDFC Bank');
  expect(new fn_FundWithdrawalCancellationModel(redrawn).isLinkVisible).toBe(false);
  const columns = { sTxnRefNo: 1, Product: 2, ProductCode: 3, nAmount: 4 };
  const requests = new fn_FundWithdrawalCancellationModel(redrawn, columns);
  await requests.fetch();
  const [row] = requests.List.rows;
  for (const _ of 'twice') requests.CancelFundWithdrawClicked(row!);
  await vi.waitFor(() => expect(requests.List.state).toBe('empty'));
  expect(books.withdrawals.map(({ state }) => state)).toEqual(['CANCELLED']);
  expect(broker.received('SubmitFundWithdrawalCancellationRequest')).toHaveLength(1);
});
