/*
 * Makes up meetings, corporate actions, deals, share issues, sector news and investment flows,
 * with dates counted from the world's day. Most tables start in rowsOf(), which makes a row for
 * each company and passes its place in the list; dates, amounts and kinds follow from that place,
 * so the same question finds the same companies again. Filters run next and page() cuts the result
 * last, so page numbers count matches. Helpers such as dated(), paged(), deals() and issues() take
 * the fixed parts of an answer and return the function that serves it.
 */
import type { Scrip, World } from '../types';
import { type Answers, codeOf, companies, dayFrom, list, page, type Row, within } from './answer';

/**
 * Gives the fields peculiar to one kind of answer. The place is the company's position among all
 * companies, before any filter.
 */
type Make = (scrip: Scrip, place: number, world: World) => Row;

/** One row for each company, a day apart: the first some days ago, the last to come. */
const SPREAD_DAYS = 20;
/**
 * Place 0 falls 20 days back, place 20 today and place 25 five days ahead. A negative ahead gives
 * a day before the event itself, such as its announcement.
 */
const dayOf = (world: World, place: number, ahead = 0) => dayFrom(world, place + ahead - SPREAD_DAYS);

/**
 * The fields of make come last, so they win over the common ones of the same name.
 */
const rowsOf = (world: World, make: Make): Row[] =>
  companies(world).map((scrip, place) => ({
    co_code: codeOf(world, scrip.symbol),
    co_name: scrip.company,
    symbol: scrip.symbol,
    ...make(scrip, place, world),
  }));

/** Events of one company or of all, between two days. */
const dated =
  (place: string, day: string, make: Make) =>
  (world: World, code = '-', from = '-', to = '-', number = '1', size = '10') => {
    // The field named by day must be one that make fills, since the period is tested on it. A '-'
    // as code lets all companies through.
    const found = rowsOf(world, make)
      .filter((row) => code === '-' || row['co_code'] === code)
      .filter((row) => within(String(row[day]), from, to));
    // Paging comes after both filters; the other way round, a page could lose rows that do not
    // match and come out short.
    return list(place, page(found, number, size));
  };

/**
 * One place fixes the whole sequence: announced 14 days before the meeting, books closed from 7
 * days before until the day before. At place 20 the meeting is today and was announced two weeks
 * ago. EGM reuses this with place + 3, which moves all four dates three days later.
 */
const meeting: Make = (_, place, world) => ({
  announcementdate: dayOf(world, place, -14),
  gmdate: dayOf(world, place),
  bcloserstartdate: dayOf(world, place, -7),
  bcloserenddate: dayOf(world, place, -1),
});

/**
 * The notice goes out a week before the meeting. Odd places discuss results, even ones a dividend.
 */
const boardMeeting: Make = (_, place, world) => ({
  announcementdate: dayOf(world, place, -7),
  bmdate: dayOf(world, place),
  description: place % 2 ? 'Quarterly results' : 'To consider a dividend',
});

/**
 * For answers that take a page but no company or period.
 */
const paged =
  (place: string, rows: (world: World) => Row[]) =>
  (world: World, number = '1', size = '10') =>
    list(place, page(rows(world), number, size));

/**
 * The order of the keys matters: actions() uses the position of a kind to choose its companies, so
 * a new or moved key changes which companies do what. The spelling of the record date differs
 * between kinds and is part of the row.
 */
const ACTIONS: Record<string, (day: string, place: number) => Row> = {
  // DivPer is DivAmount as a percentage of the face value of 10 that actions() sets. Place 4 gives
  // 4.00 and 40.
  Dividend: (day, place) => ({
    RecordDate: day,
    remark: 'Final dividend',
    DivDate: day,
    DivAmount: (2 + place / 2).toFixed(2),
    DivPer: 20 + place * 5,
  }),
  Bonus: (day) => ({ RecordDate: day, remark: 'Bonus issue', BonusDate: day, BonusRatio: '1:1' }),
  // The two face values must agree with the ratio: one share of 10 becomes five of 2.
  Split: (day) => ({
    recorddate: day,
    remark: 'Split of shares',
    SplitDate: day,
    SplitRatio: '1:5',
    FVBefore: 10,
    FVAfter: 2,
  }),
  Rights: (day) => ({
    recorddate: day,
    remark: 'Rights issue',
    RightDate: day,
    RightsRatio: '2:15',
    premium: '140.00',
  }),
};
/**
 * Counts days with today included, so 'today' is 1. A period not listed here counts as 0 in
 * actions() and yields no rows.
 */
