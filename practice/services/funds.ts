import type { Books, Purpose } from '../orders/books';
import { toPaise } from '../orders/settlement';
import { grouped } from '../records';
import { clockTime, dayMonthYear } from '../time';
import { type Call, type Reply, refusal, reply, type ServiceMethods } from '../types';
import { fromBooks, fromBooksOfNamed } from './orders';

const TRADING = 'TradingJSONWCF.svc';
const GATEWAY = 'PGDPJSONWCF.svc';

export interface Product {
  id: number;
  name: string;
  /** None: the money that trades. */
  purpose?: Purpose;
}

export const PRODUCTS: Product[] = [
  { id: 1, name: 'Trading' },
  { id: 7, name: 'IPO', purpose: 'IPO' },
  { id: 8, name: 'Mutual funds', purpose: 'Mutual funds' },
];

export const productOf = (id: string | undefined) => PRODUCTS.find((product) => String(product.id) === id);

/** What can be taken out of it, in paise. */
const balanceOf = (books: Books, { purpose }: Product): number =>
  Math.max(0, purpose ? (books.setAside.get(purpose) ?? 0) : Math.min(books.available, books.balance));

/** Trading money serves the day, unless the client keeps some of it for the month. */
const PERIODICITIES: Product[] = [
  { id: 1, name: 'Daily' },
  { id: 2, name: 'Monthly', purpose: 'Monthly' },
];

function summary(books: Books) {
  const monthly = books.setAside.get('Monthly') ?? 0;
  return reply(`Daily|${grouped(books.available)}${monthly > 0 ? `$Monthly|${grouped(monthly)}` : ''}`);
}

/** Each product with what it is made of. The text ends with whether a withdrawal names its bank. */
function balanceTable(books: Books) {
  const { balance, shares, booked, running, charges, margin, orders, withdrawals, available } = books.funds;
  const rows = [
    ['Product', 'Ledger', 'Today', 'Kept back', 'Available'],
    [
      'Trading',
      grouped(balance - books.funds.setAside),
      grouped(shares + booked + running - charges),
      grouped(margin + orders + withdrawals),
      grouped(available),
    ],
    ...PRODUCTS.filter(({ purpose }) => purpose).map((product) => {
      const kept = grouped(balanceOf(books, product));
      return [product.name, kept, grouped(0), grouped(0), kept];
    }),
  ];
  return reply('', { ResponseObject: `${rows.map((row) => row.join('|')).join('$')}^ON` });
}

const json = (value: unknown) => reply(JSON.stringify(value));

const SELECT = { id: 0, name: 'Select' };

const productRows = (books: Books, id: 'nFromProductId' | 'nToProductId', products: Product[]) =>
  [SELECT, ...products].map((product) => ({
    sProductName: product.name,
    [id]: product.id,
    Balance: product === SELECT ? '00.00' : grouped(balanceOf(books, product)),
  }));

const periodicityRows = (books: Books, periodicities: Product[]) =>
  [SELECT, ...periodicities].map((each) => ({
    PeriodicityName: each.name,
    nPeriodicity: each.id,
    Balance: each === SELECT ? '00.00' : grouped(balanceOf(books, each)),
  }));

function sources(books: Books) {
  const products = productRows(books, 'nFromProductId', PRODUCTS);
  return json({
    AllocateFundProductWiseFromList: products,
    AllocateFundPeriodicityWiseFromList: periodicityRows(books, PERIODICITIES),
    WithdrawalFromProductWiseList: products,
  });
}

function targets(books: Books, { text }: Call) {
  const [, , , , , , byProduct, from] = text.split('|');
  const isOther = ({ id }: Product) => String(id) !== from;
  if (byProduct !== 'true')
    return json({ AllocateFundPeriodicityWiseToList: periodicityRows(books, PERIODICITIES.filter(isOther)) });
  const others = PRODUCTS.filter(isOther);
  return json({ AllocateFundProductWiseToList: productRows(books, 'nToProductId', others) });
}

