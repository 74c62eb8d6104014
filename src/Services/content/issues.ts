import { readNumber } from '../../Common/numbers';
import { CMOTSService, type RowOf } from './cmots';
import { amountText, dayText } from './figures';
import { contentPageSize } from './reader';

/** Shares that a company offers to everybody. */
export interface ShareIssue {
  issuer: string;
  days: string;
  price: string;
  facts: readonly (readonly [label: string, value: string])[];
  /** What the money is for, in markup from outside; only of closed ones. */
  objective?: string;
}

export type IssueKind = 'IPO' | 'FPO';
export type IssueStage = 'Open' | 'ForthComing' | 'Closed';
type Row = RowOf<'getOpenIPO'>;

/** Figures that are not known yet come as nothing, or as 0. */
const known = (figure: string | undefined): string => (readNumber(figure) === 0 ? '' : (figure ?? ''));

const sharesFor =
  (words: string) =>
  ({ NOSHISSUED, IssueSize }: Row): string => {
    const shares = amountText(known(NOSHISSUED), 0);
    const size = known(IssueSize);
    return [shares && `${shares} shares`, size && `Rs. ${size}`].filter(Boolean).join(` ${words} `);
  };

const SIZES: { [stage in IssueStage]: (row: Row) => string } = {
  Open: sharesFor('aggregating up to'),
  ForthComing: ({ IssueSize }) => known(IssueSize),
  Closed: sharesFor('financed to project'),
};

const listing = (row: Row) => [
  ['Rating', row.RATING1],
  ['Issue Subscription %', row.TOTAL],
  ['List Price', row.LISTPRICE],
  ['List Exchange', row.LISTSTEXCH],
  ['List Date', dayText(row.LISTDATE)],
  ['Post issue Equity Share Capital', row.TOT_EQTY],
];

export const shareIssues = async (
  kind: IssueKind,
  stage: IssueStage,
  pageNo: number,
): Promise<ShareIssue[]> =>
  (await CMOTSService[`get${stage}${kind}`]({ pageNo, noOfRecs: contentPageSize() })).map((row) => ({
    // the vendor writes the same name in three ways
    issuer: row.lname ?? row.LNAME ?? row.Lname ?? '',
    days: [row.OPENDATE, row.CLOSDATE].map(dayText).filter(Boolean).join(' - '),
    price: [
      ...new Set([row.ISSUEPRICE, row.ISSUEPRI2].map((price) => amountText(known(price), 2)).filter(Boolean)),
    ].join(' - '),
    facts: [
      ['Issue Size', SIZES[stage](row)],
      ['Face Value', known(row.PARVALUE) && `${row.PARVALUE} per Equity Share`],
      ['Multiples', row.MULTIPLES],
      ['Minimum Order Quantity', row.MIN_APPLN],
      ['Issue Type', row.IssueType ?? row.ISSUETYPE],
      ...(stage === 'Closed' ? listing(row) : []),
    ]
      .map(([label, value]) => [label!, known(value)] as const)
      .filter(([, value]) => value),
    ...(stage === 'Closed' && { objective: row.OBJECTDET ?? '' }),
  }));