const DAYS: Record<string, number> = { today: 1, week: 7, month: 30 };

/** The companies that do each kind of action, two a day from today on. */
function actions(world: World, period: string, type: string): Row[] {
  // An unknown type gives -1, which no remainder of a place equals, so the result is empty.
  const first = Object.keys(ACTIONS).indexOf(type);
  return rowsOf(world, (_, place) => {
    // Eight companies share a day and four kinds divide them, hence two of each kind. Bonus takes
    // places 1 and 5 today, then 9 and 13 tomorrow.
    const day = dayFrom(world, Math.floor(place / 8));
    return {
      AnnouncementDate: dayFrom(world, -12),
      Sector: SECTORS[place % SECTORS.length]!,
      fv: 10,
      ...ACTIONS[type]?.(day, place),
    };
  }).filter((_, place) => place % 4 === first && Math.floor(place / 8) < (DAYS[period] ?? 0));
}

const CLIENTS = ['Coastal Growth Fund', 'Banyan Holdings', 'Peepal Securities'];

/**
 * The share and the exchange together pick one of four remainders, so no company appears in two of
 * the lists. Block deals pass share 1; on 'bse' that makes 3, which takes places 3, 7, 11 and so
 * on. An exchange other than 'bse' is served as the first pair.
 */
const deals =
  (share: number) => (world: World, exchange: string, from: string, to: string, count: string) => {
    const rows = rowsOf(world, (scrip, place) => ({
      Date: dayFrom(world, -Math.floor(place / 3)),
      ScripName: scrip.company,
      ClientName: CLIENTS[place % CLIENTS.length]!,
      BuySell: place % 2 ? 'S' : 'B',
      QuantityShares: 12_500 * (place + 1),
      AveragePrice: (world.quote(scrip).last / scrip.locator).toFixed(2),
    })).filter((_, place) => place % 4 === share + (exchange === 'bse' ? 2 : 0));
    // The period is applied to all deals before the count limits them, so a short list means few
    // deals in that period.
    const found = rows.filter((row) => within(String(row['Date']), from, to));
    // Without deals the answer is an object that lacks the 'stock' member, not an empty list.
    return found.length > 0 ? list('stocklist.stock', page(found, '1', count)) : { stocklist: {} };
  };

/**
 * Longer lists go round these five names. From the sixth issue on, issues() adds the place to tell
 * them apart: place 0 is "Monsoon Foods Ltd", place 5 is "Monsoon Foods 5 Ltd".
 */
const ISSUERS = ['Monsoon Foods', 'Harbour Cables', 'Banyan Clinics', 'Coastal Solar', 'Deccan Print'];

/** Issues of shares; of closed ones there are several pages. */
const issues = (name: 'lname' | 'LNAME' | 'Lname', kind: string, start: number, count: number) =>
  paged('companylist.company', (world) =>
    Array.from({ length: count }, (_, place) => ({
      [name]: `${ISSUERS[place % ISSUERS.length]} ${place < ISSUERS.length ? '' : `${place} `}Ltd`,
      OPENDATE: dayFrom(world, start - place * 9),
      CLOSDATE: dayFrom(world, start - place * 9 + 3),
      NOSHISSUED: 4_200_000 + place * 100_000,
      IssueSize: `${210 + place * 15}.00 Cr.`,
      PARVALUE: '10.00',
      MULTIPLES: 50,
      ISSUEPRICE: 95 + place * 20,
      ISSUEPRI2: 100 + place * 20,
      MIN_APPLN: 150,
      ISSUETYPE: kind,
      IssueType: kind,
      ...(name === 'Lname' && {
        RATING1: '4/5',
        TOTAL: (3 + place * 1.7).toFixed(2),
        LISTPRICE: (118 + place * 20).toFixed(2),
        LISTSTEXCH: 'NSE, BSE',
        LISTDATE: dayFrom(world, start - place * 9 + 10),
        TOT_EQTY: '84.00 Cr.',
        OBJECTDET: '<p>To build a second plant, and to <b>repay loans</b>.</p>',
      }),
    })),
  );