/** The client's accounts; the first is his usual one. */
export const BANKS = [
  { id: 'HDF', name: 'HDFC Bank', accounts: ['50100012345678', '50100087654321'] },
  { id: 'ICI', name: 'ICICI Bank', accounts: ['000401234567'] },
  { id: 'BOB', name: 'Bank of Baroda', accounts: ['29990100012345'] },
  { id: 'INGHOLD', name: 'ING Vysya Bank', accounts: ['533010012345'] },
];

function banks() {
  const [usual] = BANKS;
  return json({
    Table1: [
      { sBankName: 'Select Bank', sMasterBankId: 'Select Bank', sProductId: 0 },
      ...BANKS.map(({ id, name }) => ({ sBankName: name, sMasterBankId: id, sProductId: 1 })),
    ],
    Table2: [{ PGDefaultBank: `${usual!.id}|${usual!.accounts[0]}|9` }],
  });
}

function accounts(_: Books, { text }: Call) {
  const asked = text.split('|');
  const bank = BANKS.find(({ id }) => asked.includes(id));
  if (!bank) return refusal('No account is registered for this bank');
  const none = 'Select Bank Account';
  return json({
    Table1: [
      { sAccountNo: none, sAccountNoCustId: none },
      ...bank.accounts.map((account) => ({ sAccountNo: account, sAccountNoCustId: `${account}#^#9` })),
    ],
  });
}

/** Of a typed amount; nothing when it is none, or more than there is. */
function taken(amount: string | undefined, balance: number): number | undefined {
  const paise = /^\d+(\.\d*)?$|^\.\d+$/.test(amount ?? '') ? toPaise(Number(amount)) : 0;
  return paise > 0 && paise <= balance ? paise : undefined;
}

const REFUSED = 'The amount is more than this product holds.';

const allocate =
  (among: Product[]) =>
  (books: Books, { text }: Call): Reply => {
    const [fromId, , toId, , amount] = text.split('|').slice(8);
    const [from, to] = [fromId, toId].map((id) => among.find((each) => String(each.id) === id));
    if (!from || !to || from === to) return refusal('Choose two different ones.');
    const paise = taken(amount, balanceOf(books, from));
    if (!paise) return refusal(REFUSED);
    if (from.purpose) books.keep(from.purpose, -paise);
    if (to.purpose) books.keep(to.purpose, paise);
    return reply(`Rs. ${grouped(paise)} moved from ${from.name} to ${to.name}.`);
  };

function withdraw(books: Books, { text }: Call): Reply {
  const [id, , , amount, bankId, account = ''] = text.split('|').slice(8);
  const product = productOf(id);
  const bank = BANKS.find((each) => each.id === bankId);
  if (!bank?.accounts.includes(account)) return refusal('This account is not registered.');
  const paise = product && taken(amount, balanceOf(books, product));
  if (!paise) return refusal(REFUSED);
  const { reference } = books.withdraw(paise, bank.name, product.purpose);
  return reply(`Your withdrawal of Rs. ${grouped(paise)} is on its way. Reference ${reference}.`);
}

const STATES: Record<string, string | undefined> = { P: 'PENDING', C: 'CANCELLED', A: 'PAID' };

/** "03:09:2026" with the month first, or "09-03-2026" with the day first, as 20260309. */
const dayOf = (text: string) =>
  text.replace(/(\d+):(\d+):(\d+)/, '$3$1$2').replace(/(\d+)-(\d+)-(\d+)/, '$3$2$1');

/** "0" stands for all dates. */
function isWithin(at: number, from = '0', to = '0'): boolean {
  const day = dayOf(dayMonthYear(at));
  return from === '0' || (day >= dayOf(from) && day <= dayOf(to));
}

const table = (rows: (string | number)[][]) =>
  reply('', { ResponseObject: rows.map((row) => row.join('|')).join('$') });

function withdrawals(books: Books, { text }: Call) {
  const [status = 'P', from, to] = text.split('|').slice(6);
  const found = books.withdrawals.filter(
    ({ state, at }) => state === STATES[status] && isWithin(at, from, to),
  );
  return table(
    found.map(({ reference, at, paise, bank, purpose, state }) => {
      const product = PRODUCTS.find((each) => each.purpose === purpose)!;
      const date = `${dayMonthYear(at)} ${clockTime(at)}`;
      return [date, reference, product.name, product.id, (paise / 100).toFixed(2), bank, state];
    }),
  );
}

