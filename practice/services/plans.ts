/*
 * Keeps the clients' plans for buying or selling a share at intervals and carries out each
 * installment when its day begins. Saved plans go into the list that desk holds for a world; its
 * day handler walks through that list and calls invest for plans that are running and due. The
 * status is not stored: statusOf works it out from the installments, the stop flag and the start
 * date whenever a plan is shown, changed or carried out. Requests bring their values under
 * numbered tags, which a plan keeps as its terms and which the other functions read directly.
 */
import { tradeValue } from '../orders/order';
import { amount, rupees } from '../records';
import { DAY_MS, dayMonthYear, fromWallClock, nextMidnight, wallClock } from '../time';
import {
  type Account,
  type Call,
  type Fields,
  type Reply,
  refusal,
  reply,
  type Scrip,
  type ServiceMethods,
  type World,
  worldPart,
} from '../types';
import { orders } from './orders';

const PLANS = 'EQSIPJSONWCF.svc';

/**
 * The place plus one is the weekday as wallClock counts it, Monday being 1, so the numbers given
 * to the client can be compared with it in isDue.
 */
const DAYS = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday'];
const WEEKS = ['First', 'Second', 'Third', 'Fourth'];
/**
 * Ends at 28 so that each date exists in every month.
 */
const DATES = Array.from({ length: 28 }, (_, day) => String(day + 1));
/**
 * Only the first 14 dates, because isDue adds 14 for the second installment of the month: 14 gives
 * 28, the last of DATES.
 */
const FORTNIGHTS = DATES.slice(0, 14);
/**
 * The place is the number by which a client names a status in tags 21012 and 21024, so the order
 * must stay.
 */
const STATUSES = ['All', 'Initial', 'Pending', 'Running', 'Stopped', 'Executed'];
/**
 * The place plus one is the value of tag 21007.
 */
const FREQUENCIES = ['Daily', 'Weekly', 'Fortnightly', 'Monthly'];
const MOST = 60;
const EXCHANGES: Readonly<Record<string, number | undefined>> = { NSEEQ: 1, BSEEQ: 3 };

/**
 * One day of a plan, whether it traded or not. A day that failed has quantity 0 and a remark, and
 * the remark is empty where the trade went through.
 */
interface Installment {
  at: number;
  quantity: number;
  price: number;
  remark: string;
}

interface Plan {
  id: string;
  account: Account;
  scrip: Scrip;
  /**
   * The request's fields by tag: 21001 is 1 for buying, 21004 is 2 when 21005 holds a value and
   * not a quantity, 21006 is the cap price, 21007 the frequency, 21009 the number of installments.
   * The days are in 21010 (weekday), 21011 (week) and 21022 (date), and 21023 says which of them a
   * monthly plan uses.
   */
  terms: Fields;
  createdAt: number;
  /** No installment before it; nothing where the client has set no date. */
  startsAt: number | undefined;
  /**
   * Set and cleared by changeStatus; a plan with all its installments counts as Executed even when
   * this is set.
   */
  isStopped: boolean;
  installments: Installment[];
}

/**
 * Rows are parted by '*$*' and cells by '|'. The first row is the word 'header', so a table
 * without rows is still that one word.
 */
const table = (rows: readonly (readonly unknown[])[]) =>
  ['header', ...rows.map((row) => row.join('|'))].join('*$*');
const tables = (...all: readonly (readonly (readonly unknown[])[])[]) => reply(all.map(table).join('*#*'));

/**
 * Pairs each name with its number: DAYS starts with [1, 'Monday'], while STATUSES is numbered from
 * 0 so that 'All' is 0.
 */
const numbered = (names: readonly string[], first = 1) => names.map((name, place) => [place + first, name]);

const countOf = ({ terms }: Plan) => Number(terms['21009']);

/**
 * The order of the tests decides: a finished plan stays Executed even if stopped, and a stopped
 * one without a start date is Stopped, not Initial. Failed days count as well, so a plan of 12 is
 * Executed after 12 entries, however many of them traded.
 */
function statusOf(plan: Plan, now: number): string {
  if (plan.installments.length >= countOf(plan)) return 'Executed';
  if (plan.isStopped) return 'Stopped';
  if (plan.startsAt === undefined) return 'Initial';
  return plan.installments.length > 0 || plan.startsAt <= now ? 'Running' : 'Pending';
}

