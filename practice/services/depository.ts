/*
 * Answers for the shares that clients keep with the depositories: what lies there, what is
 * authorised for delivery today, and what a sale still lacks. Requests to hold, release or
 * authorise end in books.authorise, and the balances are worked out afresh from the books on each
 * request, so nothing is stored here. balanceOf serves the bank's holdings and hold requests;
 * sharesAt and deliverySummary serve the authorisation by ISIN and its daily limits.
 */
import { clients } from '../clients';
import { scripOf } from '../combined';
import type { Books } from '../orders/books';
import type { Holding } from '../orders/holdings';
import { delivers } from '../orders/settlement';
import { rupees } from '../records';
import { clockTime, dayMonthYear, nextMidnight } from '../time';
import { type Call, refusal, reply, type ServiceMethods } from '../types';
import { fromBooks, fromBooksOfNamed } from './orders';

const TRADING = 'TradingJSONWCF.svc';
const GATEWAY = 'PGDPJSONWCF.svc';

const BANK = { sDPBankId: 'HDFC', sDPBankName: 'HDFC Bank' };
const ACCOUNT = { ...BANK, ClientBeneficiaryId: '00123456', BeneficiaryId: '12088700' };

/** What lies with the depositories: all of it, and what is neither pledged nor held for a delivery of today. */
function balanceOf(books: Books, { scrip, places: { CDSL, NSDL } }: Holding) {
  const total = (CDSL?.total ?? 0) + (NSDL?.total ?? 0);
  const pledged = (CDSL?.blocked ?? 0) + (NSDL?.blocked ?? 0);
  const authorised = books.authorised.get(scrip.isin) ?? 0;
  // An authorisation counts as held only as far as the books can still deliver. With 100 in total,
  // 10 pledged, 40 authorised and 30 deliverable, 30 are held and 60 available.
  const held = Math.max(0, Math.min(authorised, books.deliverable(scrip)));
  return { total, held, available: Math.max(0, total - pledged - held) };
}

function bankRows(books: Books, { world }: Call) {
  const { userId, groupId } = books.account;
  const time = `${dayMonthYear(world.now())} ${clockTime(world.now())}`;
  const { BeneficiaryId, ClientBeneficiaryId } = ACCOUNT;
  // The same six fields open each row; the order is part of the format, as the fields are told
  // apart by position alone.
  const owner = [userId, groupId, BANK.sDPBankId, 'B01', ClientBeneficiaryId, BeneficiaryId];
  const rows = books.holdings.flatMap((holding) => {
    const { total, held, available } = balanceOf(books, holding);
    const { symbol, isin } = holding.scrip;
    return total > 0 ? [[...owner, symbol, isin, total, held, available, time].join('|')] : [];
  });
  return reply(rows.join('$'));
}

/** Holds shares for delivery, or lets them go. The request comes escaped, with "name$ISIN$quantity" for each. */
const change = (way: 1 | -1) => (books: Books, call: Call) => {
  // The pattern starts at the "$" before the ISIN, so the name in front is passed over.
  const asked = [...decodeURIComponent(call.text).matchAll(/\$(\w+)\$(\d+)/g)];
  const holdings = new Map(books.holdings.map((holding) => [holding.scrip.isin, holding]));
  // Each request is checked before the first change, so a refusal leaves the books as they were.
  for (const [, isin = '', quantity] of asked) {
    const holding = holdings.get(isin);
    // An ISIN without a holding has nothing to hold or release, so a quantity above zero is
    // refused below.
    const { available, held } = holding ? balanceOf(books, holding) : { available: 0, held: 0 };
    if (Number(quantity) > (way > 0 ? available : held)) return refusal('There are not as many shares.');
  }
  // A release is a negative authorisation: 5 shares let go are booked as -5.
  for (const [, isin = '', quantity] of asked) books.authorise(isin, way * Number(quantity));
  return bankRows(books, call);
};

const pages = (origin: string) => [{ NewTessvalLink: `${origin}/pages/` }];

function banks({ origin }: Call) {
  return reply(JSON.stringify({ Table: [BANK], Table1: [ACCOUNT], Table2: pages(origin) }));
}

/** What a sale still has to have held. */
function quantityToHold(books: Books, { fields, world, origin }: Call) {
  const scrip = scripOf(world, fields['1'], fields['7']);
  // Compared by ISIN, not by symbol or token, so the listing that the order names need not be the
  // one in the holding.
  const holding = books.holdings.find((each) => each.scrip.isin === scrip?.isin);
  if (!scrip || !holding) return refusal('This share is not in your depository account.');
  const { held, available } = balanceOf(books, holding);
  // An order for 50 with 20 held asks for 30 more; with 60 held it asks for 0, not -10.
  const quantity = {
    PG_QuantityToHold: Math.max(0, Number(fields['5']) - held),
    sSecurityDesc: scrip.company,
    ISIN: scrip.isin,
    TOTALFREEQUANTITY: available,
  };
  const tables = { Table: [BANK], Table1: [ACCOUNT], Table2: pages(origin), DPQtyTable: [quantity] };
  return reply(JSON.stringify(tables));
}

/** What lies with the depositories until the evening, sold or not, and how much of it is authorised for today. */
export function sharesAt(books: Books, isin: string) {
  // Blocked shares are taken off, but authorised ones are not: they come back beside the free
  // ones, and the caller subtracts them where needed.
  const free = books.stock
    .filter(({ scrip, place }) => scrip.isin === isin && (place === 'CDSL' || place === 'NSDL'))
    .reduce((sum, { quantity, blocked }) => sum + quantity - blocked, 0);
  return { free, approved: books.authorised.get(isin) ?? 0 };
}

