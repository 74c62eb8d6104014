/*
 * Answers a client's requests for ways to pay in and turns a decided payment into an entry in his
 * books. The lists give sources an id whose second part is expected back as BankID in the address
 * of the bank page. That page is shown by GET and posts the decision to the same address, so both
 * steps read and check the same query. Payments on the page and direct debits meet in credit,
 * which posts the money, while a refusal on the page is noted among the refusals of the books.
 */
import type { Books } from '../orders/books';
import { toPaise } from '../orders/settlement';
import { grouped } from '../records';
import { type Call, html, type PageRequest, type Pages, refusal, reply, type ServiceMethods } from '../types';
import { BANKS, PRODUCTS, type Product, productOf } from './funds';
import { fromBooksOfNamed, orders } from './orders';

/**
 * Money in: lists of what a client can pay from, and the pages of his banks. There he pays or is refused, and the bank
 * says so, twice, or keeps silent; or he has to wait for its decision. Whoever closes the page before has not paid.
 * Bank of Baroda pays without a page.
 */
const GATEWAY = 'PGDPJSONWCF.svc';

const json = (value: unknown) => reply(JSON.stringify(value));
/**
 * The second part matters later: SOURCES collects it, and isPossible compares BankID with it.
 * Whoever changes the separator must change the split there too.
 */
const route = (...parts: string[]) => parts.join('#^#');

/** By bank; what stands there for a bank that is not named pays directly. */
const ROUTES: Record<string, { sBankName: string; sBankId: string }[] | undefined> = {
  HDF: [
    { sBankName: 'Direct', sBankId: route('HDF', 'HDFC', 'HDFC', 'MORVANE SECURITIES', '1', '3') },
    { sBankName: 'Atom', sBankId: route('HDF', 'ATOMPG', '1-1002-5', 'MORVANE', '1', '4') },
  ],
  BOB: [{ sBankName: 'Direct debit', sBankId: route('BOB', 'BOB', 'BOB', 'MORVANE', '1', '3') }],
};

/**
 * The first row is a prompt and no way to pay: it holds no separator, so its second part is
 * undefined and 'Select Gateway' does not get into SOURCES.
 */
const CARDS = [
  { sBankName: 'Select Gateway', sBankId: 'Select Gateway' },
  { sBankName: 'Atom cards', sBankId: route('ATOM', 'ATOMPGDC', '1-2002-5', 'MORVANE', '0', '4') },
  { sBankName: 'BillDesk cards', sBankId: route('BILLDC', 'BILLDC', 'BILLDC', 'MORVANE', '0', '4') },
];

/**
 * Both names stand once for product 1 and once for product 7, which makes four rows; the ids UPI0
 * and UPI1 come from the place of the name.
 */
const UPI = ['UPI - ATOM', 'UPI - RAZORPAY'].flatMap((Name, at) =>
  [1, 7].map((sProductId) => ({
    Name,
    sBankId: route('', `UPI${at}`, `UPI${at}`, 'MORVANE', '1', '5'),
    sProductId,
    sUPIBankId: `UPI${at}`,
  })),
);

const DISCLAIMER =
  'Pay from an account in your own name. The money is there to trade with when your bank has paid it.';

function products({ origin }: Call) {
  // Told apart by place alone: each entry becomes a row of Table1 and 'True' follows as the
  // twelfth, so an entry taken out shifts all after it.
  const settings = [
    'ON',
    '15',
    '50',
    'At least ₹50 by this way',
    '9',
    'ON',
    `${origin}/pages/`,
    '',
    'ON',
    '',
    'ON',
  ];
  return json({
    Table: [
      { sProductId: 0, sProductName: 'Select Product' },
      ...PRODUCTS.map(({ id, name }) => ({ sProductId: id, sProductName: name })),
    ],
    Table1: [...settings, 'True'].map((Value) => ({ Value })),
    UPIDetails: UPI,
  });
}

/**
 * The bank's id is the last field of the request. A bank without an entry in ROUTES gets one row
 * with its own id as second part, which is why SOURCES takes in the ids of BANKS as well.
 */
function routes({ text }: Call) {
  const id = text.split('|').at(-1)!;
  const direct = { sBankName: 'Direct', sBankId: route(id, id, id, 'MORVANE', '1', '3') };
  return json({ Table1: ROUTES[id] ?? [direct] });
}

function balance(_: Books, { text }: Call) {
  const bank = BANKS.find(({ accounts }) => accounts.includes(text.split('|').at(-1)!));
  if (!bank) return refusal('This account is not registered');
  // Counted in paise: 85_000_00 is Rs. 85,000, the limit that payDirectly checks in rupees, so the
  // two figures must change together.
  return reply([0, 85_000_00, 85_000_00, 0].map(grouped).join('|'));
}

/** The books name the bank of the account, whatever route the money has taken. */
const nameOf = (route: string, account = ''): string =>
  `Payment from ${BANKS.find(({ accounts }) => accounts.includes(account))?.name ?? route}`;

/**
 * The full amount is posted first; for a product with a purpose the same sum then goes to keep
 * under that purpose. The text returned is what the client is shown.
 */
function credit(books: Books, route: string, amount: string, { purpose }: Product, account?: string): string {
  const paise = toPaise(Number(amount));
  books.post(nameOf(route, account), paise);
  if (purpose) books.keep(purpose, paise);
  return `<b>Paid</b>: Rs. ${grouped(paise)} from ${route}`;
}