/** Whether an installment falls on the day. */
function isDue({ terms, startsAt }: Plan, at: number): boolean {
  // A plan without a start date is never due, whatever its frequency.
  if (startsAt === undefined || at < startsAt) return false;
  const { day, weekday } = wallClock(at);
  switch (terms['21007']) {
    case '1':
      return weekday > 0 && weekday < 6;
    case '2':
      return String(weekday) === terms['21010'];
    case '3':
      // Date 5 means the 5th and the 19th.
      return [Number(terms['21022']), Number(terms['21022']) + 14].includes(day);
    default:
      // The week is counted from the first of the month: the 10th gives ceil(10 / 7) = 2, so a
      // Monday on the 10th is the second Monday.
      if (terms['21023'] === '1')
        return String(weekday) === terms['21010'] && String(Math.ceil(day / 7)) === terms['21011'];
      // Kind 2 goes by the date; what is left, such as 'All dates', is due daily, weekends
      // included, where invest then records that the exchange is closed.
      return terms['21023'] === '2' ? String(day) === terms['21022'] : true;
  }
}

/** The day of the installment that comes next; each comes when its day begins. */
function nextOf(plan: Plan, now: number): number | undefined {
  if (!['Pending', 'Running'].includes(statusOf(plan, now))) return undefined;
  // Today's installment came at midnight, so the search begins with the next one. The start date
  // is set here, because a plan without it is Initial or Stopped and has already returned.
  const first = Math.max(nextMidnight(now), plan.startsAt!);
  // 62 days are enough for each monthly kind: the same date returns within 31 days and the same
  // weekday of a week within 35.
  const days = Array.from({ length: 62 }, (_, day) => first + day * DAY_MS);
  return days.find((day) => isDue(plan, day));
}

/** What a day of a plan buys or sells, straight into the client's books. */
function invest(world: World, plan: Plan): void {
  const { scrip, terms, account } = plan;
  const { last } = world.quote(scrip);
  const cap = Number(terms['21006']);
  const price = last / scrip.locator;
  // A value buys whole shares only: 5000 at a price of 1200 gives 4, and 1000 gives 0, which the
  // remarks below turn into a failed day.
  const quantity =
    terms['21004'] === '2' ? Math.floor(Number(terms['21005']) / price) : Number(terms['21005']);
  const books = orders(world).books(account);
  const paise = Math.round(tradeValue(scrip, quantity, last) * 100);
  const isBuy = terms['21001'] === '1';
  // The first reason that holds is the one recorded, so a closed exchange comes before lack of
  // money. A cap of 0 means no cap, and it binds sales as well as purchases.
  const remarks: [isSo: boolean, remark: string][] = [
    [[0, 6].includes(wallClock(world.now()).weekday), 'The exchange is closed'],
    [quantity === 0, 'The value buys no share'],
    [cap > 0 && price > cap, 'Above the cap price'],
    [isBuy && paise > books.available, 'Not enough money'],
    [!isBuy && quantity > books.saleable(scrip), 'Not enough shares'],
  ];
  const remark = remarks.find(([isSo]) => isSo)?.[1] ?? '';
  // Recorded before the return below, so that a failed day also uses up one of the plan's
  // installments.
  plan.installments.push({ at: world.now(), quantity: remark ? 0 : quantity, price, remark });
  if (remark) return;
  // Shares and money move in opposite directions: a purchase adds shares and posts a negative sum,
  // a sale the reverse. The price goes along for purchases only.
  books.hold(scrip, isBuy ? quantity : -quantity, isBuy ? { price } : {});
  books.post(`Plan ${plan.id}, ${scrip.symbol}`, isBuy ? -paise : paise, {
    kind: 'BL',
    exchange: scrip.exchange,
  });
}

const desk = worldPart((world) => {
  const plans: Plan[] = [];
  // the day's trades are settled before
  orders(world);
  // A plan whose start has come already counts as Running at this moment, so its first day can be
  // invested without any step that starts it.
  world.onDay(() => {
    for (const plan of plans)
      if (statusOf(plan, world.now()) === 'Running' && isDue(plan, world.now())) invest(world, plan);
  });
  // The array itself is handed out, not a copy: what save pushes into it is seen by the day
  // handler.
  return plans;
});

/**
 * Turns a method that needs an account into one that takes a bare call; without a session the
 * method is not run and the client gets code 109.
 */
const forClient =
  (method: (account: Account, call: Call) => Reply) =>
  (call: Call): Reply =>
    call.session ? method(call.session.account, call) : refusal('', { ResponseCode: '109' });