/**
 * The position of a name is its sector code, as Sector-List hands it out and sectorNews() reads it
 * back.
 */
const SECTORS = ['Banks', 'Cement', 'Power', 'Software', 'Steel'];

/**
 * The details of an item are found by making the same list again, so heading and sno must depend
 * on nothing but sector and place.
 */
const sectorNews = (world: World, sector: string) =>
  Array.from({ length: 23 }, (_, place) => {
    // For '-' the sectors take turns. Place 7 then belongs to sector 2 and gets sno "2007", the
    // same number and heading as place 7 in the list of sector 2 alone. That is why the details
    // can cut off the last three digits and ask for that sector.
    const code = sector === '-' ? String(place % SECTORS.length) : sector;
    return {
      sno: `${code}${String(place).padStart(3, '0')}`,
      sect_name: SECTORS[Number(code)] ?? '',
      heading: `${SECTORS[Number(code)]} companies report orders, note ${place + 1}`,
      caption: 'Sector',
      date: dayFrom(world, -Math.floor(place / 4)),
      time: `${10 + (place % 6)}:15`,
    };
  });

/**
 * The order of the pair is relied on by sumUntil(), whose kind 0 reads equity and kind 1 debt.
 */
type Flow = readonly [equity: number, debt: number];

/**
 * Newest first. Going back, equity falls by 61 a day and turns negative at place 7 (-14.50), while
 * debt turns positive at place 5 (11.75). sumUntil() adds a day and all older ones to 2400, so the
 * oldest day has an equity total of 2141.50.
 */
const FLOWS: readonly Flow[] = Array.from({ length: 12 }, (_, place) => [
  412.5 - place * 61,
  -88.25 + place * 20,
]);

/** What has come in until that day. */
const sumUntil = (place: number, kind: 0 | 1): string =>
  FLOWS.slice(place)
    .reduce((sum, day) => sum + day[kind], 2400)
    .toFixed(2);

/**
 * The name of the date field and the ending of the sales fields differ between the two answers
 * that use this, so both are passed in.
 */
const flows = (date: string, sales: string, rest: (day: Flow, place: number) => Row) => (world: World) =>
  FLOWS.map((day, place) => {
    const [equity, debt] = day;
    // Sales stay fixed and purchases are sales plus the net flow, so the columns agree with the
    // net that rest() adds: 6512.50 less 6100.00 is 412.50 on the newest day.
    return {
      [date]: dayFrom(world, -place),
      EquityGrossPurchase: (6100 + equity).toFixed(2),
      DebtGrossPurchase: (900 + debt).toFixed(2),
      [`EquityGross${sales}`]: '6100.00',
      [`DebtGross${sales}`]: '900.00',
      ...rest(day, place),
    };
  });

