import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type PracticeBroker, startBroker } from '../../practice/broker';
import type { Books } from '../../practice/orders/books';
import { orders } from '../../practice/services/orders';
import { reply } from '../../practice/types';
import { Global } from '../Common/Global';
import { fn_User } from '../Common/User';
import { useDevice } from '../device';
import { FakeDevice } from '../device/fake';
import type { PopupService } from '../framework/types';
import { type BankShares, DepositoryBanks } from './bankShares';

let broker: PracticeBroker;
let books: Books;
let phone: FakeDevice;
const told: unknown[] = [];

beforeAll(async () => {
  broker = await startBroker();
});
beforeEach(() => {
  const [account] = broker.world.accounts;
  books = orders(broker.world).books(account!);
  Global.URL_PGDPWCF = `${broker.address}/PGDPJSONWCF.svc/`;
  Global.User = Object.assign(new fn_User(), {
    UserId: account!.userId,
    GroupId: account!.groupId,
    UserName: 'M/S Asha',
  });
  told.length = 0;
  const showAlert = (_title: unknown, text: unknown) => void told.push(text);
  Global.Popup = { showAlert } as unknown as PopupService;
  phone = new FakeDevice();
  useDevice(phone);
});
afterAll(() => broker.stop());

async function open(): Promise<[DepositoryBanks, BankShares]> {
  const banks = new DepositoryBanks(() => {});
  await banks.HoldingViewList.more();
  const row = banks.HoldingViewList.rows.find(({ nAvailDPBalanceQty }) => Number(nAvailDPBalanceQty) > 10);
  return [banks, row!];
}

test('Shares are held and released as often as the client asks, and never more than there are', async () => {
  const [banks, row] = await open();
  const held = () => books.authorised.get(row.ISIN) ?? 0;
  for (const wrong of ['-5', '1e1', '1.5', String(Number(row.nAvailDPBalanceQty) + 1)]) {
    row.Quantity = wrong;
    await banks.SubmitHoldRequest();
    expect(row.ErrorMessage, wrong).not.toBe('');
  }
  expect(broker.received('ProcessDPHoldRequest')).toEqual([]);

  row.Quantity = ' 10 ';
  await Promise.all([banks.SubmitHoldRequest(), banks.SubmitHoldRequest()]);
  expect(held()).toBe(10);
  const after = banks.HoldingViewList.rows.find(({ ISIN }) => ISIN === row.ISIN)!;
  expect(after).toMatchObject({ nBlockQty: '10', Quantity: '' });
  after.Quantity = '4';
  await banks.SubmitReleaseRequest();
  expect(held()).toBe(6);
  expect(told).toEqual([]);
});

test('What a hold has brought is not shown for the account that the client has chosen meanwhile', async () => {
  const [banks, row] = await open();
  row.Quantity = '1';
  const theirs = 'U|G|B|K|C|A|Alpha|INE1|5|1|4|today';
  broker.behave('ProcessDPHoldRequest', { answer: reply(theirs), delay: 100 });
  const held = banks.SubmitHoldRequest();
  broker.behave('GetDPDetails', { answer: reply(theirs.replace('Alpha', 'Beta')) });
  await banks.DPIDSelectionChanged({ BeneficiaryId: 'B2', ClientBeneficiaryId: 'C2' });
  banks.HoldingViewList.rows[0]!.Quantity = '2';
  await held;
  broker.behaveWell();
  expect(banks.HoldingViewList.rows).toMatchObject([{ ScripName: 'Beta', Quantity: '2' }]);
});

test('A warning is read, and answered once', async () => {
  const [banks, row] = await open();
  row.nBlockQty = row.Quantity = '1';
  const warning = reply('R|7$', { ResponseObject: 'A fee is due.' });
  broker.behave('ProcessDPReleaseRequest', { answer: warning });
  await banks.SubmitReleaseRequest();
  expect(told).toEqual(['A fee is due.', 'A fee is due.']);
  const texts = broker
    .received('ProcessDPReleaseRequest')
    .slice(-2)
    .map(({ text }) => decodeURIComponent(text));
  expect(texts.map((text) => text.split('|CALYRA|')[1])).toEqual(['false|', 'true|R|7$']);
});

test('A bank with a page of its own is asked there first, and what it has told is read back', async () => {
  const PNB = { sDPBankId: 'PNB', sDPBankName: 'Punjab' };
  broker.behave('GetDPDetails', { answer: reply('a&b=1'), times: 2 });
  const [banks] = await open();
  const shown = banks.DPBankSelectionChanged(PNB);
  await vi.waitFor(() => expect(phone.windows).toHaveLength(1));
  const [page] = phone.windows;
  expect(page!.address).toContain('/DPGateway/DPHoldingView.aspx?dpreq=a%26b%3D1&UserId=');
  expect(banks.HoldingViewList.state).toBe('loading');
  page!.answer = () => 'CALYRA_LOADING_COMPLETED';
  await shown;
  expect(page!.closed).toBe(true);
  expect(banks.HoldingViewList.rows.length).toBeGreaterThan(0);
});