function settings(): Reply {
  // The client finds a table by its place, so all 19 are sent and those not filled below go out
  // with their header alone.
  const all: (readonly unknown[])[][] = Array.from({ length: 19 }, () => []);
  all[0] = [
    ['1', '', 'SIP', '1'],
    ['2', '', 'SWP', '1'],
  ];
  all[1] = FREQUENCIES.map((name, place) => [place + 1, name, place === 0 ? 10 : 6, MOST, 1]);
  all[2] = numbered(DAYS);
  all[3] = numbered(WEEKS);
  all[9] = [[500]];
  all[10] = numbered(['Specific days', 'Specific date', 'All dates']);
  all[14] = numbered(DAYS);
  all[18] = [
    [1, 'NSE'],
    [8, 'BSE'],
  ];
  return tables(...all);
}

/**
 * Offers the days that fit a frequency, in the numbering that isDue compares with. A daily plan
 * has none to choose and gets an empty reply.
 */
function days({ fields }: Call): Reply {
  switch (fields['21007']) {
    case '2':
      return tables(numbered(DAYS));
    case '3':
      return tables([[FORTNIGHTS.join(',')]]);
    case '4':
      return tables(numbered(DAYS), numbered(WEEKS), [[DATES.join(',')]]);
    default:
      return reply('');
  }
}

function search({ fields, world }: Call): Reply {
  // Only the company name is put into capitals for comparing; symbols are compared as they stand.
  // An empty text matches every equity of the segment.
  const text = (fields['31'] ?? '').toUpperCase();
  const found = world.scrips.filter(
    ({ mappedSegment, instrument, symbol, company }) =>
      String(mappedSegment) === fields['1'] &&
      instrument === 'EQUITIES' &&
      (symbol.includes(text) || company.toUpperCase().includes(text)),
  );
  return reply(
    found
      .map(({ symbol, company, token, series, mappedSegment, lot }) =>
        [symbol, company, token, series, mappedSegment, lot].join(':'),
      )
      .join('#'),
  );
}

/**
 * Tag 1 holds the name of an exchange here, such as NSEEQ, whereas in search it holds the number
 * of a mapped segment.
 */
const scripOf = (world: World, fields: Fields) => world.scrip(EXCHANGES[fields['1'] ?? ''], fields['7']);

/**
 * Reads day-month-year. Missing or empty text yields no year and so undefined, which save takes as
 * a plan without a start.
 */
function readDay(text = ''): number | undefined {
  const [day, month, year] = text.split('-').map(Number);
  return year ? fromWallClock(year, month!, day!) : undefined;
}

function save(account: Account, { text, fields, world }: Call): Reply {
  const scrip = scripOf(world, fields);
  const startsAt = readDay(fields['21008']);
  const plans = desk(world);
  const now = world.now();
  if (!scrip) return refusal('This scrip cannot be planned.');
  if (!(Number(fields['21005']) > 0)) return refusal('A plan needs a quantity or a value.');
  // Compared with the beginning of today, so today itself is accepted. Such a plan is Running at
  // once, and its first installment comes on the next due day after today.
  if (startsAt !== undefined && startsAt < fromWallClock(...dayOf(now)))
    return refusal('The start date has passed.');
  const days = ['21010', '21011', '21022'];
  // All three tags are required whichever kind 21023 names; isDue and wordsOf later read just
  // those that decide.
  if (fields['21007'] === '4' && days.some((tag) => !fields[tag]))
    return refusal('A monthly plan lacks its days.');
  // the tag stands twice, and the first one names the plan that is changed
  const id = /\b21018=([^|]*)/.exec(text)?.[1];
  // The parts a change may replace. The terms are copied, so the plan has an object of its own.
  const changed = { scrip, terms: { ...fields }, startsAt };
  if (!id) {
    // Plans are not taken out of the list, so its length gives a fresh number: the first is P1001,
    // the next P1002.
    const plan = {
      id: `P${1001 + plans.length}`,
      account,
      createdAt: now,
      isStopped: false,
      installments: [],
    };
    plans.push({ ...plan, ...changed });
    return reply(`Your plan ${plan.id} was saved.`);
  }
  // The account is compared too, so a client cannot reach another's plan by its id.
  const plan = plans.find((each) => each.id === id && each.account === account);
  if (!plan || !['Pending', 'Initial'].includes(statusOf(plan, now)))
    return refusal('A running plan cannot be changed.');
  // The plan is changed in place and keeps its id, its creation time and its stop flag.
  Object.assign(plan, changed);
  return reply(`Your plan ${id} was changed.`);
}