function payDirectly(books: Books, { text }: Call) {
  // Counted from one, the ninth field is the amount in rupees and the tenth the product.
  const [, amount = '', id] = text.split('|').slice(7);
  const product = productOf(id);
  if (!product || Number(amount) > 85_000) return refusal('Your account does not hold as much.');
  return reply(credit(books, 'Bank of Baroda', amount, product));
}

/**
 * Writes the five characters as numeric references, a double quote as &#34;, because bankPage puts
 * values of the query into its markup.
 */
const escaped = (text: string) => text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);

/** Names that the lists above give to whatever a client can pay from. */
const SOURCES = new Set(
  [...Object.values(ROUTES).flatMap((rows) => rows ?? []), ...CARDS, ...UPI]
    .map(({ sBankId }) => sBankId.split('#^#')[1])
    .concat(BANKS.map(({ id }) => id)),
);

/** From an own account, or from a card or by UPI without one. */
function isPossible(query: URLSearchParams): boolean {
  // A missing account becomes '', and Number('') is 0, so it passes the last test just as account
  // 0 does; any other number has to be listed in BANKS.
  const account = query.get('BankAcctNo') ?? '';
  const isOwn = BANKS.some(({ accounts }) => accounts.includes(account));
  // Whole rupees or up to two decimals: 1200.5 passes, while 1e3, -5 and 1.234 do not. The
  // comparison then rules out 0 and 0.00.
  const isAmount = /^\d+(\.\d\d?)?$/.test(query.get('Amount') ?? '') && Number(query.get('Amount')) > 0;
  return isAmount && SOURCES.has(query.get('BankID') ?? '') && (isOwn || Number(account) === 0);
}

function bankPage({ query }: PageRequest) {
  if (!isPossible(query)) return html('<h1>This payment is not possible</h1>');
  const [bank, amount] = [query.get('BankID') ?? '', query.get('Amount') ?? ''].map(escaped);
  const account = escaped(query.get('BankAcctNo') || query.get('UPIID') || '');
  // The second argument of decide says how often the answer is shown: 2 writes it at once and
  // again after 50 ms, 0 changes only the heading although the books already know. The button for
  // later posts nothing, so nothing is booked.
  return html(`<!doctype html><meta name="viewport" content="width=device-width">
<title>${bank}</title>
<h1>${bank}: pay Rs. ${amount}</h1><p>${account}</p>
<div id="divTransactionStatus"></div>
<script>
  const say = (text) => { divTransactionStatus.innerHTML = text; };
  async function decide(what, tells = 1) {
    const answer = await (await fetch(location.href, { method: 'POST', body: what })).text();
    if (tells === 0) document.querySelector('h1').textContent = 'Thank you';
    for (let time = 0; time < tells; time++) setTimeout(say, time * 50, answer);
  }
</script>
<button onclick="decide('pay')">Pay</button>
<button onclick="decide('refuse')">Refuse</button>
<button onclick="decide('refuse', 2)">Refuse twice</button>
<button onclick="say('<b>Pending</b>: your bank has not decided yet')">Decide later</button>
<button onclick="decide('pay', 0)">Pay, and say nothing</button>
<button onclick="decide('refuse', 0)">Refuse, and say nothing</button>`);
}

/**
 * The query is checked again here, since a post can come without the page having been shown
 * before.
 */
function payOnPage({ query, world, body }: PageRequest) {
  const account = world.accounts.find(({ userId }) => userId === query.get('UserID'));
  const product = productOf(query.get('ProductId') ?? '');
  if (!account || !product || !isPossible(query)) return html('<b>Failed</b>: this payment is not possible');
  const books = orders(world).books(account);
  const [route = '', amount = '', from = ''] = ['BankID', 'Amount', 'BankAcctNo'].map(
    (name) => query.get(name) ?? '',
  );
  // Any body other than 'refuse' pays.
  if (body !== 'refuse') return html(credit(books, route, amount, product, from));
  books.refusals.push({ at: world.now(), text: nameOf(route, from), paise: toPaise(Number(amount)) });
  return html('<b>Failed</b>: your bank has not paid');
}

export const methods: ServiceMethods = {
  // UPI0 is added as one more bank, under an id that the UPI list uses too; the disclaimer follows
  // after '#'.
  [`${GATEWAY}/GetActiveBanks`]: () =>
    reply(`${BANKS.map(({ id, name }) => `${id}|${name}`).join('$')}$UPI0|Atom#${DISCLAIMER}`),
  [`${GATEWAY}/GetToBrokerAccountProductList`]: products,
  [`${GATEWAY}/GetGatewayListForSelectedProduct`]: () => json({ Table1: CARDS }),
  [`${GATEWAY}/GetMappedBankListForSelectedBank`]: routes,
  [`${GATEWAY}/GetBalanceForSelectedProduct`]: fromBooksOfNamed(balance),
  [`${GATEWAY}/GetBrokerCode`]: () => reply('MRV01'),
  [`${GATEWAY}/ValidateReleaseTransaction`]: () => reply(''),
  [`${GATEWAY}/TBABOBTransaction`]: fromBooksOfNamed(payDirectly),
};

/**
 * The page posts to location.href, so both keys must keep the same path.
 */
export const pages: Pages = {
  'GET /pages/PaymentGateway/ProcessSendData.aspx': bankPage,
  'POST /pages/PaymentGateway/ProcessSendData.aspx': payOnPage,
};