/** What a client may authorise for today, and how far he has gone already. */
export function deliverySummary(books: Books, { world }: Call) {
  // A release counts until the midnight after it, so yesterday's have dropped out.
  const today = books.releases.filter(({ at }) => nextMidnight(at) > world.now());
  // Grows while the rows below are built, so the limits must be put together after them.
  let used = 0;
  // One scrip for each ISIN. Positions come after stock, so where both have the share, the
  // position's scrip gives the name and the price.
  const shares = new Map([...books.stock, ...books.positions.all].map(({ scrip }) => [scrip.isin, scrip]));
  const DPQtyTable = [...shares.values()].flatMap((scrip) => {
    const { free, approved } = sharesAt(books, scrip.isin);
    // Shares bought today in positions that end in delivery count as free, though they are not yet
    // in the stock that sharesAt reads.
    const TodayFreeQty = books.positions.all
      .filter((position) => position.scrip.isin === scrip.isin && delivers(position))
      .reduce((sum, { today }) => sum + today.buyQuantity, 0);
    // A share with none free gets no row and adds nothing to the value used.
    if (free + TodayFreeQty === 0) return [];
    const ClosePrice = rupees(scrip, world.quote(scrip).close);
    // 10 shares approved at a close of 250.50 add 2505.
    used += approved * Number(ClosePrice);
    return [
      {
        ApprovedQuantity: approved,
        ClosePrice,
        TotalFreeQty: free + TodayFreeQty,
        TodayFreeQty,
        sDealerCode: '',
        sISINCode: scrip.isin,
        sSecurityDesc: scrip.company,
      },
    ];
  });
  // Releases made at the same moment count as one transaction, however many shares they name.
  const limits = {
    UserTranCount: new Set(today.map(({ at }) => at)).size,
    MaxTranCount: 20,
    PerDayTransactionvalue: 10_000_000,
    ValueUtilized: used.toFixed(2),
    Singletrans: 5_000_000,
    DPCheck: 1,
  };
  return { DPQtyTable, EDISCDSLValidation: [limits], DPDetails: [] };
}

/** The account that a client uses comes first. */
const ACCOUNTS = {
  CDSL: { BeneficiaryId: '12088700#00123456', sDepository: 'CDSL', sDPBankId: 'HDF' },
  NSDL: { BeneficiaryId: 'IN300476#10234567', sDepository: 'NSDL', sDPBankId: 'HDF' },
};

function accountsOf({ account }: Books, { world }: Call) {
  const own = clients(world).get(account.userId)?.depository ?? 'CDSL';
  const other = own === 'CDSL' ? 'NSDL' : 'CDSL';
  // The client's own account stands second in the list; nPriority 1 is what marks it as first.
  const Table1 = [
    { ...ACCOUNTS[other], nPriority: 2 },
    { ...ACCOUNTS[own], nPriority: 1 },
  ];
  return reply(JSON.stringify({ Table1 }));
}

/** What a sale lacks. Where enough of its shares are free already, a refusal without a word says so. */
function toAuthorise(books: Books, call: Call) {
  const scrip = scripOf(call.world, call.fields['1'], call.fields['7']);
  if (!scrip?.isin) return refusal('', { Messages: ['This scrip is not held in a depository account.'] });
  const quantity = Number(call.fields['5']);
  // For an order of 50 with 20 deliverable, 30 are missing and "30" is sent. With none deliverable
  // the whole 50 are missing, which is sent as "-1".
  const missing = quantity - books.deliverable(scrip);
  if (missing <= 0) return refusal();
  // -1: as many as the order sells
  const QuantityToHold = missing < quantity ? String(missing) : '-1';
  const DPDetails = [{ ISIN: scrip.isin, QuantityToHold, SecurityDescription: scrip.company }];
  // DPDetails must follow the spread, as the summary brings an empty list of the same name.
  return reply(JSON.stringify({ ...deliverySummary(books, call), DPDetails }));
}

/** "..#ISIN|quantity$ISIN|quantity" */
function authorise(books: Books, { text }: Call) {
  // Without a "#" indexOf gives -1, so the slice starts at 0 and keeps the whole text.
  const shares = text
    .slice(text.indexOf('#') + 1)
    .split('$')
    .map((record) => record.split('|'));
  // One record without an ISIN or with a quantity of zero refuses the whole request before
  // anything is booked.
  if (shares.some(([isin, quantity]) => !isin || !Number(quantity)))
    return refusal('No quantity to authorise');
  for (const [isin = '', quantity] of shares) books.authorise(isin, Number(quantity));
  return reply('');
}

export const methods: ServiceMethods = {
  [`${GATEWAY}/getDPDetailsForEDIS`]: fromBooksOfNamed(accountsOf),
  [`${TRADING}/FetchEDISDetails`]: fromBooks(toAuthorise),
  [`${TRADING}/UpdateEDISDPHolding`]: fromBooks(authorise),
  [`${GATEWAY}/getDPBankAndClientBeneficiaryId`]: banks,
  [`${GATEWAY}/GetDPDetails`]: fromBooksOfNamed(bankRows),
  [`${GATEWAY}/GetUsersDPDetailsFromDB`]: fromBooksOfNamed(bankRows),
  [`${GATEWAY}/ProcessDPHoldRequest`]: fromBooksOfNamed(change(1)),
  [`${GATEWAY}/ProcessDPReleaseRequest`]: fromBooksOfNamed(change(-1)),
  [`${GATEWAY}/GetDPAutoHoldStockDetails`]: fromBooks(quantityToHold),
  [`${TRADING}/FetchEDISRequestSummary`]: fromBooks((books, call) =>
    reply(JSON.stringify(deliverySummary(books, call))),
  ),
};