const dayOf = (at: number): [number, number, number] => {
  const { year, month, day } = wallClock(at);
  return [year, month, day];
};

/**
 * Turns the three parts round, from day-month-year to year-month-day.
 */
const isoDay = (at: number | undefined) =>
  at === undefined ? '' : dayMonthYear(at).split('-').reverse().join('-');

/**
 * The way back from EXCHANGES: segment 3 is BSEEQ, and any other segment is given as NSEEQ.
 */
const exchangeOf = ({ segment }: Scrip) => (segment === 3 ? 'BSEEQ' : 'NSEEQ');

function planRecord(account: Account, { fields, world }: Call): Reply {
  const plan = desk(world).find((each) => each.id === fields['21018'] && each.account === account);
  if (!plan) return reply('');
  const { terms, scrip, startsAt } = plan;
  // Cells are known by place. Those not listed in known stay empty but must be sent, or the later
  // ones would move.
  const row = Array.from({ length: 28 }, () => '');
  const key = [scrip.token, scrip.symbol, exchangeOf(scrip), scrip.series, scrip.company, scrip.lot];
  // days that the frequency has no use for are not kept
  const kept = (tag: string, ...frequencies: string[]) =>
    frequencies.includes(terms['21007'] ?? '') ? terms[tag] : '';
  const known: Record<number, unknown> = {
    5: key.join(':'),
    6: rupees(scrip, world.quote(scrip).last),
    // whole figures have come in, and go out as the books keep them
    8: Number(terms['21005']).toFixed(2),
    9: Number(terms['21006']).toFixed(2),
    12: terms['21007'],
    13: kept('21010', '2', '4'),
    14: terms['21009'],
    16: isoDay(startsAt),
    19: kept('21011', '4'),
    20: terms['21004'],
    22: terms['21001'],
    23: kept('21022', '3', '4'),
    26: scrip.mappedSegment,
    27: scrip.company,
  };
  for (const [place, value] of Object.entries(known)) row[Number(place)] = String(value ?? '');
  return tables([row], [[DATES.join(',')]]);
}

const flag = (isOn: boolean) => (isOn ? 'True' : 'False');

function book(account: Account, { fields, world }: Call): Reply {
  const now = world.now();
  // A missing bound leaves that side open: from falls back to 0 and to to infinity.
  const [from = 0, to = Number.POSITIVE_INFINITY] = [readDay(fields['21015']), readDay(fields['21016'])];
  // A call from changeStatus may carry no 21024; then 21012, the status just asked for, filters
  // the book. With neither tag, or one that is no number, 0 stands for 'All'.
  const wanted = STATUSES[Number(fields['21024'] ?? fields['21012']) || 0];
  const type = fields['21025'] ?? fields['21001'];
  const rows = desk(world)
    .filter((plan) => plan.account === account)
    .filter((plan) => wanted === 'All' || statusOf(plan, now) === wanted)
    .filter(({ terms }) => type === '3' || terms['21001'] === type)
    .filter((plan) => {
      // With 21017 at 1 the creation time is compared, otherwise the next installment. A plan that
      // has none is measured by its start or creation against the upper bound only. Adding DAY_MS
      // takes in the whole last day.
      const next = fields['21017'] === '1' ? plan.createdAt : nextOf(plan, now);
      return (next ?? plan.startsAt ?? plan.createdAt) < to + DAY_MS && (next === undefined || next >= from);
    })
    .map((plan) => planRow(plan, world));
  // Plans stand in the order they were saved, so reversing puts the newest first.
  return tables(rows.reverse());
}

/** By its frequency: a plan may hold days that do not decide. */
function wordsOf(terms: Fields): string {
  const [day, week, date] = [
    DAYS[Number(terms['21010']) - 1],
    WEEKS[Number(terms['21011']) - 1],
    terms['21022'],
  ];
  // Monthly plans get a key of frequency and kind: '4.1' with week 2 and day 1 reads 'Second
  // Monday'. A daily plan matches no key and gets an empty text.
  const kind = terms['21007'] === '4' ? `4.${terms['21023']}` : terms['21007'];
  return { 2: day, 3: date, '4.1': `${week} ${day}`, '4.2': date, '4.3': 'All dates' }[kind ?? ''] ?? '';
}