/** What companies announce and do, who deals in their shares, and what new ones are offered. */
export const eventAnswers: Answers = {
  Announcement(world, exchange, number, size) {
    // Ten companies announce on each day, starting today and going back.
    const rows = rowsOf(world, (scrip, place) => ({
      CompanyLongName: scrip.company,
      Caption: place % 2 ? 'Outcome of the board meeting' : 'Press release',
      Date: dayFrom(world, -Math.floor(place / 10)),
      Memo: `${scrip.company} has informed the exchange of <b>a new order</b>.`,
    }));
    // The exchange is written into both names of the path as it was asked, with its case
    // unchanged.
    return list(`${exchange}annoucementlist.${exchange}annoucement`, page(rows, number, size));
  },
  AGM: dated('AGMList.AGM', 'gmdate', meeting),
  EGM: dated('EGMList.EGM', 'gmdate', (scrip, place, world) => meeting(scrip, place + 3, world)),
  BoardMeeting: dated('BoardMeetingList.BoardMeeting', 'bmdate', boardMeeting),
  'Book-Closer': dated('BookCloserList.BookCloser', 'bcstartdate', (_, place, world) => ({
    bcstartdate: dayOf(world, place),
    bcenddate: dayOf(world, place, 6),
    purpose: 'Annual general meeting',
  })),
  'Merger-Demergers': (world, code, from, to) =>
    dated('MergerDemergerslist.MergerDemergers', 'mergerdate', (_, place) => ({
      mergerdate: dayOf(world, place),
      mergedinto: `${ISSUERS[place % ISSUERS.length]} Ltd`,
      ratio: '3:10',
    }))(world, code, from, to, '1', '100'),
  'Forthcoming-results': paged('ForthcomingResultlist.ForthcomingResult', (world) =>
    rowsOf(world, (scrip, place) => ({
      announcementdate: dayFrom(world, -2),
      isin: scrip.isin,
      resultdate: dayFrom(world, 1 + Math.floor(place / 3)),
    })),
  ),
  'Change-of-Name': (world) =>
    list(
      'changeofnamelist.changeofname',
      rowsOf(world, (scrip, place) => ({
        SourceDate: dayFrom(world, -place * 4),
        OldName: `${ISSUERS[place % ISSUERS.length]} Ltd`,
        NewName: scrip.company,
      })).slice(0, 24),
    ),
  'De-Listed-Shares': paged('delistedsharelist.delistedshare', (world) =>
    Array.from({ length: 13 }, (_, place) => ({
      DelistedDate: dayFrom(world, -place * 11),
      EffectDate: dayFrom(world, -place * 11 + 7),
      co_code: 9001 + place,
      CompanyName: `${ISSUERS[place % ISSUERS.length]} ${place + 1} Ltd`,
      Reason: place % 3 ? 'Voluntary delisting' : '',
    })),
  ),
  'Corporate-Action-Calander': (world, period, type, number, size) =>
    list(
      'CorporateActionCalanderList.CorporateActionCalander',
      page(actions(world, period!, type!), number, size),
    ),
  'Bulk-Deals': deals(0) as Answers[string],
  'Block-Deals': deals(1) as Answers[string],
  'Open-IPOs': issues('lname', 'Book building', -1, 1),
  'ForthComing-IPOs': issues('LNAME', 'Book building', 30, 3),
  'Closed-IPO': issues('Lname', 'Book building', -8, 23),
  'Open-FPO': issues('lname', 'Fixed price', -2, 1),
  'ForthComing-FPO': () => ({ companylist: { recordcount: '0' } }),
  'Closed-FPO': issues('Lname', 'Fixed price', -30, 10),
  'Sector-List': () =>
    list(
      'SectorList.Sector',
      SECTORS.map((sect_name, sect_code) => ({ sect_code, sect_name })),
    ),
  'Sector-Wise-News': (world, sector, number, size) =>
    list('SectorNewsList.SectorNews', page(sectorNews(world, sector!), number, size)),
  'Sector-Wise-News-details': (world, number) =>
    list(
      'SectorNewsDetailsList.SectorNewsDetails',
      sectorNews(world, number!.slice(0, -3))
        .filter(({ sno }) => sno === number)
        .map((row) => ({
          ...row,
          arttext: `<p>${row.heading}.</p><p>More is expected <b>this week</b>.</p>`,
        })),
    ),
  'FII-Investment': (world) =>
    list(
      'fiiinvestmentlist.fiiinvestment',
      flows('FIIDate', 'Sales', ([equity, debt], place) => ({
        EquityNetInvestment: equity.toFixed(2),
        DebtNetInvestment: debt.toFixed(2),
        EquityCumulativeNetInvestment: sumUntil(place, 0),
        DebtCumulativeNetInvestment: sumUntil(place, 1),
      }))(world),
    ),
  'MF-Investment': (world) =>
    list(
      'mfinvestmentlist.mfinvestment',
      flows('TransactionDate', 'Sale', ([equity, debt]) => ({
        EquityNetPurchaseSales: equity.toFixed(2),
        DebtNetPurchaseSales: debt.toFixed(2),
      }))(world),
    ),
  'DII-Investment': (world) =>
    list(
      'Diiinvestmentlist.Diiinvestment',
      Array.from({ length: 12 }, (_, place) => ({
        tr_date: dayFrom(world, -place),
        buy_value: (7100 + place * 30).toFixed(2),
        sell_value: '7240.00',
        net_value: (place * 30 - 140).toFixed(2),
      })),
    ),
};