function cancelWithdrawal(books: Books, { text }: Call): Reply {
  const reference = text.split('|')[9];
  const withdrawal = books.withdrawals.find((each) => each.reference === reference);
  if (withdrawal?.state !== 'PENDING') return refusal('This withdrawal can no longer be cancelled.');
  books.cancel(withdrawal);
  return reply('The withdrawal is cancelled.');
}

const [ONLY_MADE, ONLY_REFUSED] = ['0', '1'];

/** Payments in, and those that a bank has refused. */
function payments({ ledger, refusals }: Books, { text }: Call) {
  const [, from, to, outcome, , bankId] = text.split('|');
  const bank = BANKS.find(({ id }) => id === bankId);
  const rowsOf = (entries: typeof refusals, state: string) =>
    entries
      .filter(({ at, text: name }) => isWithin(at, from, to) && (!bank || name.includes(bank.name)))
      .map(({ at, text: name, paise }) => [dayMonthYear(at), name, (paise / 100).toFixed(2), state]);
  const made = ledger.filter(({ kind }) => kind === 'RE');
  return table([
    ...(outcome === ONLY_REFUSED ? [] : rowsOf(made, 'Success')),
    ...(outcome === ONLY_MADE ? [] : rowsOf(refusals, 'Failure')),
  ]);
}

/** Debits and credits of a period, and those below or above an amount. */
function ledgerOfGateway({ ledger }: Books, { text }: Call) {
  const [, , kind, isAbove, amount, from, to] = text.split('|');
  const limit = toPaise(Number(amount) || 0);
  const found = ledger.filter(({ at, paise }) => {
    const size = Math.abs(paise);
    const isAsked = kind === 'B' || (kind === 'D') === paise < 0;
    return (
      isAsked && isWithin(at, from, to) && (limit === 0 || (isAbove === '1' ? size > limit : size < limit))
    );
  });
  return table(
    found.map(({ at, text: name, paise }) => [
      dayMonthYear(at),
      name,
      paise < 0 ? 'Debit' : 'Credit',
      (Math.abs(paise) / 100).toFixed(2),
    ]),
  );
}

export const methods: ServiceMethods = {
  [`${TRADING}/GetUserFundsSummary`]: fromBooks(summary),
  [`${GATEWAY}/GetProductBalanceTable`]: fromBooksOfNamed(balanceTable),
  [`${GATEWAY}/GetFundAllocationWithdrawalComboItems`]: fromBooksOfNamed(sources),
  [`${GATEWAY}/GetFundAllocationWithdrawalToComboItems`]: fromBooksOfNamed(targets),
  [`${GATEWAY}/GetBankListForSelectedProduct`]: banks,
  [`${GATEWAY}/GetBankAccountList`]: fromBooksOfNamed(accounts),
  [`${GATEWAY}/SubmitFundAllocationProductRequest`]: fromBooksOfNamed(allocate(PRODUCTS)),
  [`${GATEWAY}/SubmitFundAllocationPeriodicityRequest`]: fromBooksOfNamed(allocate(PERIODICITIES)),
  [`${GATEWAY}/SubmitFundWithdrawalRequest`]: fromBooksOfNamed(withdraw),
  [`${GATEWAY}/getFundWithdrawalCancellationTable`]: fromBooksOfNamed(withdrawals),
  [`${GATEWAY}/SubmitFundWithdrawalCancellationRequest`]: fromBooksOfNamed(cancelWithdrawal),
  [`${GATEWAY}/GetAllBankMappedToProduct`]: () =>
    reply('', { ResponseDictionary: BANKS.map(({ id, name }) => ({ Key: name, Value: id })) }),
  [`${GATEWAY}/GetFundsReport`]: fromBooksOfNamed(payments),
  [`${GATEWAY}/GetLedgerReport`]: fromBooksOfNamed(ledgerOfGateway),
};