function planRow(plan: Plan, world: World): unknown[] {
  const { scrip, terms } = plan;
  const status = statusOf(plan, world.now());
  const next = nextOf(plan, world.now());
  // The same condition under which save accepts a change, so the two must stay in step.
  const isOpen = ['Pending', 'Initial'].includes(status);
  // Failed days add nothing to either sum, as their quantity is 0. For a plan that sells, these
  // are the shares sold and their proceeds.
  const bought = plan.installments.reduce((sum, { quantity }) => sum + quantity, 0);
  const paid = plan.installments.reduce((sum, { quantity, price }) => sum + quantity * price, 0);
  const { last } = world.quote(scrip);
  const frequency = Number(terms['21007']);
  const every = wordsOf(terms);
  // The cells are known by place alone, so the groups only keep the lines short; a new cell
  // anywhere but at the end shifts the rest.
  return [
    ...[flag(true), plan.id, `${scrip.symbol} plan`, scrip.symbol, status],
    ...[terms['21001'] === '1' ? 'BUY' : 'SELL', 'Equity', terms['21004'] === '2' ? 'Value' : 'Quantity'],
    ...[FREQUENCIES[frequency - 1], every, countOf(plan)],
    ...[dayMonthYear(plan.createdAt), plan.startsAt ? dayMonthYear(plan.startsAt) : ''],
    ...[next === undefined ? '' : dayMonthYear(next)],
    ...[flag(isOpen), flag(true), flag(!['Executed', 'Stopped'].includes(status)), plan.account.userId],
    ...[amount(paid * 100), rupees(scrip, bought * last), '0', 'Mobile', '', terms['21005'], ''],
    ...[rupees(scrip, last), terms['21006'], '', '', '', scrip.series, scrip.exchange],
  ];
}

function changeStatus(account: Account, call: Call): Reply {
  const { fields, world } = call;
  const plan = desk(world).find((each) => each.id === fields['21018'] && each.account === account);
  const wanted = STATUSES[Number(fields['21012'])];
  if (!plan || !wanted) return refusal('This plan is not known.');
  // Any status other than Stopped lifts the stop, but does not set that status: statusOf decides
  // afterwards whether the plan is Pending, Running or something else.
  plan.isStopped = wanted === 'Stopped';
  // The answer is the client's book, filtered by the tags of this same request.
  return book(account, call);
}

function details(account: Account, { fields, world }: Call): Reply {
  const plan = desk(world).find((each) => each.id === fields['21018'] && each.account === account);
  if (!plan) return refusal('This plan is not known.');
  const { scrip, terms, installments } = plan;
  // The first table is the plan in one row, the second its installments from the oldest on,
  // numbered from 1; failed days appear with quantity 0 and their remark.
  return tables(
    [
      [
        plan.id,
        `${scrip.symbol} plan`,
        terms['21001'],
        FREQUENCIES[Number(terms['21007']) - 1],
        countOf(plan),
      ],
    ],
    installments.map(({ at, quantity, price, remark }, place) => [
      ...[
        place + 1,
        scrip.symbol,
        scrip.exchange,
        quantity,
        price.toFixed(2),
        quantity,
        dayMonthYear(at),
        remark,
      ],
      ...[price.toFixed(2), (quantity * price).toFixed(2)],
    ]),
  );
}

/**
 * All but the disclaimer go through forClient and so need a session.
 */
export const methods: ServiceMethods = {
  [`${PLANS}/GetSettingDetails`]: forClient(settings),
  [`${PLANS}/GetFrequencyDetails`]: forClient((_, call) => days(call)),
  [`${PLANS}/LoadScripSymbols`]: forClient((_, call) => search(call)),
  [`${PLANS}/GetLTPDetails`]: forClient((_, { fields, world }) => {
    const scrip = scripOf(world, fields);
    return scrip ? reply(rupees(scrip, world.quote(scrip).last)) : refusal('No price');
  }),
  [`${PLANS}/SaveEQSIPOrderDetails`]: forClient(save),
  [`${PLANS}/GetSIPRequestDetails`]: forClient(planRecord),
  [`${PLANS}/GetSystematicOrderBookFilter`]: forClient(() =>
    tables([[1, 'Equity']], numbered(STATUSES, 0), [
      [3, 'All'],
      [1, 'SIP'],
      [2, 'SWP'],
    ]),
  ),
  [`${PLANS}/GetSystematicOrderBook`]: forClient(book),
  [`${PLANS}/ModifyOrderStatus`]: forClient(changeStatus),
  [`${PLANS}/GetSystematicDetailedOrderBook`]: forClient(details),
  [`${PLANS}/GetEqSIPDisclaimer`]: () =>
    reply('<h2>Plans</h2><p>Prices rise and fall. A plan buys <b>at the price of its day</b>.</p>'),
};
