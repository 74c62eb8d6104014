import { CMOTSService, type RowOf } from '../../Services/content/cmots';
import { dayText } from '../../Services/content/figures';
import { contentPageSize } from '../../Services/content/reader';
import { amount, type EventTable } from './eventList';

/** Shares that a company offers to everybody. */
export interface ShareIssue {
  issuer: string;
  days: string;
  price: string;
  facts: readonly (readonly [label: string, value: string])[];
  /** What the money is for, in markup from outside; only of closed ones. */
  objective?: string;
}

type Kind = 'IPO' | 'FPO';
type Record = RowOf<'getOpenIPO'>;
type Stage = 'open' | 'forthcoming' | 'closed';

const SIZES: { [stage in Stage]: (row: Record) => string } = {
  open: ({ NOSHISSUED, IssueSize }) =>
    `${amount(NOSHISSUED, 0)} shares aggregating up to Rs. ${IssueSize ?? ''}`,
  forthcoming: ({ IssueSize }) => IssueSize ?? '',
  closed: ({ NOSHISSUED, IssueSize }) =>
    `${amount(NOSHISSUED, 0)} shares financed to project Rs. ${IssueSize ?? ''}`,
};

const listing = (row: Record) => [
  ['Rating', row.RATING1],
  ['Issue Subscription %', row.TOTAL],
  ['List Price', row.LISTPRICE],
  ['List Exchange', row.LISTSTEXCH],
  ['List Date', dayText(row.LISTDATE)],
  ['Post issue Equity Share Capital', row.TOT_EQTY],
];

const reader =
  (stage: Stage) =>
  (row: Record): ShareIssue => ({
    // the vendor writes the same name in three ways
    issuer: row.lname ?? row.LNAME ?? row.Lname ?? '',
    days: [row.OPENDATE, row.CLOSDATE].map(dayText).filter(Boolean).join(' - '),
    price: [
      ...new Set([row.ISSUEPRICE, row.ISSUEPRI2].map((price) => amount(price, 2)).filter(Boolean)),
    ].join(' - '),
    facts: [
      ['Issue Size', SIZES[stage](row)],
      ['Face Value', row.PARVALUE && `${row.PARVALUE} per Equity Share`],
      ['Multiples', row.MULTIPLES],
      ['Minimum Order Quantity', row.MIN_APPLN],
      ['Issue Type', row.IssueType ?? row.ISSUETYPE],
      ...(stage === 'closed' ? listing(row) : []),
    ]
      .filter(([, value]) => value)
      .map(([label, value]) => [label!, String(value)] as const),
    ...(stage === 'closed' && { objective: row.OBJECTDET ?? '' }),
  });

const issues = (
  tab: string,
  stage: Stage,
  query: `get${'Open' | 'ForthComing' | 'Closed'}${Kind}`,
): EventTable<ShareIssue> =>
  ({
    tab,
    ask: (_, pageNo) => CMOTSService[query]({ pageNo, noOfRecs: contentPageSize() }),
    read: reader(stage),
  }) satisfies EventTable<ShareIssue, Record> as EventTable<ShareIssue>;

export const shareIssues = (kind: Kind): readonly EventTable<ShareIssue>[] => [
  issues(`Open ${kind}`, 'open', `getOpen${kind}`),
  issues(`Forth Coming ${kind}`, 'forthcoming', `getForthComing${kind}`),
  issues(`Closed ${kind}`, 'closed', `getClosed${kind}`),
];
